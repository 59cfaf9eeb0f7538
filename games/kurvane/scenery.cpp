#include "engine/base/table.h"
#include "engine/render/math.h"
#include "engine/stack_engine/tint.h"
#include "games/kurvane/models.h"
#include "games/kurvane/tables.h"

#include <array>
#include <cmath>
#include <initializer_list>

namespace {

using kurvane_drift::hex;

// What a fill writes as emission.
constexpr uint8_t GLOWS = 1;

struct Corner {
    uint32_t x = 0;
    uint32_t y = 0;
    uint32_t z = 0;
};

// Ends before `to`.
struct Box {
    Corner from;
    Corner to;
    uint32_t colour = 0; // 0xRRGGBB
    uint8_t emission = 0;
};

void fill(StackModel& model, std::initializer_list<Box> boxes) {
    for (const auto& [from, to, colour, emission] : boxes) {
        model.fill_box(from.x, from.y, from.z, to.x, to.y, to.z, hex(colour), emission);
    }
}

StackModel made_of(Corner size, std::initializer_list<Box> boxes) {
    StackModel model(size.x, size.y, size.z);
    fill(model, boxes);
    return model;
}

// --- Buildings ---

void add_neon_shop_windows(StackModel& shop) {
    constexpr uint32_t FIRST = 4; // the walls stand on these rows and columns
    constexpr uint32_t LAST = 25;
    constexpr uint32_t LIGHT = 0xFFDA7E;
    fill(shop, {{{FIRST, 8, 2}, {FIRST + 1, 22, 8}, LIGHT, GLOWS}, {{8, LAST, 2}, {22, LAST + 1, 8}, LIGHT, GLOWS}});
    for (uint32_t c = FIRST; c <= LAST; ++c) {
        if (c % 5 > 2 && c != FIRST) continue;
        for (const uint32_t wall : {FIRST, LAST}) {
            fill(shop, {{{wall, c, 12}, {wall + 1, c + 1, 17}, LIGHT, GLOWS},
                        {{c, wall, 12}, {c + 1, wall + 1, 17}, LIGHT, GLOWS}});
        }
    }
}

// Beside the front: bars of neon between dark ones.
void add_sign_blade(StackModel& shop, uint32_t neon) {
    constexpr uint32_t DARK = 0x2A2E3A;
    fill(shop, {{{0, 22, 10}, {4, 24, 24}, DARK}});
    for (uint32_t z = 11; z < 23; ++z) {
        const bool is_whole = z % 2 == 0;
        fill(shop, {{{is_whole ? 0U : 1U, 22, z}, {is_whole ? 3U : 2U, 24, z + 1}, neon, GLOWS}});
    }
}

StackModel build_neon_shop(uint32_t neon, uint32_t wall) {
    StackModel shop(30, 30, 26);
    shop.fill_box(4, 4, 0, 26, 26, 2, tint::dimmed(hex(wall), 195), 0);
    fill(shop, {{{4, 4, 2}, {26, 26, 20}, wall}});
    add_neon_shop_windows(shop);
    for (uint32_t x = 4; x < 26; ++x) {
        const uint32_t stripe = (x & 2) == 0 ? neon : 0xF2EEE4;
        fill(shop, {{{x, 26, 8}, {x + 1, 27, 10}, stripe}, {{x, 27, 7}, {x + 1, 28, 9}, stripe}});
    }
    add_sign_blade(shop, neon);
    fill(shop, {
        {{3, 3, 20}, {27, 27, 22}, 0x404A60},
        {{5, 5, 22}, {25, 25, 23}, 0x5C6A84},
        {{17, 7, 23}, {23, 13, 26}, 0xA8AEB8},
    });
    return shop;
}

StackModel build_pink_shop() { return build_neon_shop(0xFF4CAC, 0xC6B8B2); }
StackModel build_cyan_shop() { return build_neon_shop(0x3AE2FF, 0xB0BCCA); }

// Square, with windows in all four walls.
void add_pagoda_hall(StackModel& pagoda, uint32_t begin, uint32_t end, uint32_t bottom, uint32_t top) {
    constexpr uint32_t LIGHT = 0xFFE08C;
    fill(pagoda, {{{begin, begin, bottom}, {end, end, top}, 0xCE3630}});
    for (const uint32_t wall : {begin, end - 1}) {
        fill(pagoda, {{{wall, begin + 2, bottom + 2}, {wall + 1, end - 2, top - 1}, LIGHT, GLOWS},
                      {{begin + 2, wall, bottom + 2}, {end - 2, wall + 1, top - 1}, LIGHT, GLOWS}});
    }
}

StackModel build_pagoda() {
    constexpr uint32_t EAVES = 0xE4C272;
    constexpr uint32_t TILES = 0x38485C;
    StackModel pagoda = made_of({32, 32, 30}, {{{4, 4, 0}, {28, 28, 3}, 0x8E8A86}});
    add_pagoda_hall(pagoda, 7, 25, 3, 11);
    fill(pagoda, {
        {{2, 2, 11}, {30, 30, 12}, EAVES},
        {{4, 4, 12}, {28, 28, 13}, TILES},
        {{6, 6, 13}, {26, 26, 14}, TILES},
        {{8, 8, 14}, {24, 24, 15}, TILES},
    });
    add_pagoda_hall(pagoda, 10, 22, 15, 21);
    fill(pagoda, {
        {{6, 6, 21}, {26, 26, 22}, EAVES},
        {{8, 8, 22}, {24, 24, 23}, TILES},
        {{10, 10, 23}, {22, 22, 24}, TILES},
        {{12, 12, 24}, {20, 20, 25}, TILES},
        {{14, 14, 25}, {18, 18, 26}, TILES},
        {{15, 15, 26}, {17, 17, 30}, 0xF8D462, GLOWS},
    });
    return pagoda;
}

StackModel build_torii_gate() {
    constexpr uint32_t RED = 0xDC342E;
    return made_of({30, 12, 24}, {
        {{5, 4, 0}, {9, 8, 3}, 0x2C2E36},
        {{21, 4, 0}, {25, 8, 3}, 0x2C2E36},
        {{6, 5, 3}, {8, 7, 20}, RED},
        {{22, 5, 3}, {24, 7, 20}, RED},
        {{3, 5, 15}, {27, 7, 17}, RED},
        {{13, 5, 17}, {17, 7, 20}, 0xFCD660, GLOWS},
        {{1, 4, 20}, {29, 8, 22}, RED},
        {{0, 4, 22}, {30, 8, 24}, 0x262832},
    });
}

StackModel build_lighthouse() {
    constexpr uint32_t RED = hex(0xD43A34);
    constexpr uint32_t LIGHT = hex(0xFFEE8C);
    constexpr float C = 10.5F;
    StackModel tower(22, 22, 32);
    tower.fill_cylinder(0, 4, hex(0x8A8682), C, C, 8.5F, 0);
    for (uint32_t j = 0; j < 19; ++j) {
        const uint32_t band = (j & 4) != 0 ? hex(0xF0ECE4) : RED;
        tower.fill_cylinder(4 + j, 5 + j, band, C, C, 6.8F - 2 * static_cast<float>(j) / 19, 0);
    }
    tower.fill_cylinder(23, 25, hex(0x303844), C, C, 6.2F, 0);
    tower.fill_cylinder(25, 29, LIGHT, C, C, 4, GLOWS);
    tower.fill_cylinder(29, 30, RED, C, C, 4.4F, 0);
    tower.fill_cylinder(30, 31, RED, C, C, 2.8F, 0);
    tower.fill_cylinder(31, 32, LIGHT, C, C, 1.4F, GLOWS);
    return tower;
}

StackModel build_ramen_shop() {
    constexpr uint32_t CREAM = 0xEEE2CC;
    constexpr uint32_t LANTERN = 0xFF7648;
    constexpr uint32_t TILES = 0x38445C;
    StackModel shop = made_of({26, 22, 20}, {
        {{3, 4, 0}, {23, 19, 13}, CREAM},
        {{3, 4, 0}, {23, 19, 4}, 0x8A5E3A},
        {{6, 4, 5}, {20, 6, 10}, 0xFFD876, GLOWS},
        {{4, 2, 4}, {22, 5, 5}, 0x563824},
    });
    for (uint32_t x = 3; x < 23; ++x) {
        fill(shop, {{{x, 1, 10}, {x + 1, 5, 12}, (x & 2) != 0 ? CREAM : 0xDA3438}});
    }
    fill(shop, {
        {{6, 2, 8}, {8, 4, 10}, LANTERN, GLOWS},
        {{13, 2, 8}, {15, 4, 10}, LANTERN, GLOWS},
        {{20, 2, 8}, {22, 4, 10}, LANTERN, GLOWS},
        {{2, 2, 13}, {24, 20, 15}, TILES},
        {{3, 3, 15}, {23, 19, 17}, TILES},
        {{4, 4, 17}, {22, 18, 19}, TILES},
        {{5, 5, 19}, {21, 17, 20}, TILES},
    });
    return shop;
}

// --- Trees ---

struct Leaves {
    uint32_t light = 0;
    uint32_t middle = 0;
    uint32_t dark_high = 0;
    uint32_t dark_low = 0;
};

constexpr Leaves BLOSSOMS = {0xFFE0EA, 0xFAB6CA, 0xE48AA8, 0xB86084};
constexpr Leaves GREEN_LEAVES = {0x90B658, 0x629848, 0x3E763E, 0x265234};

// `rise` from 0 at the ground to 1 at the top.
uint32_t leaf_colour(const Leaves& leaves, float rise, float noise) {
    if (rise <= 0.44F) return leaves.dark_low;
    if (rise <= 0.6F) return leaves.dark_high;
    return rise > 0.78F && noise > 0.35F ? leaves.light : leaves.middle;
}

// How far the crown reaches from the trunk in a direction.
float crown_radius(float rise, float dx, float dy, float noise, float seed) {
    const float level = (rise - 0.64F) / 0.36F;
    const float round = std::sqrt(std::fmax(0.0F, 1 - level * level)) * 10.2F;
    return round * ((noise - 0.5F) * 0.08F + 0.18F * std::sin(3 * std::atan2(dy, dx) + seed) + 0.82F);
}

StackModel build_tree(const Leaves& leaves, float seed) {
    StackModel tree(24, 24, 22);
    for (uint32_t z = 0; z < tree.height; ++z) {
        const float rise = static_cast<float>(z) / 22;
        for (uint32_t y = 0; y < tree.depth; ++y) {
            for (uint32_t x = 0; x < tree.width; ++x) {
                const float dx = static_cast<float>(x) - 11.5F;
                const float dy = static_cast<float>(y) - 11.5F;
                const float distance = std::sqrt(dx * dx + dy * dy);
                const float noise = math::hash2(0.7F * static_cast<float>(x) + seed,
                                                0.7F * static_cast<float>(y) + 0.5F * static_cast<float>(z));
                if (rise < 0.44F && distance < std::fmax(1.2F, 2.5F - 1.2F * rise)) {
                    tree.set_voxel(x, y, z, hex(0x5C3E30));
                } else if (rise >= 0.28F && distance <= crown_radius(rise, dx, dy, noise, seed)) {
                    tree.set_voxel(x, y, z, hex(leaf_colour(leaves, rise, noise)));
                }
            }
        }
    }
    return tree;
}

StackModel build_blossom_tree() { return build_tree(BLOSSOMS, 11); }
StackModel build_green_tree() { return build_tree(GREEN_LEAVES, 27); }

// --- Beside the road ---

StackModel build_street_lamp() {
    return made_of({12, 12, 22}, {
        {{4, 4, 0}, {8, 8, 3}, 0x2E3442},
        {{5, 5, 3}, {7, 7, 17}, 0x2E3442},
        {{4, 4, 17}, {8, 8, 20}, 0xFFE086, GLOWS},
        {{4, 4, 20}, {8, 8, 22}, 0x2E3442},
    });
}

StackModel build_fan_stand() {
    struct Fan {
        uint32_t x = 0;
        uint32_t shirt = 0;
        uint32_t flag = 0; // 0: none
    };
    constexpr Fan FANS[] = {{5, 0x40D6F8, 0xFFE048}, {11, 0xFF70B2, 0}, {17, 0xFFD044, 0x4CF2FF}, {23, 0x60EC98, 0}};
    StackModel stand(28, 14, 16);
    for (uint32_t x = 2; x < 26; ++x) fill(stand, {{{x, 3, 0}, {x + 1, 5, 5}, (x & 4) == 0 ? 0xE4383EU : 0xF2F0EAU}});
    for (const auto& [c, shirt, flag] : FANS) {
        fill(stand, {
            {{c - 1, 8, 0}, {c + 2, 10, 4}, 0x2C364E},
            {{c - 1, 7, 4}, {c + 2, 11, 9}, shirt},
            {{c - 2, 8, 8}, {c - 1, 10, 12}, shirt},
            {{c + 2, 8, 8}, {c + 3, 10, 12}, shirt},
            {{c - 1, 8, 9}, {c + 2, 11, 12}, 0xF4CAA8},
            {{c - 1, 8, 12}, {c + 2, 11, 13}, 0x26222E},
        });
        if (flag == 0) continue;
        fill(stand, {{{c + 2, 8, 11}, {c + 3, 9, 16}, 0xF2F0EA}, {{c + 3, 8, 13}, {c + 6, 9, 16}, flag, GLOWS}});
    }
    return stand;
}

StackModel build_flag_pole() {
    StackModel pole = made_of({14, 14, 22}, {{{4, 4, 0}, {10, 10, 3}, 0x343A4A}, {{6, 6, 3}, {8, 8, 21}, 0xA8B2C2}});
    for (uint32_t z = 12; z <= 20; ++z) {
        for (uint32_t x = 8; x <= 12; ++x) {
            fill(pole, {{{x, 6, z}, {x + 1, 8, z + 1}, (x + z) % 2 == 0 ? 0x44EAFFU : 0xFFD644U, GLOWS}});
        }
    }
    return pole;
}

// --- In the bay ---

float half_hull_width(uint32_t y) {
    const float f = static_cast<float>(y - 2) / 28;
    if (f < 0.25F) return 1.5F + 24 * f;
    return f > 0.85F ? 7 - 16 * (f - 0.85F) : 7.5F;
}

// Solid up to the deck, with a rail above it.
void add_hull(StackModel& boat) {
    constexpr uint32_t DECK = 3;
    for (uint32_t y = 2; y < 30; ++y) {
        const float half_width = half_hull_width(y);
        for (uint32_t x = 0; x < boat.width; ++x) {
            const float aside = std::fabs(static_cast<float>(x) - 8.5F);
            if (aside > half_width) continue;
            const bool is_shell = aside > half_width - 1.5F;
            for (uint32_t z = 0; z < (is_shell ? 8 : DECK + 1); ++z) {
                const uint32_t colour = is_shell && z == 5 ? 0x2C72B8 : !is_shell && z == DECK ? 0x9A6C44 : 0xEAE6DC;
                boat.set_voxel(x, y, z, hex(colour));
            }
        }
    }
}

StackModel build_boat() {
    StackModel boat(18, 32, 14);
    add_hull(boat);
    fill(boat, {
        {{5, 14, 4}, {13, 23, 11}, 0xF4F0E8},
        {{6, 13, 7}, {12, 15, 10}, 0xFFD674, GLOWS},
        {{8, 17, 11}, {10, 19, 14}, 0x2C72B8},
    });
    return boat;
}

// --- On the road ---

StackModel build_nitro_can() {
    constexpr float C = 5.5F;
    StackModel can(12, 12, 14);
    can.fill_cylinder(0, 3, hex(0x263040), C, C, 4.4F, 0);
    can.fill_cylinder(3, 11, hex(0x42EEFF), C, C, 4.6F, GLOWS);
    can.fill_cylinder(11, 13, hex(0x263040), C, C, 4.4F, 0);
    can.fill_cylinder(13, 14, hex(0xFFD64E), C, C, 2.4F, GLOWS);
    return can;
}

// Striped, with bright edges and three white bars on each side.
StackModel build_item_box() {
    const auto is_end = [](uint32_t at) { return at == 1 || at == 12; };
    StackModel box(14, 14, 14);
    for (uint32_t z = 1; z <= 12; ++z) {
        for (uint32_t y = 1; y <= 12; ++y) {
            for (uint32_t x = 1; x <= 12; ++x) {
                const int ends = is_end(x) + is_end(y) + is_end(z);
                if (ends == 0) continue;
                const uint32_t along = is_end(x) ? y : x; // the side
                const bool is_bar = (z == 3 || z == 6 || z == 9) && along >= 5 && along <= 8;
                const uint32_t stripe = ((x + y + z) & 2) == 0 ? 0xFF70C4 : 0xFFD440;
                box.set_voxel(x, y, z, hex(ends > 1 ? 0xFFF6BC : is_bar ? 0xFFFFFF : stripe), GLOWS);
            }
        }
    }
    return box;
}

StackModel build_coin() {
    StackModel coin(10, 10, 10);
    for (uint32_t z = 1; z <= 8; ++z) {
        for (uint32_t x = 1; x <= 8; ++x) {
            const float dx = std::fabs(static_cast<float>(x) - 4.5F);
            const float dz = std::fabs(static_cast<float>(z) - 4.5F);
            if (dx * dx + dz * dz > 14.5F) continue;
            fill(coin, {{{x, 4, z}, {x + 1, 6, z + 1}, dz < 2.2F && dx < 1.2F ? 0xFFF8ACU : 0xFFD63AU}});
        }
    }
    return coin;
}

constexpr auto BUILDERS = table_by_kind<TrackPropKind::FlagPole, StackModel (*)()>({
    {TrackPropKind::PinkShop, build_pink_shop}, {TrackPropKind::CyanShop, build_cyan_shop},
    {TrackPropKind::Pagoda, build_pagoda}, {TrackPropKind::ToriiGate, build_torii_gate},
    {TrackPropKind::Lighthouse, build_lighthouse}, {TrackPropKind::BlossomTree, build_blossom_tree},
    {TrackPropKind::GreenTree, build_green_tree}, {TrackPropKind::StreetLamp, build_street_lamp},
    {TrackPropKind::NitroCan, build_nitro_can}, {TrackPropKind::Boat, build_boat},
    {TrackPropKind::ItemBox, build_item_box}, {TrackPropKind::Coin, build_coin},
    {TrackPropKind::FanStand, build_fan_stand}, {TrackPropKind::RamenShop, build_ramen_shop},
    {TrackPropKind::FlagPole, build_flag_pole},
});

} // namespace

std::vector<StackModel> kurvane_models::build_scenery_models() {
    std::vector<StackModel> models;
    models.reserve(BUILDERS.size());
    for (const auto build : BUILDERS) models.emplace_back(build()).finalize();
    return models;
}
