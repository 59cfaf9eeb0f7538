#include "engine/cart/core/looks.h"

#include "engine/base/table.h"
#include "engine/base/text.h"
#include "engine/cart/core/sprite_art.h"
#include "engine/cart/core/tint.h"
#include "engine/record/record.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <numbers>

namespace {

using colour::scaled;

// --- Palettes ---

struct RampKeys {
    std::initializer_list<uint32_t> keys; // from dark to light
    uint32_t count;
};

struct PaletteStyle {
    RampKeys air;
    RampKeys leaves;
    RampKeys fire;
    RampKeys water;
    uint32_t ground_dark; // the ends of the ground's own ramp
    uint32_t ground_light;
    float ground_shade; // of the ground's colour
};

// Night, sunset, day.
constexpr std::array<PaletteStyle, 3> PALETTE_STYLES = {{
    {{{0x070C14, 0x132430, 0x24424E, 0x48727C, 0x8EB8B8, 0xCCE4DC}, 12},
     {{0x0A1612, 0x1A3424, 0x305638, 0x58824E, 0x94B872}, 9},
     {{0x3C1A0C, 0xA8521C, 0xE8943A, 0xFFD272, 0xFFF8DC}, 10},
     {{0x081620, 0x163442, 0x326674, 0x7AB4BE, 0xCCE8EC}, 8},
     0x0E1218, 0x9AB0AA, 0.56F},
    {{{0x120E1A, 0x3A2842, 0x7C4E5A, 0xD88860, 0xFFE0A8}, 10},
     {{0x101C16, 0x263C28, 0x4A5E3A, 0x8A8850, 0xD4B668}, 9},
     {{0x481E10, 0xD87834, 0xFFE092, 0xFFF8E0}, 8},
     {{0x142232, 0x2E4A60, 0x6A7E8A, 0xD4B8A4}, 7},
     0x16121A, 0xE4B88A, 0.68F},
    {{{0x162224, 0x425C54, 0x829E8A, 0xD8E2C2, 0xFCF6DE}, 10},
     {{0x102014, 0x264828, 0x48763E, 0x82AC58, 0xC8DC82}, 9},
     {{0x4A2410, 0xC87430, 0xF4C464, 0xFFF8DC}, 7},
     {{0x142E3C, 0x2A6274, 0x62A4B0, 0xC4E4E6}, 7},
     0x1C1816, 0xE8D8B8, 0.72F},
}};

constexpr RampKeys WOOD = {{0x201210, 0x4E2E24, 0x824C38, 0xB87654, 0xDFA87E}, 8};
constexpr RampKeys SKIN = {{0x46281C, 0x8A583E, 0xD29C76, 0xF2C8A4}, 6};

std::vector<uint32_t> ramp(const RampKeys& of) { return pixel_core::oklab_ramp(std::span(of.keys), of.count); }

// The colours that must be in the palette as they are. It has room for the first of them only.
std::vector<uint32_t> extra_colours(const CartRecord& record) {
    constexpr size_t MOST = 36;
    std::vector<uint32_t> extras = {0x090C10, 0xFFF8E0, 0xFF5A4E, 0x5CF0D8, 0xDCF482, 0xF4B6C6};
    for (const CartProp& prop : record.props) {
        extras.push_back(core_cart::packed(prop.color));
        if (prop.roof_color != RGB{}) extras.push_back(core_cart::packed(prop.roof_color));
    }
    for (const CartEntity& entity : record.entities) extras.push_back(core_cart::packed(entity.color));
    for (const CartSprite& sprite : record.sprites) {
        for (const CartSprite::Entry& entry : sprite.palette) {
            extras.push_back(colour::swap_red_blue(entry.color & 0xFFFFFF));
        }
    }
    extras.resize(std::min(extras.size(), MOST));
    return extras;
}

// --- Light ---

struct LightStyle {
    Vec2 sun;
    float sun_radius;
    uint32_t sun_color;
    uint32_t sky_top;
    uint32_t sky_mid;
    uint32_t sky_bottom;
    LightColour ambient_near;
    LightColour ambient_far;
    Vec2 sun_dir;
    LightColour sun_light;
    LightColour fog_near;
    LightColour fog_far;
    float fog_density;
    LightColour black_lift;
    float lift_luma_weight;
    float bloom_strength;
    float exposure;
    LightColour water_tint;
    LightBeam beam;
};

constexpr auto LIGHT_STYLES = table_by_kind<TimeOfDay::day, LightStyle>({
    {TimeOfDay::night,
     {.sun = {274, 44},
     .sun_radius = 18,
     .sun_color = 0xCCE4E0,
     .sky_top = 0x0A141E,
     .sky_mid = 0x152C38,
     .sky_bottom = 0x285058,
     .ambient_near = {0.10F, 0.15F, 0.19F},
     .ambient_far = {0.18F, 0.30F, 0.34F},
     .sun_dir = {0.42F, -0.90F},
     .sun_light = {0.30F, 0.46F, 0.54F},
     .fog_near = {0.09F, 0.20F, 0.25F},
     .fog_far = {0.20F, 0.38F, 0.42F},
     .fog_density = 0.68F,
     .black_lift = {0.016F, 0.028F, 0.034F},
     .lift_luma_weight = 0.34F,
     .bloom_strength = 1.15F,
     .exposure = 1.08F,
     .water_tint = {0.46F, 0.70F, 0.78F},
     .beam = {175, 0, 24, 0.12F, 0.06F, 235, {0.1559F, 0.4793F, 0.4793F}, 0.14F, 124, 2}}},
    {TimeOfDay::sunset,
     {.sun = {258, 96},
     .sun_radius = 28,
     .sun_color = 0xFFD894,
     .sky_top = 0x20182E,
     .sky_mid = 0x5C3448,
     .sky_bottom = 0xCC7450,
     .ambient_near = {0.16F, 0.13F, 0.18F},
     .ambient_far = {0.32F, 0.22F, 0.26F},
     .sun_dir = {0.68F, -0.73F},
     .sun_light = {1.00F, 0.62F, 0.36F},
     .fog_near = {0.24F, 0.16F, 0.22F},
     .fog_far = {0.56F, 0.34F, 0.28F},
     .fog_density = 0.56F,
     .black_lift = {0.02F, 0.014F, 0.022F},
     .lift_luma_weight = 0.24F,
     .bloom_strength = 1.05F,
     .exposure = 1.05F,
     .water_tint = {0.76F, 0.66F, 0.68F},
     .beam = {224, 0, 28, -0.35F, 0.14F, 235, {1.0F, 0.4564F, 0.1500F}, 0.11F, 122, 3}}},
    {TimeOfDay::day,
     {.sun = {72, 46},
     .sun_radius = 44,
     .sun_color = 0xFFF8E0,
     .sky_top = 0xB8CCB2,
     .sky_mid = 0xDCE0C2,
     .sky_bottom = 0xF4ECD2,
     .ambient_near = {0.28F, 0.31F, 0.27F},
     .ambient_far = {0.48F, 0.50F, 0.42F},
     .sun_dir = {-0.55F, -0.83F},
     .sun_light = {1.05F, 0.94F, 0.72F},
     .fog_near = {0.42F, 0.46F, 0.36F},
     .fog_far = {0.68F, 0.70F, 0.56F},
     .fog_density = 0.62F,
     .black_lift = {0.008F, 0.01F, 0.01F},
     .lift_luma_weight = 0.12F,
     .bloom_strength = 0.75F,
     .exposure = 1.04F,
     .water_tint = {0.68F, 0.84F, 0.88F},
     .beam = {70, 0, 20, 0.45F, 0.08F, 245, {1.0F, 0.8714F, 0.5520F}, 0.16F, 122, 2}}},
});

// --- Sprites ---

// What an author's sprite is called that takes the place of the engine's.
constexpr auto ART_NAMES = table_of_kinds<EntityLook::gem, EntityLook::heart, std::string_view>({
    {EntityLook::gem, "gem"}, {EntityLook::coin, "coin"}, {EntityLook::orb, "orb"}, {EntityLook::star, "star"},
    {EntityLook::box, "box"}, {EntityLook::blob, "slime"}, {EntityLook::spike, "spike"}, {EntityLook::flag, "flag"},
    {EntityLook::figure, "figure"}, {EntityLook::mushroom, "mushroom"}, {EntityLook::heart, "heart"},
});
constexpr auto CREATURE_ART_NAMES = table_by_kind<CreatureKind::ghost, std::string_view>({
    {CreatureKind::dog, "dog"}, {CreatureKind::cat, "cat"}, {CreatureKind::boar, "boar"},
    {CreatureKind::crab, "crab"}, {CreatureKind::beetle, "beetle"}, {CreatureKind::bird, "bird"},
    {CreatureKind::bat, "bat"}, {CreatureKind::snake, "snake"}, {CreatureKind::ghost, "ghost"},
});
constexpr auto ITEM_ART_NAMES = table_of_kinds<ItemKind::key, ItemKind::scroll, std::string_view>({
    {ItemKind::key, "key"}, {ItemKind::bottle, "bottle"}, {ItemKind::chest, "chest"}, {ItemKind::scroll, "scroll"},
});

// Empty when there is none.
std::string_view default_art_name(uint8_t look_kind, uint8_t sub_kind) {
    const auto pick = [](std::span<const std::string_view> names, uint8_t index) {
        return index < names.size() ? names[index] : std::string_view{};
    };
    switch (static_cast<EntityLook>(look_kind)) {
    case EntityLook::creature: return pick(CREATURE_ART_NAMES, sub_kind);
    case EntityLook::item: return pick(ITEM_ART_NAMES, sub_kind);
    default: return pick(ART_NAMES, look_kind);
    }
}

core_cart::art::Index item_art(uint8_t look_kind, uint8_t sub_kind) {
    using enum core_cart::art::Index;
    constexpr auto ITEMS = table_by_kind<ItemKind::ball, core_cart::art::Index>({
        {ItemKind::key, Key}, {ItemKind::bottle, Potion}, {ItemKind::chest, Chest}, {ItemKind::scroll, Scroll},
        {ItemKind::fruit, Disc}, {ItemKind::mug, Potion}, {ItemKind::book, Scroll}, {ItemKind::ball, Disc},
    });
    switch (static_cast<EntityLook>(look_kind)) {
    case EntityLook::gem: return Gem;
    case EntityLook::coin: return Coin;
    case EntityLook::orb: return Orb;
    case EntityLook::star: return Star;
    case EntityLook::heart: return Heart;
    case EntityLook::box: return Chest;
    case EntityLook::flag: return Flag;
    case EntityLook::mushroom: return Mushroom;
    case EntityLook::item: return sub_kind < ITEMS.size() ? ITEMS[sub_kind] : Disc;
    default: return Disc;
    }
}

// --- Skins ---

// The middle and half the size of what a skin covers.
struct KeyedBox {
    Vec2 centre;
    Vec2 half;
};

// Where a skin's texture is seen: u and v of SkinTexture::shades_at.
Vec2 wrap(Vec2 at, bool sphere) {
    constexpr float PI = std::numbers::pi_v<float>;
    if (!sphere) return {num::clamp(at.x, -1.0F, 1.0F) / 4.0F, 0.5F - at.y / 2.0F};
    const float depth = std::sqrt(1.0F - std::min(at.x * at.x + at.y * at.y, 1.0F));
    return {std::atan2(at.x, depth) / (2.0F * PI), 0.5F - std::asin(num::clamp(at.y, -1.0F, 1.0F)) / PI};
}

// The place of a pixel's slot among the keys, or their number.
size_t key_of(uint8_t slot, std::span<const uint8_t> keys) {
    return static_cast<size_t>(std::ranges::find(keys, slot - 1) - keys.begin());
}

KeyedBox keyed_box(const CoreSprite& sprite, std::span<const uint8_t> keys) {
    uint32_t left = sprite.width, right = 0, top = sprite.height, bottom = 0;
    for (uint32_t row = 0; row < sprite.height; ++row) {
        for (uint32_t column = 0; column < sprite.width; ++column) {
            if (key_of(sprite.indices[row * sprite.width + column], keys) == keys.size()) continue;
            left = std::min(left, column);
            right = std::max(right, column);
            top = std::min(top, row);
            bottom = std::max(bottom, row);
        }
    }
    const auto middle = [](uint32_t low, uint32_t high) { return static_cast<float>(low + high) / 2.0F + 0.5F; };
    const auto half = [](uint32_t low, uint32_t high) {
        return std::max(static_cast<float>(high - low) / 2.0F + 0.5F, 1.0F);
    };
    return {{middle(left, right), middle(top, bottom)}, {half(left, right), half(top, bottom)}};
}

// Lower ones stand behind.
uint8_t paint_rank(PropKind kind) {
    switch (kind) {
    case PropKind::mountain:
    case PropKind::hill: return 0;
    case PropKind::house:
    case PropKind::tower:
    case PropKind::chhatri:
    case PropKind::windmill:
    case PropKind::tent: return 1;
    case PropKind::pillar:
    case PropKind::wall: return 2;
    case PropKind::tree:
    case PropKind::pine:
    case PropKind::willow:
    case PropKind::banyan:
    case PropKind::palm: return 3;
    case PropKind::bridge:
    case PropKind::arch:
    case PropKind::waterwheel: return 4;
    case PropKind::pond:
    case PropKind::boat:
    case PropKind::bath_pool: return 5;
    default: return 6;
    }
}

} // namespace

