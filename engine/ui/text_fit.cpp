#include "engine/ui/text_fit.h"

#include "engine/base/text.h"
#include "engine/ui/font.h"

#include <algorithm>
#include <utility>

namespace text {

namespace {

std::string shortened_to(std::string_view text, size_t count) { return std::string(first_chars(text, count)) + ".."; }

} // namespace

std::string ellipsize(std::string_view text, size_t count) {
    if (char_count(text) <= count) return std::string(text);
    return shortened_to(text, count - std::min<size_t>(count, 1));
}

std::string ellipsize_within(std::string_view text, size_t count) {
    if (char_count(text) <= count) return std::string(text);
    return shortened_to(text, count - std::min<size_t>(count, 2));
}

std::string fit_width(std::string_view text, int width) {
    if (font::text_width(text) <= width) return std::string(text);
    const int room = (width + 1) / 6 - 2; // characters beside the dots
    return std::string(trim_end(first_chars(text, static_cast<size_t>(std::max(room, 0))))) + "..";
}

std::vector<std::string> wrap_words(std::string_view text, size_t count) {
    std::vector<std::string> lines(1);
    size_t length = 0; // of the last line
    for (const std::string_view whole_word : words(text)) {
        const std::string_view word = first_chars(whole_word, count);
        const size_t word_length = char_count(word);
        if (length != 0 && length + 1 + word_length > count) {
            lines.emplace_back();
            length = 0;
        }
        if (length != 0) {
            lines.back() += ' ';
            ++length;
        }
        lines.back() += word;
        length += word_length;
    }
    return lines;
}

std::vector<std::string> wrap_to_width(std::span<const std::string_view> words, int width) {
    std::vector<std::string> lines;
    std::string line;
    for (const std::string_view word : words) {
        std::string longer = line.empty() ? std::string(word) : format("{} {}", line, word);
        if (!line.empty() && font::text_width(longer) > width) {
            lines.push_back(std::move(line));
            longer = word;
        }
        line = std::move(longer);
    }
    if (!line.empty()) lines.push_back(std::move(line));
    return lines;
}

} // namespace text
