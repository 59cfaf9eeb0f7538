#include "tests/fuzz/play/player.h"

#include "engine/cart/modes/rooms.h"
#include "engine/cart/stage/stage.h"
#include "engine/record/side_view.h"
#include "engine/render/render_context.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr uint32_t THINKING = 6;    // frames between two decisions
constexpr uint32_t VISIT = 12 * 60; // frames in rooms, where things may come back for ever

// A button that is tapped five times a second.
bool taps(uint32_t frame) { return frame % 12 < 2; }

HeldButtons toward(Vec2 way, const RenderContext& context) {
    HeldButtons best;
    float closest = 0;
    for (const int across : {-1, 0, 1}) {
        for (const int down : {-1, 0, 1}) {
            const HeldButtons held{.up = down < 0, .down = down > 0, .left = across < 0, .right = across > 0};
            const Vec2 direction = cart::input_direction(held, context.yaw_cos, context.yaw_sin);
            const float along = direction.x * way.x + direction.y * way.y;
            if (along <= closest) continue;
            closest = along;
            best = held;
        }
    }
    return best;
}

EntityRole role_of(const CartGame& game, const Actor& actor) { return game.record.entities[actor.entity].role; }

// In time to hit a ball that is on its way.
bool ball_arrives(const CartGame& game) {
    return std::ranges::any_of(game.actors, [&](const Actor& actor) {
        const float seconds = actor.flight.duration * (1 - actor.flight.progress);
        return role_of(game, actor) == EntityRole::ball && actor.flight.progress >= 0 && !actor.flight.struck &&
               seconds < 0.05F;
    });
}

bool is_near(const CartGame& game, EntityRole role) {
    return std::ranges::any_of(game.actors, [&](const Actor& actor) {
        return actor.alive && role_of(game, actor) == role && length(actor.at - game.player.at) < 2.4F;
    });
}

} // namespace

HeldButtons any_buttons(Chooser& random) {
    HeldButtons held;
    for (const NamedButton& named : BUTTON_NAMES) held.*named.button = random.below(4) == 0;
    return held;
}

void Player::look_around(const CartGame& game) {
    const InteriorState& rooms = game.interior_state;
    const bool new_stage = game.restarts != restarts_ || !ways_;
    if (!new_stage && rooms.inside_room == inside_ && rooms.current_room == room_) return;
    if (new_stage) visits_ = game.record.interiors.empty() ? 0 : random_.below(4);
    else if (visits_ > 0) --visits_;
    if (!inside_ || !rooms.inside_room) arrived_ = frame_;
    restarts_ = game.restarts;
    inside_ = rooms.inside_room;
    room_ = rooms.current_room;
    ways_ = std::make_unique<Ways>(game);
    careful_ = false;
    aim_.reset();
}

std::optional<Player::Aim> Player::nearest_actor(const CartGame& game, EntityRole role) const {
    std::optional<Aim> nearest;
    float least = 1e9F;
    for (const Actor& actor : game.actors) {
        const float distance = length(actor.at - game.player.at);
        if (!actor.alive || role_of(game, actor) != role || distance >= least) continue;
        const Aim aim{actor.at, 0.3F + 0.8F * game.record.entities[actor.entity].size};
        if (!ways_->lead_to(game.player.at, aim.at, aim.reach)) continue;
        nearest = aim;
        least = distance;
    }
    return nearest;
}

std::optional<Player::Aim> Player::choose_door(const CartGame& game) {
    if (cart::goal_record(game).interiors.empty()) return std::nullopt;
    const float reach = cart::is_side_view(game.record) ? 0.6F : 1.2F;
    const auto find_doors = [&](bool outwards) {
        std::vector<Vec2> doors;
        for (const CartProp& prop : game.record.props) {
            if (prop.kind != PropKind::doorway || (outwards && modes::room_behind(game, prop))) continue;
            const Vec2 door{prop.x, cart::depth_of(game.record, prop.y)};
            if (ways_->lead_to(game.player.at, door, reach)) doors.push_back(door);
        }
        return doors;
    };
    const bool wants_out = inside_ && frame_ - arrived_ > VISIT;
    std::vector<Vec2> doors = find_doors(wants_out);
    if (doors.empty() && wants_out && !careful_) { // the way out may lie behind a narrow gap
        take_care(game);
        doors = find_doors(true);
    }
    if (doors.empty() && wants_out) doors = find_doors(false); // or lead through another room
    if (doors.empty()) return std::nullopt;
    return Aim{doors[random_.below(doors.size())], reach, true};
}

