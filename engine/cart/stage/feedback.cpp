#include "engine/cart/stage/stage.h"

#include <algorithm>
#include <cmath>

namespace cart {

namespace {

constexpr size_t POPUP_LIMIT = 16;
constexpr size_t PARTICLE_LIMIT = 121;

} // namespace

Ramp entity_shades(RGB colour) { return cached_shade_ramp(colour::rgb(colour)); }

void push_popup(CartGame& game, std::string text, uint32_t colour, Vec2 at, float height) {
    if (game.popups.size() >= POPUP_LIMIT) game.popups.erase(game.popups.begin());
    game.popups.push_back({.text = std::move(text), .at = at, .height = height, .colour = colour});
}

void spawn_particles(CartGame& game, uint32_t colour, uint32_t count, Vec2 at, float height) {
    const size_t room = PARTICLE_LIMIT - std::min(PARTICLE_LIMIT, game.particles.size());
    for (size_t i = std::min<size_t>(count, room); i > 0; --i) {
        const float angle = 6.283F * game.rng.unit();
        const float speed = 1 + 2.5F * game.rng.unit();
        const float up = 2 + 3 * game.rng.unit();
        game.particles.push_back({.at = at,
                                  .height = height,
                                  .velocity = {std::cos(angle) * speed, std::sin(angle) * speed},
                                  .rise = up,
                                  .colour = colour});
    }
}

void shake_screen(CartGame& game, float seconds, float pixels) {
    game.shake_strength = game.shake_timer > 0 ? std::fmax(game.shake_strength, pixels) : pixels;
    game.shake_timer = std::fmax(game.shake_timer, seconds);
}

void talk_to(CartGame& game, const CartEntity& entity) {
    const std::string words = entity.say.empty() ? text::format("Hi! I'm {}.", entity.name) : entity.say;
    game.say_box = SayBox{words, entity.palette};
    game.say_timer = 0;
}

} // namespace cart
