// Runs a piece of script and says in one text what came of it.
#pragma once

#include "engine/script/interpreter.h"
#include "engine/script/parser.h"

#include <string>

// The functions: echo gives its first argument back, refuse fails with the text of its first argument.
struct EchoHost : ScriptHost {
    Result<ScriptValue> call(uint16_t function, std::span<const ScriptValue> arguments) override {
        const ScriptValue first = arguments.empty() ? ScriptValue() : arguments[0];
        if (function == 1) return fail("{}", script::to_display_string(first));
        return first;
    }
};

inline Result<ScriptProgram> compile_script(std::string_view source) {
    const std::string_view names[] = {"echo", "refuse"};
    return script::compile(source, names);
}

// What the function `run` returns when the source is its body, or the error.
inline std::string run_script(std::string_view source) {
    EchoHost host;
    Result<ScriptProgram> program = compile_script("function run() " + std::string(source) + "\nend");
    if (!program) return program.error();
    if (const Result<> ran = script::run_main(*program, host); !ran) return ran.error();
    const Result<ScriptValue> result = script::call_function(*program, "run", {}, host);
    return result ? script::to_display_string(*result) : result.error();
}

// The same for a whole source, which prints its results.
inline std::string print_script(std::string_view source) {
    EchoHost host;
    Result<ScriptProgram> program = compile_script(source);
    if (!program) return program.error();
    const Result<> ran = script::run_main(*program, host);
    std::string out;
    for (const std::string& line : program->print_log) out += line + "\n";
    return ran ? out : out + ran.error();
}
