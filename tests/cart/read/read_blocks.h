// Reads carts with a few of the reader's blocks alone, so that a test meets nothing else.
#pragma once

#include "engine/cart/read/blocks.h"

//     const CartRecord cart = read_blocks(R"({"props": [{"kind": "oak"}]})", cart::read_arena, cart::read_props);
template <class... Blocks>
CartRecord read_blocks(std::string_view json, Blocks... blocks) {
    CartRecord record;
    const JsonValue value = json::parse(json).value();
    const JsonValue none;
    cart::CartReader reader{value, none, cart::CartPlace::Main, record};
    (blocks(reader), ...);
    return record;
}

// The same of a level or an interior inside another cart.
template <class... Blocks>
CartRecord read_inner_blocks(cart::CartPlace place, std::string_view outer, std::string_view json, Blocks... blocks) {
    CartRecord record;
    const JsonValue value = json::parse(json).value();
    const JsonValue outer_value = json::parse(outer).value();
    cart::CartReader reader{value, outer_value, place, record};
    (blocks(reader), ...);
    return record;
}
