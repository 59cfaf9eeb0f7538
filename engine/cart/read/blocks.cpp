#include "engine/cart/read/blocks.h"

namespace cart {

uint8_t read_skin(CartReader&, const JsonValue&, std::initializer_list<std::string_view>, RGB) { return 0; }

} // namespace cart
