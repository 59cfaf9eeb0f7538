#include "engine/base/number.h"
#include "engine/render/math.h"
#include "games/kurvane/game.h"
#include "games/kurvane/race.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

namespace kurvane_drift {

namespace {

constexpr size_t MAX_SPARKS = 140;
constexpr size_t MAX_TEXTS = 10;
constexpr size_t MAX_PUFFS = 48;
constexpr size_t MAX_FLAMES = 56;

constexpr std::array<uint32_t, 3> STAR_COLOURS = {
    colour::pixel(255, 134, 244), colour::pixel(255, 236, 96), colour::pixel(96, 240, 255)};

uint32_t flame_colour(KurvaneDriftGame& game) {
    const RaceCar& car = game.race.player;
    if (car.star_time > 0) return STAR_COLOURS[num::to_u32(game.clock * 12) % STAR_COLOURS.size()];
    if (car.nitro_time <= 0) return colour::pixel(255, 150, 58);
    return game.rng.unit() < 0.4F ? colour::pixel(255, 232, 104) : colour::pixel(84, 236, 255);
}

// `base` holds the looks, and its speeds are added to the car's share.
void leave_behind(KurvaneDriftGame& game, StackEffect base, float car_share) {
    const RaceCar& car = game.race.player;
    const float angle = car.heading + car.drift_angle;
    base.x = car.x - 14 * std::cos(angle);
    base.z = car.y - 14 * std::sin(angle);
    base.height = car.z + 3;
    base.vx = car.vx * car_share;
    base.vz = car.vy * car_share;
    base.life_max = base.life;
    base.seed = num::to_u32(game.clock * 100);
    game.race.smoke.push_back(base);
}

} // namespace

void spawn_sparks(KurvaneDriftGame& game, float x, float y, uint32_t colour_a, uint32_t colour_b, uint32_t count) {
    std::vector<StackParticle>& sparks = game.race.sparks;
    Random& rng = game.rng;
    for (uint32_t k = 0; k < count; ++k) {
        const float place = static_cast<float>(k) / static_cast<float>(count) * math::TURN;
        const float angle = place + rng.unit() * 0.4F;
        const float speed = 34 + rng.unit() * 58;
        const float height = 4 + rng.unit() * 8;
        const float rise = 38 + rng.unit() * 44;
        const float life = 0.65F + rng.unit() * 0.35F;
        if (sparks.size() >= MAX_SPARKS) sparks.erase(sparks.begin());
        sparks.push_back({.x = x,
                          .z = y,
                          .height = height,
                          .vx = speed * std::cos(angle),
                          .vz = speed * std::sin(angle),
                          .vy = rise,
                          .life = life,
                          .life_max = 1,
                          .size = 2,
                          .colour = k % 2 == 0 ? colour_a : colour_b,
                          .gravity = 135,
                          .outlined = true});
    }
}

void push_floating_text(Race& race, std::string text, float x, float y, uint32_t colour) {
    std::vector<FloatingText>& texts = race.floating_texts;
    if (texts.size() >= MAX_TEXTS) texts.erase(texts.begin());
    const auto crowds = [x, y](const FloatingText& other) {
        return other.life > 0.7F && std::fabs(other.x - x) <= 55 && std::fabs(other.y - y) <= 55;
    };
    const auto below = static_cast<float>(std::ranges::count_if(texts, crowds));
    texts.push_back({std::move(text), x, y, 22 + 11 * below, colour, 1.15F});
}

void push_player_text(Race& race, std::string text, uint32_t colour) {
    push_floating_text(race, std::move(text), race.player.x, race.player.y, colour);
}

void push_hit_text(KurvaneDriftGame& game, const RaceCar& rival, std::string text, uint32_t colour) {
    const Vec2 at = game.camera.project(rival.x, rival.y);
    const bool in_sight =
        at.x >= 0 && at.x < FRAME_WIDTH && at.y >= FloatingText::TOP && at.y <= FloatingText::BOTTOM;
    const RaceCar& car = in_sight ? rival : game.race.player;
    push_floating_text(game.race, std::move(text), car.x, car.y, colour);
}

void emit_smoke(KurvaneDriftGame& game, float t) {
    Race& race = game.race;
    race.smoke_timer += t;
    if (race.smoke_timer < 0.04F) return;
    race.smoke_timer = 0;
    const RaceCar& car = race.player;
    if (car.drifting && race.smoke.size() < MAX_PUFFS) {
        const MiniTurbo* turbo = mini_turbo_of(car.drift_charge);
        const uint32_t colour = turbo != nullptr ? turbo->colour : colour::pixel(224, 226, 234);
        leave_behind(game, {.vy = 9, .life = 0.42F, .size = 4.2F, .colour = colour, .kind = 1}, 0.12F);
    }
    const bool boosted = car.nitro_time > 0 || car.turbo_time > 0 || car.star_time > 0;
    if (boosted && race.smoke.size() < MAX_FLAMES) {
        const uint32_t colour = flame_colour(game);
        leave_behind(game, {.vy = 4, .life = 0.24F, .size = 4.6F, .colour = colour, .kind = 4}, 0.3F);
    }
}

void age_race_effects(Race& race, float t) {
    stack_engine::age_particles(race.sparks, t);
    stack_engine::age_effects(race.smoke, t);
    for (FloatingText& text : race.floating_texts) {
        text.rise += 18 * t;
        text.life -= t;
    }
    std::erase_if(race.floating_texts, [](const FloatingText& text) { return text.life <= 0; });
}

} // namespace kurvane_drift