std::vector<uint32_t> core_cart::build_palette(const CartRecord& record, TimeOfDay style) {
    const PaletteStyle& keys = PALETTE_STYLES[static_cast<size_t>(style)];
    const uint32_t base = packed(record.arena.base);
    const uint32_t shirt = packed(record.player.palette.shirt);
    const std::vector<uint32_t> ground = ramp({{keys.ground_dark, scaled(base, keys.ground_shade), base,
                                                packed(record.arena.accent), keys.ground_light},
                                               10});
    const std::vector<uint32_t> leaves = ramp(keys.leaves);
    const std::vector<uint32_t> fire = ramp(keys.fire);
    const LightStyle& light = LIGHT_STYLES[static_cast<size_t>(style)];
    const std::array<std::vector<uint32_t>, 11> ramps = {
        ramp(keys.air),
        ground,
        leaves,
        fire,
        ramp(keys.water),
        pixel_core::blend_palettes(ground, fire, 0.48F, 7),
        pixel_core::blend_palettes(leaves, fire, 0.42F, 6),
        ramp({{scaled(shirt, 0.35F), shirt, lifted(shirt, 0.55F, 114.75F, 102.6F, 82.8F)}, 7}),
        ramp(WOOD),
        ramp(SKIN),
        ramp({{light.sky_top, light.sky_mid, light.sky_bottom}, 9}),
    };
    return pixel_core::merge_palette(ramps, extra_colours(record));
}

