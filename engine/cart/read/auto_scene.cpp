// Makes a place of a cart that only names a few things: a street or a forest's edge at the back, small things along the
// sides, and groups of them all over a large arena. The title is the seed, so a cart always looks the same.
#include "engine/arch/town.h"
#include "engine/base/random.h"
#include "engine/cart/read/blocks.h"
#include "engine/cart/read/prop_kinds.h"
#include "engine/cart/read/street.h"
#include "engine/record/side_view.h"

#include <algorithm>
#include <iterator>
#include <numeric>

namespace cart {

namespace {

// --- What the scene is about ---

constexpr std::string_view TOWN_WORDS =
    "street city town village market lane alley harbor harbour school shop house library shrine castle";
constexpr std::string_view NATURE_WORDS = "forest jungle woods mountain meadow cave island wilderness swamp farm";

bool is_town(const CartReader& reader) {
    const CartRecord& record = reader.record;
    const std::string idea = text::lower(text::format("{} {} {}", record.title, json::get(reader.json, "prompt").text(),
                                                      json::get(reader.json, "genre").text()));
    if (contains_any(idea, TOWN_WORDS)) return true;
    if (contains_any(idea, NATURE_WORDS)) return false;
    switch (record.arena.ground) {
    case GroundKind::stone:
    case GroundKind::wood:
    case GroundKind::dirt:
    case GroundKind::checker:
    case GroundKind::tile: return true;
    default: return false;
    }
}

uint64_t seed_of(std::string_view title) {
    uint64_t seed = 11;
    for (const char c : title) seed = seed * 131 + static_cast<uint8_t>(c);
    return seed | 1;
}

struct AutoScene {
    CartRecord& record;
    bool town = false;
    Random random;

