#include "engine/cart/modes/modes.h"

#include "engine/cart/modes/rooms.h"
#include "engine/cart/stage/stage.h"
#include "engine/render/render_context.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace modes {

namespace {

constexpr float VAULT_STEP_OUT = 1.6F;
constexpr float VAULT_DOOR_SILENCE = 1.1F;
constexpr float LIGHT_REACH = 3.45F;
constexpr float SNUFF_REACH = 2.3F;

bool is_lantern(const CartProp& prop) { return prop.kind == PropKind::lamp || prop.kind == PropKind::lantern_post; }

// The lanterns snuffed where the player is now; none in a hall that keeps no list.
template <class State>
auto snuffed_here(State& state) -> decltype(&state.courtyard_snuffed) {
    if (!state.inside_room) return &state.courtyard_snuffed;
    if (state.current_room >= state.room_snuffed_lists.size()) return nullptr;
    return &state.room_snuffed_lists[state.current_room];
}

// The first lit lantern closer than `reach`.
std::optional<uint32_t> lit_lantern_near(const CartGame& game, float reach) {
    for (uint32_t i = 0; i < game.record.props.size(); ++i) {
        const CartProp& prop = game.record.props[i];
        if (!is_lantern(prop) || !lantern_is_lit(game, i)) continue;
        if (length(prop.at() - game.player.at) < reach) return i;
    }
    return std::nullopt;
}

void snuff_lantern(CartGame& game, Synth& synth) {
    const std::optional<uint32_t> index = lit_lantern_near(game, SNUFF_REACH);
    if (!index) return;
    if (std::vector<uint32_t>* snuffed = snuffed_here(game.interior_state)) snuffed->push_back(*index);
    const CartProp& lantern = game.record.props[*index];
    cart::spawn_particles(game, 0xFFC4AEA4, 10, lantern.at(), 1.8F);
    cart::push_popup(game, "SNUFFED!", 0xFFF4D4A4, lantern.at(), 2.2F);
    game.message = "Lantern snuffed! Stone falls into cool shadow.";
    synth.push_noise_burst(NoiseFilter::LowPass, 520, 0.8F, 0.14F, 0.12F);
}

void enter_hall(CartGame& game, uint32_t hall, Synth& synth) {
    if (game.interior_state.inside_room) {
        enter_from_room(game, hall, VAULT_DOOR_SILENCE);
    } else {
        enter_from_outside(game, hall, VAULT_STEP_OUT, VAULT_DOOR_SILENCE);
    }
    cart::push_popup(game, game.record.title, 0xFF6CE0FF, game.player.at, 2.2F);
    game.message = text::format("Entered {} · Steal relics & exit doorway!", game.record.title);
    synth.push_tone(ToneWave::Triangle, 440, 620, 0.12F, 0.08F);
}

std::string haul_line(const CartGame& game, uint32_t haul) {
    const CartRecord& heist = cart::goal_record(game);
    const bool has_gate = !cart::goal_ends_stage(heist);
    return text::format("Haul: ${} · {}", haul, has_gate ? "Escape South Gate or raid on!" : cart::goal_text(heist));
}

// What the bottom line says of the haul stays true when more is taken.
void keep_haul_line(CartGame& game) {
    const uint32_t haul = cart::stage_points(game);
    const uint32_t before = std::exchange(game.interior_state.haul, haul);
    const bool has_first = game.message == NOTHING_STOLEN && game.collected > 0;
    if (has_first || (haul != before && game.message == haul_line(game, before))) game.message = haul_line(game, haul);
}

void leave_hall(CartGame& game, Synth& synth) {
    leave_room(game, VAULT_DOOR_SILENCE);
    const std::string haul = text::format("COURTYARD · ${}", cart::stage_points(game));
    cart::push_popup(game, haul, 0xFFA8E890, game.player.at, 2.2F);
    game.message = haul_line(game, cart::stage_points(game));
    synth.push_tone(ToneWave::Triangle, 580, 440, 0.12F, 0.08F);
}

} // namespace

bool lantern_is_lit(const CartGame& game, uint32_t prop) {
    const std::vector<uint32_t>* snuffed = snuffed_here(game.interior_state);
    return snuffed == nullptr || std::ranges::find(*snuffed, prop) == snuffed->end();
}

StageState update_stealth_heist(CartGame& game, const Buttons& buttons, Synth& synth, float dt) {
    InteriorState& state = game.interior_state;
    keep_haul_line(game);
    num::count_down(state.door_cooldown, dt);
    state.in_torchlight = lit_lantern_near(game, LIGHT_REACH).has_value();
    if (buttons.pressed(&HeldButtons::b)) snuff_lantern(game, synth);
    if (state.door_cooldown > 0) return StageState::GoesOn;

    const CartProp* door = door_at_player(game);
    if (door == nullptr) return StageState::GoesOn;
    if (const std::optional<uint32_t> hall = room_behind(game, *door)) {
        enter_hall(game, *hall, synth);
    } else if (state.inside_room) {
        leave_hall(game, synth);
    } else {
        return StageState::GoesOn;
    }
    return StageState::Replaced;
}

void add_heist_words(const CartGame& game, std::vector<Popup>& words) {
    if (!game.popups.empty() || !lit_lantern_near(game, SNUFF_REACH)) return;
    words.push_back({"[B] SNUFF", game.player.at, 3.5F, 0xFFFFE0A4});
}

StatusSign heist_sign(const CartGame& game) {
    if (game.interior_state.in_torchlight) return {"LIT! SEEN FAR", 0xFF4EC4FF};
    return {"IN SHADOW", 0xFFEECE88};
}

} // namespace modes
