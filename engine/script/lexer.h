// Cuts the text of a cart script into tokens.
#pragma once

#include "engine/base/result.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

struct ScriptToken {
    enum class Kind : uint8_t { Name, Number, String, Symbol, End }; // keywords are names

    Kind kind = Kind::End;
    uint32_t line = 1;
    double number = 0;
    std::string text; // of a name, a string (its escapes resolved) or a symbol
};

namespace script {

// The last token is the End. The failure is the first error, "line 3: ...".
Result<std::vector<ScriptToken>> tokenize(std::string_view source);

} // namespace script
