/*
 * Carries out the statements of a running script. The statement loop picks a function from EXECUTE
 * by the statement's kind; that function evaluates the expressions into words, stores or drops
 * them, and answers with a Flow. Next goes on to the following statement, Break climbs to the
 * nearest loop and becomes Next there, while Return and Fail climb on through the loops as they
 * are. Assignments to fields and items first try a short way into a table seen at a glance, and
 * otherwise go through store_field.
 */
#include "engine/script/operators.h"
#include "engine/base/table.h"

namespace script {

namespace {

// A break ends the loop and nothing else.
inline Flow after_loop(Flow flow) { return flow == Flow::Break ? Flow::Next : flow; }

// Runs to the longer of the two lists. With two names and one expression the second name gets nil,
// which must really be written, as in a loop the slot still holds the value of the last pass. With
// one name and two expressions the second is evaluated for its effects and its value dropped.
Flow run_local(Run& run, const Statement& statement) {
    const size_t given = statement.expressions.size();
    for (size_t i = 0; i < std::max<size_t>(given, statement.count); ++i) {
        const Word word = i < given ? evaluate(run, statement.expressions[i]) : ScriptValue::NIL;
        if (word == ScriptValue::NO_VALUE) return Flow::Fail;
        if (i < statement.count) {
            run.locals()[statement.slot + i].put_word(word);
        } else {
            ScriptValue::drop(word);
        }
    }
    return Flow::Next;
}

// Takes over the word: the slot owns it afterwards, so the caller must not drop it.
inline Flow set_variable(Run& run, const Statement& statement, Word word) {
    run.slots[static_cast<size_t>(statement.variable)][statement.slot].put_word(word);
    return Flow::Next;
}

Flow run_set(Run& run, const Statement& statement) {
    const Word word = evaluate(run, statement.expressions.front());
    return word == ScriptValue::NO_VALUE ? Flow::Fail : set_variable(run, statement, word);
}

// The slow way of run_set_result, kept out of line so that the way for two numbers stays short.
// Unlike that one, it can fail.
template <class Operate>
[[gnu::noinline]] Flow set_any_result(Run& run, const Statement& statement) {
    const Word word = operate_at_a_glance<Operate>(run, statement.expressions.data());
    return word == ScriptValue::NO_VALUE ? Flow::Fail : set_variable(run, statement, word);
}

template <class Operate>
Flow run_set_result(Run& run, const Statement& statement) {
    double left, right;
    // When this is false the operation starts over from the same expressions, so reading the
    // numbers must not have had effects of its own.
    if (!read_numbers(run, statement.expressions.data(), left, right)) return set_any_result<Operate>(run, statement);
    return set_variable(run, statement, Operate::numbers(left, right));
}

// `place` is where the table may have the field.
Flow store_field(Run& run, const Expression& object, const Expression& key, uint32_t& place, ScriptValue value) {
    ScriptValue into, under;
    // The object comes before the key, and both are held here as values, so the table stays alive
    // even if evaluating the key clears the variable it came from.
    if (!evaluate(run, object, into) || !evaluate(run, key, under)) return Flow::Fail;
    ScriptTable* const table = into.table();
    if (!table) {
        return fail_run(run, "can't set field {} of a {} value", to_display_string(under), type_name(into));
    }
    // A field that is there can be overwritten where it stands, as the table doesn't grow. Nil
    // must not take this way: table_set has to count the hole that it leaves.
    if (under.is_string() && !value.is_nil()) {
        if (ScriptValue* field = find_field(*table, under, place)) {
            *field = std::move(value);
            return Flow::Next;
        }
    }
    const Result<> stored = table_set(*table, under, std::move(value));
    return stored ? Flow::Next : fail_run(run, "{}", stored.error());
}

// Words that must not be written straight into a table: one means failure, the other removes the
// entry or item, which is the work of table_set.
inline bool is_nothing(Word word) { return word == ScriptValue::NIL || word == ScriptValue::NO_VALUE; }

// The way out for the two functions below. The value has been evaluated already and is handed on,
// not evaluated again; only object and key are. store_field may change statement.slot, which
// remembers the place of the field for the next time.
[[gnu::noinline]] Flow store_anywhere(Run& run, const Statement& statement, Word word) {
    const Expression* const expressions = statement.expressions.data(); // value, object, key
    if (word == ScriptValue::NO_VALUE) return Flow::Fail;
    return store_field(run, expressions[1], expressions[2], statement.slot, ScriptValue::from_word(word));
}

Flow run_set_field(Run& run, const Statement& statement) {
    const Expression* const expressions = statement.expressions.data(); // value, object, name
    const Word word = evaluate(run, expressions[0]);
    // Looked up only after the value is evaluated: a call in it may change the variable or move
    // the entries of the table, and a pointer taken earlier would be stale.
    ScriptTable* const table = table_in(run, expressions[1]);
    if (!table || is_nothing(word)) return store_anywhere(run, statement, word);
    ScriptValue* const field = field_at(*table, slot_of(run, expressions[2]), statement.slot);
    // A nil field is a hole. Filling it directly would leave table.holes too high, so table_set
    // does it.
    if (!field || field->is_nil()) return store_anywhere(run, statement, word);
    field->put_word(word);
    return Flow::Next;
}

Flow run_set_index(Run& run, const Statement& statement) {
    const Expression* const expressions = statement.expressions.data(); // value, object, key
    const Word word = evaluate(run, expressions[0]);
    ScriptTable* const table = table_in(run, expressions[1]);
    if (!table || !is_slot(expressions[2]) || is_nothing(word)) return store_anywhere(run, statement, word);
    const ScriptValue& key = slot_of(run, expressions[2]);
    // An item of the array part may be nil and still be overwritten here, since the array counts
    // it as an item and not as a hole.
    ScriptValue* const item = key.is_number() ? item_at(*table, key.number()) : nullptr;
    if (!item) return store_anywhere(run, statement, word);
    item->put_word(word);
    return Flow::Next;
}

// All values first, then the targets from left to right.
Flow run_assign(Run& run, const Statement& statement) {
    const std::span targets = std::span(statement.expressions).first(statement.count);
    const std::span expressions = std::span(statement.expressions).subspan(statement.count);
    // The values wait on the stack, below anything that calls in later expressions or targets
    // push. For a, b = b, a with 1 and 2, the stack gets 2 and 1 before either variable changes,
    // so they swap.
    ScriptValue* const values = run.top;
    Flow flow = Flow::Next;
    // Missing values become nil; surplus ones are still evaluated and pushed, and go with the
    // others in pop_slots.
    for (size_t i = 0; i < std::max(targets.size(), expressions.size()) && flow == Flow::Next; ++i) {
        const Word word = i < expressions.size() ? evaluate(run, expressions[i]) : ScriptValue::NIL;
        if (word == ScriptValue::NO_VALUE) {
            flow = Flow::Fail;
        } else {
            push_slot(run, word);
        }
    }
    for (size_t i = 0; i < targets.size() && flow == Flow::Next; ++i) {
        const Expression& target = targets[i];
        if (is_slot(target)) {
            run.slots[static_cast<size_t>(target.kind)][target.slot] = std::move(values[i]);
        } else {
            flow = store_field(run, target.operands[0], target.operands[1], target.slot, std::move(values[i]));
        }
    }
    // Also reached after a failure, so that run.top is back where it was in either case.
    pop_slots(run, values);
    return flow;
}

Flow run_call(Run& run, const Statement& statement) {
    const Word word = evaluate(run, statement.expressions.front());
    if (word == ScriptValue::NO_VALUE) return Flow::Fail;
    // The word may own something shared, so a result that nobody wants must still be given up.
    ScriptValue::drop(word);
    return Flow::Next;
}

// Next when the condition is true, Break when it is false.
inline Flow test(Run& run, const Expression& condition) {
    const Word word = evaluate(run, condition);
    // Only false and nil count as false; the number 0 and an empty text are true.
    if (word == boolean_word(false)) return Flow::Break;
    if (word == ScriptValue::NO_VALUE) return Flow::Fail;
    ScriptValue::drop(word);
    return word == ScriptValue::NIL ? Flow::Break : Flow::Next;
}

// There must be one block more than conditions, even if the else block is empty. With two
// conditions that are both false, block has moved on twice and stands at the third.
Flow run_if(Run& run, const Statement& statement) {
    const ScriptBlock* block = statement.blocks.data(); // one for each condition, and the else block
    for (const Expression& condition : statement.expressions) {
        const Flow met = test(run, condition);
        if (met == Flow::Next) break;
        if (met == Flow::Fail) return met;
        ++block;
    }
    return run_block(run, *block);
}

Flow run_while(Run& run, const Statement& statement) {
    for (;;) {
        const Flow met = test(run, statement.expressions.front());
        if (met != Flow::Next) return after_loop(met);
        // Paid for each pass, so that a loop with an empty block runs out of steps too.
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
        // Here a false condition, which test reports as Break, means another pass. True gives
        // Next, which ends the loop, and Fail goes up unchanged.
        if (met != Flow::Break) return met;
    }
}

// Leaves `bound` alone on failure. `label` only serves the message.
bool read_bound(Run& run, const Expression& expression, std::string_view label, double& bound) {
    ScriptValue value;
    if (!evaluate(run, expression, value)) return false;
    const std::optional<double> number = to_number(value);
    if (!number) return fail_run(run, "{} must be a number (got {})", label, type_name(value));
    bound = *number;
    return true;
}

template <bool rising>
Flow run_range(Run& run, const Statement& statement, double start, double limit, double step) {
    ScriptValue& variable = run.locals()[statement.slot];
    const Statement* const first = statement.blocks.front().data();
    const Statement* const end = first + statement.blocks.front().size();
    // The count is kept in x and not in the variable, so a script that assigns to the variable
    // changes nothing but the rest of that pass. From 1 to 3 by 1 the block runs for 1, 2 and 3
    // and x ends at 4; a start beyond the limit gives no pass.
    for (double x = start; rising ? x <= limit : x >= limit; x += step) {
        if (!count_steps(run, 1)) return Flow::Fail;
        variable.put_word(number_word(x));
        const Flow flow = run_statements(run, first, end);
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
    // With a step of zero x would never reach the limit.
    if (step == 0) return fail_run(run, "for step is zero");
    if (step > 0) return run_range<true>(run, statement, start, limit, step);
    return step < 0 ? run_range<false>(run, statement, start, limit, step) : Flow::Next; // NaN never begins
}

template <bool include_hash>
Flow run_for_in(Run& run, const Statement& statement) {
    ScriptValue over;
    if (!evaluate(run, statement.expressions.front(), over)) return Flow::Fail;
    if (over.is_nil()) return fail_run(run, "{} over nil (the table doesn't exist)", include_hash ? "pairs" : "ipairs");
    if (!over.is_table()) return fail_run(run, "pairs over a {}", type_name(over));

    const ScriptTable& table = *over.table();
    // The pairs are copied before the first pass, and this pays for it in advance: 320 pairs cost
    // 10 steps, fewer than 32 cost none.
    if (!count_steps(run, (include_hash ? table.size() : table.array.size()) / 32)) return Flow::Fail;
    // The loop goes over a copy, so the block may add, change or remove entries; it still sees the
    // pairs as they were at the start.
    for (ScriptPair& pair : table_pairs(table, include_hash)) {
        if (!count_steps(run, 1)) return Flow::Fail;
        run.locals()[statement.slot] = std::move(pair.key);
        if (statement.count == 2) run.locals()[statement.slot + 1] = std::move(pair.value);
        const Flow flow = run_block(run, statement.blocks.front());
        if (flow != Flow::Next) return after_loop(flow);
    }
    return Flow::Next;
}

Flow run_return(Run& run, const Statement& statement) {
    const Word word = statement.expressions.empty() ? ScriptValue::NIL : evaluate(run, statement.expressions.front());
    if (word == ScriptValue::NO_VALUE) return Flow::Fail;
    // run.returned owns the value while Flow::Return climbs out of the blocks.
    run.returned = word;
    return Flow::Return;
}

Flow run_break(Run&, const Statement&) { return Flow::Break; }

Flow run_do(Run& run, const Statement& statement) { return run_block(run, statement.blocks.front()); }

} // namespace

// A new kind needs a row here. STATEMENT_KINDS is counted up to Do, so Do has to remain the last
// kind.
const std::array<Execute, STATEMENT_KINDS> EXECUTE = table_by_kind<Statement::Kind::Do, Execute>({
    {Statement::Kind::Local, run_local},
    {Statement::Kind::Set, run_set},
    {Statement::Kind::SetSum, run_set_result<Arithmetic<add>>},
    {Statement::Kind::SetDifference, run_set_result<Arithmetic<subtract>>},
    {Statement::Kind::SetProduct, run_set_result<Arithmetic<multiply>>},
    {Statement::Kind::SetField, run_set_field},
    {Statement::Kind::SetIndex, run_set_index},
    {Statement::Kind::Assign, run_assign},
    {Statement::Kind::Call, run_call},
    {Statement::Kind::If, run_if},
    {Statement::Kind::While, run_while},
    {Statement::Kind::Repeat, run_repeat},
    {Statement::Kind::For, run_for},
    {Statement::Kind::ForPairs, run_for_in<true>},
    {Statement::Kind::ForIpairs, run_for_in<false>},
    {Statement::Kind::Return, run_return},
    {Statement::Kind::Break, run_break},
    {Statement::Kind::Do, run_do},
});

} // namespace script
