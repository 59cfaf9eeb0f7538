#include "engine/cart/read/blocks.h"

#include "engine/skin/texture.h"

namespace cart {

uint8_t read_skin(CartReader& reader, const JsonValue& holder, std::initializer_list<std::string_view> names,
                  RGB holder_color) {
    return skin::build_skins(reader.record.skins, json::get(holder, "skin"), reader.inherited("skins"), names,
                             holder_color);
}

} // namespace cart
