// The inside of the interpreter: what its functions share while a script runs.
#pragma once

#include "engine/script/interpreter.h"

#include <array>
#include <bit>
#include <cstdint>
#include <new>
#include <string>

namespace script {

using Expression = ScriptExpression;
using Statement = ScriptStatement;

// A value by itself, as ScriptValue gives and takes it; NO_VALUE when the run has failed.
using Word = uint64_t;

// One call from the host.
struct Run {
    Meter meter;
    const Statement* at = nullptr; // the statement started last
    ScriptValue* slots[3];         // where constants, locals and globals begin, by Expression::Kind
    ScriptValue* top;              // behind the slots of the running function
    ScriptValue* end;              // of what locals may take
    uint32_t depth;                // of script functions that call each other
    uint32_t levels = 0;           // of the evaluator, in all of them but the innermost
    Word returned = ScriptValue::NIL; // by the return statement that is on its way out
    ScriptProgram& program;
    ScriptHost& host;
    std::string error = {};

    Run(ScriptProgram& program, ScriptHost& host);
    Run(const Run&) = delete;
    ~Run();

    ScriptValue*& locals() { return slots[static_cast<size_t>(Expression::Kind::Local)]; }

private:
    Meter* outer_meter_ = thread_state.meter;
    TableList* outer_tables_ = thread_state.tables;
};

enum class Flow : uint8_t { Fail, Next, Break, Return };

// What every function below may return when the run has failed.
struct Failed {
    operator Word() const { return ScriptValue::NO_VALUE; }
    operator bool() const { return false; }
    operator Flow() const { return Flow::Fail; }
};

template <class... Args>
[[gnu::noinline, gnu::cold]] Failed fail_run(Run& run, text::Pattern<std::type_identity_t<Args>...> pattern,
                                             const Args&... args) {
    run.error = text::format(pattern, args...);
    return {};
}

// --- Steps and slots ---

bool steps_ran_out(Run& run);

// False when the run has failed.
inline bool count_steps(Run& run, size_t steps) {
    run.meter.steps_left -= static_cast<int32_t>(steps);
    return run.meter.steps_left >= 0 || steps_ran_out(run);
}

inline void push_slot(Run& run, Word word) { new (run.top++) ScriptValue(ScriptValue::from_word(word)); }

// Gives up the slots from `first` on.
inline void pop_slots(Run& run, ScriptValue* first) {
    for (ScriptValue* slot = run.top; slot != first;) (--slot)->~ScriptValue();
    run.top = first;
}

// --- Expressions ---

using Evaluate = Word (*)(Run& run, const Expression& expression);
inline constexpr size_t EXPRESSION_KINDS = static_cast<size_t>(Expression::Kind::GreaterEqual) + 1;
extern const std::array<Evaluate, EXPRESSION_KINDS> EVALUATE;

inline bool is_slot(const Expression& expression) { return expression.kind <= Expression::Kind::Global; }

inline const ScriptValue& slot_of(const Run& run, const Expression& expression) {
    return run.slots[static_cast<size_t>(expression.kind)][expression.slot];
}

inline Word evaluate(Run& run, const Expression& expression) {
    if (is_slot(expression)) return slot_of(run, expression).copy_word();
    return EVALUATE[static_cast<size_t>(expression.kind)](run, expression);
}

// Into a value that is still nil; false when the run has failed.
inline bool evaluate(Run& run, const Expression& expression, ScriptValue& value) {
    const Word word = evaluate(run, expression);
    if (word == ScriptValue::NO_VALUE) return false;
    value.put_word(word);
    return true;
}

inline Word number_word(double number) { return std::bit_cast<Word>(number); }
inline double number_in(Word word) { return std::bit_cast<double>(word); }
inline Word boolean_word(bool value) { return ScriptValue::tag(ScriptValue::Kind::Boolean) | value; }

inline ScriptTable* table_of(const ScriptValue& value) {
    return value.is_table() ? &static_cast<ScriptTable&>(value.shared()) : nullptr;
}

// Where the value of an expression stands, when it is a variable, a constant or a field of a variable that was found
// before; else null.
inline const ScriptValue* glance(const Run& run, const Expression& expression) {
    if (is_slot(expression)) return &slot_of(run, expression);
    const Expression* const operands = expression.operands.data(); // object, name
    if (expression.kind != Expression::Kind::Field || !is_slot(operands[0])) return nullptr;
    ScriptTable* const table = table_of(slot_of(run, operands[0]));
    return table ? field_at(*table, slot_of(run, operands[1]), expression.slot) : nullptr;
}

// The table that is seen at a glance, or null.
inline ScriptTable* table_in(const Run& run, const Expression& expression) {
    const ScriptValue* value = glance(run, expression);
    return value ? table_of(*value) : nullptr;
}

// Calls a value whose arguments lie on top of the stack, which are gone afterwards. `level` says how deep the call
// stands in the function that makes it.
Word call_pushed(Run& run, const ScriptValue& callee, ScriptValue* arguments, uint32_t level);

// --- Statements ---

using Execute = Flow (*)(Run& run, const Statement& statement);
inline constexpr size_t STATEMENT_KINDS = static_cast<size_t>(Statement::Kind::Do) + 1;
extern const std::array<Execute, STATEMENT_KINDS> EXECUTE;

inline Flow run_statements(Run& run, const Statement* statement, const Statement* end) {
    for (; statement != end; ++statement) {
        run.at = statement;
        if (!count_steps(run, statement->cost)) return Flow::Fail;
        const Flow flow = EXECUTE[static_cast<size_t>(statement->kind)](run, *statement);
        if (flow != Flow::Next) return flow;
    }
    return Flow::Next;
}

inline Flow run_block(Run& run, const ScriptBlock& block) {
    return run_statements(run, block.data(), block.data() + block.size());
}

} // namespace script
