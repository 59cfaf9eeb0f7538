// Cuts and wraps texts so that they fit their place on the screen.
#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace text {

// Longer than `count` characters: one less of them and "..", which makes count + 1.
std::string ellipsize(std::string_view text, size_t count);
// At most `count` characters, with "..".
std::string ellipsize_within(std::string_view text, size_t count);
// At most `width` pixels, with ".." (which alone may be wider).
std::string fit_width(std::string_view text, int width);

// Lines of at most `count` characters, broken between words; a longer word is cut. An empty text is one empty line.
std::vector<std::string> wrap_words(std::string_view text, size_t count);
// The words in lines of at most `width` pixels, with a blank between two; a longer word, such as a link, stays whole.
std::vector<std::string> wrap_to_width(std::span<const std::string_view> words, int width);

} // namespace text
