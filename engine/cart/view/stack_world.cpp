#include "engine/cart/view/stack_world.h"

#include "engine/base/core_worker.h"
#include "engine/base/text.h"
#include "engine/cart/scales.h"
#include "engine/cart/view/ground_materials.h"
#include "engine/record/deck.h"
#include "engine/render/ground_trace.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

namespace cart_render {

namespace {

constexpr float SCALE = cart::STACK_SCALE;

// --- Ground ---

GroundMap empty_ground(const CartArena& arena) {
    const float extent = std::fmax(arena.half_w, arena.half_h) * 2.4F * SCALE;
    const uint32_t size = extent / 512.0F > 1.25F ? 1024 : 512;
    return {size, colour::pixel(arena.base), std::fmax(extent / static_cast<float>(size), 1.25F)};
}

// Looks at the map from above: its cells are the pixels.
Camera map_camera(const GroundMap& map) {
    const float middle = static_cast<float>(map.size) * 0.5F;
    return {.centre_x = middle, .centre_y = middle, .zoom = SCALE / map.cell_size, .yaw_cos = 1, .yaw_sin = 0,
            .elev_sin = 1, .elev_cos = 0};
}

// The land around the arena is of the same kind, but darker and plain.
uint32_t surroundings(const Ramp& ramp, Vec2 at) {
    return ramp[math::value_noise(0.5F * at.x, 0.5F * at.y) > 0.6F ? 2 : 1];
}

void paint_cells(GroundMap& map, const CartRecord& record, const Camera& camera, int left, int top, int side) {
    const TileObjects objects = tile_object_list(record, camera, left, top, left + side, top + side);
    const Ramp land = cached_shade_ramp(colour::rgb(record.arena.base));
    for (int row = top; row < top + side; ++row) {
        const GroundRow ground(camera, row);
        const float* const randoms = math::hash_row(row % FRAME_HEIGHT);
        for (int column = left; column < left + side; ++column) {
            const Vec2 at = ground.at(column);
            const GroundPoint point = {column, row, randoms[column % FRAME_WIDTH], at.x, at.y};
            const auto cell = static_cast<size_t>(row) * map.size + static_cast<size_t>(column);
            uint8_t material = 0;
            uint32_t colour = ground_colour(record, point, material);
            if (colour == 0) {
                map.paint[cell] = surroundings(land, at);
                continue;
            }
            colour = shade_ground(record, objects, point, colour, material);
            map.paint[cell] = finish_ground(objects, point, colour, material);
            if (material == MATERIAL_WATER) map.kinds[cell] = 3;
        }
    }
}

struct CellBox {
    int left, top, right, bottom; // with the last ones

