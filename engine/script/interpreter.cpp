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

enum class Flow : uint8_t { Fail, Next, Break, Return };

// What every function below may return when the run has failed.
struct Failed {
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

// Puts the value of an expression into a place, as the very last thing it does: the place may be a variable that the
// expression reads. False when the run has failed.
using Compute = bool (*)(Run& run, const Expression& expression, ScriptValue& place);
extern const Compute COMPUTE[];

inline bool is_slot(const Expression& expression) { return expression.kind <= Expression::Kind::Global; }

inline const ScriptValue& slot_of(const Run& run, const Expression& expression) {
    return run.slots[static_cast<size_t>(expression.kind)][expression.slot];
}

inline bool compute(Run& run, const Expression& expression, ScriptValue& place) {
    if (!is_slot(expression)) return COMPUTE[static_cast<size_t>(expression.kind)](run, expression, place);
    place = slot_of(run, expression);
    return true;
}

// The table that a variable holds, or null.
inline ScriptTable* table_in(const Run& run, const Expression& variable) {
    if (!is_slot(variable)) return nullptr;
    const ScriptValue& value = slot_of(run, variable);
    return value.is_table() ? value.table() : nullptr;
}

// Where the value of an expression stands already, or null: that of a variable, or what a table in a variable holds.
inline const ScriptValue* glance(const Run& run, const Expression& expression) {
    if (is_slot(expression)) return &slot_of(run, expression);
    if (expression.kind > Expression::Kind::Index) return nullptr;
    const Expression* const operands = expression.operands.data();
    ScriptTable* const table = table_in(run, operands[0]);
    if (!table || !is_slot(operands[1])) return nullptr;
    const ScriptValue& key = slot_of(run, operands[1]);
    if (expression.kind == Expression::Kind::Field) return script::field_at(*table, *key.shared_text(), expression.slot);
    return key.is_number() ? script::item_at(*table, key.number()) : nullptr;
}

// The value of an expression, where it stands already or in `held`; null when the run has failed. The next call may
// change what stands elsewhere.
inline const ScriptValue* evaluate(Run& run, const Expression& expression, ScriptValue& held) {
    if (const ScriptValue* value = glance(run, expression)) return value;
    return COMPUTE[static_cast<size_t>(expression.kind)](run, expression, held) ? &held : nullptr;
}

inline bool put(ScriptValue& place, ScriptValue value) {
    place = std::move(value);
    return true;
}

// Two operands, the left one kept through whatever the right one does.
struct Operands {
    ScriptValue held_left, held_right;
    const ScriptValue* left;
    const ScriptValue* right = nullptr; // null when the run has failed

