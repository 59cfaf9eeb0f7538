// One frame of a running cart.
#include "engine/cart/play/play.h"

#include "engine/base/check.h"
#include "engine/base/number.h"
#include "engine/cart/core/core_cart.h"
#include "engine/cart/modes/modes.h"
#include "engine/cart/play/run_menus.h"
#include "engine/cart/play/script_host.h"
#include "engine/cart/roguelike/waves.h"
#include "engine/cart/sky_orchard/sky_orchard.h"
#include "engine/cart/stack/stack_cart.h"
#include "engine/cart/tactics/tactics.h"
#include "engine/cart/view/view.h"
#include "engine/cart/voxel/voxel_cart.h"
#include "engine/game/freeze.h"
#include "engine/portrait/dialogue.h"
#include "engine/record/side_view.h"
#include "engine/render/tile_cache.h"
#include "engine/render/world_canvas.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <set>
#include <utility>

namespace {

constexpr uint32_t SCRIPT_STEPS = 400000;
constexpr float WHOLE_LINE = 99; // seconds, enough to type any line

// --- Camera ---

void scroll_toward(CartGame& game, const RenderContext& context, int width, int height, float dt) {
    const Vec2 target = cart_render::window_target(game, context, width, height);
    game.scroll = mix(game.scroll, target, eased(game.record.mode == CartMode::cricket ? 13.0F : 7.5F, dt));
}

void update_scroll(CartGame& game, RenderContext& context, float dt) {
    if (game.world_canvas) {
        game.world_canvas->refresh_style(context.clear_colour);
        scroll_toward(game, context, game.world_canvas->width, game.world_canvas->height, dt);
    }
    if (game.tile_cache) {
        scroll_toward(game, context, game.tile_cache->width, game.tile_cache->height, dt);
        game.tile_cache->prepare_view(context, num::round_to_i32(game.scroll.x), num::round_to_i32(game.scroll.y));
    }
}

// On sprite stacks the view turns after the player. A button means the way that it points to when it is pressed, and
// leads straight on while it is held.
void turn_buttons(const CartGame& game, const Buttons& buttons, RenderContext& context) {
    const bool changed = std::ranges::any_of(
        std::array{&HeldButtons::up, &HeldButtons::down, &HeldButtons::left, &HeldButtons::right},
        [&](Button way) { return buttons.pressed(way) || buttons.released(way); });
    if (game.stack_cart && changed) cart_render::turn_buttons(*game.stack_cart, context);
}

// --- Clocks and what flies about ---

void update_clocks(CartGame& game, float dt) {
    num::count_down(game.player.swing_timer, dt);
    num::count_down(game.shake_timer, dt);
    num::count_down(game.combo_timer, dt);
    if (game.combo_timer == 0) game.combo = 0;
    num::count_down(game.flash, 0.8F * dt);
    game.clock += dt;
    game.intro_timer += dt;
}

void update_particles(CartGame& game, float dt) {
    for (Particle& particle : game.particles) {
        particle.at = particle.at + particle.velocity * dt;
        particle.height += particle.rise * dt;
        particle.rise -= 12 * dt;
        particle.life -= dt;
    }
    std::erase_if(game.particles, [](const Particle& particle) {
        return !(particle.life > 0) || !(particle.height > -0.2F);
    });
}

void update_popups(CartGame& game, float dt) {
    for (Popup& popup : game.popups) {
        popup.height += 1.45F * dt;
        popup.life -= dt;
    }
    std::erase_if(game.popups, [](const Popup& popup) { return !(popup.life > 0); });
}

// --- Phases ---

void update_intro(CartGame& game, const Buttons& buttons, Synth& synth) {
    const bool a = buttons.pressed(&HeldButtons::a);
    const bool b = buttons.pressed(&HeldButtons::b);
    if (!a && !b) return;
    const std::vector<std::string> none;
    const std::vector<std::string>& lines = game.record.intro ? game.record.intro->lines : none;
    const bool typing = game.intro_line < lines.size() && !portrait::is_typed(lines[game.intro_line], game.intro_timer);
    if (a && !b && typing) {
        game.intro_timer = WHOLE_LINE;
        return;
    }
    ++game.intro_line;
    game.intro_timer = 0;
    synth.push_tone(ToneWave::Triangle, 660, 760, 0.04F, 0.06F);
    if (b || game.intro_line >= lines.size()) game.phase = CartPhase::Play;
}

void update_end_screen(CartGame& game, const Buttons& buttons, Synth& synth, float dt) {
    game.end_timer += dt;
    if (game.record.wave_mode == WaveMode::survivor) {
        cart::run_over_input(game, buttons, synth);
        return;
    }
    if (game.end_timer < 0.8F) return;
    // Couriers land with B, right after their last parcel, too.
    const bool b_has_other_work = game.record.is_championship() || game.record.mode == CartMode::boat;
    const bool again = buttons.pressed(&HeldButtons::a) || (buttons.pressed(&HeldButtons::b) && !b_has_other_work);
    if (again) cart::restart_run(game);
}

// True while the speech box is open.
bool update_say_box(CartGame& game, const Buttons& buttons, float dt) {
    if (!game.say_box) return false;
    game.say_timer += dt;
    const bool b = buttons.pressed(&HeldButtons::b);
    if (!b && !buttons.pressed(&HeldButtons::a)) return true;
    if (b || portrait::is_typed(game.say_box->text, game.say_timer)) {
        game.say_box.reset();
    } else {
        game.say_timer = WHOLE_LINE;
    }
    return true;
}

// --- Play ---

// The clock, and the rules that watch it.
StageState run_clock(CartGame& game, Synth& synth, float dt) {
    game.play_time += dt;
    return cart::run_rule_triggers(game, synth, dt);
}

void update_battle(CartGame& game, const Buttons& buttons, Synth& synth, float dt) {
    if (run_clock(game, synth, dt) != StageState::GoesOn) return;
    if (game.stack_cart) {
        constexpr float QUARTER = math::PI / 2;
        const float turns = std::round(game.stack_cart->target_yaw / QUARTER - 0.25F);
        game.tactics->view_turns = static_cast<uint32_t>(num::to_i32(turns)) & 3;
    }
    if (tactics::update(game, buttons, synth, dt) == StageState::Replaced || !game.stack_cart) return;
    constexpr float SEEN = 3; // cells that stay in view on either side, whichever way it is turned
    const auto hold = [](float at, uint32_t cells) {
        const float reach = std::fmax(static_cast<float>(cells) / 2 - SEEN, 0.0F) * TACTICS_CELL;
        return num::clamp(at, -reach, reach);
    };
    const Vec2 focus = tactics::focus_point(game);
    const Vec2 held = {hold(focus.x, game.record.tactics->cols), hold(focus.y, game.record.tactics->rows)};
    game.stack_cart->update_orbit(game, held, buttons, synth, dt);
}

// Cricket and the courier have the frame for themselves.
bool is_whole_frame(CartMode mode) { return mode == CartMode::cricket || mode == CartMode::boat; }

StageState update_mode(CartGame& game, const RenderContext& context, const Buttons& buttons, Synth& synth, float dt) {
    const StageState clock = is_whole_frame(game.record.mode) ? run_clock(game, synth, dt) : StageState::GoesOn;
    if (clock != StageState::GoesOn) return clock;
    switch (game.record.mode) {
    case CartMode::plain: return modes::update_interiors(game, synth, dt);
    case CartMode::heist: return modes::update_stealth_heist(game, buttons, synth, dt);
    case CartMode::cricket: return modes::update_cricket(game, buttons, synth, dt);
    case CartMode::boat: break;
    }
    const StageState state =
        modes::update_boat_delivery(game, buttons, synth, dt, context.yaw_cos, context.yaw_sin);
    const bool at_door = state == StageState::GoesOn && game.courier_state.boat_on_foot;
    return at_door ? modes::update_interiors(game, synth, dt) : state;
}

void update_engine_controls(CartGame& game, const Buttons& buttons, Synth& synth, float dt) {
    if (game.stack_cart) game.stack_cart->update_follow(game, buttons, synth, dt);
    if (game.core_cart) game.core_cart->update_controls(game, buttons, synth, dt);
    if (game.voxel_world) voxel_cart::update(*game.voxel_world, game, buttons, synth, dt);
}

// Whatever a cart, its script or a door puts into the depth of a side view comes to where the player walks.
void keep_depth(CartGame& game) {
    if (!cart::is_side_view(game.record)) return;
    game.player.at.y = 0;
    if (game.move_dir.y != 0) game.move_dir = {1, 0};
    for (Actor& actor : game.actors) actor.at.y = actor.home.y = actor.target.y = 0;
}

// The world of a real-time cart, from its mode to its goal. Every step can end the stage, and with it the frame.
void update_world(CartGame& game, const RenderContext& context, const Buttons& buttons, Synth& synth, float dt) {
    keep_depth(game);
    const bool whole_frame = is_whole_frame(game.record.mode);
    if (update_mode(game, context, buttons, synth, dt) != StageState::GoesOn || whole_frame) return;
    if (modes::update_wave_mode(game, synth, dt) != StageState::GoesOn) return;

    if (run_clock(game, synth, dt) != StageState::GoesOn) return;
    if (cart::update_player(game, context, buttons, synth, dt) != StageState::GoesOn) return;
    if (cart::update_projectiles(game, synth, dt) != StageState::GoesOn) return;
    if (game.record.is_sky_orchard()) sky_orchard::find_ways(game);
    if (cart::update_actors(game, synth, dt) != StageState::GoesOn) return;
    if (cart::check_goal(game, synth) != StageState::Replaced) update_engine_controls(game, buttons, synth, dt);
}

void update_play(CartGame& game, const RenderContext& context, const Buttons& buttons, Synth& synth, float dt) {
    if (game.record.wave_mode == WaveMode::survivor && cart::build_menu_frame(game, buttons, synth)) return;
    if (update_say_box(game, buttons, dt)) return;

    num::count_down(game.player.hurt_timer, dt);
    const StageState state = cart::run_script_update(game, buttons, synth, dt);
    if (game.record.custom) {
        game.play_time += dt;
    } else if (state != StageState::GoesOn) {
        return;
    } else if (game.tactics) {
        update_battle(game, buttons, synth, dt);
    } else {
        update_world(game, context, buttons, synth, dt);
    }
}

// What holds between two updates.
void check_stage(const CartGame& game) {
    if constexpr (!KEPLOW_CHECKS) return;
    KEPLOW_CHECK(game.rule_timers.size() == game.record.rules.size());
    const bool bowls_on = game.record.mode == CartMode::cricket; // after the last wicket, which was the last life
    KEPLOW_CHECK(game.phase != CartPhase::Play || game.lives > 0 || bowls_on);
    std::set<std::pair<int32_t, int32_t>> cells; // of a battle's units
    for (const Actor& actor : game.actors) {
        KEPLOW_CHECK(actor.entity < game.record.entities.size());
        const EntityRole role = game.record.entities[actor.entity].role;
        const bool fights = game.tactics && actor.alive && (role == EntityRole::unit || role == EntityRole::foe);
        KEPLOW_CHECK(!fights || cells.emplace(actor.cell_col, actor.cell_row).second);
    }
}

} // namespace

