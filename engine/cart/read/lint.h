// Advice for whoever wrote a cart: what its scene lacks, which of its names mean nothing, and what would be too much
// for the handheld.
//
//     for (const std::string& line : cart::lint_cart(text, "a quiet lakeside inn")) ...
#pragma once

#include <string>
#include <string_view>
#include <vector>

class JsonValue;
struct CartRecord;

using LintMessages = std::vector<std::string>; // at most 8

namespace cart {

// `idea` is what the cart was made from; it may be empty. Never fails: a cart that doesn't load gets that as advice.
LintMessages lint_cart(std::string_view text, std::string_view idea);

// The same of a cart that has been read from this JSON and isn't played by its script alone.
LintMessages lint_cart(const CartRecord& record, const JsonValue& json, std::string_view idea);

} // namespace cart