    Operands(Run& run, const Expression& first, const Expression& second) : left(evaluate(run, first, held_left)) {
        if (!left) return;
        if (second.calls && left != &held_left) left = &(held_left = *left);
        right = evaluate(run, second, held_right);
    }
    explicit Operands(Run& run, const Expression& expression)
        : Operands(run, expression.operands[0], expression.operands[1]) {}
};

// --- Fields ---

bool read_field(Run& run, const ScriptValue& object, const ScriptValue& key, uint32_t& place_of_name, ScriptValue& place) {
    if (ScriptTable* table = object.table()) {
        const ScriptText* name = key.shared_text();
        const ScriptValue* value = name ? script::find_field(*table, *name, place_of_name) : &script::table_peek(*table, key);
        return put(place, value ? *value : ScriptValue());
    }
    if (object.is_nil()) return fail_run(run, "tried to read field {} of nil", script::to_display_string(key));
    return fail_run(run, "tried to read field {} of a {} value", script::to_display_string(key), script::type_name(object));
}

[[gnu::noinline]] bool compute_any_index(Run& run, const Expression& expression, ScriptValue& place) {
    const Operands operands(run, expression);
    return operands.right && read_field(run, *operands.left, *operands.right, expression.slot, place);
}

bool compute_index(Run& run, const Expression& expression, ScriptValue& place) {
    if (const ScriptValue* value = glance(run, expression)) return put(place, *value);
    return compute_any_index(run, expression, place);
}

// --- Calls ---

// The slots from `first` on are given up.
inline void pop_slots(Run& run, ScriptValue* first) {
    while (run.top != first) (--run.top)->~ScriptValue();
}

// Evaluates the arguments into the slots above the running function's.
inline bool push_arguments(Run& run, const Expression& call) {
    if (static_cast<size_t>(run.end - run.top) < call.operands.size()) return fail_run(run, "too many arguments");
    const Expression* const end = call.operands.data() + call.operands.size();
    for (const Expression* argument = call.operands.data() + 1; argument != end; ++argument) {
        if (!compute(run, *argument, *new (run.top++) ScriptValue)) return false;
    }
    return true;
}

inline Flow run_block(Run& run, const ScriptBlock& block);

// The arguments lie on top of the stack and become the function's first slots. The result is in run.returned.
bool call_closure(Run& run, const ScriptFunction& function, ScriptValue* arguments, uint32_t level) {
    uint32_t& depth = run.program.call_depth;
    if (depth == MAX_CALL_DEPTH || run.levels + level > MAX_LEVELS || run.end - arguments < function.slot_count) {
        return fail_run(run, "too many nested calls in {} (endless recursion?)", function.name);
    }
    if (function.slot_count >= 64 && !count_steps(run, function.slot_count / 64u)) return false;
    if (run.top > arguments + function.parameter_count) pop_slots(run, arguments + function.parameter_count);
    while (run.top != arguments + function.slot_count) new (run.top++) ScriptValue;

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

bool call_native(Run& run, const ScriptValue& callee, std::span<const ScriptValue> arguments) {
    if (!callee.native_index()) return fail_run(run, "tried to call a {} value", script::type_name(callee));
    const uint16_t index = *callee.native_index();
    run.program.stack.top = run.top; // the host may call back
    Result<ScriptValue> result = index < script::BUILTIN_COUNT
                                     ? script::call_builtin(run.program, index, arguments)
                                     : run.host.call(static_cast<uint16_t>(index - script::BUILTIN_COUNT), arguments);
    if (!result) return fail_run(run, "{}", result.error());
    run.returned = *std::move(result);
    return count_steps(run, 0); // what the call itself may have cost
}

// The callee's arguments lie on the stack from `arguments` on, some of them already.
inline bool finish_call(Run& run, const Expression& call, const ScriptValue& callee, const ScriptFunction* function,
                        ScriptValue* arguments, ScriptValue& place) {
    const bool done = push_arguments(run, call) && count_steps(run, 1) &&
                      (function ? call_closure(run, *function, arguments, call.level)
                                : call_native(run, callee, {arguments, run.top}));
    pop_slots(run, arguments);
    if (done) place = std::move(run.returned);
    return done;
}

// What an error calls the thing that was called.
std::string describe_callee(const Run& run, const Expression& callee) {
    if (callee.kind == Expression::Kind::Global) {
        const auto& globals = run.program.globals;
        const auto named = std::ranges::find_if(globals, [&](const auto& global) { return global.second == callee.slot; });
        return "'" + named->first + "'";
    }
    if (callee.kind != Expression::Kind::Field && callee.kind != Expression::Kind::Index) return "a function";
    const Expression& key = callee.operands[1];
    if (key.kind != Expression::Kind::Constant) return "a table field";
    return "'" + script::to_display_string(slot_of(run, key)) + "'";
}

bool compute_call(Run& run, const Expression& expression, ScriptValue& place) {
    ScriptValue held;
    const ScriptValue* callee = evaluate(run, expression.operands.front(), held);
    if (!callee) return false;
    // Functions live as long as the program; anything else is kept while the arguments are evaluated.
    const ScriptFunction* function = callee->function();
    if (!function && callee != &held) callee = &(held = *callee);
    if (callee->is_nil()) {
        return fail_run(run, "called {} but it doesn't exist", describe_callee(run, expression.operands.front()));
    }
    return finish_call(run, expression, *callee, function, run.top, place);
}

// The object is the first argument.
bool compute_method_call(Run& run, const Expression& expression, ScriptValue& place) {
    if (run.top == run.end) return fail_run(run, "too many arguments");
    ScriptValue& self = *new (run.top++) ScriptValue;
    const ScriptValue& name = run.program.constants[expression.slot];
    ScriptValue method;
    uint32_t place_of_name = 0;
    if (compute(run, expression.operands.front(), self) && read_field(run, self, name, place_of_name, method)) {
        if (!method.is_nil()) return finish_call(run, expression, method, method.function(), &self, place);
        fail_run(run, "method {} doesn't exist", name.text());
    }
    pop_slots(run, &self);
    return false;
}

// --- Tables ---

bool compute_table(Run& run, const Expression& expression, ScriptValue& place) {
    ScriptValue made = script::new_table();
    const std::vector<Expression>& operands = expression.operands; // keys and values in turn
    for (size_t i = 0; i < operands.size(); i += 2) {
        const Operands entry(run, operands[i], operands[i + 1]);
        if (!entry.right) return false;
        Result<> stored = script::table_set(*made.table(), *entry.left, *entry.right);
        if (!stored) return fail_run(run, "{}", stored.error());
    }
    place = std::move(made);
    return true;
}

// --- Operators ---

bool compute_not(Run& run, const Expression& expression, ScriptValue& place) {
    ScriptValue held;
    const ScriptValue* operand = evaluate(run, expression.operands[0], held);
    return operand && put(place, !operand->is_true());
}

bool compute_negate(Run& run, const Expression& expression, ScriptValue& place) {
    ScriptValue held;
    const ScriptValue* operand = evaluate(run, expression.operands[0], held);
    if (!operand) return false;
    const std::optional<double> number = script::to_number(*operand);
    return number ? put(place, -*number) : fail_run(run, "can't negate a {} value", script::type_name(*operand));
}

bool compute_length(Run& run, const Expression& expression, ScriptValue& place) {
    ScriptValue held;
    const ScriptValue* operand = evaluate(run, expression.operands[0], held);
    if (!operand) return false;
    if (const ScriptTable* table = operand->table()) return put(place, table->array.size());
    if (const ScriptText* text = operand->shared_text()) return put(place, script::char_count(*text));
    return fail_run(run, "can't take the length of a {} value", script::type_name(*operand));
}

// The left value when its truth decides, else the right one.
template <bool deciding>
bool compute_logic(Run& run, const Expression& expression, ScriptValue& place) {
    ScriptValue held;
    const ScriptValue* left = evaluate(run, expression.operands[0], held);
    if (!left) return false;
    return left->is_true() == deciding ? put(place, *left) : compute(run, expression.operands[1], place);
}

double add(double a, double b) { return a + b; }
double subtract(double a, double b) { return a - b; }
double multiply(double a, double b) { return a * b; }
double divide(double a, double b) { return a / b; }
double floor_divide(double a, double b) { return std::floor(a / b); }
double modulo(double a, double b) { return a - b * std::floor(a / b); }
double power(double a, double b) { return std::pow(a, b); }

using Arithmetic = double(double, double);

// A text that holds a number counts as one.
[[gnu::noinline]] bool compute_from_texts(Run& run, const ScriptValue& a, const ScriptValue& b, Arithmetic operate,
                                          ScriptValue& place) {
    const std::optional<double> left = script::to_number(a), right = script::to_number(b);
    if (left && right) return put(place, operate(*left, *right));
    return fail_run(run, "can't do arithmetic on a {} and a {}", script::type_name(a), script::type_name(b));
}

template <Arithmetic operate>
[[gnu::noinline]] bool compute_from_parts(Run& run, const Expression& expression, ScriptValue& place) {
    const Operands operands(run, expression);
    if (!operands.right) return false;
    const ScriptValue& left = *operands.left;
    const ScriptValue& right = *operands.right;
    if (left.is_number() && right.is_number()) return put(place, operate(left.number(), right.number()));
    return compute_from_texts(run, left, right, operate, place);
}

template <Arithmetic operate>
bool compute_arithmetic(Run& run, const Expression& expression, ScriptValue& place) {
    const Expression* const operands = expression.operands.data();
    if (is_slot(operands[0]) && is_slot(operands[1])) {
        const ScriptValue& left = slot_of(run, operands[0]);
        const ScriptValue& right = slot_of(run, operands[1]);
        if (left.is_number() && right.is_number()) return put(place, operate(left.number(), right.number()));
    }
    return compute_from_parts<operate>(run, expression, place);
}

bool compute_join(Run& run, const Expression& expression, ScriptValue& place) {
    constexpr size_t MAX_SIZE = 4096;
    const Operands operands(run, expression);
    if (!operands.right) return false;
    const ScriptValue& left = *operands.left;
    const ScriptValue& right = *operands.right;
    const auto can_join = [](const ScriptValue& value) { return value.is_string() || value.is_number(); };
    if (!can_join(left) || !can_join(right)) {
        return fail_run(run, "can't join a {} and a {} with '..'", script::type_name(left), script::type_name(right));
    }
    std::string buffers[2];
    const std::string_view texts[2] = {script::text_of(left, buffers[0]), script::text_of(right, buffers[1])};
    if (texts[0].size() + texts[1].size() > MAX_SIZE) return fail_run(run, "string too long");
    return put(place, script::join_texts(texts[0], texts[1]));
}

template <bool wanted>
bool compute_equality(Run& run, const Expression& expression, ScriptValue& place) {
    const Operands operands(run, expression);
    return operands.right && put(place, script::values_equal(*operands.left, *operands.right) == wanted);
}

template <class Compare>
bool compute_order(Run& run, const Expression& expression, ScriptValue& place) {
    const Operands operands(run, expression);
    if (!operands.right) return false;
    const ScriptValue& left = *operands.left;
    const ScriptValue& right = *operands.right;
    if (left.is_number() && right.is_number()) return put(place, Compare()(left.number(), right.number()));
    if (left.is_string() && right.is_string()) {
        script::charge_text(std::min(left.text().size(), right.text().size()));
        return put(place, Compare()(left.text(), right.text()));
    }
    return fail_run(run, "can't compare a {} with a {}", script::type_name(left), script::type_name(right));
}

const Compute COMPUTE[] = { // in the order of Expression::Kind
    nullptr, nullptr, nullptr,
    compute_index, compute_index, compute_call, compute_method_call, compute_table,
    compute_not, compute_negate, compute_length, compute_logic<false>, compute_logic<true>,
    compute_arithmetic<add>, compute_arithmetic<subtract>, compute_arithmetic<multiply>, compute_arithmetic<divide>,
    compute_arithmetic<floor_divide>, compute_arithmetic<modulo>, compute_arithmetic<power>, compute_join,
    compute_equality<true>, compute_equality<false>,
    compute_order<std::less<>>, compute_order<std::less_equal<>>, compute_order<std::greater<>>,
    compute_order<std::greater_equal<>>,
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

inline Flow next_if(bool done) { return static_cast<Flow>(done); }

// A loop goes on; so does what follows it after a break.
inline Flow after_loop(Flow flow) { return flow == Flow::Break ? Flow::Next : flow; }

Flow run_local(Run& run, const Statement& statement) {
    ScriptValue extra;
    const size_t given = statement.expressions.size();
    for (size_t i = 0; i < std::max<size_t>(given, statement.count); ++i) {
        ScriptValue& target = i < statement.count ? run.local(statement.slot + static_cast<uint32_t>(i)) : extra;
        if (i >= given) {
            target = {};
        } else if (!compute(run, statement.expressions[i], target)) {
            return Flow::Fail;
        }
    }
    return Flow::Next;
}

Flow run_set_local(Run& run, const Statement& statement) {
    return next_if(compute(run, statement.expressions.front(), run.local(statement.slot)));
}

Flow run_set_global(Run& run, const Statement& statement) {
    return next_if(compute(run, statement.expressions.front(), run.global(statement.slot)));
}

bool store_field(Run& run, const Expression& object, const Expression& key, const ScriptValue& value) {
    const Operands operands(run, object, key);
    if (!operands.right) return false;
    if (ScriptTable* table = operands.left->table()) {
        Result<> stored = script::table_set(*table, *operands.right, value);
        return stored || fail_run(run, "{}", stored.error());
    }
    return fail_run(run, "can't set field {} of a {} value", script::to_display_string(*operands.right),
                    script::type_name(*operands.left));
}

[[gnu::noinline]] Flow run_set_any_index(Run& run, const Statement& statement) {
    const Expression* const expressions = statement.expressions.data(); // value, object, key
    ScriptValue held;
    const ScriptValue* value = evaluate(run, expressions[0], held);
    if (!value) return Flow::Fail;
    if (value != &held && (expressions[1].calls || expressions[2].calls)) value = &(held = *value);
    return next_if(store_field(run, expressions[1], expressions[2], *value));
}

Flow run_set_field(Run& run, const Statement& statement) {
    const Expression* const expressions = statement.expressions.data();
    ScriptTable* const table = expressions[0].calls ? nullptr : table_in(run, expressions[1]);
    if (!table) return run_set_any_index(run, statement);
    // Nothing can move the field while its value is computed, so that goes right in.
    const ScriptText& name = *slot_of(run, expressions[2]).shared_text();
    ScriptValue* field = script::field_at(*table, name, statement.slot);
    if (!field) field = script::find_field(*table, name, statement.slot);
    if (!field) return run_set_any_index(run, statement);
    if (!compute(run, expressions[0], *field)) return Flow::Fail;
    if (!field->is_nil()) return Flow::Next;
    script::table_set(*table, slot_of(run, expressions[2]), {}).value(); // which removes the entry
    return Flow::Next;
}

// All values first, then the targets from left to right.
Flow run_assign(Run& run, const Statement& statement) {
    const std::span targets = std::span(statement.expressions).first(statement.count);
    const std::span expressions = std::span(statement.expressions).subspan(statement.count);
    ScriptValue* const values = run.top;
    if (static_cast<size_t>(run.end - run.top) < statement.expressions.size()) return fail_run(run, "too many values");
    bool done = true;
    for (size_t i = 0; i < std::max(targets.size(), expressions.size()) && done; ++i) {
        ScriptValue& value = *new (run.top++) ScriptValue;
        if (i < expressions.size()) done = compute(run, expressions[i], value);
    }
    for (size_t i = 0; i < targets.size() && done; ++i) {
        const Expression& target = targets[i];
        if (is_slot(target)) {
            run.slots[static_cast<size_t>(target.kind)][target.slot] = std::move(values[i]);
        } else {
            done = store_field(run, target.operands[0], target.operands[1], values[i]);
        }
    }
    pop_slots(run, values);
    return next_if(done);
}

Flow run_call(Run& run, const Statement& statement) {
    return next_if(compute(run, statement.expressions.front(), run.returned));
}

// Next when the condition is true, Break when it is false.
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
        const Flow met = test(run, statement.expressions.front());
        if (met != Flow::Next) return after_loop(met);
        if (!count_steps(run, statement.cost)) return Flow::Fail;
        const Flow flow = run_block(run, statement.blocks.front());
        if (flow != Flow::Next) return after_loop(flow);
    }
}

Flow run_repeat(Run& run, const Statement& statement) {
    for (;;) {
        if (!count_steps(run, statement.cost)) return Flow::Fail;
        const Flow flow = run_block(run, statement.blocks.front());
        if (flow != Flow::Next) return after_loop(flow);
        const Flow met = test(run, statement.expressions.front());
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

template <bool rising>
Flow run_range(Run& run, const Statement& statement, double start, double limit, double step) {
    ScriptValue& variable = run.local(statement.slot);
    const ScriptBlock& body = statement.blocks.front();
    for (double x = start; rising ? x <= limit : x >= limit; x += step) {
        if (!count_steps(run, 1)) return Flow::Fail;
        variable = x;
        const Flow flow = run_block(run, body);
        if (flow != Flow::Next) return after_loop(flow);
    }
    return Flow::Next;
}

Flow run_for(Run& run, const Statement& statement) {
    const std::vector<Expression>& bounds = statement.expressions;
    double start = 0, limit = 0, step = 1;
    if (!read_bound(run, bounds[0], "for start", start) || !read_bound(run, bounds[1], "for limit", limit) ||
        (bounds.size() > 2 && !read_bound(run, bounds[2], "for step", step))) {
        return Flow::Fail;
    }
    if (step == 0) return fail_run(run, "for step is zero");

    if (step > 0) return run_range<true>(run, statement, start, limit, step);
    return step < 0 ? run_range<false>(run, statement, start, limit, step) : Flow::Next; // NaN never begins
}

template <bool include_hash>
Flow run_for_in(Run& run, const Statement& statement) {
    ScriptValue held;
    const ScriptValue* over = evaluate(run, statement.expressions.front(), held);
    if (!over) return Flow::Fail;
    if (over->is_nil()) return fail_run(run, "{} over nil (the table doesn't exist)", include_hash ? "pairs" : "ipairs");
    if (!over->is_table()) return fail_run(run, "pairs over a {}", script::type_name(*over));

    const ScriptTable& table = *over->table();
    if (!count_steps(run, (include_hash ? table.size() : table.array.size()) / 32)) return Flow::Fail;
    for (ScriptPair& pair : script::table_pairs(table, include_hash)) {
        if (!count_steps(run, 1)) return Flow::Fail;
        run.local(statement.slot) = std::move(pair.key);
        if (statement.count == 2) run.local(statement.slot + 1) = std::move(pair.value);
        const Flow flow = run_block(run, statement.blocks.front());
        if (flow != Flow::Next) return after_loop(flow);
    }
    return Flow::Next;
}

Flow run_return(Run& run, const Statement& statement) {
    if (statement.expressions.empty()) {
        run.returned = {};
        return Flow::Return;
    }
    return compute(run, statement.expressions.front(), run.returned) ? Flow::Return : Flow::Fail;
}

Flow run_break(Run&, const Statement&) { return Flow::Break; }

Flow run_do(Run& run, const Statement& statement) { return run_block(run, statement.blocks.front()); }

const Execute EXECUTE[] = { // in the order of Statement::Kind
    run_local, run_set_local, run_set_global, run_set_field, run_set_any_index,
    run_assign, run_call, run_if, run_while, run_repeat, run_for,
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
    const bool done = callee.function() ? call_closure(run, *callee.function(), first, 0)
                                        : call_native(run, callee, {first, run.top});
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