void Player::take_care(const CartGame& game) {
    careful_ = true;
    ways_ = std::make_unique<Ways>(game, Ways::INCH);
}

Player::Aim Player::choose_aim(const CartGame& game) {
    const CartRecord& goal = cart::goal_record(game);
    if (inside_ ? frame_ - arrived_ > VISIT : visits_ > 0) {
        if (const auto door = choose_door(game)) return *door;
    }
    const bool steals = goal.mode == CartMode::heist; // and isn't let out with nothing
    const bool to_the_gate = steals ? game.collected > 0 : goal.goal_kind == GoalKind::reach;
    const bool fights = goal.goal_kind == GoalKind::defeat && game.defeated < goal.goal_target;
    bool hidden = false;
    for (const auto& [wanted, role] : {std::pair{to_the_gate && visits_ == 0, EntityRole::goal},
                                       {fights, EntityRole::foe},
                                       {steals || (goal.goal_kind != GoalKind::survive && !fights), EntityRole::pickup}}) {
        if (!wanted) continue;
        if (const auto aim = nearest_actor(game, role)) return *aim;
        hidden |= std::ranges::any_of(
            game.actors, [&](const Actor& actor) { return actor.alive && role_of(game, actor) == role; });
    }
    if (hidden && !careful_) { // it may lie behind a narrow gap
        take_care(game);
        return choose_aim(game);
    }
    if (const auto door = choose_door(game)) return *door;
    const CartArena& arena = game.record.arena;
    const float x = static_cast<float>(random_.below(20)) / 10 - 1;
    const float y = static_cast<float>(random_.below(20)) / 10 - 1;
    return Aim{{x * arena.half_w, y * arena.half_h}, 1};
}

HeldButtons Player::walk(const CartGame& game, const RenderContext& context) {
    const bool arrived = aim_ && length(aim_->at - game.player.at) < aim_->reach;
    const bool came_out_here = cart::is_side_view(game.record) && game.interior_state.door_cooldown > 0;
    if (came_out_here && aim_ && aim_->is_door) { // doors take only those who come anew
        return {.left = game.player.at.x <= 0, .right = game.player.at.x > 0};
    }
    if (arrived && aim_->is_door && frame_ % (20 * THINKING) != 0) return {}; // some doors take only those who stop
    if (!aim_ || arrived || frame_ % (10 * THINKING) == 0) aim_ = choose_aim(game);
    const std::optional<Vec2> step = ways_->next_step(game.player.at, aim_->at, aim_->reach);
    const bool stands = length(game.player.at - stood_at_) < 0.01F;
    if (stands && !careful_ && !arrived) take_care(game); // the corner of a house is in the way
    stood_at_ = game.player.at;
    return toward(step.value_or(aim_->at) - game.player.at, context);
}

// To the recipient and back to the depot.
HeldButtons Player::row(const CartGame& game, const RenderContext& context) const {
    const CourierState& state = game.courier_state;
    if (state.boat_on_foot) {
        if (length(state.boat - game.player.at) < 2) return {.b = taps(frame_)};
        return toward(state.boat - game.player.at, context);
    }
    const Vec2 aim = state.delivery_target ? game.actors[*state.delivery_target].at : state.depot;
    return toward(aim - game.player.at, context);
}

HeldButtons Player::play(const CartGame& game, const RenderContext& context) {
    const CartRecord& record = game.record;
    if (record.tactics || record.mode == CartMode::cricket || record.custom) {
        return frame_ % 10 == 0 ? any_buttons(random_) : HeldButtons();
    }
    look_around(game);
    if (record.mode == CartMode::boat && !inside_) return row(game, context);
    const bool ball_game = std::ranges::any_of(
        game.actors, [&](const Actor& actor) { return role_of(game, actor) == EntityRole::ball; });
    if (ball_game && !inside_ && visits_ == 0) return {.a = ball_arrives(game)};

    if (frame_ % (careful_ ? 2 : THINKING) == 0) held_ = walk(game, context);
    held_.a = is_near(game, EntityRole::foe) && taps(frame_);
    return held_;
}

HeldButtons Player::next(const CartGame& game, const RenderContext& context) {
    ++frame_;
    if (game.say_box) return {.b = taps(frame_)};
    if (game.phase != CartPhase::Play) return {.a = taps(frame_)};
    if (whim_frames_ == 0 && random_.below(900) == 0) whim_frames_ = 40;
    if (whim_frames_ > 0) {
        --whim_frames_;
        return held_ = frame_ % 8 == 0 ? any_buttons(random_) : held_;
    }
    return held_ = play(game, context);
}
