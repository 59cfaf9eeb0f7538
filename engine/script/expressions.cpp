/*
 * Evaluates the expressions of a running script. EVALUATE gives the function for an expression's
 * kind; it evaluates the operands, often by recursion, and returns a Word. Arguments and locals
 * share one stack, on which a called function's frame begins at its first argument. NO_VALUE means
 * that the run has failed: it is passed up at once, after the slots pushed for the call are
 * popped. Several functions try a short way for operands that lie in slots and leave the rest to a
 * general one.
 */
#include "engine/script/builtins.h"
#include "engine/base/table.h"
#include "engine/script/operators.h"

namespace script {

namespace {

// Of script functions: call_closure refuses another call while this many are running.
constexpr uint32_t MAX_CALL_DEPTH = 120;
// Of the evaluator's own recursion, in all running functions together: the thread's stack must hold it.
constexpr uint32_t MAX_LEVELS = 6000;
// A function with more locals costs further steps at each call.
constexpr ptrdiff_t SLOTS_PER_STEP = 64;

// --- Fields ---

// `place` is where the table may have the field.
Word read_field(Run& run, const ScriptValue& object, const ScriptValue& key, uint32_t& place) {
    if (ScriptTable* table = object.table()) {
        // Only a string key uses `place`. A field that the table lacks reads as nil, not as an
        // error.
        const ScriptValue* value = key.is_string() ? find_field(*table, key, place) : &table_peek(*table, key);
        return value ? value->copy_word() : ScriptValue::NIL;
    }
    if (object.is_nil()) return fail_run(run, "tried to read field {} of nil", to_display_string(key));
    return fail_run(run, "tried to read field {} of a {} value", to_display_string(key), type_name(object));
}

[[gnu::noinline]] Word evaluate_any_index(Run& run, const Expression& expression) {
    ScriptValue object, key;
    const bool done = evaluate(run, expression.operands[0], object) && evaluate(run, expression.operands[1], key);
    // The expression's slot serves here as the remembered place of the field. The object's type is
    // checked only now, so the key has been evaluated even if the object is nil.
    return done ? read_field(run, object, key, expression.slot) : ScriptValue::NO_VALUE;
}

Word evaluate_field(Run& run, const Expression& expression) {
    const Expression* const operands = expression.operands.data();
    if (ScriptTable* table = table_in(run, operands[0])) {
        // The key is read without asking is_slot, so a Field expression must have a key that lies
        // in a slot.
        const ScriptValue* value = field_at(*table, slot_of(run, operands[1]), expression.slot);
        if (value) return value->copy_word();
    }
    // Starts over from the operands, so the short way above must not have changed anything.
    return evaluate_any_index(run, expression);
}

Word evaluate_index(Run& run, const Expression& expression) {
    const Expression* const operands = expression.operands.data();
    ScriptTable* const table = table_in(run, operands[0]);
    // The short way is for numeric keys that already lie in a slot. If item_at finds nothing, the
    // general way decides whether the field exists elsewhere or is nil.
    if (table && is_slot(operands[1]) && slot_of(run, operands[1]).is_number()) {
        const ScriptValue* value = item_at(*table, slot_of(run, operands[1]).number());
        if (value) return value->copy_word();
    }
    return evaluate_any_index(run, expression);
}

// --- Calls ---

// Evaluates the arguments into the slots above the running function's.
inline bool push_arguments(Run& run, const Expression& call) {
    // Operand 0 is the called function or the method's object, so the arguments begin at 1.
    const Expression* const end = call.operands.data() + call.operands.size();
    for (const Expression* argument = call.operands.data() + 1; argument != end; ++argument) {
        const Word word = evaluate(run, *argument);
        // What was pushed so far stays on the stack; prepare_call pops it.
        if (word == ScriptValue::NO_VALUE) return false;
        push_slot(run, word);
    }
    return true;
}

// The arguments lie on top of the stack. They become the function's first slots and are gone afterwards.
Word call_closure(Run& run, const ScriptFunction& function, ScriptValue* arguments, uint32_t level) {
    const ptrdiff_t slot_count = function.slot_count;
    // Adds this call's level to those of the calls already running, so that deep expressions and
    // deep calls draw on one limit.
    const uint32_t levels = run.levels + level;
    // The room for all slots is checked before any is pushed, so the pushes below need no check.
    if (run.depth == MAX_CALL_DEPTH || levels > MAX_LEVELS || run.end - arguments < slot_count) {
        pop_slots(run, arguments);
        return fail_run(run, "too many nested calls in {} (endless recursion?)", function.name);
    }
    // 200 slots cost 200 / 64 = 3 steps; below 64 there is no charge.
    if (slot_count >= SLOTS_PER_STEP && !count_steps(run, static_cast<size_t>(slot_count / SLOTS_PER_STEP))) {
        pop_slots(run, arguments);
        return ScriptValue::NO_VALUE;
    }
    // Surplus arguments must go, or they would show up as the values of other locals. Then nil
    // fills missing parameters and the rest: a function of two parameters called with one argument
    // finds nil in the second.
    if (run.top > arguments + function.parameter_count) pop_slots(run, arguments + function.parameter_count);
    while (run.top != arguments + slot_count) push_slot(run, ScriptValue::NIL);

    ++run.depth;
    run.levels = levels;
    // From here on the body's locals are counted from the arguments. The caller's frame is put
    // back on every outcome, since failure comes back as a Flow too.
    ScriptValue* const frame = std::exchange(run.locals(), arguments);
    const Flow flow = run_block(run, function.body);
    run.locals() = frame;
    run.levels = levels - level;
    --run.depth;
    pop_slots(run, arguments);
    // The returned value lies outside the stack and so survives the popping. A body that ends
    // without a return gives nil.
    if (flow == Flow::Return) return run.returned;
    return flow == Flow::Fail ? ScriptValue::NO_VALUE : ScriptValue::NIL;
}

Word call_native(Run& run, const ScriptValue& callee, std::span<const ScriptValue> arguments) {
    // Whatever is neither a script function nor a native one ends up here.
    if (!callee.native_index()) return fail_run(run, "tried to call a {} value", type_name(callee));
    const uint16_t index = *callee.native_index();
    run.program.stack.top = run.top; // the host may call back
    run.program.call_depth = run.depth;
    // The host counts its own functions from 0: with 27 builtins, index 27 is the host's function
    // 0.
    Result<ScriptValue> result = index < BUILTIN_COUNT
                                     ? call_builtin(run.program, index, arguments)
                                     : run.host.call(static_cast<uint16_t>(index - BUILTIN_COUNT), arguments);
    if (!result) return fail_run(run, "{}", result.error());
    return count_steps(run, 0) ? result->take_word() : ScriptValue::NO_VALUE; // what the call itself may have cost
}

// What an error calls the thing that was called.
std::string describe_callee(const Run& run, const Expression& callee) {
    if (callee.kind == Expression::Kind::Global) {
        const auto& globals = run.program.globals;
        // Globals are stored by name, so finding the name of a slot means a search through them.
        // This runs only for an error.
        const auto named =
            std::ranges::find_if(globals, [&](const auto& global) { return global.second == callee.slot; });
        return "'" + named->first + "'";
    }
    if (callee.kind != Expression::Kind::Field && callee.kind != Expression::Kind::Index) return "a function";
    const Expression& key = callee.operands[1];
    // A computed key isn't evaluated again for the message.
    if (key.kind != Expression::Kind::Constant) return "a table field";
    return "'" + to_display_string(slot_of(run, key)) + "'";
}

// Evaluates the arguments onto the stack, where `first` stands already if it is below the top, and counts the call.
inline bool prepare_call(Run& run, const Expression& call, ScriptValue* first) {
    if (push_arguments(run, call) && count_steps(run, 1)) return true;
    // In a method call `first` is the object's slot, so the object goes too.
    pop_slots(run, first);
    return false;
}

[[gnu::noinline]] Word call_any(Run& run, const Expression& expression) {
    // Holds the callee while the arguments are evaluated, as these may assign to the variable or
    // field it came from.
    ScriptValue callee;
    if (!evaluate(run, expression.operands.front(), callee)) return ScriptValue::NO_VALUE;
    // Comes before the arguments, so they aren't evaluated for a function that doesn't exist.
    if (callee.is_nil()) {
        return fail_run(run, "called {} but it doesn't exist", describe_callee(run, expression.operands.front()));
    }
    ScriptValue* const arguments = run.top;
    if (!prepare_call(run, expression, arguments)) return ScriptValue::NO_VALUE;
    return call_pushed(run, callee, arguments, expression.level);
}

// The function lives as long as the program, whatever happens to the variable that holds it.
[[gnu::noinline]] Word call_known(Run& run, const Expression& expression, const ScriptFunction& function) {
    // The top before anything is pushed is where the first argument will lie.
    ScriptValue* const arguments = run.top;
    if (!prepare_call(run, expression, arguments)) return ScriptValue::NO_VALUE;
    return call_closure(run, function, arguments, expression.level);
}

Word evaluate_call(Run& run, const Expression& expression) {
    const Expression& callee = expression.operands.front();
    // Only a script function that lies in a slot takes the short way; natives, fields and computed
    // callees go through call_any.
    if (!is_slot(callee) || !slot_of(run, callee).is_function()) return call_any(run, expression);
    return call_known(run, expression, static_cast<ScriptFunction&>(slot_of(run, callee).shared()));
}

// The object is the first argument.
Word evaluate_method_call(Run& run, const Expression& expression) {
    const Word object = evaluate(run, expression.operands.front());
    if (object == ScriptValue::NO_VALUE) return object;
    // For obj:f(1) the stack gets obj and then 1, so obj becomes the function's first parameter.
    ScriptValue* const self = run.top;
    push_slot(run, object);

    const ScriptValue& name = run.program.constants[expression.slot];
    // The expression's slot already holds the index of the name, so the search has no remembered
    // place to start from.
    uint32_t place = 0;
    ScriptValue method;
    Word word = read_field(run, *self, name, place);
    if (word == ScriptValue::NIL) word = fail_run(run, "method {} doesn't exist", name.text());
    if (word == ScriptValue::NO_VALUE) {
        pop_slots(run, self);
        return word;
    }
    // From here `method` holds the function, even if an argument's evaluation replaces the field.
    method.put_word(word);
    if (!prepare_call(run, expression, self)) return ScriptValue::NO_VALUE;
    return call_pushed(run, method, self, expression.level);
}

// --- Tables ---

Word evaluate_table(Run& run, const Expression& expression) {
    // Held by a local value, so a failure halfway releases the unfinished table.
    ScriptValue made = new_table();
    const std::vector<Expression>& operands = expression.operands; // keys and values in turn
    if (!operands.empty() && operands[0].kind == Expression::Kind::Constant) { // the first is mostly like the others
        if (slot_of(run, operands[0]).is_number()) {
            // Half of the operands are values: three items make six operands and reserve room for
            // three. A wrong guess costs only memory, as table_set decides where each value goes.
            made.table()->array.reserve(operands.size() / 2);
        } else {
            made.table()->entries.reserve(operands.size() / 2);
        }
    }
    for (size_t i = 0; i < operands.size(); i += 2) {
        ScriptValue key, value;
        if (!evaluate(run, operands[i], key) || !evaluate(run, operands[i + 1], value)) return ScriptValue::NO_VALUE;
        const Result<> stored = table_set(*made.table(), key, std::move(value));
        if (!stored) return fail_run(run, "{}", stored.error());
    }
    return made.take_word();
}

// --- Operators ---

Word evaluate_not(Run& run, const Expression& expression) {
    ScriptValue operand;
    if (!evaluate(run, expression.operands[0], operand)) return ScriptValue::NO_VALUE;
    return boolean_word(!operand.is_true());
}

Word evaluate_negate(Run& run, const Expression& expression) {
    ScriptValue operand;
    if (!evaluate(run, expression.operands[0], operand)) return ScriptValue::NO_VALUE;
    // Takes whatever to_number can convert, not only numbers.
    if (const std::optional<double> number = to_number(operand)) return number_word(-*number);
    return fail_run(run, "can't negate a {} value", type_name(operand));
}

Word evaluate_length(Run& run, const Expression& expression) {
    ScriptValue operand;
    if (!evaluate(run, expression.operands[0], operand)) return ScriptValue::NO_VALUE;
    // Counts the array part alone; values under other keys don't add to it. Strings are measured
    // in characters.
    if (const ScriptTable* table = operand.table()) return number_word(static_cast<double>(table->array.size()));
    if (const ScriptText* text = operand.shared_text()) return number_word(static_cast<double>(char_count(*text)));
    return fail_run(run, "can't take the length of a {} value", type_name(operand));
}

// The left value when its truth decides, else the right one.
template <bool deciding>
Word evaluate_logic(Run& run, const Expression& expression) {
    const Word left = evaluate(run, expression.operands[0]);
    // "or" is decided by true and "and" by false: `false and f()` gives false without calling f,
    // while `false or 5` goes on to 5.
    if (left == ScriptValue::NO_VALUE || ScriptValue::is_true(left) == deciding) return left;
    // The word holds its own share of the value, which must be given up because nobody receives
    // it.
    ScriptValue::drop(left);
    return evaluate(run, expression.operands[1]);
}

template <class Operate>
Word evaluate_operator(Run& run, const Expression& expression) {
    const Expression* const operands = expression.operands.data();
    double left, right;
    // `left` and `right` have values only if this succeeds; otherwise the operands are handled
    // from the start.
    if (read_numbers(run, operands, left, right)) return Operate::numbers(left, right);
    return operate_at_a_glance<Operate>(run, operands);
}

Word evaluate_join(Run& run, const Expression& expression) {
    constexpr size_t MAX_SIZE = 4096;
    ScriptValue left, right;
    if (!evaluate(run, expression.operands[0], left)) return ScriptValue::NO_VALUE;
    if (!evaluate(run, expression.operands[1], right)) return ScriptValue::NO_VALUE;
    const auto can_join = [](const ScriptValue& value) { return value.is_string() || value.is_number(); };
    // Both sides have been evaluated by now, so calls on the right run even when the left can't be
    // joined.
    if (!can_join(left) || !can_join(right)) {
        return fail_run(run, "can't join a {} and a {} with '..'", type_name(left), type_name(right));
    }
    // One for each side, since a number's text may lie in its buffer and both texts are needed at
    // once.
    std::string buffers[2];
    const std::string_view texts[2] = {text_of(left, buffers[0]), text_of(right, buffers[1])};
    // The limit counts bytes: 4096 together still pass.
    if (texts[0].size() + texts[1].size() > MAX_SIZE) return fail_run(run, "string too long");
    return join_texts(texts[0], texts[1]).take_word();
}

} // namespace

// The callee must be held by the caller until the return. Either way the stack ends at
// `arguments`: call_closure pops for itself, and for a native the result is taken before its
// arguments go.
Word call_pushed(Run& run, const ScriptValue& callee, ScriptValue* arguments, uint32_t level) {
    if (callee.is_function()) return call_closure(run, *callee.function(), arguments, level);
    const Word result = call_native(run, callee, {arguments, run.top});
    pop_slots(run, arguments);
    return result;
}

// Constants, locals and globals have no function: they are read straight from their slots, so
// callers must sort them out before looking here.
const std::array<Evaluate, EXPRESSION_KINDS> EVALUATE = table_by_kind<Expression::Kind::GreaterEqual, Evaluate>({
    {Expression::Kind::Constant, nullptr},
    {Expression::Kind::Local, nullptr},
    {Expression::Kind::Global, nullptr},
    {Expression::Kind::Field, evaluate_field},
    {Expression::Kind::Index, evaluate_index},
    {Expression::Kind::Call, evaluate_call},
    {Expression::Kind::MethodCall, evaluate_method_call},
    {Expression::Kind::Table, evaluate_table},
    {Expression::Kind::Not, evaluate_not},
    {Expression::Kind::Negate, evaluate_negate},
    {Expression::Kind::Length, evaluate_length},
    {Expression::Kind::And, evaluate_logic<false>},
    {Expression::Kind::Or, evaluate_logic<true>},
    {Expression::Kind::Add, evaluate_operator<Arithmetic<add>>},
    {Expression::Kind::Subtract, evaluate_operator<Arithmetic<subtract>>},
    {Expression::Kind::Multiply, evaluate_operator<Arithmetic<multiply>>},
    {Expression::Kind::Divide, evaluate_operator<Arithmetic<divide>>},
    {Expression::Kind::FloorDivide, evaluate_operator<Arithmetic<floor_divide>>},
    {Expression::Kind::Modulo, evaluate_operator<Arithmetic<modulo>>},
    {Expression::Kind::Power, evaluate_operator<Arithmetic<power>>},
    {Expression::Kind::Join, evaluate_join},
    {Expression::Kind::Equal, evaluate_operator<Equality<true>>},
    {Expression::Kind::NotEqual, evaluate_operator<Equality<false>>},
    {Expression::Kind::Less, evaluate_operator<Order<std::less<>>>},
    {Expression::Kind::LessEqual, evaluate_operator<Order<std::less_equal<>>>},
    {Expression::Kind::Greater, evaluate_operator<Order<std::greater<>>>},
    {Expression::Kind::GreaterEqual, evaluate_operator<Order<std::greater_equal<>>>},
});

} // namespace script
