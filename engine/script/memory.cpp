#include "engine/script/memory.h"

#include "engine/script/value.h"

#include <algorithm>
#include <utility>

namespace script {

constinit thread_local ThreadState thread_state;

void memory_ran_out() {
    Meter* meter = thread_state.meter;
    if (meter && meter->steps_left > 0) meter->set_aside += std::exchange(meter->steps_left, 0);
}

void charge_steps(size_t steps) {
    if (steps == 0 || !thread_state.meter) return;
    thread_state.meter->steps_left -= static_cast<int32_t>(std::min<size_t>(steps, 1 << 20));
}

TableList::TableList(TableList&& other) noexcept : first_(std::exchange(other.first_, nullptr)) {
    if (first_) first_->link = &first_;
}

TableList& TableList::operator=(TableList&& other) noexcept {
    clear();
    first_ = std::exchange(other.first_, nullptr);
    if (first_) first_->link = &first_;
    return *this;
}

void TableList::add(ScriptTable& table) {
    remove(table);
    table.next = first_;
    table.link = &first_;
    if (first_) first_->link = &table.next;
    first_ = &table;
}

void TableList::adopt(const ScriptValue& value) {
    std::vector<ScriptTable*> found;
    const auto visit = [&](const ScriptValue& seen) {
        if (seen.is_table() && std::ranges::find(found, seen.table()) == found.end()) found.push_back(seen.table());
    };
    visit(value);
    for (size_t i = 0; i < found.size(); ++i) {
        const ScriptTable& table = *found[i];
        add(*found[i]);
        for (const ScriptValue& item : table.array) visit(item);
        for (const ScriptTableEntry& entry : table.entries) visit(entry.value);
    }
}

void TableList::remove(ScriptTable& table) {
    if (!table.link) return;
    *table.link = table.next;
    if (table.next) table.next->link = table.link;
    table.link = nullptr;
}

void TableList::clear() {
    while (first_) {
        const ScriptValue kept(*first_);
        ScriptTable& table = *first_;
        remove(table);
        table.chains.clear();
        table.holes = table.in_order = 0;
        // What they hold goes when the table is already empty, for it may lead back here.
        const auto array = std::exchange(table.array, {});
        const auto entries = std::exchange(table.entries, {});
    }
}

} // namespace script
