// The checksummed file around a game's saved state.
#pragma once

#include "engine/game/snapshot.h"

#include <string>
#include <string_view>

namespace save {

inline constexpr std::string_view GAME_MAGIC = "QZSV";
inline constexpr std::string_view SLOT_MAGIC = "QZST";

struct DecodedContainer {
    std::string label;
    uint32_t schema = 0;
    std::string_view payload; // of the given bytes
};

std::string encode_container(std::string_view magic, uint32_t schema, std::string_view label, std::string_view payload);
SaveResult<DecodedContainer> decode_container(std::string_view magic, std::string_view bytes);

} // namespace save