void CartGame::update(RenderContext& context, const Buttons& given, Synth& synth, float dt) {
    check_stage(*this);
    if (rebake) cart_render::bake(*this, context);
    if (record.loop) {
        clock += dt;
        return;
    }
    update_scroll(*this, context, dt);
    turn_buttons(*this, given, context);
    update_clocks(*this, dt);
    update_particles(*this, dt);
    update_popups(*this, dt);
    const Buttons buttons = through_freeze(frozen_buttons, given);
    if (freeze_timer > 0) {
        frozen_buttons = buttons;
        num::count_down(freeze_timer, dt);
        return;
    }
    frozen_buttons.reset();
    if (phase == CartPhase::Intro) return update_intro(*this, buttons, synth);
    if (phase == CartPhase::Play) {
        const uint32_t before = restarts;
        update_play(*this, context, buttons, synth, dt);
        if (restarts != before) cart::count_score_from_here(*this); // the last hit's points may have come after its end
        return cart::record_high_score(*this);                      // whoever leaves keeps what the sign says
    }
    if (update_say_box(*this, buttons, dt)) return; // camp, cards and end screen wait for the last words
    if (phase == CartPhase::Camp) return cart::camp_input(*this, buttons, synth);
    if (phase == CartPhase::Draft) return cart::draft_input(*this, buttons, synth, dt);
    update_end_screen(*this, buttons, synth, dt);
}

namespace cart {

StageState run_script_update(CartGame& game, const Buttons& buttons, Synth& synth, float dt) {
    game.voxel_cues.clear();
    if (game.interior_state.inside_room) return StageState::GoesOn; // the script waits; what it wrote stays
    game.ui_list.clear();
    if (!game.script) return StageState::GoesOn;
    game.ui_budget = 0;
    game.tone_count = 0;
    game.grid_searches = 0;

    const StageWatch stage{game};
    std::unique_ptr<ScriptProgram> program = std::move(game.script);
    program->step_limit = SCRIPT_STEPS;
    CartScriptHost host(game, &buttons, &synth);
    const std::array<ScriptValue, 1> arguments = {ScriptValue(static_cast<double>(dt))};
    const Result<ScriptValue> done = script::call_function(*program, "update", arguments, host);
    if (done) {
        game.script = std::move(program);
    } else {
        game.set_script_error(done.error());
    }
    return host.won ? advance_stage(game, synth) : stage.state();
}

} // namespace cart
