#include "engine/cart/read/lint.h"

#include "engine/cart/read/blocks.h"
#include "engine/cart/read/load.h"
#include "engine/codec/json.h"

namespace cart {

LintMessages lint_cart(std::string_view text, std::string_view idea) {
    const Result<CartRecord> record = load_cart(text);
    if (text.size() > MAX_CART_BYTES) return {record.error()};
    if (!record) return {"The cartridge is not valid JSON."};
    if (!record->custom) return lint_cart(*record, json::parse(text).value(), idea);
    if (text::trim(record->script).empty()) return {"Custom script cartridge has an empty script."};
    return {};
}

} // namespace cart
