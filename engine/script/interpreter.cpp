#include "engine/script/interpreter.h"

#include "engine/script/parser.h"
#include "engine/script/run.h"

#include <algorithm>
#include <cstdlib>

namespace script {

namespace {

constexpr size_t STACK_SLOTS = 1 << 17;
// What one running function can put on the stack beside its locals: a part of an expression takes 2 bytes of source.
constexpr size_t RESERVE_SLOTS = MAX_SOURCE_SIZE / 2;

// Between calls, and soon enough that no frame takes long.
void free_rings_when_due(ScriptProgram& program) {
    if (thread_state.live_bytes < program.rings_due) return;
    program.tables.free_rings();
    program.rings_due = thread_state.live_bytes + (MEMORY_LIMIT - thread_state.live_bytes) / 8;
}

int32_t step_limit(const ScriptProgram& program) {
    return static_cast<int32_t>(std::min<uint32_t>(program.step_limit, INT32_MAX));
}

} // namespace

Run::Run(ScriptProgram& program, ScriptHost& host) : program(program), host(host) {
    ScriptStack& stack = program.stack;
    if (!stack.slots) {
        stack.slots.reset(static_cast<ScriptValue*>(std::malloc(STACK_SLOTS * sizeof(ScriptValue))));
        if (!stack.slots) throw std::bad_alloc();
        stack.top = stack.slots.get();
    }
    top = stack.top;
    end = stack.slots.get() + STACK_SLOTS - RESERVE_SLOTS;
    depth = program.call_depth;
    slots[static_cast<size_t>(Expression::Kind::Constant)] = program.constants.data();
    slots[static_cast<size_t>(Expression::Kind::Local)] = top;
    slots[static_cast<size_t>(Expression::Kind::Global)] = program.global_values.data();
    meter.steps_left = step_limit(program) - static_cast<int32_t>(program.step_count);
    thread_state.meter = &meter;
    thread_state.tables = &program.tables;
    count_bytes(0); // says so when memory has run out already
}

Run::~Run() {
    program.step_count = static_cast<uint32_t>(step_limit(program) - meter.steps_left - meter.set_aside);
    if (at) program.current_line = at->line;
    program.stack.top = top;
    program.call_depth = depth;
    thread_state.meter = outer_meter_;
    thread_state.tables = outer_tables_;
    count_bytes(0);
}

[[gnu::noinline, gnu::cold]] bool steps_ran_out(Run& run) {
    run.meter.steps_left += std::exchange(run.meter.set_aside, 0);
    if (thread_state.live_bytes > MEMORY_LIMIT) return fail_run(run, "script uses too much memory");
    if (run.meter.steps_left >= 0) return true;
    return fail_run(run, "script ran too long in one frame (endless loop?)");
}

Result<> run_main(ScriptProgram& program, ScriptHost& host) {
    program.step_count = 0;
    if (!program.main.is_nil()) TRY(call_value(program, program.main, {}, host));
    return {};
}

Result<ScriptValue> call_function(ScriptProgram& program, std::string_view name, std::span<const ScriptValue> arguments,
                                  ScriptHost& host) {
    const auto global = program.globals.find(name);
    if (global == program.globals.end()) return {};
    const ScriptValue callee = program.global_values[global->second];
    if (callee.is_nil()) return {};
    program.step_count = 0;
    program.call_depth = 0;
    free_rings_when_due(program);
    Result<ScriptValue> result = call_value(program, callee, arguments, host);
    if (result || result.error().starts_with("line ")) return result;
    return fail("line {}: {}", program.current_line, result.error());
}

Result<ScriptValue> call_value(ScriptProgram& program, const ScriptValue& callee,
                               std::span<const ScriptValue> arguments, ScriptHost& host) {
    Run run(program, host);
    ScriptValue* const first = run.top;
    for (const ScriptValue& argument : arguments) new (run.top++) ScriptValue(argument);
    const Word result = call_pushed(run, callee, first, 0);
    if (result == ScriptValue::NO_VALUE) return std::unexpected(std::move(run.error));
    return ScriptValue::from_word(result);
}

bool has_function(const ScriptProgram& program, std::string_view name) {
    const auto global = program.globals.find(name);
    return global != program.globals.end() && program.global_values[global->second].function();
}

bool set_global(ScriptProgram& program, std::string_view name, ScriptValue value) {
    const auto global = program.globals.find(name);
    if (global == program.globals.end()) return false;
    program.tables.adopt(value);
    program.global_values[global->second] = std::move(value);
    return true;
}

} // namespace script