    int from_edge(int column, int row) const {
        return std::min({column - left, right - column, row - top, bottom - row});
    }
};

CellBox cells_under(const GroundMap& map, Vec2 middle, Vec2 half) {
    const float scale = SCALE / map.cell_size;
    const auto last = static_cast<int>(map.size) - 1;
    const auto span = [&](float at, float reach) {
        const float centre = static_cast<float>(map.size) / 2 + at * scale;
        return std::array{std::clamp(num::to_i32(centre - reach * scale), 0, last),
                          std::clamp(num::to_i32(centre + reach * scale), 0, last)};
    };
    const auto [left, right] = span(middle.x, half.x);
    const auto [top, bottom] = span(middle.y, half.y);
    return {left, top, right, bottom};
}

// Calls paint(column, row) for the colour of each cell, and whether it is water.
template <class Paint>
void lay(GroundMap& map, const CellBox& box, Paint paint) {
    for (int row = box.top; row <= box.bottom; ++row) {
        for (int column = box.left; column <= box.right; ++column) {
            const auto cell = static_cast<size_t>(row) * map.size + static_cast<size_t>(column);
            const auto [colour, water] = paint(column, row);
            map.paint[cell] = colour;
            map.kinds[cell] = water ? 3 : 0;
        }
    }
}

// A bridge's boards and rails, or the mat before a door.
void lay_boards(GroundMap& map, const Deck& deck, uint32_t colour) {
    const Ramp wood = cached_shade_ramp(colour);
    const CellBox box = cells_under(map, deck.middle, deck.along_x ? Vec2{deck.half_length, deck.half_width}
                                                                   : Vec2{deck.half_width, deck.half_length});
    lay(map, box, [&](int column, int row) {
        const int along = deck.along_x ? column - box.left : row - box.top;
        const int edge = deck.along_x ? std::min(row - box.top, box.bottom - row)
                                      : std::min(column - box.left, box.right - column);
        return std::pair{wood[edge < 2 ? 0 : along % 6 == 0 ? 1 : 3 - along / 6 % 2], false};
    });
}

void lay_bath(GroundMap& map, const CartProp& bath) {
    constexpr int RIM = 4;
    const CellBox box = cells_under(map, bath.at(), {bath.w / 2, bath.d / 2});
    const uint32_t stone = colour::pixel(bath.color);
    lay(map, box, [&](int column, int row) {
        const bool water = box.from_edge(column, row) >= RIM;
        return std::pair{water ? colour::pixel(61, 148, 160) : stone, water};
    });
}

// Things without a model that lie flat.
void lay(GroundMap& map, const CartProp& prop) {
    switch (prop.kind) {
    case PropKind::bridge: return lay_boards(map, deck_of(prop), colour::rgb(168, 124, 78));
    case PropKind::doorway:
        return lay_boards(map, {prop.at(), prop.w >= prop.d, 0.8F, 0.5F, 0}, colour::rgb(prop.color));
    case PropKind::bath_pool: return lay_bath(map, prop);
    default: return;
    }
}

struct ShadowShape {
    float rx = 0;
    float rz = 0;
    float strength = 0; // 0: casts none
};

ShadowShape shadow_of(const CartProp& prop) {
    switch (prop.kind) {
    case PropKind::tree:
    case PropKind::pine:
    case PropKind::willow:
    case PropKind::banyan:
    case PropKind::palm: return {17, 17, 0.3F};
    case PropKind::bush:
    case PropKind::rock:
    case PropKind::box:
    case PropKind::crate: return {11, 11, 0.26F};
    case PropKind::wall:
    case PropKind::arch:
        return {SCALE * 0.55F * std::fmax(prop.w, 2.0F), SCALE * 0.75F * std::fmax(prop.d, 0.9F), 0.34F};
    case PropKind::house:
        return {SCALE * 0.65F * std::fmax(prop.w, 2.2F), SCALE * 0.65F * std::fmax(prop.d, 1.8F), 0.36F};
    case PropKind::lamp:
    case PropKind::lantern_post: return {7.5F, 7.5F, 0.24F};
    case PropKind::tower:
    case PropKind::chhatri:
    case PropKind::windmill: return {20, 20, 0.38F};
    case PropKind::mountain: return {34, 34, 0.42F};
    default: return {};
    }
}

// --- Vehicles ---

// Parts of other words too often to count there: "scary", "terrace", "mechanics".
constexpr std::string_view WHOLE_WORDS[] = {
    "car", "race", "ship", "mech", "rally", "truck", "racer", "racecar", "spaceship", "starship", "airship",
};
constexpr std::string_view WORD_PARTS[] = {
    "circuit", "highway", "driver", "bike", "moto", "jet", "hover",
    "tank", "boat", "kurvane", "taxi", "kart", "racing", "drift",
};

bool is_vehicle_word(std::string_view word) {
    const std::string_view singular = word.ends_with('s') ? word.substr(0, word.size() - 1) : word;
    return std::ranges::find(WHOLE_WORDS, singular) != std::end(WHOLE_WORDS) ||
           std::ranges::any_of(WORD_PARTS, [&](std::string_view part) { return word.contains(part); });
}

} // namespace

bool is_vehicle_cart(const CartRecord& record) {
    std::string texts = text::lower(record.title + " " + record.prompt + " " + record.genre);
    for (char& c : texts) {
        if (static_cast<uint8_t>(c) < 0x80 && !text::is_letter(c)) c = ' ';
    }
    return std::ranges::any_of(text::words(texts), is_vehicle_word);
}

GroundMap paint_stack_ground(const CartRecord& record) {
    constexpr int SIDE = 32; // of the squares that share a list of what is near
    GroundMap map = empty_ground(record.arena);
    const Camera camera = map_camera(map);
    const auto size = static_cast<int>(map.size);
    const auto paint_rows = [&](int first, int last) {
        for (int top = first; top < last; top += SIDE) {
            for (int left = 0; left < size; left += SIDE) paint_cells(map, record, camera, left, top, SIDE);
        }
    };
    pixel_core::share_work([&] { paint_rows(0, size / 2); }, [&] { paint_rows(size / 2, size); });
    for (const CartProp& prop : record.props) lay(map, prop);
    for (const CartProp& prop : record.props) {
        const ShadowShape shadow = shadow_of(prop);
        map.stamp_shadow(SCALE * prop.x, SCALE * prop.y, shadow.rx, shadow.rz, shadow.strength);
    }
    map.display = map.paint;
    return map;
}

bool show_beginning(StackCart& cart, const CartRecord& record) {
    constexpr float DIAGONAL = math::PI / 4;
    if (cart.palette_style != record.time_of_day || cart.is_building()) return false;
    cart.ground.display = cart.ground.paint;
    cart.camera = {.yaw = DIAGONAL, .squash = record.tactics ? 0.68F : 0.74F, .screen_x = 180, .screen_y = 151.2F};
    cart.target_yaw = DIAGONAL;
    cart.particles.clear();
    cart.effects.clear();
    cart.seen_score = cart.seen_progress = 0;
    cart.last_heading = cart.lean = cart.roll_phase = cart.dust_timer = 0;
    cart.fixed_view = 0;
    return true;
}

std::unique_ptr<StackCart> build_stack_world(const CartRecord& record) {
    auto cart = std::make_unique<StackCart>(paint_stack_ground(record));
    cart->palette_style = record.time_of_day;
    show_beginning(*cart, record);
    cart->vehicle = is_vehicle_cart(record);
    for (uint32_t i = 0; i < record.entities.size(); ++i) {
        cart->entity_builtin.push_back(stack_cart::uses_builtin_model(record, i));
        cart->entity_own.push_back(stack_cart::has_own_model(record, i));
    }
    cart->apply_palette_style(record);
    const bool own_player = record.find_model("player") != nullptr;
    if (cart->vehicle && !own_player) cart->bake_wheels();
    while (cart->is_building()) cart->run_build_steps(record, std::numeric_limits<uint32_t>::max());
    return cart;
}

} // namespace cart_render
