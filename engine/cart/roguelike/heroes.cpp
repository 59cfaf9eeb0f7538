// The four heroes: their attacks and abilities, and the volley of the plain waves.
#include "engine/cart/roguelike/roguelike.h"

#include "engine/base/number.h"
#include "engine/base/table.h"
#include "engine/cart/roguelike/fight.h"
#include "engine/cart/roguelike/waves.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <optional>

namespace roguelike {

namespace {

constexpr float EVERYWHERE = std::numeric_limits<float>::infinity();
constexpr auto SWING_SECONDS = table_by_kind<HeroAbility::KegHop, float>({
    {HeroAbility::Roll, 0.3F}, {HeroAbility::Charge, 0.34F}, {HeroAbility::Blink, 0.36F}, {HeroAbility::KegHop, 0.4F},
});

float copies(const RogueRun& run, Card card) { return static_cast<float>(run.card_stacks[card]); }

// --- Attacks ---

struct Attack {
    float angle = 0;
    int32_t damage = 1;
    bool third = false; // the bonus of every third attack
};

float attack_interval(const RogueRun& run, const RogueHero& hero) {
    const float haste = 1 / (1 + copies(run, HASTE) * 0.2F * level_factor(run, HASTE));
    const float interval = hero.fire_interval * num::clamp(haste, 0.34F, 1.0F);
    return std::fmax(run.buff == Buff::Fury ? interval / 2 : interval, 0.15F);
}

// How a hero's bolts fly, by ability; a charging hero has none.
struct Flight {
    float speed;
    float life;
    BoltStyle style;
};
constexpr auto FLIGHTS = table_by_kind<HeroAbility::KegHop, Flight>({
    {HeroAbility::Roll, {12.6F, 1.1F, BoltStyle::Plain}},
    {HeroAbility::Charge, {}},
    {HeroAbility::Blink, {11.2F, 1.1F, BoltStyle::Ice}},
    {HeroAbility::KegHop, {8.8F, 0.95F, BoltStyle::Keg}},
});

void shoot_fan(CartGame& game, const RogueHero& hero, const Attack& attack, Synth& synth) {
    const RogueRun& run = game.survivor_run;
    const bool sera = hero.ability == HeroAbility::Blink;
    const bool taro = hero.ability == HeroAbility::KegHop;
    const Flight& flight = FLIGHTS[static_cast<size_t>(hero.ability)];
    const Bolt bolt = {
        .life = flight.life,
        .damage = static_cast<uint32_t>(attack.damage),
        .blast_radius = taro ? 2.55F * level_factor(run, EDGE) : 0,
        .pierce = run.card_stacks[PIERCE],
        .chain = static_cast<uint8_t>(run.card_stacks[COIL] + (sera ? 2 : 0)),
        .split = run.card_stacks[PRISM] > 0 || attack.third,
        .style = hero.ability == HeroAbility::Roll && attack.third ? BoltStyle::Arrow : flight.style,
    };
    const int pairs = run.card_stacks[FAN] + (sera ? 1 : 0) + (attack.third ? 2 : 0);
    const int bolts = std::min(2 * pairs + 1, 9);
    const float spacing = pairs < 2 ? 0.22F : 0.16F;
    for (int i = 0; i < bolts; ++i) {
        const float angle = attack.angle + spacing * static_cast<float>(i - bolts / 2);
        launch(game, game.player.at, angle, 0.65F, flight.speed, bolt);
    }
    if (sera) {
        synth.sfx_chime();
    } else if (taro) {
        synth.sfx_thump();
    } else {
        synth.sfx_arrow();
    }
}

StageState sweep(CartGame& game, const Attack& attack, Synth& synth) {
    const RogueRun& run = game.survivor_run;
    const bool twin = run.card_stacks[DUAL] > 0;
    const float half_arc = attack.third ? math::PI : std::fmin(1.35F + 0.34F * copies(run, REACH), 2.75F);
    const float reach = 3.25F + copies(run, REACH) * 0.85F * level_factor(run, REACH);
    const Vec2 player = game.player.at;
    game.survivor_run.sweeps.push_back(
        {player.x, player.y, attack.angle, reach, half_arc, 0.28F, 0.28F, false, attack.third});
    if (twin || attack.third) {
        game.survivor_run.sweeps.push_back({player.x, player.y, attack.angle + math::PI,
                                            reach * (attack.third ? 1.12F : 0.94F),
                                            std::fmin(0.95F * half_arc, math::PI), 0.33F, 0.33F, true, true});
    }

    const int32_t damage = attack.damage + num::round_to_i32(copies(run, DUAL) * level_factor(run, DUAL));
    bool struck = false;
    const StageState state = strike_foes(game, player, EVERYWHERE, [&](uint32_t foe) {
        const Actor& actor = game.actors[foe];
        const Vec2 way = actor.at - player;
        const float distance = length(way);
        if (distance > reach + cart::body_radius(game, actor)) return StageState::GoesOn;
        const float aside = std::fabs(wrap_angle(std::atan2(way.y, way.x) - attack.angle));
        if (!twin && !attack.third && !(distance < 1.3F) && !(aside <= half_arc)) return StageState::GoesOn;
        struck = true;
        return hit_enemy(game, foe, damage, 0, false, synth);
    });
    if (state != StageState::GoesOn) return state;
    cart::spawn_particles(
        game, colour::pixel(255, 224, 128), attack.third ? 14 : 7,
        {player.x + 0.65F * reach * std::cos(attack.angle), player.y + 0.65F * reach * std::sin(attack.angle)},
        game.player.height + 1);
    synth.sfx_slash(struck);
    return StageState::GoesOn;
}

// --- Abilities ---

void start_ability(CartGame& game, float seconds, float unhurt) {
    game.survivor_run.ability_time = game.survivor_run.ability_duration = seconds;
    game.player.hurt_timer = std::fmax(game.player.hurt_timer, unhurt);
}

std::optional<Vec2> nearest_foe(const CartGame& game) {
    std::optional<Vec2> nearest;
    float reach = EVERYWHERE;
    visit_foes(game, game.player.at, EVERYWHERE, [&](uint32_t foe) {
        const Vec2 at = game.actors[foe].at;
        const float distance = length(at - game.player.at);
        if (nearest && !(distance < reach)) return;
        nearest = at;
        reach = distance;
    });
    return nearest;
}

StageState roll(CartGame& game, Vec2 way, Synth& synth) {
    start_ability(game, 0.42F, 0.46F);
    const RogueRun& run = game.survivor_run;
    const Vec2 player = game.player.at;
    if (const auto foe = nearest_foe(game)) way = *foe - player;
    const float aim = std::atan2(way.y, way.x);
    const Bolt bolt = {
        .life = 0.95F,
        .damage = std::max(hero_row(run.hero).damage + run.card_stacks[EDGE], 1U),
        .pierce = static_cast<uint8_t>(run.card_stacks[PIERCE] + 1),
        .chain = run.card_stacks[COIL],
    };
    for (const float offset : {-0.22F, 0.0F, 0.22F}) launch(game, player, aim + offset, 0.6F, 14, bolt);
    cart::spawn_particles(game, colour::pixel(224, 214, 194), 8, player, game.player.height + 0.35F);
    synth.pluck(196, 0.3F, 0.985F);
    return StageState::GoesOn;
}

StageState charge(CartGame& game, Vec2 way, Synth& synth) {
    start_ability(game, 0.34F, 0.42F);
    synth.push_tone(ToneWave::Saw, 150, 70, 0.2F, 0.1F);
    synth.push_noise_burst(NoiseFilter::LowPass, 700, 0.8F, 0.2F, 0.18F);
    const RogueRun& run = game.survivor_run;
    const Vec2 player = game.player.at;
    add_ring(game, player + way * 1.4F, 2.9F, 0.28F, {255, 206, 86});
    const auto strength = static_cast<int32_t>(hero_row(run.hero).damage + run.card_stacks[EDGE]);
    const StageState state = strike_foes(game, player + way * 1.2F, 3.1F, [&](uint32_t foe) {
        const StageState hit = hit_enemy(game, foe, std::max(2 * strength, 4), 0, false, synth);
        if (hit == StageState::GoesOn && game.actors[foe].alive) push_from_player(game, foe, 1.8F, 0.2F);
        return hit;
    });
    if (state == StageState::GoesOn) cart::shake_screen(game, 0.12F, 1.4F);
    return state;
}

// The orchard's terraces stop a blink; anywhere else it passes walls, to the farthest free point.
Vec2 blink_target(const CartGame& game, Vec2 way) {
    const CartRecord& record = game.record;
    const Vec2 start = game.player.at;
    const auto blocked = [&](Vec2 at) { return cart::is_blocked(record, at, 0.42F); };
    const auto is_step = [&](Vec2 from, Vec2 to) {
        const float rise = cart::ground_height(record, to) - cart::ground_height(record, from);
        return std::fabs(rise) > 0.78F;
    };
    Vec2 target = start;
    for (int step = 1; step <= 11; ++step) {
        const Vec2 next = start + way * (0.4F * static_cast<float>(step));
        if (record.is_sky_orchard()) {
            const Vec2 middle = (target + next) * 0.5F;
            if (blocked(next) || is_step(target, next) || blocked(middle) || is_step(target, middle)) break;
            target = next;
        } else if (cart::in_arena(record, next, 0.7F) && !blocked(next)) {
            target = next;
        }
    }
    return target;
}

StageState blink(CartGame& game, Vec2 way, Synth& synth) {
    start_ability(game, 0.28F, 0.38F);
    synth.push_tone(ToneWave::Sine, 520, 1560, 0.16F, 0.1F);
    synth.push_noise_burst(NoiseFilter::HighPass, 2600, 0.8F, 0.08F, 0.14F);
    const Vec2 start = game.player.at;
    const Vec2 target = blink_target(game, way);
    game.player.at = target;
    game.player.height = cart::ground_height(game, target);
    game.survivor_run.arcs.push_back({start.x, start.y, target.x, target.y, colour::pixel(118, 234, 255), 0.3F});
    add_ring(game, start, 3.1F, 0.3F, {116, 232, 255});
    const int32_t damage = game.survivor_run.card_stacks[EDGE] + 2;
    const StageState state = strike_foes(game, start, 3.3F, [&](uint32_t foe) {
        game.actors[foe].slow_timer = std::fmax(game.actors[foe].slow_timer, 2.6F);
        return hit_enemy(game, foe, damage, 2, false, synth);
    });
    if (state != StageState::GoesOn) return state;
    cart::spawn_particles(game, colour::pixel(136, 240, 255), 14, target, game.player.height + 1.1F);
    return StageState::GoesOn;
}

StageState keg_hop(CartGame& game, Vec2 way, Synth& synth) {
    start_ability(game, 0.44F, 0.46F);
    game.survivor_run.kegs.push_back({game.player.at});
    game.survivor_run.ability_dir = {-way.x, -way.y};
    cart::spawn_particles(game, colour::pixel(255, 168, 56), 12, game.player.at, game.player.height + 0.45F);
    synth.push_tone(ToneWave::Triangle, 180, 320, 0.14F, 0.1F);
    synth.push_noise_burst(NoiseFilter::BandPass, 1200, 0.8F, 0.1F, 0.12F);
    return StageState::GoesOn;
}

using UseAbility = StageState (*)(CartGame&, Vec2, Synth&);
constexpr auto ABILITIES = table_by_kind<HeroAbility::KegHop, UseAbility>({
    {HeroAbility::Roll, roll}, {HeroAbility::Charge, charge}, {HeroAbility::Blink, blink},
    {HeroAbility::KegHop, keg_hop},
});

} // namespace

void apply_hero(CartGame& game) {
    const RogueHero& hero = hero_row(game.survivor_run.hero);
    CartPlayer& player = game.record.player;
    player.speed = hero.move_speed;
    player.scale = hero.size;
    player.palette = palette_of(hero);
    player.outfit = outfit_of(hero);
    player.lives = game.lives = hero.max_hearts;
    player.action = PlayerAction::shoot; // which uses the hero's ability
}

StageState hero_attack(CartGame& game, Synth& synth, float angle) {
    RogueRun& run = game.survivor_run;
    const RogueHero& hero = hero_row(run.hero);
    ++run.attack_count;
    run.swing_side = !run.swing_side;
    run.attack_angle = angle;
    run.swing_time = run.swing_duration = SWING_SECONDS[static_cast<size_t>(hero.ability)];
    game.player.attack_cooldown = attack_interval(run, hero);

    const bool third = has_synergy(run, Synergy::ThirdAttack) && run.attack_count % 3 == 0;
    const int32_t edge = num::round_to_i32(copies(run, EDGE) * level_factor(run, EDGE));
    const int32_t damage = std::max(static_cast<int32_t>(hero.damage) + edge, 1) + (third ? 1 : 0);
    if (hero.ability == HeroAbility::Charge) return sweep(game, {angle, damage, third}, synth);
    shoot_fan(game, hero, {angle, damage, third}, synth);
    return StageState::GoesOn;
}

bool is_ability_ready(const RogueRun& run) { return !(run.ability_cooldown_left > 0) && !(run.ability_time > 0); }

StageState use_hero_ability(CartGame& game, Synth& synth) {
    RogueRun& run = game.survivor_run;
    if (!is_ability_ready(run)) return StageState::GoesOn;
    const RogueHero& hero = hero_row(run.hero);
    const Vec2 input = game.move_dir;
    const float size = length(input);
    const Vec2 way = size > 0.05F ? input * (1 / size) : Vec2{1, 0};
    run.ability_dir = way;
    run.ability_cooldown_left = hero.ability_cooldown;
    return ABILITIES[static_cast<size_t>(hero.ability)](game, way, synth);
}

} // namespace roguelike

void modes::fire_survivor_volley(CartGame& game, Synth& synth, float angle) {
    constexpr std::array<float, 4> COOLDOWNS = {0.58F, 0.4524F, 0.3596F, 0.2784F}; // by rapid level
    constexpr std::array<float, 3> SPACINGS = {0, 0.24F, 0.21F};                   // by spread level
    const WaveState& wave = game.wave_state;
    game.player.attack_cooldown = COOLDOWNS[std::min<size_t>(wave.rapid_level, COOLDOWNS.size() - 1)];
    const int side = std::min<int>(wave.spread_level, SPACINGS.size() - 1); // bolts on either side
    for (int i = -side; i <= side; ++i) {
        const float offset = SPACINGS[static_cast<size_t>(side)] * static_cast<float>(i);
        roguelike::launch(game, game.player.at, angle + offset, 0.65F, 11.8F,
                          {.life = 1.05F, .damage = 1, .pierce = wave.pierce_level});
    }
    synth.sfx_arrow();
}
