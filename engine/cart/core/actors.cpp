#include "engine/base/table.h"
#include "engine/cart/cart_game.h"
#include "engine/cart/core/frame.h"
#include "engine/cart/core/looks.h"
#include "engine/cart/core/skins.h"
#include "engine/cart/core/tint.h"
#include "engine/cart/stage/marks.h"
#include "engine/cart/stage/stage.h"

#include <algorithm>
#include <array>

namespace core_cart {
namespace {

constexpr uint8_t ACTORS = 111; // their depth; people and balls stand one behind
constexpr uint8_t PLAYER = 110;

// --- Actors ---

struct Subject {
    const CartEntity& entity;
    float time = 0; // of its own movements
    int32_t x = 0;
    int32_t y = 0; // of its feet
    bool to_left = false;

    bool is_item() const { return entity.role == EntityRole::pickup || entity.role == EntityRole::goal; }
};

// Hops, flights and balconies count; hills and bridges don't, as the ground is level here.
float height_above_ground(const CoreFrame& frame, const Actor& actor) {
    const float ground = cart::ground_height(frame.record, actor.at);
    return std::fmax(actor.height - ground, 0.0F) + actor.hop_height;
}

// By night beasts show their own colours: dark fur was lost before dark stones.
uint8_t fur(const CoreFrame& frame, const Subject& subject) {
    const EntityRole role = subject.entity.role;
    const bool is_beast = role == EntityRole::foe || role == EntityRole::hazard;
    return is_beast && frame.is_night() ? pixel_core::UNLIT : uint8_t{0};
}

void blit(CoreFrame& frame, const Subject& subject, const PaintedSprite& art, bool flip, uint8_t material = 0) {
    frame.core.blit_sprite(art.sprite, art.colours, art.emissions, static_cast<float>(subject.x),
                           static_cast<float>(subject.y), {.flip = flip, .layer = ACTORS, .material = material});
}

void light_item(CoreFrame& frame, const Subject& subject, int32_t height, float radius, float intensity) {
    if (!frame.take_lamp()) return;
    frame.add_lantern_light(static_cast<float>(subject.x), static_cast<float>(subject.y - height),
                            packed(subject.entity.color), radius, intensity);
}

void draw_item(CoreFrame& frame, const Subject& subject) {
    const CartEntity& entity = subject.entity;
    const ItemLook look =
        item_look(frame.cart.sprites, static_cast<uint8_t>(entity.look), entity.variant, entity.color);
    frame.core.blit_sprite(*look.sprite, look.colours, look.emissions, static_cast<float>(subject.x),
                           static_cast<float>(subject.y), {.layer = ACTORS, .material = SHINY});
    light_item(frame, subject, 6, 38, 0.45F * frame.darkness() + 0.55F);
}

// Breathes in and out, wider when it is lower.
float stretch_of(art::Index art, float time) {
    switch (art) {
    case art::Slime: return 1 + 0.14F * std::sin(4.2F * time);
    case art::Ghost: return 1 + 0.08F * std::sin(3 * time);
    default: return 1;
    }
}

void draw_creature(CoreFrame& frame, const Subject& subject) {
    art::Index art = creature_art(subject.entity.look, subject.entity.variant);
    if (art == art::BatWingsUp && num::to_i32(9 * subject.time) % 2 != 0) art = art::BatWingsDown;
    const float stretch = stretch_of(art, subject.time);
    frame.core.blit_sprite(frame.cart.sprites[art], creature_colours(subject.entity.color), CREATURE_EMISSIONS,
                           static_cast<float>(subject.x), static_cast<float>(subject.y),
                           {.scale_x = 1 / std::sqrt(stretch),
                            .scale_y = stretch,
                            .flip = subject.to_left,
                            .layer = ACTORS,
                            .material = fur(frame, subject)});
}

void draw_person(CoreFrame& frame, const Subject& subject) {
    frame.core.blit_sprite(frame.cart.sprites[art::Figure], figure_colours(subject.entity.color), PERSON_EMISSIONS,
                           static_cast<float>(subject.x), static_cast<float>(subject.y),
                           {.flip = !subject.to_left, .layer = ACTORS + 1});
}

void draw_ball(CoreFrame& frame, const Subject& subject) {
    frame.core.fill_ellipse(subject.x, subject.y - 4, 3, 3, packed(subject.entity.color), ACTORS + 1, 90, SHINY);
}

void draw_subject(CoreFrame& frame, const Subject& subject, const PaintedSprite* skinned) {
    const CartEntity& entity = subject.entity;
    const auto look = static_cast<uint8_t>(entity.look);
    if (const ArtEntry* own = find_entity_art(frame.cart.custom_art, entity.name, look, entity.variant)) {
        blit(frame, subject, own->art, false);
        if (subject.is_item()) light_item(frame, subject, 5, 36, 0.42F * frame.darkness() + 0.48F);
        return;
    }
    if (skinned) {
        return blit(frame, subject, *skinned, subject.to_left != (entity.role == EntityRole::npc), fur(frame, subject));
    }
    using Painter = void (*)(CoreFrame&, const Subject&);
    constexpr auto BY_ROLE = table_by_kind<EntityRole::ball, Painter>({
        {EntityRole::pickup, draw_item}, {EntityRole::foe, draw_creature}, {EntityRole::hazard, draw_creature},
        {EntityRole::goal, draw_item}, {EntityRole::npc, draw_person}, {EntityRole::unit, draw_person},
        {EntityRole::ball, draw_ball},
    });
    BY_ROLE[static_cast<size_t>(entity.role)](frame, subject);
}

// --- Player ---

void draw_scarf(CoreFrame& frame, float x, float y, uint32_t colour) {
    const float t = frame.time;
    const auto ahead = static_cast<float>(frame.cart.facing);
    const float wind = frame.gust(x);
    const std::array<Vec2, 3> points = {{
        {x - 2 * ahead, y - 14},
        {x - 5.5F * ahead + 1.4F * wind, y - 12.5F + 1.1F * std::sin(6 * t)},
        {x - 9.5F * ahead + 2.6F * wind, y - 11 + 1.6F * std::sin(6 * t - 1.3F)},
    }};
    frame.core.stroke_polyline(points, colour, 2.4F, 1.2F, colour::scaled(colour, 0.55F), PLAYER + 1);
}

void draw_body(CoreFrame& frame, float x, float y, bool in_air, uint32_t scarf) {
    const CoreCart& cart = frame.cart;
    const FigurePalette& palette = frame.record.player.palette;
    const bool steps = cart.moving || in_air;
    const size_t step = !steps ? 0 : num::to_i32(0.8F * cart.walk_phase) % 2 == 0 ? 1 : 2;
    const BlitOptions options{.flip = cart.facing < 0, .layer = PLAYER};
    const std::array<uint32_t, 4> person = {packed(palette.skin), packed(palette.hair), packed(palette.legs), scarf};

    if (cart.player_frames) {
        const PaintedSprite& painted = (*cart.player_frames)[step];
        std::vector<uint32_t> colours = painted.colours;
        std::ranges::copy(person, colours.begin() + 4);
        return frame.core.blit_sprite(painted.sprite, colours, painted.emissions, x, y, options);
    }
    std::array<uint32_t, 8> colours = player_colours(palette.shirt);
    std::ranges::copy(person, colours.begin() + 4);
    frame.core.blit_sprite(cart.sprites[art::PlayerStand + step], colours, PERSON_EMISSIONS, x, y, options);
}

void draw_player_lantern(CoreFrame& frame, float x, float y) {
    if (frame.is_day() || frame.lit_lamps >= 8) return;
    frame.core.plot(num::to_i32(x), num::to_i32(y), {.albedo = 0xFFE8A4, .layer = PLAYER - 1, .emission = 220});
    frame.add_lantern_light(x, y, 0xFFC870, 56, 0.72F * frame.darkness());
}

} // namespace

void draw_actors(CoreFrame& frame, const CartGame& game) {
    for (const Actor& actor : game.actors) {
        if (!cart::is_shown(game, actor) || actor.entity >= frame.record.entities.size()) continue;
        const int32_t x = frame.column_of(actor.at.x);
        if (!frame.in_view(static_cast<float>(x), -28, 388)) continue;
        Subject subject{.entity = frame.record.entities[actor.entity],
                        .time = frame.time + actor.phase_angle,
                        .x = x,
                        .y = static_cast<int32_t>(frame.cart.ground_row) -
                             num::to_i32(16 * height_above_ground(frame, actor)),
                        .to_left = std::cos(actor.facing) < -0.05F};
        if (subject.is_item()) {
            subject.y += num::round_to_i32(2.5F * std::sin(3.6F * frame.time + actor.phase_angle)) - 4;
        }
        const auto& skinned = frame.cart.entity_sprites;
        const bool has_skin = actor.entity < skinned.size() && skinned[actor.entity];
        draw_subject(frame, subject, has_skin ? &*skinned[actor.entity] : nullptr);
    }
}

void draw_player(CoreFrame& frame, const CartGame& game) {
    if (cart::blinks_out(game)) return;
    const auto x = static_cast<float>(frame.column_of(game.player.at.x));
    const float y = frame.ground() - 18 * game.player.jump_height;
    if (const ArtEntry* own = find_player_art(frame.cart)) {
        return frame.core.blit_sprite(own->art.sprite, own->art.colours, own->art.emissions, x, y,
                                      {.flip = frame.cart.facing < 0, .layer = PLAYER});
    }
    const uint32_t scarf = lifted(packed(frame.record.player.palette.shirt), 0.55F, 108.9F, 90, 48.6F);
    draw_scarf(frame, x, y, scarf);
    draw_body(frame, x, y, game.player.jump_height > 0.05F, scarf);
    draw_player_lantern(frame, x + 7 * static_cast<float>(frame.cart.facing), y - 10);
}

void draw_bolts(CoreFrame& frame, const CartGame& game) {
    for (const Bolt& bolt : game.projectiles) {
        const int32_t x = frame.column_of(bolt.at.x);
        if (!frame.in_view(static_cast<float>(x), -28, 388)) continue;
        const int32_t y = static_cast<int32_t>(frame.cart.ground_row) - 11; // at the chest
        const uint32_t colour = bolt.hostile ? 0xF84A52 : 0xFFD272;
        frame.core.fill_ellipse(x, y, 4, 3, colour, PLAYER - 1, 160, 0);
        frame.core.fill_ellipse(x, y, 2, 1, 0xFFF8E0, PLAYER - 2, 230, 0);
        if (frame.take_lamp()) frame.add_lantern_light(static_cast<float>(x), static_cast<float>(y), colour, 30, 0.6F);
    }
}

} // namespace core_cart
