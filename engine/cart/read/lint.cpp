#include "engine/cart/read/lint.h"

#include "engine/cart/read/load.h"
#include "engine/codec/json.h"

namespace cart {

LintMessages lint_cart(std::string_view text, std::string_view idea) {
    const Result<JsonValue> json = json::parse(text);
    const Result<CartRecord> record = load_cart(text);
    if (!json || !record) return {"The cartridge is not valid JSON."};
    if (!record->custom) return lint_cart(*record, *json, idea);
    if (text::trim(record->script).empty()) return {"Custom script cartridge has an empty script."};
    return {};
}

} // namespace cart
