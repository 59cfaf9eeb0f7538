// The functions that every script has, whatever its host: print, type and so on, and the tables math, string and table.
#pragma once

#include "engine/script/program.h"

#include <span>

namespace script {

inline constexpr uint16_t BUILTIN_COUNT = 27; // the first native functions; the host's follow

// Binds the builtins to their names.
void define_builtins(ScriptProgram& program);

Result<ScriptValue> call_builtin(ScriptProgram& program, uint16_t index, std::span<const ScriptValue> arguments);

} // namespace script