    bool is_full() const { return record.props.size() >= (record.arena.is_large() ? 96u : 56u); }
    template <class Item, size_t Count>
    const Item& pick(const Item (&items)[Count]) {
        return items[random.below(Count)];
    }
};

// --- Where there is room ---

// Lines hang above everything else.
bool is_line(PropKind kind) { return kind == PropKind::bunting || kind == PropKind::laundry; }

bool is_inside(const CartArena& arena, Vec2 at) {
    if (!arena.round) return std::fabs(at.x) < arena.half_w - 0.4F && std::fabs(at.y) < arena.half_h - 0.4F;
    const float x = at.x / arena.half_w;
    const float y = at.y / arena.half_h;
    return x * x + y * y < 0.86F;
}

bool is_off_board(const CartRecord& record, Vec2 at, Vec2 gap) {
    if (!record.tactics) return true;
    const float half_w = static_cast<float>(record.tactics->cols) * TACTICS_CELL / 2;
    const float half_h = static_cast<float>(record.tactics->rows) * TACTICS_CELL / 2;
    return std::fabs(at.x) > half_w + gap.x || std::fabs(at.y) > half_h + gap.y;
}

// Or on the step before or behind them.
bool is_on_stairs(const CartTerrain& terrain, Vec2 at, Vec2 size) {
    return std::ranges::any_of(terrain.ramps, [&](const TerrainRamp& ramp) {
        const bool along_x = ramp.direction < 2;
        const Vec2 reach = size * 0.5F + (along_x ? Vec2{1, 0} : Vec2{0, 1});
        return at.x > ramp.x0 - reach.x && at.x < ramp.x1 + reach.x && at.y > ramp.y0 - reach.y &&
               at.y < ramp.y1 + reach.y;
    });
}

// Nothing stands where a thing of this size would.
bool is_clear(const CartRecord& record, Vec2 at, float w, float d) {
    if (length(at - Vec2{record.player.x, record.player.y}) <= 2.2F) return false;
    if (is_on_stairs(record.terrain, at, {w, d})) return false;
    for (const CartProp& prop : record.props) {
        if (!is_line(prop.kind) && std::fabs(at.x - prop.x) < (w + prop.w) / 2 + 0.15F &&
            std::fabs(at.y - prop.y) < (d + prop.d) / 2 + 0.15F) {
            return false;
        }
    }
    for (const CartEntity& entity : record.entities) {
        for (const Vec3& place : entity.positions) {
            if (place.z < 1 && std::fabs(at.x - place.x) < w / 2 + 1 && std::fabs(at.y - place.y) < d / 2 + 1) {
                return false;
            }
        }
    }
    return true;
}

bool auto_spot_free(const CartRecord& record, Vec2 at, float w, float d) {
    return is_inside(record.arena, at) && is_off_board(record, at, {w / 2 + 0.2F, d / 2 + 0.2F}) &&
           is_clear(record, at, w, d);
}

// --- What is placed ---

constexpr PropKind NATURE_SIDE[] = {PropKind::tree,     PropKind::tree, PropKind::rock, PropKind::bush,
                                    PropKind::firewood, PropKind::sign, PropKind::well, PropKind::rock};
constexpr PropKind TOWN_SIDE[] = {PropKind::lamp, PropKind::tree, PropKind::barrel, PropKind::crates,
                                  PropKind::well, PropKind::cart, PropKind::sign,   PropKind::bush};
constexpr PropKind NATURE_FILL[] = {PropKind::fern, PropKind::reeds,   PropKind::mushrooms, PropKind::flower,
                                    PropKind::bush, PropKind::pebbles, PropKind::rock};
constexpr PropKind TOWN_FILL[] = {PropKind::pot,  PropKind::bench,   PropKind::stool, PropKind::bucket,
                                  PropKind::sack, PropKind::bollard, PropKind::flower};

PropKind side_kind(AutoScene& scene) { return scene.pick(scene.town ? TOWN_SIDE : NATURE_SIDE); }
PropKind fill_kind(AutoScene& scene) { return scene.pick(scene.town ? TOWN_FILL : NATURE_FILL); }

CartProp prop_at(PropKind kind, Vec2 at, Vec3 size, RGB color) {
    CartProp prop;
    prop.kind = kind;
    prop.x = prop.x2 = at.x;
    prop.y = prop.y2 = at.y;
    prop.w = size.x;
    prop.d = size.y;
    prop.h = size.z;
    prop.color = color;
    prop.solid = true;
    return prop;
}

void add_thing(AutoScene& scene, PropKind kind, Vec2 at) {
    constexpr RGB FLOWERS[] = {{232, 140, 150}, {244, 206, 96}, {176, 140, 214}};
    RGB color = is_kit_kind(kind) ? RGB{} : defaults_of(kind).color;
    if (kind == PropKind::flower) color = scene.pick(FLOWERS);
    Vec3 size{0.9F, 0.9F, 1};
    switch (kind) {
    case PropKind::tree: size = {1, 1, 0.65F + 0.55F * scene.random.unit()}; break;
    case PropKind::bush: size = {0.9F + 0.6F * scene.random.unit(), 1, 0.8F}; break;
    case PropKind::rock: size = {0.7F + 0.7F * scene.random.unit(), 1, 0.7F}; break;
    case PropKind::lamp: size = {0.3F, 0.3F, 2.3F + 0.7F * scene.random.unit()}; break;
    case PropKind::flower: size = {1.3F, 1, 0.3F}; break;
    default: break;
    }
    scene.record.props.push_back(prop_at(kind, at, size, color));
    scene.record.props.back().solid = kind != PropKind::flower;
}

void add_building(AutoScene& scene, Vec2 at, float width) {
    constexpr RoofShape HOUSE_ROOFS[] = {RoofShape::gable, RoofShape::flat, RoofShape::hip, RoofShape::vault,
                                         RoofShape::gable};
    constexpr RGB ROOF_COLORS[] = {{160, 86, 66}, {112, 122, 134}, {136, 92, 78}, {92, 126, 118}, {186, 116, 74}};
    constexpr MaterialKind MATERIALS[] = {MaterialKind::plaster, MaterialKind::plaster, MaterialKind::brick,
                                          MaterialKind::stone, MaterialKind::planks};
    constexpr RGB AWNINGS[] = {{64, 128, 120}, {190, 74, 66}, {214, 158, 66}, {76, 112, 160}};
    constexpr RGB WALLS[] = {{222, 176, 132}, {198, 116, 94},  {232, 212, 164}, {150, 178, 170},
                             {206, 194, 214}, {176, 186, 196}, {226, 150, 116}, {190, 170, 140}};
    Random& random = scene.random;
    const bool tower = random.unit() < 0.14F;
    CartProp prop = prop_at(tower ? PropKind::tower : PropKind::house, at, {tower ? 2.8F : width, 2.8F, 5},
                            scene.pick(WALLS));
    prop.floors = static_cast<uint8_t>(random.below(3) + 1);
    if (tower) {
        prop.roof = random.unit() < 0.5F ? RoofShape::dome : RoofShape::cone;
    } else {
        prop.roof = scene.pick(HOUSE_ROOFS);
    }
    prop.roof_color = scene.pick(ROOF_COLORS);
    prop.material = scene.pick(MATERIALS);
    prop.balcony = prop.floors > 1 && random.unit() < 0.7F;
    prop.ivy = random.unit() < 0.25F;
    if (random.unit() < 0.35F) prop.awning = scene.pick(AWNINGS);
    scene.record.props.push_back(prop);
}

// --- Along the edges ---

void add_back_row(AutoScene& scene) {
    const CartArena& arena = scene.record.arena;
    Random& random = scene.random;
    auto buildings = std::ranges::count_if(scene.record.props, is_building);
    for (float x = 2.2F - arena.half_w; x < arena.half_w - 1.6F && !scene.is_full();) {
        const float width = 3 + 1.4F * random.unit();
        Vec2 at{x + width / 2, 1.65F - arena.half_h};
        if (arena.round) {
            const float side = at.x / arena.half_w;
            at.y = 2.4F - arena.half_h * std::sqrt(std::fmax(0.0F, 1 - side * side));
        }
        if (scene.town && buildings < 7 && auto_spot_free(scene.record, at, width, 2.8F)) {
            add_building(scene, at, width);
            ++buildings;
        } else if (auto_spot_free(scene.record, at, 1.2F, 1.2F)) {
            add_thing(scene, PropKind::tree, {at.x + 1.4F * random.unit() - 0.7F, at.y});
        }
        x += width + 0.05F + 0.45F * random.unit();
    }
}

void scatter_along_sides(AutoScene& scene) {
    const auto [half_w, half_h] = std::pair{scene.record.arena.half_w, scene.record.arena.half_h};
    for (int attempt = 0; attempt < 34 && !scene.is_full(); ++attempt) {
        const float across = scene.random.unit();
        const float along = scene.random.unit();
        const bool front = attempt % 3 == 2;
        Vec2 at{1 - half_w + along * (2 * half_w - 2), half_h - (across + 0.5F)};
        if (!front) {
            const float inset = across * 1.3F + 0.5F;
            at = {attempt % 3 == 0 ? inset - half_w : half_w - inset, 3 - half_h + along * (2 * half_h - 3.8F)};
        }
        if (!auto_spot_free(scene.record, at, 1, 1)) continue;
        add_thing(scene, front ? fill_kind(scene) : side_kind(scene), at);
    }
}

// --- Groups on a vast arena ---

// Something large enough to put small things around it.
struct Anchor {
    Vec2 at;
    float radius = 0;
};

struct Cell {
    Vec2 start;
    Vec2 size;

