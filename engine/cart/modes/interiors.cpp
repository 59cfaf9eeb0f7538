#include "engine/cart/modes/modes.h"

#include "engine/cart/modes/rooms.h"
#include "engine/cart/stage/stage.h"
#include "engine/record/side_view.h"
#include "engine/render/render_context.h"

#include <cmath>

namespace modes {

namespace {

constexpr float STEP_OUT = 1.55F;
constexpr float DOOR_SILENCE = 1.05F;
constexpr uint32_t ROOM_COLOUR = 0xFF76E0FF;
constexpr uint32_t OUTSIDE_COLOUR = 0xFFAEE898;
constexpr uint32_t TITLE_COLOUR = 0xFF8CE6FF;
constexpr uint32_t SIGN_COLOUR = 0xFF84E8FF;

void show_title(CartGame& game) {
    cart::push_popup(game, game.record.title, ROOM_COLOUR, game.player.at, game.player.height + 2.2F);
}

// A side view's doors take only those who stop.
std::string_view how_to_leave(const CartGame& game, std::string_view elsewhere) {
    return cart::is_side_view(game.record) ? "Stop at a door to leave" : elsewhere;
}

void go_in(CartGame& game, uint32_t room, Synth& synth) {
    enter_from_outside(game, room, STEP_OUT, DOOR_SILENCE);
    show_title(game);
    game.message = text::format("Inside {} · {}", game.record.title, how_to_leave(game, "Walk to a door to leave"));
    synth.push_tone(ToneWave::Triangle, 440, 620, 0.11F, 0.08F);
}

void go_on(CartGame& game, uint32_t room, Synth& synth) {
    enter_from_room(game, room, DOOR_SILENCE);
    show_title(game);
    game.message = text::format("{} · {}", game.record.title, how_to_leave(game, "Use stairs or a door to leave"));
    synth.push_tone(ToneWave::Triangle, 520, 740, 0.11F, 0.08F);
}

void go_out(CartGame& game, Synth& synth) {
    leave_room(game, DOOR_SILENCE);
    cart::push_popup(game, "OUTSIDE", OUTSIDE_COLOUR, game.player.at, game.player.height + 2.2F);
    game.message = text::format("Back in {}", game.record.title);
    synth.push_tone(ToneWave::Triangle, 580, 440, 0.11F, 0.08F);
}

// Nobody can walk around a door in a side view. There it takes those who stop at it, and nobody again who hasn't left
// it since.
bool walks_past(const CartGame& game) {
    return cart::is_side_view(game.record) && std::fabs(game.player.velocity.x) > 0.15F;
}

void wait_for_doors(CartGame& game, const CartProp* door, float dt) {
    float& silence = game.interior_state.door_cooldown;
    if (!cart::is_side_view(game.record)) {
        num::count_down(silence, dt);
    } else if (door == nullptr) {
        silence = 0;
    }
}

std::string_view word_over(const CartGame& game, const CartProp& door) {
    if (!game.interior_state.inside_room) return "ENTER";
    return room_behind(game, door) ? "STAIRS" : "EXIT";
}

} // namespace

StageState update_interiors(CartGame& game, Synth& synth, float dt) {
    InteriorState& state = game.interior_state;
    if (!state.inside_room && game.record.interiors.empty()) return StageState::GoesOn;
    const CartProp* door = door_at_player(game);
    wait_for_doors(game, door, dt);
    if (state.door_cooldown > 0 || door == nullptr || walks_past(game)) return StageState::GoesOn;

    const std::optional<uint32_t> room = room_behind(game, *door);
    if (!state.inside_room) {
        if (!room) return StageState::GoesOn;
        go_in(game, *room, synth);
    } else if (room) {
        go_on(game, *room, synth);
    } else {
        go_out(game, synth);
    }
    return StageState::Replaced;
}

void add_door_words(const CartGame& game, std::vector<Popup>& words) {
    if (!game.popups.empty()) return;
    for (const CartProp& prop : game.record.props) {
        if (prop.kind != PropKind::doorway) continue;
        const bool leads_somewhere = game.interior_state.inside_room || room_behind(game, prop);
        if (!leads_somewhere || distance_to_door(game, prop) >= 3) continue;
        words.push_back({std::string(word_over(game, prop)), prop.at(), 3.4F, SIGN_COLOUR});
    }
}

StatusSign room_sign(const CartGame& game) { return {text::upper(game.record.title), TITLE_COLOUR}; }

void set_up_rooms(CartGame& game) {
    const size_t rooms = game.record.interiors.size();
    InteriorState state;
    if (cart::is_side_view(game.record)) state.door_cooldown = 1; // a door at the start isn't meant yet
    state.outside_return = game.record.player.at();
    state.room_removed_lists.resize(rooms);
    state.room_snuffed_lists.resize(rooms);
    state.room_rule_timers.resize(rooms);
    game.interior_state = std::move(state);
}

} // namespace modes
