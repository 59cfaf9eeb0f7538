// What an author should know about a cart before anybody plays it: errors in full, and keys and words that mean nothing
// to the console, which passes over them in silence.
#pragma once

#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace authors {

// A line for each complaint. Plays the cart for so many frames, with written buttons.
std::vector<std::string> check_cart(std::string_view text, int frames);

// Words that stand for a default, and so in no table.
bool is_plain_word(std::string_view word);

// What the rules in a cart's "logic" can wait for, and what they can do.
inline constexpr std::string_view RULE_EVENTS = "collect defeat hit miss every time score";
std::set<std::string, std::less<>> rule_actions();

} // namespace authors
