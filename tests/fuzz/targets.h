// What keplow-fuzz can feed. Another one needs a function, a row, and a folder with samples.
#pragma once

#include <string_view>

struct FuzzTarget {
    std::string_view name;               // also the folder of its samples
    void (*run)(std::string_view input); // must come back; stop_program() when a promise is broken
    bool takes_json = false;             // reads values out of JSON texts, so most inputs are well-formed
};

void fuzz_json(std::string_view input);
void fuzz_png(std::string_view input);
void fuzz_inflate(std::string_view input);
void fuzz_script(std::string_view input);
void fuzz_cart(std::string_view input);
void fuzz_scene(std::string_view input);
void fuzz_play(std::string_view input);

inline constexpr FuzzTarget FUZZ_TARGETS[] = {
    {"json", fuzz_json},
    {"png", fuzz_png},
    {"inflate", fuzz_inflate},
    {"script", fuzz_script},
    {"cart", fuzz_cart, true},
    {"scene", fuzz_scene},
    {"play", fuzz_play, true},
};
