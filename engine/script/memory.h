// What scripts may use of the machine. Carts come from anyone: their memory is counted, work that grows with a text
// or a list is charged as steps, and what a program leaves behind goes with it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <new>
#include <vector>

struct ScriptTable;
class ScriptValue;

namespace script {

// Tables, texts and the lists that loops walk, of all programs of one thread together.
inline constexpr int64_t MEMORY_LIMIT = 32 << 20;

// The steps that a running program has left. Below 0 the next counted step stops it.
struct Meter {
    int32_t steps_left = 0;
    int32_t set_aside = 0; // moved out of steps_left when memory runs out, so that the next counted step looks
};

// The tables that a program made while it ran. They may hold each other in a ring, which reference counts never
// free; so rings are looked for while memory fills up, and all tables are emptied when the program goes.
class TableList {
public:
    TableList() = default;
    TableList(TableList&& other) noexcept;
    TableList& operator=(TableList&& other) noexcept;
    ~TableList() { clear(); }

    void add(ScriptTable& table);         // takes it out of any other list
    void adopt(const ScriptValue& value); // a table and every other that it leads to
    static void remove(ScriptTable& table);
    void free_rings(); // the tables that only hold each other
    void clear();

private:
    ScriptTable* first_ = nullptr;
};

// Values stay on the thread that made them; this is the thread's book-keeping for them.
struct ThreadState {
    int64_t live_bytes = 0;
    uint64_t last_identity = 0;   // running numbers: a key never takes a new table for a dead one
    Meter* meter = nullptr;       // of the program that runs, if one does
    TableList* tables = nullptr;  // likewise
    ScriptTable* dying = nullptr; // unreferenced tables that still wait to be freed
    bool freeing = false;
};
extern constinit thread_local ThreadState thread_state;

void memory_ran_out(); // makes the running program look at its next step

inline void count_bytes(int64_t change) {
    thread_state.live_bytes += change;
    if (thread_state.live_bytes > MEMORY_LIMIT) [[unlikely]] memory_ran_out();
}

// For work that a single step may do any amount of.
void charge_steps(size_t steps);

// Numbers are read and written more slowly than text is copied, and some have hundreds of digits.
inline constexpr size_t DIGITS_PER_STEP = 32;

// A text that is compared, copied or read costs a step for every 256 bytes: short ones are free.
inline void charge_text(size_t bytes) {
    if (bytes >= 256) [[unlikely]] charge_steps(bytes / 256);
}

template <class T>
struct CountedAllocator {
    using value_type = T;

    CountedAllocator() = default;
    template <class Other>
    CountedAllocator(const CountedAllocator<Other>&) {}

    T* allocate(size_t count) {
        count_bytes(static_cast<int64_t>(count * sizeof(T)));
        return static_cast<T*>(::operator new(count * sizeof(T)));
    }
    void deallocate(T* items, size_t count) {
        count_bytes(-static_cast<int64_t>(count * sizeof(T)));
        ::operator delete(items);
    }
    bool operator==(const CountedAllocator&) const = default;
};

template <class T>
using CountedList = std::vector<T, CountedAllocator<T>>;

} // namespace script
