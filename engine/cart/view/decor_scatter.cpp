#include "engine/cart/view/decor_scatter.h"

#include "engine/arch/spatial.h"
#include "engine/base/random.h"
#include "engine/cart/stage/stage.h"
#include "engine/cart/view/view.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace cart_render {

namespace {

constexpr uint32_t TRIES_PER_THING = 24;

uint64_t seed_of(std::string_view id) {
    uint64_t hash = 7;
    for (const char c : id) hash = hash * 31 + static_cast<uint8_t>(c);
    return hash | 1;
}

// From -reach to reach.
float spread(Random& random, float reach) { return random.unit() * 2.0F * reach - reach; }

// Things like company: two in five stand near the one before them.
Vec2 next_spot(Random& random, const CartArena& arena, const std::vector<Vec2>& placed) {
    const bool near_last = !placed.empty() && random.unit() < 0.4F;
    const Vec2 centre = near_last ? placed.back() : Vec2{};
    const float x = spread(random, near_last ? 1.1F : arena.half_w);
    const float y = spread(random, near_last ? 0.9F : arena.half_h);
    return centre + Vec2{x, y};
}

bool within(Vec2 spot, Vec2 centre, float half_x, float half_y) {
    return std::fabs(spot.x - centre.x) < half_x && std::fabs(spot.y - centre.y) < half_y;
}
bool within(Vec2 spot, Vec2 centre, float distance) { return length(spot - centre) < distance; }

// Ponds, bridges and arches must stay clear, though one can walk there.
bool is_kept_clear(const CartProp& prop, Vec2 spot) {
    const bool open = prop.kind == PropKind::pond || prop.kind == PropKind::bridge || prop.kind == PropKind::arch;
    return open && within(spot, prop.at(), prop.w / 2 + 0.5F, prop.d / 2 + 0.5F);
}

bool is_on_board(const std::optional<TacticsSpec>& board, Vec2 spot) {
    return board && within(spot, {}, static_cast<float>(board->cols) * TACTICS_CELL / 2 + 0.5F,
                           static_cast<float>(board->rows) * TACTICS_CELL / 2 + 0.5F);
}

bool is_where_someone_stands(const CartRecord& record, Vec2 spot) {
    if (within(spot, record.player.at(), 1.6F)) return true;
    return std::ranges::any_of(record.entities, [&](const CartEntity& entity) {
        return std::ranges::any_of(entity.positions,
                                   [&](Vec3 at) { return at.z < 1 && within(spot, {at.x, at.y}, 1.0F); });
    });
}

// Where a cricket ball flies from the bowler to the batter.
bool is_on_pitch(const CartRecord& record, Vec2 spot) {
    return record.mode == CartMode::cricket && std::ranges::any_of(record.entities, [&](const CartEntity& entity) {
        if (entity.role != EntityRole::ball || entity.positions.empty()) return false;
        const Vec2 bowler{entity.positions[0].x, entity.positions[0].y};
        return spatial::distance_to_segment(spot, record.player.at(), bowler) < 2;
    });
}

bool is_free(const CartRecord& record, const std::vector<Vec2>& placed, Vec2 spot) {
    constexpr float RADIUS = 0.5F;
    if (std::fabs(spot.x) > record.arena.half_w || std::fabs(spot.y) > record.arena.half_h) return false;
    if (std::ranges::any_of(placed, [&](Vec2 other) { return within(spot, other, 0.75F); })) return false;
    if (is_on_board(record.tactics, spot) || is_where_someone_stands(record, spot) || is_on_pitch(record, spot)) {
        return false;
    }
    const auto keeps_clear = [&](const CartProp& prop) { return is_kept_clear(prop, spot); };
    if (std::ranges::any_of(record.props, keeps_clear)) return false;
    return cart::in_arena(record, spot, RADIUS) && !cart::is_blocked(record, spot, RADIUS);
}

} // namespace

void draw_decor(const CartRecord& record, RenderContext& context) {
    if (record.decor_kinds.empty()) return;
    Random random{seed_of(record.id)};
    std::vector<Vec2> placed;
    placed.reserve(record.decor_count);
    for (uint32_t tries = TRIES_PER_THING * record.decor_count; tries > 0 && placed.size() < record.decor_count;
         --tries) {
        const Vec2 spot = next_spot(random, record.arena, placed);
        if (!is_free(record, placed, spot)) continue;
        placed.push_back(spot);

        CartProp thing;
        thing.kind = record.decor_kinds.front();
        thing.x = spot.x;
        thing.y = spot.y;
        if (record.decor_kinds.size() > 1) {
            thing.kind = record.decor_kinds[random.below(static_cast<uint32_t>(record.decor_kinds.size()))];
        }
        const float size = 0.85F + 0.27F * random.unit();
        const auto seed = static_cast<uint32_t>(random.next() & 0xFFFF);
        if (!object_on_screen(context, thing)) continue;
        kit::draw_prefab(context, thing.kind, {spot.x, spot.y, 0}, size, {}, seed);
    }
}

} // namespace cart_render
