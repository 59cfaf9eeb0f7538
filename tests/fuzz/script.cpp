#include "tests/fuzz/calls.h"
#include "tests/fuzz/targets.h"

#include "engine/script/interpreter.h"
#include "engine/script/parser.h"

namespace {

// Gives back what it gets, keeps some of it, and fails at times.
struct FuzzHost : ScriptHost {
    ScriptValue kept;

    Result<ScriptValue> call(uint16_t function, std::span<const ScriptValue> arguments) override {
        if (function == 1 || arguments.empty()) return fail("refused");
        if (arguments[0].is_table()) return script::new_table({kept, arguments[0], 3});
        return std::exchange(kept, arguments[0]);
    }
};

// Most broken sources have one bad line, which would keep the rest from ever running.
Result<ScriptProgram> compile_what_can_be(std::string source) {
    const std::string_view names[] = {"echo", "refuse", "btn"};
    Result<ScriptProgram> program = script::compile(source, names);
    for (int tries = 0; !program && tries < 10; ++tries) {
        std::optional<std::string> rest = without_bad_line(source, program.error());
        if (!rest) break;
        source = std::move(*rest);
        program = script::compile(source, names);
    }
    return program;
}

void run(std::string_view source) {
    Result<ScriptProgram> program = compile_what_can_be(std::string(source));
    if (!program) return;
    program->step_limit = 3000;
    FuzzHost host;
    if (!script::run_main(*program, host)) return;
    for (const std::string_view name : {"start", "update", "draw", "update"}) {
        const Result<ScriptValue> result = script::call_function(*program, name, {{0.03}}, host);
        if (!result && !result.error().starts_with("line ")) stop_program("script: an error without its line");
    }
}

} // namespace

// Whatever a script does, it ends and gives back its memory.
void fuzz_script(std::string_view input) {
    run(input);
    if (script::thread_state.live_bytes != 0) stop_program("script: memory was not given back");
}
