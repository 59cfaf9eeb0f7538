#include "engine/script/interpreter.h"

#include "engine/script/builtins.h"

#include <algorithm>
#include <cmath>
#include <new>

namespace {

using Expression = ScriptExpression;
using Statement = ScriptStatement;

constexpr uint32_t MAX_CALL_DEPTH = 120;
// Of the functions below that call themselves, in all running script functions together: the thread's stack holds it.
constexpr uint32_t MAX_LEVELS = 6000;
// The largest function that fits into a source takes half of it.
constexpr size_t STACK_SLOTS = 1 << 17;

// One call from the host.
struct Run {
    script::Meter meter;
    const Statement* at = nullptr; // the statement started last
    ScriptValue* slots[3];         // where constants, locals and globals begin, by Expression::Kind
    ScriptValue* top;              // behind the slots of the running function
    ScriptValue* end;
    uint32_t levels = 0; // of the functions around the running one
    ScriptValue returned;
    ScriptProgram& program;
    ScriptHost& host;
    std::string error = {};

    Run(ScriptProgram& program, ScriptHost& host);
    Run(const Run&) = delete;
    ~Run();

    ScriptValue& local(uint32_t slot) { return slots[static_cast<size_t>(Expression::Kind::Local)][slot]; }
    ScriptValue& global(uint32_t slot) { return slots[static_cast<size_t>(Expression::Kind::Global)][slot]; }

private:
    script::Meter* outer_meter_ = script::thread_state.meter;
    script::TableList* outer_tables_ = script::thread_state.tables;
};

enum class Flow : uint8_t { Next, Break, Return, Fail };

// What every function below may return when the run has failed.
struct Failed {
    operator const ScriptValue*() const { return nullptr; }
    operator bool() const { return false; }
    operator Flow() const { return Flow::Fail; }
};

template <class... Args>
[[gnu::noinline, gnu::cold]] Failed fail_run(Run& run, text::Pattern<std::type_identity_t<Args>...> pattern,
                                             const Args&... args) {
    run.error = text::format(pattern, args...);
    return {};
}

// --- Steps ---

[[gnu::noinline, gnu::cold]] bool steps_ran_out(Run& run) {
    run.meter.steps_left += std::exchange(run.meter.set_aside, 0);
    if (script::thread_state.live_bytes > script::MEMORY_LIMIT) return fail_run(run, "script uses too much memory");
    if (run.meter.steps_left >= 0) return true;
    return fail_run(run, "script ran too long in one frame (endless loop?)");
}

inline bool count_steps(Run& run, size_t steps) {
    run.meter.steps_left -= static_cast<int32_t>(steps);
    return run.meter.steps_left >= 0 || steps_ran_out(run);
}

// --- Expressions ---
// An evaluated expression is a pointer to its value: where it stands already, or in `scratch`, which is written last,
// so that it may be the very variable that the value is meant for. The pointer holds until the next call or write. Null
// says that the run has failed.

using Evaluate = const ScriptValue* (*)(Run& run, const Expression& expression, ScriptValue& scratch);
extern const Evaluate EVALUATE[];

inline const ScriptValue* evaluate(Run& run, const Expression& expression, ScriptValue& scratch) {
    const auto kind = static_cast<size_t>(expression.kind);
    if (expression.kind <= Expression::Kind::Global) return run.slots[kind] + expression.slot;
    return EVALUATE[kind](run, expression, scratch);
}

inline const ScriptValue* give(ScriptValue& scratch, ScriptValue value) {
    scratch = std::move(value);
    return &scratch;
}

// Two operands, the left one kept through whatever the right one does.
struct Pair {
    ScriptValue held_left, held_right;
    const ScriptValue* left;
    const ScriptValue* right = nullptr;

