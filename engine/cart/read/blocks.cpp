#include "engine/cart/read/blocks.h"

namespace cart {

// Nobody wears a skin until skin::build_skins can paint one.
uint8_t read_skin(CartReader&, const JsonValue&, std::initializer_list<std::string_view>, RGB) { return 0; }

} // namespace cart
