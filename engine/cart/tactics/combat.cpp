// Blows, shoves, blasts and flags, and what ends the battle.
#include "engine/cart/tactics/battle.h"

#include "engine/base/number.h"
#include "engine/base/text.h"
#include "engine/cart/stage/stage.h"

#include <algorithm>
#include <cmath>

namespace tactics {

namespace {

constexpr int32_t HEAVY = 6; // the attack from which a melee blow shoves
constexpr int32_t BLAST = 6;
constexpr uint32_t SHOVE_BONUS = 15; // points for a foe that a fall or slam finished
constexpr uint32_t BLAST_BONUS = 20;
constexpr uint32_t FLAG_POINTS = 250;

constexpr uint32_t RED = colour::pixel(255, 118, 96);
constexpr uint32_t BLUE = colour::pixel(136, 206, 244);
constexpr uint32_t DUST = colour::pixel(182, 168, 146);

int32_t sign(int32_t value) { return (value > 0) - (value < 0); }

void face(Actor& unit, Vec2 at) { unit.look_angle = std::atan2(at.y - unit.at.y, at.x - unit.at.x); }

StageState defeat(CartGame& game, uint32_t unit, uint32_t bonus, Synth& synth) {
    const CartEntity& entity = entity_of(game, unit);
    game.actors[unit].alive = false;
    if (entity.role == EntityRole::foe) {
        cart::add_points(game, entity.points + bonus);
        ++game.defeated;
    }
    const std::string name = entity.name; // the event can replace the record
    return cart::fire_event(game, "defeat", name, synth);
}

// --- Blows ---

struct Blow {
    int32_t damage = 0;
    int32_t cover = 0;
    bool from_roof = false;
    bool flank = false;
};

// Whether anything on the sides of a cell that face another one protects it.
bool is_shielded(const CartGame& game, GridCell cell, GridCell from) {
    const auto protects = [&](int32_t col, int32_t row) {
        return is_obstacle(game, {col, row}) || is_high_ground(game, col, row);
    };
    return (from.x != cell.x && protects(cell.x + sign(from.x - cell.x), cell.y)) ||
           (from.y != cell.y && protects(cell.x, cell.y + sign(from.y - cell.y)));
}

Blow weigh_blow(const CartGame& game, uint32_t attacker, uint32_t target) {
    const CartEntity& entity = entity_of(game, attacker);
    const GridCell from = cell_of(game.actors[attacker]);
    const GridCell to = cell_of(game.actors[target]);
    const bool target_on_roof = is_high_ground(game, to.x, to.y);

    Blow blow{.cover = cover_value(game, to.x, to.y)};
    blow.from_roof = is_high_ground(game, from.x, from.y) && !target_on_roof;
    blow.flank = !target_on_roof && blow.cover > 0 && !is_shielded(game, to, from);
    if (blow.flank) blow.cover = 0;

    const auto strength = static_cast<float>(entity.attack * game.actors[attacker].hit_points);
    const int32_t base = num::to_i32(std::ceil(strength / static_cast<float>(std::max(entity.hp, 1))));
    const int32_t height_bonus = !blow.from_roof ? 0 : entity.range > 1 ? 2 : 1;
    blow.damage = std::max(1, base + height_bonus + (blow.flank ? 2 : 0) - blow.cover);
    return blow;
}

std::string blow_label(const Blow& blow, AttackRules rules, bool second) {
    if (rules.overwatch) return text::format("OVERWATCH! -{}", blow.damage);
    if (second) return text::format("2x STRIKE! -{}", blow.damage);
    if (blow.flank) return text::format("FLANK CRIT! -{}", blow.damage);
    if (blow.from_roof) return text::format("ROOF HIGH -{}", blow.damage);
    if (blow.cover > 0) return text::format("CVR -{}", blow.damage);
    return text::format("-{}", blow.damage);
}

std::string blow_report(const Blow& blow, AttackRules rules, const std::string& a, const std::string& b) {
    if (rules.overwatch) return text::format("{} Overwatch reaction hits {} for {}!", a, b, blow.damage);
    if (rules.double_strike) return text::format("{} DOUBLE STRIKES {}! ({} dmg)", a, b, blow.damage);
    if (blow.flank) return text::format("{} FLANKS {} for {} CRIT!", a, b, blow.damage);
    if (blow.cover > 0) return text::format("{} hits {} for {} (cover -{})", a, b, blow.damage, blow.cover);
    return text::format("{} hits {} for {}", a, b, blow.damage);
}

void show_blow(CartGame& game, uint32_t attacker, uint32_t target, const Blow& blow, AttackRules rules, bool second,
               Synth& synth) {
    const Actor& unit = game.actors[target];
    const CartEntity& entity = entity_of(game, target);
    cart::spawn_particles(game, cart::entity_shades(entity.color)[4], 10, unit.at, unit.height + 1.2F);
    synth.push_noise_burst(NoiseFilter::BandPass, second ? 1180 : 900, 0.8F, 0.14F, 0.18F);
    const bool special = rules.overwatch || second || blow.flank;
    cart::push_popup(game, blow_label(blow, rules, second),
                     special          ? GOLD
                     : blow.cover > 0 ? BLUE
                                      : RED,
                     unit.at, unit.height + (second ? 2.7F : 2.0F));
    game.message = blow_report(blow, rules, entity_of(game, attacker).name, entity.name);
}

// --- Shoves ---

bool can_be_pushed(const CartGame& game, GridCell from, GridCell to) {
    const bool up_a_wall = is_high_ground(game, to.x, to.y) && !is_high_ground(game, from.x, from.y);
    return is_on_board(board_of(game), to) && !is_obstacle(game, to) && !living_unit_at(game, to) && !up_a_wall;
}

void push_to(CartGame& game, Actor& unit, GridCell to) {
    const TacticsSpec& board = board_of(game);
    const bool falls = is_high_ground(game, unit.cell_col, unit.cell_row) && !is_high_ground(game, to.x, to.y);
    const auto [x, y] = cell_centre(board, to.x, to.y);
    unit.cell_col = to.x;
    unit.cell_row = to.y;
    unit.height = cell_height(board, to.x, to.y);
    if (falls) {
        unit.hit_points -= 3;
        cart::push_popup(game, "ROOF DROP! -3", colour::pixel(255, 196, 64), {x, y}, unit.height + 2.4F);
    } else {
        cart::push_popup(game, "SHOVED!", colour::pixel(136, 224, 248), {x, y}, unit.height + 2.2F);
    }
}

// Drives the target one cell away from the attacker, or against what stands there.
void shove(CartGame& game, uint32_t attacker, uint32_t target) {
    Actor& unit = game.actors[target];
    const GridCell from = cell_of(game.actors[attacker]);
    const GridCell at = cell_of(unit);
    const GridCell to{at.x + sign(at.x - from.x), at.y + sign(at.y - from.y)};
    if (can_be_pushed(game, at, to)) return push_to(game, unit, to);
    unit.hit_points -= 2;
    cart::push_popup(game, "WALL SLAM! -2", colour::pixel(255, 186, 68), unit.at, unit.height + 2.5F);
}

// What the target's fall has left of the stage; nothing while it stands.
std::optional<StageState> strike(CartGame& game, uint32_t attacker, uint32_t target, AttackRules rules, bool second,
                                 Synth& synth) {
    const Blow blow = weigh_blow(game, attacker, target);
    Actor& unit = game.actors[target];
    unit.hit_points -= blow.damage;
    unit.telegraph_timer = 0.32F;
    face(game.actors[attacker], unit.at);
    game.actors[attacker].countdown = 0.48F;
    show_blow(game, attacker, target, blow, rules, second, synth);
    if (unit.hit_points < 1) return defeat(game, target, 0, synth);
    const CartEntity& entity = entity_of(game, attacker);
    if (second || rules.overwatch || entity.range != 1 || entity.attack < HEAVY) return std::nullopt;
    shove(game, attacker, target);
    if (unit.hit_points >= 1) return std::nullopt;
    return defeat(game, target, SHOVE_BONUS, synth);
}

// --- Blasts ---

void show_blast(CartGame& game, float x, float y, float height, Synth& synth) {
    cart::spawn_particles(game, colour::pixel(255, 152, 48), 22, {x, y}, height + 0.9F);
    cart::spawn_particles(game, colour::pixel(255, 232, 92), 14, {x, y}, height + 1.4F);
    cart::push_popup(game, "BOOM! 6 AOE", colour::pixel(255, 178, 56), {x, y}, height + 2.2F);
    game.freeze_timer = std::fmax(game.freeze_timer, 0.06F);
    cart::shake_screen(game, 0.2F, 2);
    synth.push_noise_burst(NoiseFilter::LowPass, 420, 0.9F, 0.28F, 0.24F);
    synth.push_tone(ToneWave::Saw, 180, 62, 0.25F, 0.16F);
}

// True when a wall stood there.
bool shatter_wall(CartGame& game, GridCell cell) {
    if (std::erase(game.tactics->walls, cell) == 0) return false;
    const auto [x, y] = cell_centre(board_of(game), cell.x, cell.y);
    const float height = cell_height(board_of(game), cell.x, cell.y);
    cart::spawn_particles(game, DUST, 12, {x, y}, height + 0.8F);
    cart::push_popup(game, "COVER SHATTERED!", colour::pixel(244, 196, 88), {x, y}, height + 1.8F);
    return true;
}

StageState burn_unit(CartGame& game, uint32_t index, Synth& synth) {
    Actor& unit = game.actors[index];
    unit.hit_points -= BLAST;
    unit.telegraph_timer = 0.4F;
    cart::push_popup(game, "-6 FIRE", colour::pixel(255, 120, 64), unit.at, unit.height + 1.8F);
    return unit.hit_points < 1 ? defeat(game, index, BLAST_BONUS, synth) : StageState::GoesOn;
}

// --- The end ---

StageState lose_battle(CartGame& game, Synth& synth) {
    cart::end_game(game, CartPhase::Lost);
    synth.push_tone(ToneWave::Triangle, 392, 196, 0.6F, 0.12F);
    return StageState::Over;
}

} // namespace

StageState resolve_attack(CartGame& game, uint32_t attacker, uint32_t target, AttackRules rules, Synth& synth) {
    require_board(game);
    if (!game.actors.at(attacker).alive || !game.actors.at(target).alive) return StageState::GoesOn;
    // The fight ends with the first who falls, even if a rule brings the unit back at once.
    std::optional<StageState> fallen = strike(game, attacker, target, rules, false, synth);
    if (!fallen && rules.double_strike) fallen = strike(game, attacker, target, rules, true, synth);
    if (fallen) return *fallen;

    const GridCell from = cell_of(game.actors[target]);
    const int32_t range = attack_range(game, target, from.x, from.y);
    if (rules.counter && distance(from, cell_of(game.actors[attacker])) <= range) {
        fallen = strike(game, target, attacker, {}, false, synth);
    }
    return fallen.value_or(StageState::GoesOn);
}

StageState detonate_barrel(CartGame& game, uint32_t striker, int32_t col, int32_t row, Synth& synth) {
    const TacticsSpec& board = board_of(game);
    const auto [x, y] = cell_centre(board, col, row);
    std::erase(game.tactics->barrels, GridCell{col, row});
    face(game.actors.at(striker), {x, y});
    show_blast(game, x, y, cell_height(board, col, row), synth);

    uint32_t hits = 0;
    uint32_t shattered = 0;
    for (int32_t dx = -1; dx <= 1; ++dx) {
        for (int32_t dy = -1; dy <= 1; ++dy) {
            if (dx == 0 && dy == 0) continue;
            const GridCell cell{col + dx, row + dy};
            if (shatter_wall(game, cell)) ++shattered;
            const std::optional<uint32_t> unit = living_unit_at(game, cell);
            if (!unit) continue;
            ++hits;
            if (const StageState state = burn_unit(game, *unit, synth); state != StageState::GoesOn) return state;
        }
    }
    game.message = shattered > 0 ? text::format("Barrel blast! {} hit, {} cover shattered!", hits, shattered)
                                 : text::format("Oil barrel detonated! {} caught in blast!", hits);
    return StageState::GoesOn;
}

StageState check_flag(CartGame& game, uint32_t index, Synth& synth) {
    const TacticsSpec& board = board_of(game);
    const bool ally = is_ally(game, index);
    const Actor& unit = game.actors[index];
    if ((ally ? board.enemy_flag : board.ally_flag) != cell_of(unit)) return StageState::GoesOn;
    if (ally) {
        cart::add_points(game, FLAG_POINTS);
        cart::push_popup(game, "FLAG CAPTURED! +250", GOLD, unit.at, unit.height + 2.4F);
        game.message = "ENEMY FLAG CAPTURED! VICTORY!";
        return cart::advance_stage(game, synth);
    }
    cart::push_popup(game, "FLAG LOST!", colour::pixel(244, 86, 76), unit.at, unit.height + 2.4F);
    game.message = "Enemy captured your Harbor Flag!";
    return lose_battle(game, synth);
}

StageState check_battle_end(CartGame& game, Synth& synth) {
    require_board(game);
    bool foes = false;
    bool allies = false;
    for (uint32_t i = 0; i < game.actors.size(); ++i) {
        if (game.actors[i].alive) (is_ally(game, i) ? allies : foes) = true;
    }
    if (foes && allies) return StageState::GoesOn;
    return foes ? lose_battle(game, synth) : cart::advance_stage(game, synth);
}

} // namespace tactics
