// Texts that have to fit the screen, and the links to games.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace app {

// Lines of at most 276 pixels, broken between words.
std::vector<std::string> wrap_text(std::string_view text);
// As much of the text as 332 pixels hold.
std::string_view fit_text(std::string_view text);
// The first `count` characters, control characters left out.
std::string printable_prefix(std::string_view text, size_t count);

// The page on which others can play the game: only built-in and shared games have one.
std::optional<std::string> play_link(std::string_view game_id);

} // namespace app
