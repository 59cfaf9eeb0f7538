// Turns the text of a cart script into a program. The language is a small Lua: no goto, no varargs, one return value,
// and functions see their own locals and the globals only.
#pragma once

#include "engine/script/program.h"

#include <span>

namespace script {

inline constexpr size_t MAX_SOURCE_SIZE = 65536; // bytes

// A call of the name at position n of `host_names` becomes a call of the host's function n. The names must differ from
// each other and from the builtins. The failure is the first error, "line 3: ...".
Result<ScriptProgram> compile(std::string_view source, std::span<const std::string_view> host_names);

// Gives a name a new global slot that holds the value. Not while the program runs.
void define_global(ScriptProgram& program, std::string_view name, ScriptValue value);

} // namespace script
