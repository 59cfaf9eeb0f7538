// Credits pay for AI creations. The handheld only opens the checkout; the player pays on another device.
#pragma once

#include "app/net/reply.h"
#include "app/net/server.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

struct StudioState;

struct CreditPack {
    std::string_view id;
    std::string_view name;
    std::string_view price;
    uint32_t credits = 0;
    uint32_t bonus = 0; // of them free
};

constexpr std::array<CreditPack, 4> CREDIT_PACKS = {{
    {"credits_20", "Starter", "$4.99", 20, 0},
    {"credits_42", "Maker", "$9.99", 42, 2},
    {"credits_88", "Studio", "$19.99", 88, 8},
    {"credits_230", "Arcade", "$49.99", 230, 30},
}};

struct CreditShop {
    uint32_t cursor = 1;                              // in CREDIT_PACKS; bit 0 is the column, bit 1 the row
    std::array<std::optional<std::string>, 4> prices; // in place of the built-in ones
    std::string checkout_url;
    // After a checkout the balance is asked for until it rises.
    uint32_t refreshes_left = 0;
    float refresh_in = 0; // seconds
};

namespace server {

// For the pack under the shop's cursor.
void start_checkout(StudioState& studio);

ServerReply parse_checkout(const CallResult& result);

} // namespace server
