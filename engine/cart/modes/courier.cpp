// Canal courier: rowing the boat, stepping ashore, and five parcels to their recipients.
#include "engine/cart/modes/modes.h"

#include "engine/base/text.h"
#include "engine/base/vec.h"
#include "engine/cart/modes/tables.h"
#include "engine/cart/stage/stage.h"

#include <algorithm>
#include <cmath>

namespace modes {

namespace {

constexpr float WALKING_PACE = 4.6F;
constexpr float BOARDING_REACH = 2.6F;
constexpr float SEATED = -0.32F; // the rower's height above the ground
constexpr float BOOST = 1.7F;

// How near a recipient has to be.
constexpr float REACH_ON_FOOT = 2;
constexpr float REACH_AFLOAT = 2.5F;

float distance_to(const CartGame& game, Vec2 at) { return length(at - game.player.at); }

void place_player(CartGame& game, Vec2 at) {
    game.player.at = at;
    game.player.velocity = {};
}

// The water of a pond, without its bank.
bool is_on_pond(const CartProp& prop, Vec2 at) {
    if (prop.kind != PropKind::pond) return false;
    const auto [half_x, half_y] = cart::object_half_extents(prop);
    return std::fabs(at.x - prop.x) <= std::fmax(half_x - 0.3F, 0.4F) &&
           std::fabs(at.y - prop.y) <= std::fmax(half_y - 0.3F, 0.4F);
}

bool is_on_water(const CartRecord& record, Vec2 at) {
    return cart::is_near_river(record, at, -0.15F) ||
           std::ranges::any_of(record.props, [&](const CartProp& prop) { return is_on_pond(prop, at); });
}

bool is_recipient(const CartGame& game, const Actor& actor) {
    return actor.alive && game.record.entities[actor.entity].role == EntityRole::npc;
}

// --- Between boat and shore ---

void board(CartGame& game, Synth& synth) {
    CourierState& state = game.courier_state;
    const bool in_reach = !game.interior_state.inside_room && distance_to(game, state.boat) < BOARDING_REACH;
    if (!in_reach) {
        cart::push_popup(game, "RETURN TO MOORED BOAT!", 0xFF6CD4F4, game.player.at, 1.8F);
        return;
    }
    state.boat_on_foot = false;
    place_player(game, state.boat);
    cart::push_popup(game, "BOARDED GONDOLA!", 0xFFF8D688, state.boat, 2);
    game.message = "Sailing · A Oar Boost · B dock at quays";
    synth.push_tone(ToneWave::Triangle, 620, 460, 0.08F, 0.07F);
}

void step_ashore(CartGame& game, Synth& synth) {
    const auto spot = find_landing_spot(game, game.player.at);
    if (!spot) {
        cart::push_popup(game, "PULL NEXT TO A QUAY!", 0xFF6CD4F4, game.player.at, 1.8F);
        return;
    }
    CourierState& state = game.courier_state;
    state.boat_on_foot = true;
    state.boat = game.player.at;
    const auto [x, y] = *spot;
    place_player(game, {x, y});
    cart::push_popup(game, "STEPPED ASHORE!", 0xFFB2EC88, {x, y}, 2);
    game.message = "On foot · Deliver parcel! (B at boat)";
    synth.push_tone(ToneWave::Triangle, 480, 680, 0.08F, 0.07F);
}

// --- On foot ---

void walk(CartGame& game, Vec2 direction, float dt) {
    const Vec2 before = game.player.at;
    const Vec2 wanted = before + direction * (WALKING_PACE * dt);
    if (can_walk_ashore(game.record, {wanted.x, game.player.at.y})) game.player.at.x = wanted.x;
    if (can_walk_ashore(game.record, {game.player.at.x, wanted.y})) game.player.at.y = wanted.y;
    const Vec2 velocity = (game.player.at - before) * (1 / std::fmax(dt, 0.001F));
    game.player.velocity = velocity;
    cart::walk_step(game.player.walk, dt, velocity.x, velocity.y, WALKING_PACE);
    game.player.height = cart::ground_height(game, game.player.at);
}

void talk_to_neighbour(CartGame& game, Synth& synth) {
    const auto near = std::ranges::find_if(game.actors, [&](const Actor& actor) {
        return is_recipient(game, actor) && distance_to(game, actor.at) < 2.2F;
    });
    if (near == game.actors.end()) return;
    cart::talk_to(game, game.record.entities[near->entity]);
    synth.push_tone(ToneWave::Triangle, 560, 720, 0.06F, 0.07F);
}

// --- Afloat ---

void steer(CartGame& game, Vec2 direction, float dt) {
    CourierState& state = game.courier_state;
    const float boost = state.oar_boost_time > 0 ? BOOST : 1;
    num::count_down(state.oar_boost_time, dt);
    Vec2 velocity = game.player.velocity;
    if (direction.x != 0 || direction.y != 0) {
        const float turn = wrap_angle(std::atan2(direction.y, direction.x) - state.boat_heading);
        state.boat_heading += turn * eased(7.2F, dt);
        const Vec2 wanted = direction * (game.record.player.speed * boost);
        velocity = mix(velocity, wanted, eased(4.2F, dt));
    } else {
        velocity = velocity * std::fmax(1 - 2.5F * dt, 0.0F);
    }
    game.player.velocity = velocity;
    state.boat_speed = length(velocity);
}

bool boat_blocked(const CartRecord& record, Vec2 at) {
    if (!cart::in_arena(record, at, 0.5F) || !is_on_water(record, at)) return true;
    return std::ranges::any_of(record.props, [&](const CartProp& prop) {
        if (!prop.solid) return false;
        const float distance = length(Vec2{at.x - prop.x, at.y - prop.y});
        if (prop.kind == PropKind::rock) return distance < 0.45F * prop.w + 0.35F;
        return prop.kind == PropKind::boat && distance < 1.15F;
    });
}

// True when the boat bumped into something.
bool drift(CartGame& game, float dt) {
    const float x = game.player.at.x + game.player.velocity.x * dt;
    const bool hits_x = boat_blocked(game.record, {x, game.player.at.y});
    if (hits_x) game.player.velocity.x *= -0.3F;
    else game.player.at.x = x;
    const float y = game.player.at.y + game.player.velocity.y * dt;
    const bool hits_y = boat_blocked(game.record, {game.player.at.x, y});
    if (hits_y) game.player.velocity.y *= -0.3F;
    else game.player.at.y = y;

    game.courier_state.boat = game.player.at;
    game.player.height = SEATED;
    return hits_x || hits_y;
}

void warn_of_glass(CartGame& game, Synth& synth) {
    CourierState& state = game.courier_state;
    const bool shaken = state.boat_speed > 2.2F && state.parcel_kind == FRAGILE_PARCEL;
    if (!shaken || !state.fragile_warning_armed) return;
    state.fragile_warning_armed = false;
    cart::push_popup(game, "CAREFUL! FRAGILE!", 0xFF60A8F4, state.boat, 1.8F);
    synth.push_tone(ToneWave::Triangle, 240, 140, 0.1F, 0.07F);
}

void ride_slipstream(CartGame& game, Synth& synth) {
    CourierState& state = game.courier_state;
    if (state.oar_boost_time <= 0 || state.slipstream_cooldown > 0) return;
    const bool under_bridge = std::ranges::any_of(game.record.props, [&](const CartProp& prop) {
        return prop.kind == PropKind::bridge && distance_to(game, prop.at()) < 1.35F;
    });
    if (!under_bridge) return;
    state.oar_boost_time = 0.5F;
    state.slipstream_cooldown = 3.2F;
    cart::push_popup(game, "ARCH SLIPSTREAM!", 0xFFFFEC88, game.player.at, 2.2F);
    cart::spawn_particles(game, 0xFFFFF8E0, 14, game.player.at, 0.4F);
    synth.push_tone(ToneWave::Square, 660, 1120, 0.14F, 0.1F);
}

void row(CartGame& game, const Buttons& buttons, Synth& synth, Vec2 direction, float dt) {
    CourierState& state = game.courier_state;
    if (buttons.pressed(&HeldButtons::a) && state.oar_cooldown <= 0) {
        state.oar_cooldown = 0.85F;
        state.oar_boost_time = 0.34F;
        synth.push_noise_burst(NoiseFilter::BandPass, 580, 0.8F, 0.14F, 0.11F);
    }
    steer(game, direction, dt);
    if (drift(game, dt)) warn_of_glass(game, synth);
    ride_slipstream(game, synth);
}

// --- Parcels ---

StageState deliver(CartGame& game, const Actor& recipient, Synth& synth) {
    CourierState& state = game.courier_state;
    const Parcel& parcel = PARCELS[state.parcel_kind % PARCELS.size()];
    ++state.delivery_chapter;
    ++state.deliveries_made;
    ++game.collected;
    game.flash = 1.2F;
    cart::push_popup(game, text::format("DELIVERED {}!", parcel.name), 0xFF58E0FF, recipient.at, 2.3F);
    cart::spawn_particles(game, parcel.colour, 16, recipient.at, 1);
    synth.push_tone(ToneWave::Square, 660, 1120, 0.14F, 0.11F);
    cart::talk_to(game, game.record.entities[recipient.entity]);
    state.delivery_target.reset();
    state.parcel_kind = NO_PARCEL;
    if (state.deliveries_made >= ERRANDS) return cart::advance_stage(game, synth);
    game.message = "Back to the Canal Depot for the next errand!";
    return StageState::GoesOn;
}

// Whether anybody could give them a parcel there.
bool can_be_met(const CartRecord& record, Vec2 at) {
    constexpr float LAST_STEP = 0.1F; // whoever walks up to a house stops so far from it
    const auto on_foot = [&](Vec2 place) { return can_walk_ashore(record, place); };
    const auto afloat = [&](Vec2 place) { return !boat_blocked(record, place); };
    return cart::find_place(at, REACH_ON_FOOT - LAST_STEP, on_foot) ||
           cart::find_place(at, REACH_AFLOAT - LAST_STEP, afloat);
}

StageState hand_over(CartGame& game, Synth& synth) {
    const CourierState& state = game.courier_state;
    if (state.parcel_kind != NO_PARCEL && state.delivery_target) {
        const Actor& recipient = game.actors.at(*state.delivery_target);
        const float reach = state.boat_on_foot ? REACH_ON_FOOT : REACH_AFLOAT;
        if (distance_to(game, recipient.at) < reach) return deliver(game, recipient, synth);
    } else if (distance_to(game, state.depot) < 2.8F) {
        pick_next_delivery(game);
        if (state.parcel_kind != NO_PARCEL) synth.push_tone(ToneWave::Triangle, 520, 740, 0.08F, 0.09F);
    }
    return StageState::GoesOn;
}

} // namespace

StageState update_boat_delivery(CartGame& game, const Buttons& buttons, Synth& synth, float dt, float camera_cos,
                                float camera_sin) {
    CourierState& state = game.courier_state;
    for (float* timer : {&state.slipstream_cooldown, &state.oar_cooldown}) {
        *timer = std::fmax(*timer - dt, 0.0F);
    }
    if (buttons.pressed(&HeldButtons::b)) {
        if (state.boat_on_foot) board(game, synth);
        else step_ashore(game, synth);
    }
    const auto [mx, mz] = cart::input_direction(buttons.held, camera_cos, camera_sin);
    if (state.boat_on_foot) {
        walk(game, {mx, mz}, dt);
        if (buttons.pressed(&HeldButtons::a)) talk_to_neighbour(game, synth);
    } else {
        row(game, buttons, synth, {mx, mz}, dt);
    }

    // A room has neither recipient nor depot.
    const StageState handed = game.interior_state.inside_room ? StageState::GoesOn : hand_over(game, synth);
    if (handed == StageState::Replaced) return handed;
    for (Actor& actor : game.actors) {
        const bool walks = cart::walk_as_led(actor, dt, WALKING_PACE);
        if (walks || !is_recipient(game, actor)) continue;
        actor.look_angle = std::atan2(game.player.at.y - actor.at.y, game.player.at.x - actor.at.x);
    }
    return handed;
}

void start_afloat(CartRecord& record) {
    if (!boat_blocked(record, record.player.at())) return;
    const float anywhere = 2 * length(Vec2{record.arena.half_w, record.arena.half_h});
    const Vec2 start = cart::nearest_place(record.player.at(), anywhere, [&](Vec2 place) {
        return !boat_blocked(record, place) && !cart::is_on_bridge(record, place); // nobody would see the boat there
    });
    record.player.x = start.x;
    record.player.y = start.y;
}

void let_recipients_wait_ashore(CartGame& game) {
    for (Actor& actor : game.actors) {
        const std::vector<Vec3>& places = game.record.entities[actor.entity].positions;
        const bool is_placed = std::ranges::any_of(
            places, [&](const Vec3& place) { return place.x == actor.at.x && place.y == actor.at.y; });
        const bool stays = is_placed ? can_be_met(game.record, actor.at) : can_walk_ashore(game.record, actor.at);
        if (is_recipient(game, actor) && !stays) cart::wait_beside(game, actor, can_walk_ashore);
    }
}

void pick_next_delivery(CartGame& game) {
    std::vector<uint32_t> recipients;
    for (uint32_t i = 0; i < game.actors.size(); ++i) {
        if (is_recipient(game, game.actors[i])) recipients.push_back(i);
    }
    if (recipients.empty()) return;
    CourierState& state = game.courier_state;
    state.delivery_target = recipients[state.delivery_chapter % recipients.size()];
    state.parcel_kind = static_cast<uint8_t>(state.delivery_chapter % PARCELS.size());
    state.fragile_warning_armed = true;
    const std::string& name = game.record.entities[game.actors[*state.delivery_target].entity].name;
    game.message = text::format("{} for {}", PARCELS[state.parcel_kind].name, name);
}

bool can_walk_ashore(const CartRecord& record, Vec2 at) {
    if (!cart::in_arena(record, at, 0.45F)) return false;
    if (!cart::is_on_bridge(record, at) && is_on_water(record, at)) return false;
    return !cart::is_blocked(record, at, 0.4F);
}

std::optional<Vec2> find_landing_spot(const CartGame& game, Vec2 at) {
    for (const float radius : {1.3F, 1.85F, 2.35F}) {
        for (int i = 0; i < 16; ++i) {
            const float angle = static_cast<float>(i) * 6.283F / 16;
            const Vec2 spot = at + Vec2{std::cos(angle), std::sin(angle)} * radius;
            const bool free = cart::in_arena(game.record, spot, 0.6F) && !is_on_water(game.record, spot) &&
                              !cart::is_blocked(game.record, spot, 0.42F);
            if (free) return spot;
        }
    }
    return std::nullopt;
}

} // namespace modes
