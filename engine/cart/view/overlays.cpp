// Marks over the picture: bubbles around the player and the foes, health bars, the twinkle of pickups, particles and
// rising texts.
#include "engine/cart/view/frame.h"

#include "engine/cart/modes/modes.h"
#include "engine/cart/roguelike/roguelike.h"
#include "engine/cart/stage/marks.h"
#include "engine/cart/tactics/tactics.h"
#include "engine/render/colour.h"
#include "engine/ui/draw.h"

#include <algorithm>
#include <cmath>

namespace {

struct ScreenPixel {
    int x = 0;
    int y = 0;
};

ScreenPixel nearest_pixel(const RenderContext& context, float x, float y, float z) {
    const Projected at = context.project(x, y, z);
    return {num::round_to_i32(at.x), num::round_to_i32(at.y)};
}

void draw_twinkle(const CartGame& game, RenderContext& context, const Actor& actor, const CartEntity& entity) {
    if (!(std::fmod(1.6F * game.clock + actor.phase_angle, 2.2F) < 0.35F)) return;
    const auto [px, py] = nearest_pixel(context, actor.at.x, actor.at.y, actor.height + entity.size * 1.45F + 0.35F);
    const int x = num::clamp(px, -2, FRAME_WIDTH + 1), y = num::clamp(py, -2, FRAME_HEIGHT + 1);
    cart_render::plot_marks(context.frame_colour, {{{x, y}, {x - 1, y}, {x + 1, y}, {x, y - 1}, {x, y + 1}}});
}

void draw_health_bar(RenderContext& context, const Actor& actor, const CartEntity& entity, int32_t most) {
    const int width = actor.elite ? 24 : 18;
    const auto [px, py] = nearest_pixel(context, actor.at.x, actor.at.y,
                                        actor.height + actor.hop_height + entity.size * 2.5F + 0.8F);
    const int x = num::clamp(num::clamp(px, -FRAME_WIDTH, 2 * FRAME_WIDTH) - width / 2, 2, 358 - width);
    const int y = num::clamp(py, 18, 272);
    const float part = static_cast<float>(actor.hit_points) / static_cast<float>(most);
    const int filled = num::clamp(num::round_to_i32(part * static_cast<float>(width - 2)), 0, width - 2);
    Canvas& canvas = context.frame_colour;
    ui::fill_rect_plain(canvas, x, y, width, 4, actor.elite ? colour::pixel(255, 218, 66) : colour::pixel(26, 22, 28));
    ui::fill_rect_plain(canvas, x + 1, y + 1, width - 2, 2, colour::pixel(64, 48, 54));
    ui::fill_rect_plain(canvas, x + 1, y + 1, filled, 2,
                        actor.elite ? colour::pixel(248, 168, 44) : colour::pixel(232, 74, 62));
}

void draw_foe_marks(const CartGame& game, RenderContext& context, const Actor& actor, const CartEntity& entity) {
    context.draw_overhead_bubble(actor.at.x, actor.at.y, actor.height, num::round_to_i32(entity.size * 9),
                                 num::round_to_i32(entity.size * 18), colour::rgb(244, 98, 86));
    const int32_t most = std::max(actor.max_hp, entity.hp);
    if (game.record.wave_mode == WaveMode::none || most < 2 || actor.big || actor.hit_points < 1) return;
    draw_health_bar(context, actor, entity, most);
}

void draw_actor_marks(const CartGame& game, RenderContext& context) {
    for (const Actor& actor : game.actors) {
        if (!actor.alive || actor.appear_timer > 0) continue;
        const CartEntity& entity = game.record.entities.at(actor.entity);
        if (entity.role == EntityRole::pickup) draw_twinkle(game, context, actor, entity);
        if (entity.role == EntityRole::foe) draw_foe_marks(game, context, actor, entity);
    }
}

void draw_particles(const CartGame& game, RenderContext& context) {
    for (const Particle& particle : game.particles) {
        const Projected at = context.project(particle.at.x, particle.at.y, particle.height);
        const int y = num::to_i32(at.y);
        for (const int x : {num::to_i32(at.x), num::to_i32(at.x + 1)}) {
            if (inside_frame(x, y)) context.frame_colour.at(x, y) = particle.colour;
        }
    }
}

} // namespace

void cart_render::draw_overlays(const CartGame& game, RenderContext& context) {
    if (has_player(game)) {
        context.draw_overhead_bubble(game.player.at.x, game.player.at.y, game.player.height + game.player.jump_height,
                                     6, 16, colour::rgb(255, 224, 96));
    }
    draw_actor_marks(game, context);
    if (game.record.wave_mode == WaveMode::survivor && game.phase == CartPhase::Camp) {
        roguelike::draw_camp_arrow(game, context);
    }
    draw_particles(game, context);
}

void cart_render::draw_words(const CartGame& game, RenderContext& context) {
    const int top = game.tactics ? tactics::ROSTER_END + 2 : roguelike::plates_end(game);
    cart::WorldWords words(context.frame_colour, game.status_line(), top);
    if (game.shows_words) {
        const auto write = [&](const Popup& word) {
            const Projected at = context.project(word.at.x, word.at.y, word.height);
            words.write(word, {at.x, at.y});
        };
        std::ranges::for_each(modes::words_over(game), write);
        if (const std::optional<Popup> word = roguelike::crate_word(game)) write(*word);
        if (game.tactics) tactics::write_unit_marks(game, context, words);
    }
    if (const std::optional<Projected> tip = player_arrow(game, context)) {
        const int x = num::clamp(num::round_to_i32(tip->x), -FRAME_WIDTH, 2 * FRAME_WIDTH);
        const int y = num::clamp(num::round_to_i32(tip->y), -FRAME_HEIGHT, 2 * FRAME_HEIGHT);
        if (words.is_clear({x - 7, y - 15, x + 8, y + 1})) context.draw_arrow_marker(tip->x, tip->y, game.clock);
    }
}