void core_cart::apply_style(PixelCore& core, TimeOfDay style, uint32_t world_width, bool has_water) {
    const LightStyle& light = LIGHT_STYLES[static_cast<size_t>(style)];
    if (has_water) core.reflection = {220, 1.5F, light.water_tint};
    core.sun = light.sun;
    core.sun_radius = light.sun_radius;
    core.sun_color = light.sun_color;
    core.sky_top = light.sky_top;
    core.sky_mid = light.sky_mid;
    core.sky_bottom = light.sky_bottom;
    core.ambient_near = light.ambient_near;
    core.ambient_far = light.ambient_far;
    core.sun_dir = light.sun_dir;
    core.sun_light = light.sun_light;
    core.fog_near = light.fog_near;
    core.fog_far = light.fog_far;
    core.fog_density = light.fog_density;
    core.black_lift = light.black_lift;
    core.lift_luma_weight = light.lift_luma_weight;
    core.bloom_strength = light.bloom_strength;
    core.exposure = light.exposure;

    core.beams.clear();
    if (style != TimeOfDay::day) {
        core.beams.push_back(light.beam);
        return;
    }
    for (uint32_t x = 70; x < world_width; x += 160) {
        core.beams.push_back(light.beam);
        core.beams.back().x0 = static_cast<float>(x);
    }
}

