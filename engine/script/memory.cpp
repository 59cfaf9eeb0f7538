#include "engine/script/memory.h"

#include "engine/script/value.h"

#include <algorithm>
#include <utility>

namespace script {

namespace {

template <class Visit>
void each_held(const ScriptTable& table, Visit visit) {
    for (const ScriptValue& item : table.array) {
        if (item.is_table()) visit(*item.table());
    }
    for (const ScriptTableEntry& entry : table.entries) {
        if (entry.value.is_table()) visit(*entry.value.table());
    }
}

} // namespace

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
    const auto visit = [&](ScriptTable& seen) {
        if (std::ranges::find(found, &seen) == found.end()) found.push_back(&seen);
    };
    if (value.is_table()) visit(*value.table());
    for (size_t i = 0; i < found.size(); ++i) {
        add(*found[i]);
        each_held(*found[i], visit);
    }
}

void TableList::remove(ScriptTable& table) {
    if (!table.link) return;
    *table.link = table.next;
    if (table.next) table.next->link = table.link;
    table.link = nullptr;
}

// A table with more references than the list's own tables hold is known to somebody else, too: a variable, the host or
// another program. It is in use, and so is whatever it leads to.
void TableList::free_rings() {
    constexpr uint32_t IN_USE = UINT32_MAX;
    for (ScriptTable* table = first_; table; table = table->next) table->held = 0;
    for (ScriptTable* table = first_; table; table = table->next) {
        each_held(*table, [](ScriptTable& other) { ++other.held; });
    }
    std::vector<ScriptTable*> in_use;
    const auto keep = [&](ScriptTable& table) {
        if (std::exchange(table.held, IN_USE) != IN_USE) in_use.push_back(&table);
    };
    for (ScriptTable* table = first_; table; table = table->next) {
        if (table->held < table->references) keep(*table);
    }
    for (size_t i = 0; i < in_use.size(); ++i) each_held(*in_use[i], keep);

    TableList rings;
    for (ScriptTable* table = first_; table;) {
        ScriptTable& seen = *std::exchange(table, table->next);
        if (seen.held != IN_USE) rings.add(seen);
    }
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
