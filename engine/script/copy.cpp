/*
 * Makes a second program with tables of its own. copy_program takes over the other parts and sends
 * each global value through TableCopies, which makes an empty table for each one it meets. The
 * contents follow only in fill, so that must run before the copy is used.
 */
#include "engine/script/interpreter.h"

#include <unordered_map>

namespace script {

namespace {

// Tables may lead back to each other: each is copied once, and filled when its turn comes.
class TableCopies {
public:
    explicit TableCopies(TableList& owner) : owner_(owner) {}

    ScriptValue copy(const ScriptValue& value) {
        if (!value.is_table()) return value;
        const auto [known, is_new] = known_.try_emplace(value.table());
        // The copy is known before it has contents, so a table that holds itself finds its own
        // copy and the work ends.
        if (is_new) {
            known->second = new_table();
            owner_.add(*known->second.table());
            to_fill_.push_back(value.table());
        }
        return known->second;
    }

    void fill() {
        while (!to_fill_.empty()) {
            const ScriptTable& from = *to_fill_.back();
            // Popped before the items are copied, since copy may push further tables onto this
            // list.
            to_fill_.pop_back();
            ScriptTable& to = *known_.at(&from).table();
            to.identity = from.identity; // by which keys know it
            to.array = from.array;
            to.entries = from.entries;
            to.chains = from.chains;
            to.holes = from.holes;
            to.in_order = from.in_order;
            // Until here the items still refer to the old program's tables.
            for (ScriptValue& item : to.array) item = copy(item);
            for (ScriptTableEntry& entry : to.entries) entry.value = copy(entry.value);
        }
    }

private:
    TableList& owner_;
    std::unordered_map<const ScriptTable*, ScriptValue> known_;
    std::vector<const ScriptTable*> to_fill_;
};

} // namespace

ScriptProgram copy_program(const ScriptProgram& program) {
    ScriptProgram copied;
    copied.random_state = program.random_state;
    copied.step_limit = program.step_limit;
    copied.globals = program.globals;
    copied.constants = program.constants;
    copied.main = program.main;
    TableCopies tables(copied.tables);
    for (const ScriptValue& value : program.global_values) copied.global_values.push_back(tables.copy(value));
    tables.fill();
    return copied;
}

} // namespace script