    Pair(Run& run, const Expression& first, const Expression& second) : left(evaluate(run, first, held_left)) {
        if (!left) return;
        if (second.calls && left != &held_left) left = give(held_left, *left);
        right = evaluate(run, second, held_right);
    }
};

// What an error calls the thing that was called.
std::string describe_callee(const Run& run, const Expression& callee) {
    if (callee.kind == Expression::Kind::Global) {
        const auto& globals = run.program.globals;
        const auto named = std::ranges::find_if(globals, [&](const auto& global) { return global.second == callee.slot; });
        return "'" + named->first + "'";
    }
    if (callee.kind != Expression::Kind::Index) return "a function";
    const Expression& key = callee.operands[1];
    if (key.kind != Expression::Kind::Constant) return "a table field";
    return "'" + script::to_display_string(run.program.constants[key.slot]) + "'";
}

const ScriptValue* read_field(Run& run, const ScriptValue& object, const ScriptValue& key) {
    if (const ScriptTable* table = object.table()) return &script::table_peek(*table, key);
    if (object.is_nil()) return fail_run(run, "tried to read field {} of nil", script::to_display_string(key));
    return fail_run(run, "tried to read field {} of a {} value", script::to_display_string(key), script::type_name(object));
}

const ScriptValue* evaluate_index(Run& run, const Expression& expression, ScriptValue& scratch) {
    const Pair pair(run, expression.operands[0], expression.operands[1]);
    if (!pair.right) return nullptr;
    const ScriptValue* value = read_field(run, *pair.left, *pair.right);
    // A table that only this expression holds goes with it.
    return value && pair.left == &pair.held_left ? give(scratch, *value) : value;
}

// --- Calls ---

// The slots from `first` on are given up.
inline void pop_slots(Run& run, ScriptValue* first) {
    while (run.top != first) (--run.top)->~ScriptValue();
}

// Evaluates the arguments into the slots above the running function's.
bool push_arguments(Run& run, const Expression& call) {
    if (static_cast<size_t>(run.end - run.top) < call.operands.size()) return fail_run(run, "too many arguments");
    for (size_t i = 1; i < call.operands.size(); ++i) {
        ScriptValue& slot = *new (run.top++) ScriptValue;
        const ScriptValue* value = evaluate(run, call.operands[i], slot);
        if (!value) return false;
        if (value != &slot) slot = *value;
    }
    return true;
}

inline Flow run_block(Run& run, const ScriptBlock& block);

// The arguments lie on top of the stack and become the function's first slots.
bool call_closure(Run& run, const ScriptFunction& function, ScriptValue* arguments, uint32_t level) {
    const size_t slot_count = function.slot_count;
    uint32_t& depth = run.program.call_depth;
    if (depth == MAX_CALL_DEPTH || run.levels + level > MAX_LEVELS ||
        static_cast<size_t>(run.end - arguments) < slot_count) {
        return fail_run(run, "too many nested calls in {} (endless recursion?)", function.name);
    }
    if (slot_count >= 64 && !count_steps(run, slot_count / 64)) return false;
    if (run.top > arguments + function.parameter_count) pop_slots(run, arguments + function.parameter_count);
    while (run.top != arguments + slot_count) new (run.top++) ScriptValue;

    ++depth;
    run.levels += level;
    ScriptValue* const frame = std::exchange(run.slots[static_cast<size_t>(Expression::Kind::Local)], arguments);
    const Flow flow = run_block(run, function.body);
    run.slots[static_cast<size_t>(Expression::Kind::Local)] = frame;
    run.levels -= level;
    --depth;
    if (flow != Flow::Return) run.returned = {};
    return flow != Flow::Fail;
}

bool call_native(Run& run, uint16_t index, std::span<const ScriptValue> arguments) {
    run.program.stack.top = run.top; // the host may call back
    Result<ScriptValue> result = index < script::BUILTIN_COUNT
                                     ? script::call_builtin(run.program, index, arguments)
                                     : run.host.call(static_cast<uint16_t>(index - script::BUILTIN_COUNT), arguments);
    if (!result) {
        run.error = std::move(result).error();
        return false;
    }
    run.returned = *std::move(result);
    return count_steps(run, 0); // what the call itself may have cost
}

// Leaves the result in run.returned.
bool call(Run& run, const ScriptValue& callee, ScriptValue* arguments, uint32_t level) {
    if (const ScriptFunction* function = callee.function()) return call_closure(run, *function, arguments, level);
    if (const std::optional<uint16_t> index = callee.native_index()) return call_native(run, *index, {arguments, run.top});
    return fail_run(run, "tried to call a {} value", script::type_name(callee));
}

const ScriptValue* evaluate_call(Run& run, const Expression& expression, ScriptValue&) {
    ScriptValue callee;
    const ScriptValue* found = evaluate(run, expression.operands[0], callee);
    if (!found) return nullptr;
    if (found->is_nil()) {
        return fail_run(run, "called {} but it doesn't exist", describe_callee(run, expression.operands[0]));
    }
    if (found != &callee) callee = *found;
    ScriptValue* const arguments = run.top;
    const bool done = push_arguments(run, expression) && count_steps(run, 1) && call(run, callee, arguments, expression.level);
    pop_slots(run, arguments);
    return done ? &run.returned : nullptr;
}

const ScriptValue* evaluate_method_call(Run& run, const Expression& expression, ScriptValue&) {
    ScriptValue* const arguments = run.top;
    if (run.end == run.top) return fail_run(run, "too many arguments");
    ScriptValue& self = *new (run.top++) ScriptValue;
    ScriptValue method;
    const auto find_method = [&] {
        const ScriptValue* object = evaluate(run, expression.operands[0], self);
        if (!object) return false;
        if (object != &self) self = *object;
        const ScriptValue& name = run.program.constants[expression.slot];
        const ScriptValue* found = read_field(run, self, name);
        if (!found) return false;
        method = *found;
        return !method.is_nil() || fail_run(run, "method {} doesn't exist", name.text());
    };
    const bool done = find_method() && push_arguments(run, expression) && count_steps(run, 1) &&
                      call(run, method, arguments, expression.level);
    pop_slots(run, arguments);
    return done ? &run.returned : nullptr;
}

// --- Tables ---

const ScriptValue* evaluate_table(Run& run, const Expression& expression, ScriptValue& scratch) {
    ScriptValue made = script::new_table();
    const std::vector<Expression>& operands = expression.operands;
    for (size_t i = 0; i < operands.size(); i += 2) {
        const Pair entry(run, operands[i], operands[i + 1]);
        if (!entry.right) return nullptr;
        Result<> stored = script::table_set(*made.table(), *entry.left, *entry.right);
        if (!stored) {
            run.error = std::move(stored).error();
            return nullptr;
        }
    }
    return give(scratch, std::move(made));
}

// --- Operators ---

const ScriptValue* evaluate_not(Run& run, const Expression& expression, ScriptValue& scratch) {
    ScriptValue held;
    const ScriptValue* operand = evaluate(run, expression.operands[0], held);
    return operand ? give(scratch, !operand->is_true()) : nullptr;
}

const ScriptValue* evaluate_negate(Run& run, const Expression& expression, ScriptValue& scratch) {
    ScriptValue held;
    const ScriptValue* operand = evaluate(run, expression.operands[0], held);
    if (!operand) return nullptr;
    const std::optional<double> number = script::to_number(*operand);
    return number ? give(scratch, -*number) : fail_run(run, "can't negate a {} value", script::type_name(*operand));
}

const ScriptValue* evaluate_length(Run& run, const Expression& expression, ScriptValue& scratch) {
    ScriptValue held;
    const ScriptValue* operand = evaluate(run, expression.operands[0], held);
    if (!operand) return nullptr;
    if (const ScriptTable* table = operand->table()) return give(scratch, table->array.size());
    if (const ScriptText* text = operand->shared_text()) return give(scratch, script::char_count(*text));
    return fail_run(run, "can't take the length of a {} value", script::type_name(*operand));
}

// The left value when its truth decides, else the right one.
template <bool deciding>
const ScriptValue* evaluate_logic(Run& run, const Expression& expression, ScriptValue& scratch) {
    ScriptValue held;
    const ScriptValue* left = evaluate(run, expression.operands[0], held);
    if (!left) return nullptr;
    if (left->is_true() != deciding) return evaluate(run, expression.operands[1], scratch);
    return left == &held ? give(scratch, std::move(held)) : left;
}

double add(double a, double b) { return a + b; }
double subtract(double a, double b) { return a - b; }
double multiply(double a, double b) { return a * b; }
double divide(double a, double b) { return a / b; }
double floor_divide(double a, double b) { return std::floor(a / b); }
double modulo(double a, double b) { return a - b * std::floor(a / b); }
double power(double a, double b) { return std::pow(a, b); }

template <double (*operate)(double, double)>
const ScriptValue* evaluate_arithmetic(Run& run, const Expression& expression, ScriptValue& scratch) {
    const Pair pair(run, expression.operands[0], expression.operands[1]);
    if (!pair.right) return nullptr;
    if (pair.left->is_number() && pair.right->is_number()) {
        return give(scratch, operate(pair.left->number(), pair.right->number()));
    }
    const std::optional<double> left = script::to_number(*pair.left), right = script::to_number(*pair.right);
    if (left && right) return give(scratch, operate(*left, *right));
    return fail_run(run, "can't do arithmetic on a {} and a {}", script::type_name(*pair.left), script::type_name(*pair.right));
}

const ScriptValue* evaluate_join(Run& run, const Expression& expression, ScriptValue& scratch) {
    constexpr size_t MAX_SIZE = 4096;
    const Pair pair(run, expression.operands[0], expression.operands[1]);
    if (!pair.right) return nullptr;
    std::string buffers[2];
    const auto can_join = [](const ScriptValue& value) { return value.is_string() || value.is_number(); };
    if (!can_join(*pair.left) || !can_join(*pair.right)) {
        return fail_run(run, "can't join a {} and a {} with '..'", script::type_name(*pair.left), script::type_name(*pair.right));
    }
    const std::string_view left = script::text_of(*pair.left, buffers[0]), right = script::text_of(*pair.right, buffers[1]);
    if (left.size() + right.size() > MAX_SIZE) return fail_run(run, "string too long");
    return give(scratch, script::join_texts(left, right));
}

template <bool wanted>
const ScriptValue* evaluate_equality(Run& run, const Expression& expression, ScriptValue& scratch) {
    const Pair pair(run, expression.operands[0], expression.operands[1]);
    return pair.right ? give(scratch, script::values_equal(*pair.left, *pair.right) == wanted) : nullptr;
}

template <class Compare>
const ScriptValue* evaluate_order(Run& run, const Expression& expression, ScriptValue& scratch) {
    const Pair pair(run, expression.operands[0], expression.operands[1]);
    if (!pair.right) return nullptr;
    if (pair.left->is_number() && pair.right->is_number()) {
        return give(scratch, Compare()(pair.left->number(), pair.right->number()));
    }
    if (pair.left->is_string() && pair.right->is_string()) {
        script::charge_text(std::min(pair.left->text().size(), pair.right->text().size()));
        return give(scratch, Compare()(pair.left->text(), pair.right->text()));
    }
    return fail_run(run, "can't compare a {} with a {}", script::type_name(*pair.left), script::type_name(*pair.right));
}

const Evaluate EVALUATE[] = { // in the order of Expression::Kind
    nullptr, nullptr, nullptr,
    evaluate_index, evaluate_call, evaluate_method_call, evaluate_table,
    evaluate_not, evaluate_negate, evaluate_length, evaluate_logic<false>, evaluate_logic<true>,
    evaluate_arithmetic<add>, evaluate_arithmetic<subtract>, evaluate_arithmetic<multiply>, evaluate_arithmetic<divide>,
    evaluate_arithmetic<floor_divide>, evaluate_arithmetic<modulo>, evaluate_arithmetic<power>, evaluate_join,
    evaluate_equality<true>, evaluate_equality<false>,
    evaluate_order<std::less<>>, evaluate_order<std::less_equal<>>, evaluate_order<std::greater<>>,
    evaluate_order<std::greater_equal<>>,
};

// --- Statements ---

using Execute = Flow (*)(Run& run, const Statement& statement);
extern const Execute EXECUTE[];

inline Flow run_block(Run& run, const ScriptBlock& block) {
    for (const Statement& statement : block) {
        run.at = &statement;
        if (!count_steps(run, statement.cost)) return Flow::Fail;
        const Flow flow = EXECUTE[static_cast<size_t>(statement.kind)](run, statement);
        if (flow != Flow::Next) return flow;
    }
    return Flow::Next;
}

inline bool store(Run& run, const Expression& expression, ScriptValue& target) {
    const ScriptValue* value = evaluate(run, expression, target);
    if (!value) return false;
    if (value != &target) target = *value;
    return true;
}

Flow run_local(Run& run, const Statement& statement) {
    ScriptValue extra;
    const size_t given = statement.expressions.size();
    for (size_t i = 0; i < std::max<size_t>(given, statement.count); ++i) {
        ScriptValue& target = i < statement.count ? run.local(statement.slot + static_cast<uint32_t>(i)) : extra;
        if (i >= given) {
            target = {};
        } else if (!store(run, statement.expressions[i], target)) {
            return Flow::Fail;
        }
    }
    return Flow::Next;
}

Flow run_set_local(Run& run, const Statement& statement) {
    return store(run, statement.expressions[0], run.local(statement.slot)) ? Flow::Next : Flow::Fail;
}

Flow run_set_global(Run& run, const Statement& statement) {
    return store(run, statement.expressions[0], run.global(statement.slot)) ? Flow::Next : Flow::Fail;
}

Flow store_field(Run& run, const Expression& object, const Expression& key, const ScriptValue& value) {
    const Pair pair(run, object, key);
    if (!pair.right) return Flow::Fail;
    ScriptTable* table = pair.left->table();
    if (!table) {
        return fail_run(run, "can't set field {} of a {} value", script::to_display_string(*pair.right),
                        script::type_name(*pair.left));
    }
    Result<> stored = script::table_set(*table, *pair.right, value);
    if (stored) return Flow::Next;
    run.error = std::move(stored).error();
    return Flow::Fail;
}

Flow run_set_field(Run& run, const Statement& statement) {
    const Expression& object = statement.expressions[1];
    const Expression& key = statement.expressions[2];
    ScriptValue held;
    const ScriptValue* value = evaluate(run, statement.expressions[0], held);
    if (!value) return Flow::Fail;
    if ((object.calls || key.calls) && value != &held) value = give(held, *value);
    return store_field(run, object, key, *value);
}

// All values first, then the targets from left to right.
Flow run_assign(Run& run, const Statement& statement) {
    const std::span<const Expression> targets(statement.expressions.data(), statement.count);
    const std::span<const Expression> expressions = std::span(statement.expressions).subspan(statement.count);
    ScriptValue* const values = run.top;
    if (static_cast<size_t>(run.end - run.top) < statement.expressions.size()) return fail_run(run, "too many values");
    Flow flow = Flow::Next;
    for (size_t i = 0; i < std::max(targets.size(), expressions.size()) && flow == Flow::Next; ++i) {
        ScriptValue& slot = *new (run.top++) ScriptValue;
        if (i < expressions.size() && !store(run, expressions[i], slot)) flow = Flow::Fail;
    }
    for (size_t i = 0; i < targets.size() && flow == Flow::Next; ++i) {
        const Expression& target = targets[i];
        if (target.kind == Expression::Kind::Index) {
            flow = store_field(run, target.operands[0], target.operands[1], values[i]);
        } else {
            run.slots[static_cast<size_t>(target.kind)][target.slot] = std::move(values[i]);
        }
    }
    pop_slots(run, values);
    return flow;
}

Flow run_call(Run& run, const Statement& statement) {
    return evaluate(run, statement.expressions[0], run.returned) ? Flow::Next : Flow::Fail;
}

// Fail, or Next for true and Break for false.
inline Flow test(Run& run, const Expression& condition) {
    ScriptValue held;
    const ScriptValue* value = evaluate(run, condition, held);
    return !value ? Flow::Fail : value->is_true() ? Flow::Next : Flow::Break;
}

Flow run_if(Run& run, const Statement& statement) {
    size_t clause = 0;
    for (; clause < statement.expressions.size(); ++clause) {
        const Flow met = test(run, statement.expressions[clause]);
        if (met == Flow::Fail) return met;
        if (met == Flow::Next) break;
    }
    return run_block(run, statement.blocks[clause]);
}

Flow run_while(Run& run, const Statement& statement) {
    for (;;) {
        const Flow met = test(run, statement.expressions[0]);
        if (met != Flow::Next) return met == Flow::Fail ? met : Flow::Next;
        if (!count_steps(run, statement.cost)) return Flow::Fail;
        const Flow flow = run_block(run, statement.blocks[0]);
        if (flow != Flow::Next) return flow == Flow::Break ? Flow::Next : flow;
    }
}

Flow run_repeat(Run& run, const Statement& statement) {
    for (;;) {
        if (!count_steps(run, statement.cost)) return Flow::Fail;
        const Flow flow = run_block(run, statement.blocks[0]);
        if (flow != Flow::Next) return flow == Flow::Break ? Flow::Next : flow;
        const Flow met = test(run, statement.expressions[0]);
        if (met != Flow::Break) return met;
    }
}

bool read_bound(Run& run, const Expression& expression, std::string_view label, double& bound) {
    ScriptValue held;
    const ScriptValue* value = evaluate(run, expression, held);
    if (!value) return false;
    const std::optional<double> number = script::to_number(*value);
    if (!number) return fail_run(run, "{} must be a number (got {})", label, script::type_name(*value));
    bound = *number;
    return true;
}

Flow run_for(Run& run, const Statement& statement) {
    const std::vector<Expression>& bounds = statement.expressions;
    double start = 0, limit = 0, step = 1;
    if (!read_bound(run, bounds[0], "for start", start) || !read_bound(run, bounds[1], "for limit", limit) ||
        (bounds.size() > 2 && !read_bound(run, bounds[2], "for step", step))) {
        return Flow::Fail;
    }
    if (step == 0) return fail_run(run, "for step is zero");

    ScriptValue& variable = run.local(statement.slot);
    for (double x = start; step > 0 ? x <= limit : step < 0 && x >= limit; x += step) {
        if (!count_steps(run, 1)) return Flow::Fail;
        variable = x;
        const Flow flow = run_block(run, statement.blocks[0]);
        if (flow != Flow::Next) return flow == Flow::Break ? Flow::Next : flow;
    }
    return Flow::Next;
}

template <bool include_hash>
Flow run_for_in(Run& run, const Statement& statement) {
    ScriptValue held;
    const ScriptValue* over = evaluate(run, statement.expressions[0], held);
    if (!over) return Flow::Fail;
    if (over->is_nil()) return fail_run(run, "{} over nil (the table doesn't exist)", include_hash ? "pairs" : "ipairs");
    if (!over->is_table()) return fail_run(run, "pairs over a {}", script::type_name(*over));

    const ScriptTable& table = *over->table();
    if (!count_steps(run, (include_hash ? table.size() : table.array.size()) / 32)) return Flow::Fail;
    for (ScriptPair& pair : script::table_pairs(table, include_hash)) {
        if (!count_steps(run, 1)) return Flow::Fail;
        run.local(statement.slot) = std::move(pair.key);
        if (statement.count == 2) run.local(statement.slot + 1) = std::move(pair.value);
        const Flow flow = run_block(run, statement.blocks[0]);
        if (flow != Flow::Next) return flow == Flow::Break ? Flow::Next : flow;
    }
    return Flow::Next;
}

Flow run_return(Run& run, const Statement& statement) {
    if (statement.expressions.empty()) {
        run.returned = {};
        return Flow::Return;
    }
    return store(run, statement.expressions[0], run.returned) ? Flow::Return : Flow::Fail;
}

Flow run_break(Run&, const Statement&) { return Flow::Break; }

Flow run_do(Run& run, const Statement& statement) { return run_block(run, statement.blocks[0]); }

const Execute EXECUTE[] = { // in the order of Statement::Kind
    run_local, run_set_local, run_set_global, run_set_field, run_assign, run_call, run_if, run_while, run_repeat, run_for,
    run_for_in<true>, run_for_in<false>, run_return, run_break, run_do,
};

// --- Runs ---

Run::Run(ScriptProgram& program, ScriptHost& host) : program(program), host(host) {
    ScriptStack& stack = program.stack;
    if (!stack.slots) {
        stack.slots.reset(static_cast<ScriptValue*>(std::malloc(STACK_SLOTS * sizeof(ScriptValue))));
        if (!stack.slots) throw std::bad_alloc();
        stack.top = stack.slots.get();
    }
    top = stack.top;
    end = stack.slots.get() + STACK_SLOTS;
    slots[0] = program.constants.data();
    slots[1] = top;
    slots[2] = program.global_values.data();
    meter.steps_left = static_cast<int32_t>(std::min<uint32_t>(program.step_limit, INT32_MAX) - program.step_count);
    script::thread_state.meter = &meter;
    script::thread_state.tables = &program.tables;
    script::count_bytes(0);
}

Run::~Run() {
    program.step_count = program.step_limit - static_cast<uint32_t>(meter.steps_left + meter.set_aside);
    if (at) program.current_line = at->line;
    script::thread_state.meter = outer_meter_;
    script::thread_state.tables = outer_tables_;
    script::count_bytes(0);
}

} // namespace

namespace script {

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
    Result<ScriptValue> result = call_value(program, callee, arguments, host);
    if (result || result.error().starts_with("line ")) return result;
    return fail("line {}: {}", program.current_line, result.error());
}

Result<ScriptValue> call_value(ScriptProgram& program, const ScriptValue& callee, std::span<const ScriptValue> arguments,
                               ScriptHost& host) {
    Run run(program, host);
    ScriptValue* const first = run.top;
    for (const ScriptValue& argument : arguments) new (run.top++) ScriptValue(argument);
    const bool done = call(run, callee, first, 0);
    pop_slots(run, first);
    if (!done) return std::unexpected(std::move(run.error));
    return std::move(run.returned);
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
