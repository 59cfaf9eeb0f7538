// Runs compiled scripts. Whatever a script does ends in a value or in an error text: endless loops, endless recursion
// and hoarded memory included. After an error the program can be called again.
#pragma once

#include "engine/script/program.h"

#include <span>

// The functions that a script can call beside the builtins. The script's text names them; a host knows them by their
// position in the list of names that was given to script::compile.
struct ScriptHost {
    virtual ~ScriptHost() = default;
    virtual Result<ScriptValue> call(uint16_t function, std::span<const ScriptValue> arguments) = 0;
};

namespace script {

// Runs the top-level chunk, which defines the program's functions and globals. Once, before anything else.
Result<> run_main(ScriptProgram& program, ScriptHost& host);

// Calls a global function, with a fresh allowance of steps. Nil when there is none of that name. A failure reads
// "line 12: ...".
Result<ScriptValue> call_function(ScriptProgram& program, std::string_view name, std::span<const ScriptValue> arguments,
                                  ScriptHost& host);

// Says whether the script itself defines a global function of that name.
bool has_function(const ScriptProgram& program, std::string_view name);

// Gives a global that the script's text names a value of the host's; false when the text does not name it.
bool set_global(ScriptProgram& program, std::string_view name, ScriptValue value);

// A program that goes on from where this one stands: functions and texts are shared, tables are its own (copy.cpp).
ScriptProgram copy_program(const ScriptProgram& program);

// Calls any value, within the allowance of steps of the call that is under way.
Result<ScriptValue> call_value(ScriptProgram& program, const ScriptValue& callee,
                               std::span<const ScriptValue> arguments, ScriptHost& host);

} // namespace script
