// A compiled cart script, as the compiler makes it and the interpreter runs it.
//
//     ScriptProgram program = TRY(script::compile(source, host_names)); // engine/script/parser.h
//     program.random_state = seed;
//     TRY(script::run_main(program, host));                             // engine/script/interpreter.h
//     TRY(script::call_function(program, "update", {{dt}}, host));
//
// Functions are trees of statements and expressions in which every name has become a slot: of the running function,
// of the program's globals or of its constants.
#pragma once

#include "engine/script/value.h"

#include <cstdint>
#include <cstdlib>
#include <deque>
#include <map>
#include <memory>
#include <string>
#include <vector>

struct ScriptExpression {
    enum class Kind : uint8_t {
        Constant, Local, Global, // what stands in `slot`
        Field,                   // object, name (a constant text)
        Index,                   // object, key
        Call,                    // callee, arguments
        MethodCall,              // object, arguments; `slot` is the constant with the method's name
        Table,                   // keys and values in turn
        Not, Negate, Length, And, Or,
        Add, Subtract, Multiply, Divide, FloorDivide, Modulo, Power, Join,
        Equal, NotEqual, Less, LessEqual, Greater, GreaterEqual,
    };

    Kind kind = Kind::Constant;
    uint8_t height = 1;        // of this tree
    uint8_t level = 0;         // how deep it stands in its function
    mutable uint32_t slot = 0; // of a Field: where its table had it last time
    std::vector<ScriptExpression> operands = {};
};

struct ScriptStatement;
using ScriptBlock = std::vector<ScriptStatement>;

struct ScriptStatement {
    enum class Kind : uint8_t {
        Local,                             // expressions into `count` locals from `slot` on
        Set,                               // a value into the variable at `slot`
        SetSum, SetDifference, SetProduct, // the same for the usual operators, whose operands stand here
        SetField, SetIndex,                // value, object, key
        Assign,                            // `count` targets, then the values
        Call,
        If,                                // a block for each condition, then the else block
        While, Repeat,
        For,                               // start, limit, step
        ForPairs, ForIpairs,               // the key goes into `slot`, the value behind it when `count` is 2
        Return, Break, Do,
    };

    Kind kind = Kind::Do;
    ScriptExpression::Kind variable = ScriptExpression::Kind::Local; // or Global, of a Set
    uint32_t line = 0;
    uint32_t cost = 1;         // in steps
    mutable uint32_t slot = 0; // of a SetField: where its table had the field last time
    uint32_t count = 0;
    std::vector<ScriptExpression> expressions = {};
    std::vector<ScriptBlock> blocks = {};
};

struct ScriptFunction : ScriptShared {
    uint64_t identity = ++script::thread_state.last_identity;
    std::string name;
    ScriptBlock body;
    uint16_t parameter_count = 0;
    uint16_t slot_count = 1; // parameters first
};

// Where the running functions keep their locals. The memory is raw above `top` and untouched until it is used.
struct ScriptStack {
    struct Free {
        void operator()(ScriptValue* slots) const { std::free(static_cast<void*>(slots)); }
    };
    std::unique_ptr<ScriptValue, Free> slots; // none before the first run
    ScriptValue* top = nullptr;
};

// Belongs to its host, and to the thread that compiled it. An empty one does nothing. Don't move it while it runs.
struct ScriptProgram {
    // The host's to read and set.
    uint64_t random_state = 0x2545F4914F6CDD1D; // of math.random; never 0
    uint32_t step_limit = 400000;               // for each call from the host
    uint32_t step_count = 0;                    // statements, loop passes and calls in the last one
    uint32_t current_line = 0;                  // of the statement started last
    std::deque<std::string> print_log;          // the last 50 lines

    // The compiler's.
    std::map<std::string, uint32_t, std::less<>> globals; // names and their slots
    std::vector<ScriptValue> global_values;
    std::vector<ScriptValue> constants; // functions included
    ScriptValue main;                   // the top-level chunk

    // The interpreter's.
    uint32_t call_depth = 0;
    int64_t rings_due = script::MEMORY_LIMIT / 8; // live bytes from which on rings are looked for
    ScriptStack stack;
    script::TableList tables; // goes first, while what the tables hold is still there
};

inline ScriptValue::ScriptValue(ScriptFunction& function) : ScriptValue(Kind::Function, function) {}
inline ScriptFunction* ScriptValue::function() const {
    return is_function() ? static_cast<ScriptFunction*>(shared(word_)) : nullptr;
}