const ArtEntry* core_cart::find_entity_art(std::span<const ArtEntry> art, std::string_view name, uint8_t look_kind,
                                           uint8_t sub_kind) {
    const auto find = [art](std::string_view wanted) -> const ArtEntry* {
        const auto entry = std::ranges::find(art, wanted, &ArtEntry::name);
        return entry == art.end() ? nullptr : &*entry;
    };
    if (const ArtEntry* own = find(text::lower(name))) return own;
    const std::string_view other = default_art_name(look_kind, sub_kind);
    return other.empty() ? nullptr : find(other);
}

ItemLook core_cart::item_look(std::span<const CoreSprite> sprites, uint8_t look_kind, uint8_t sub_kind, RGB colour) {
    const uint32_t plain = packed(colour);
    return {
        .sprite = &sprites[item_art(look_kind, sub_kind)],
        .colours = {scaled(plain, 0.28F), scaled(plain, 0.62F), plain,
                    lifted(plain, 0.58F, 107.1F, 107.1F, 107.1F), 0xFFF8DC},
        .emissions = {0, 0, 55, 130, 210},
    };
}

PaintedSprite core_cart::paint_sprite(const CoreSprite& sprite, std::span<const uint32_t> colours,
                                      std::span<const uint8_t> emissions, std::span<const uint8_t> keys,
                                      const SkinTexture& skin, bool sphere) {
    PaintedSprite painted{sprite, {colours.begin(), colours.end()}, {emissions.begin(), emissions.end()}};
    for (size_t i = 0; i + 2 < skin.source.size(); i += 3) {
        const uint32_t base = packed({skin.source[i], skin.source[i + 1], skin.source[i + 2]});
        for (const uint32_t shade : {scaled(base, 0.55F), scaled(base, 0.78F), base,
                                     lifted(base, 0.82F, 45.9F, 45.9F, 45.9F)}) {
            painted.colours.push_back(shade);
        }
    }
    painted.emissions.resize(painted.colours.size());

    const KeyedBox box = keyed_box(sprite, keys);
    for (uint32_t row = 0; row < sprite.height; ++row) {
        for (uint32_t column = 0; column < sprite.width; ++column) {
            uint8_t& slot = painted.sprite.indices[row * sprite.width + column];
            const size_t key = key_of(slot, keys);
            if (key == keys.size()) continue;
            const Vec2 at = wrap({(static_cast<float>(column) + 0.5F - box.centre.x) / box.half.x,
                                  (static_cast<float>(row) + 0.5F - box.centre.y) / box.half.y},
                                 sphere);
            const auto texel = static_cast<size_t>(&skin.shades_at(at.x, at.y) - skin.palette.data());
            const size_t shade = std::min<size_t>(4 * key / keys.size(), 3);
            slot = static_cast<uint8_t>(std::min<size_t>(colours.size() + 4 * texel + shade, 254) + 1);
        }
    }
    return painted;
}

bool core_cart::prop_order(const CartRecord& record, uint32_t a, uint32_t b) {
    return paint_rank(record.props[a].kind) < paint_rank(record.props[b].kind);
}
