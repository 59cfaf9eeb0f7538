// Listens while carts are read and scenes are drawn: which keys does the console ask for, within which limits, and
// which words does it know? So no list of them has to be kept beside the readers.
//
//     const JsonValue cart = TRY(json::parse(text));
//     ReaderWatch watch;
//     (void)cart::read_cart(cart);
//     if (!watch.objects[&cart].contains("speed")) ... nobody reads "speed" here
//
// Works in programs that CMakeLists.txt gives to watch_readers: the linker puts it between the readers and their
// helpers.
#pragma once

#include "engine/codec/json.h"

#include <map>
#include <set>
#include <string>
#include <vector>

struct ReaderWatch {
    // What a number becomes that isn't there, and what others are cut to.
    struct Limits {
        float other = 0;
        float min = 0;
        float max = 0;

        bool operator==(const Limits&) const = default;
    };
    // Each key with the limits of all its look-ups, if it holds a number.
    using Keys = std::map<std::string, std::vector<Limits>, std::less<>>;
    // A word with those of the table where it was looked for; the words behind it too, unless the table has it.
    struct Word {
        bool known = false;
        std::set<std::string, std::less<>> table;
    };

    std::map<const JsonValue*, Keys> objects;
    std::map<std::string, Word, std::less<>> words;
    std::set<std::string, std::less<>> options; // names that drawing verbs look for in their tables

    // One at a time in a thread.
    ReaderWatch();
    ~ReaderWatch();
    ReaderWatch(const ReaderWatch&) = delete;
    ReaderWatch& operator=(const ReaderWatch&) = delete;

    // The last key that was looked for, and what stood there.
    std::vector<Limits>* last_key = nullptr;
    const JsonValue* last_value = nullptr;
};
