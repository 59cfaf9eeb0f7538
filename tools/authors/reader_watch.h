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
    // What a number becomes that isn't there (NaN: nothing), and what others are cut to.
    struct Limits {
        float other = 0;
        float min = 0;
        float max = 0;

        bool operator==(const Limits&) const = default;
    };
    struct Key {
        std::vector<Limits> limits; // of all its look-ups, if it holds a number
        bool is_no_colour = false;  // though a colour was looked for
        std::string word;           // that was looked for in a table, if it holds one
        bool word_known = false;
    };
    struct Forms { // as which a value was read, whatever it is
        bool text = false;
        bool list = false;
        bool object = false;
    };
    using Keys = std::map<std::string, Key, std::less<>>;
    using Names = std::set<std::string, std::less<>>;

    std::map<const JsonValue*, Keys> objects;
    std::map<const JsonValue*, Forms> forms;
    std::map<std::string, Names, std::less<>> words; // each with the words that it was compared with
    Names options;                                   // names that drawing verbs look for in their tables

    // One at a time in a thread.
    ReaderWatch();
    ~ReaderWatch();
    ReaderWatch(const ReaderWatch&) = delete;
    ReaderWatch& operator=(const ReaderWatch&) = delete;
    void stop(); // before others look at the cart

    // The last key that was looked for, and what stood there.
    Key* last_key = nullptr;
    const JsonValue* last_value = nullptr;
};
