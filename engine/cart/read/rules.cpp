// The event rules of a cart, which need no script.
#include "engine/cart/read/blocks.h"

namespace cart {

namespace {

std::string read_name(const JsonValue& value) { return text::lower(clean_text(value, 16, "")); }

} // namespace

void read_rules(CartReader& reader) {
    for (const JsonValue& value : json::get(reader.json, "logic").items()) {
        CartRule rule{.event = keyword(json::get(value, "when")),
                      .target = read_name(json::get(value, "of")),
                      .action = keyword(json::get(value, "do")),
                      .subject = read_name(json::get(value, "what")),
                      .text = clean_text(json::get(value, "text"), 60, ""),
                      .trigger = lenient_f32(json::get(value, "at"), 10, 0.5F, 999),
                      .amount = lenient_f32(json::get(value, "amount"), 10, -100, 100)};
        if (!rule.event.empty() && !rule.action.empty()) reader.record.rules.push_back(std::move(rule));
    }
}

} // namespace cart