    bool contains(const CartProp& prop) const {
        return prop.x >= start.x && prop.x < start.x + size.x && prop.y >= start.y && prop.y < start.y + size.y;
    }
};

bool is_anchor(const CartProp& prop) {
    return prop.kind != PropKind::pond && prop.kind != PropKind::power_line && !is_line(prop.kind) &&
           (std::max(prop.w, prop.d) >= 1.5F || prop.h >= 2);
}

Vec2 cluster_spot(AutoScene& scene, const Cell& cell, const std::vector<Anchor>& anchors) {
    Random& random = scene.random;
    Anchor center;
    if (!anchors.empty() && random.unit() < 0.75F) {
        center = anchors[random.below(static_cast<uint32_t>(anchors.size()))];
    } else {
        center.at.x = cell.start.x + 1.5F + random.unit() * (cell.size.x - 3);
        center.at.y = cell.start.y + 1.5F + random.unit() * (cell.size.y - 3);
    }
    const float distance = center.radius + 0.8F + 0.8F * random.unit();
    const float angle = 2 * math::PI * random.unit();
    return center.at + Vec2{std::cos(angle), std::sin(angle)} * distance;
}

bool is_cluster_spot_free(const CartRecord& record, Vec2 at, float size) {
    return is_inside(record.arena, at) && is_off_board(record, at, {0.6F, 0.6F}) && is_clear(record, at, size, size);
}

// One thing with one or two smaller ones beside it.
void add_cluster(AutoScene& scene, Vec2 at) {
    if (!is_cluster_spot_free(scene.record, at, 1)) return;
    add_thing(scene, side_kind(scene), at);
    const int satellites = (scene.random.state & 1) != 0 ? 2 : 1;
    for (int i = 0; i < satellites; ++i) {
        Vec2 beside = at;
        beside.x += 2.4F * scene.random.unit() - 1.2F;
        beside.y += 2.4F * scene.random.unit() - 1.2F;
        if (is_cluster_spot_free(scene.record, beside, 0.8F)) add_thing(scene, fill_kind(scene), beside);
    }
}

void fill_cell(AutoScene& scene, const Cell& cell) {
    constexpr size_t ENOUGH = 14;
    constexpr size_t MAX_PROPS = 220;
    const std::vector<CartProp>& props = scene.record.props;
    size_t count = 0;
    std::vector<Anchor> anchors;
    for (const CartProp& prop : props) {
        if (!cell.contains(prop)) continue;
        ++count;
        if (is_anchor(prop)) anchors.push_back({{prop.x, prop.y}, std::max(prop.w, prop.d) / 2});
    }
    if (count >= ENOUGH) return;
    const size_t quota = std::min<size_t>(10, ENOUGH - count);
    const size_t before = props.size();
    for (int attempt = 0; attempt < 40 && props.size() - before < quota && props.size() < MAX_PROPS; ++attempt) {
        add_cluster(scene, cluster_spot(scene, cell, anchors));
    }
}

void fill_vast_arena(AutoScene& scene) {
    const CartArena& arena = scene.record.arena;
    const Vec2 size{2 * arena.half_w, 2 * arena.half_h};
    const int columns = std::max(1, num::round_to_i32(size.x / 24));
    const int rows = std::max(1, num::round_to_i32(size.y / 18));
    const Vec2 cell{size.x / static_cast<float>(columns), size.y / static_cast<float>(rows)};
    for (int row = 0; row < rows; ++row) {
        for (int column = 0; column < columns; ++column) {
            const Vec2 start{static_cast<float>(column) * cell.x, static_cast<float>(row) * cell.y};
            fill_cell(scene, {start - Vec2{arena.half_w, arena.half_h}, cell});
        }
    }
}

// --- Last touches ---

// On a small arena trees would hide what happens.
void trim_trees(AutoScene& scene) {
    const CartArena& arena = scene.record.arena;
    std::vector<CartProp>& props = scene.record.props;
    for (CartProp& prop : props) {
        if (prop.kind != PropKind::tree) continue;
        prop.h = std::min(prop.h, 1.0F);
        if (std::fabs(prop.x) < 0.62F * arena.half_w && prop.y > -0.45F * arena.half_h) {
            prop.x = prop.x < 0 ? 1.2F - arena.half_w : arena.half_w - 1.2F;
        }
    }
    int allowed = scene.town ? 3 : 6;
    std::erase_if(props, [&](const CartProp& prop) { return prop.kind == PropKind::tree && --allowed < 0; });
}

void hang_lines(AutoScene& scene) {
    std::vector<CartProp>& props = scene.record.props;
    if (std::ranges::any_of(props, is_line, &CartProp::kind)) return;
    std::vector<CartProp> houses;
    std::ranges::copy_if(props, std::back_inserter(houses),
                         [](const CartProp& prop) { return prop.kind == PropKind::house; });
    if (houses.size() < 2) return;

    const float first = houses.front().x;
    const float last = houses.back().x;
    const float front = houses.front().y + houses.front().d / 2;
    const float washing_x = houses[scene.random.below(static_cast<uint32_t>(houses.size()))].x;
    props.push_back(prop_at(PropKind::bunting, {std::midpoint(first, last), front + 0.65F},
                            {std::max(3.0F, std::fabs(last - first)), 0.1F, 3.8F}, {226, 110, 84}));
    props.back().solid = false;
    props.push_back(prop_at(PropKind::laundry, {washing_x, front + 1.1F}, {3.4F, 0.1F, 2.6F}, {120, 150, 186}));
    props.back().solid = false;
}

void dress_arena(AutoScene& scene) {
    add_back_row(scene);
    scatter_along_sides(scene);
    if (scene.record.arena.is_vast()) {
        fill_vast_arena(scene);
    } else {
        trim_trees(scene);
    }
    if (scene.town) hang_lines(scene);
}

} // namespace

void read_world(CartReader& reader) {
    CartRecord& record = reader.record;
    if (reader.place == CartPlace::Main) {
        record.world = arch::read_world_plan(json::get(reader.json, "world"), record.arena.half_w, record.arena.half_h);
    }
    // A planned town needs no other, a street has no place inside a room, and where a script draws nobody would see it.
    const bool usual = !record.world && !record.custom && reader.place != CartPlace::Interior;
    record.auto_scene = lenient_bool(json::get(reader.json, "auto_scene")).value_or(usual);

    lift_onto_roofs(record);
    if (!record.auto_scene) return;
    const bool is_side_view = record.engine == RenderEngine::core;
    if (!is_side_view) repair_street(record);
    if (is_side_view && record.props.size() > 3) return;
    AutoScene scene{record, is_town(reader), Random{seed_of(record.title)}};
    dress_arena(scene);
}

// --- Ways out of the rooms ---

namespace {

// Whether a player finds outside from the room, through others if need be. `seen` are those on the way.
bool leads_out(const std::vector<CartRecord>& rooms, uint32_t room, std::vector<uint32_t>& seen) {
    seen.push_back(room);
    return std::ranges::any_of(rooms[room].props, [&](const CartProp& prop) {
        if (prop.kind != PropKind::doorway) return false;
        if (prop.room == room || prop.room >= rooms.size()) return true;
        return std::ranges::find(seen, prop.room) == seen.end() && leads_out(rooms, prop.room, seen);
    });
}

// At the south wall, as near to its middle as there is room; the player starts out of its reach.
Vec2 door_spot(const CartRecord& room) {
    constexpr float WIDTH = 1.8F;
    const float y = room.arena.half_h - 0.9F;
    for (float aside = 0; aside < room.arena.half_w - 1; aside += 0.5F) {
        for (const float x : {-aside, aside}) {
            if (is_inside(room.arena, {x, y}) && is_clear(room, {x, y}, WIDTH, 0.6F)) return {x, y};
        }
    }
    return {0, y};
}

} // namespace

void add_ways_out(CartReader& reader) {
    std::vector<CartRecord>& rooms = reader.record.interiors;
    for (uint32_t i = 0; i < rooms.size(); ++i) {
        std::vector<uint32_t> seen;
        if (leads_out(rooms, i, seen)) continue;
        CartProp door = prop_at(PropKind::doorway, door_spot(rooms[i]), {1.8F, 0.6F, 2.2F}, {238, 192, 86});
        door.solid = false;
        door.room = i;
        rooms[i].props.push_back(door);
    }
}

void set_doors_apart(CartRecord& record) {
    if (!is_side_view(record)) return;
    constexpr float APART = 2; // a step leads out of one before the next begins
    std::vector<float> doors;
    for (CartProp& prop : record.props) {
        if (prop.kind != PropKind::doorway) continue;
        prop.x = nearest_free_column(record, prop.x, doors, APART);
        doors.push_back(prop.x);
    }
}

} // namespace cart
