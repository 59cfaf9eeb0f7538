#include "app/update/sha256.h"

#include "app/update/sha2.h"

namespace sha256 {

std::array<uint8_t, 32> digest(std::string_view data) { return sha2::digest<uint32_t>(data); }

} // namespace sha256
