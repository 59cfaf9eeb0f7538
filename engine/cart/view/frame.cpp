// One picture of a running cart. An engine of its own draws it, or a scene, or the plain isometric engine, which puts
// the baked world back and draws over it what lives there. What a script writes on the screen comes last.
#include "engine/cart/view/frame.h"
#include "engine/cart/view/lent_program.h"

#include "engine/cart/core/core_cart.h"
#include "engine/cart/modes/modes.h"
#include "engine/cart/roguelike/roguelike.h"
#include "engine/cart/roguelike/waves.h"
#include "engine/cart/stack/stack_cart.h"
#include "engine/cart/stage/stage.h"
#include "engine/cart/tactics/tactics.h"
#include "engine/cart/voxel/voxel_cart.h"
#include "engine/figure/phase.h"
#include "engine/render/ball_batch.h"
#include "engine/render/colour.h"
#include "engine/render/tile_cache.h"
#include "engine/render/world_canvas.h"
#include "engine/scene/scene.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <optional>

namespace {

// --- Scenes ---

void draw_custom_frame(CartGame& game, RenderContext& context) {
    if (!game.script || !game.scene) return;
    const Result<> drawn = [&] {
        const LentProgram lent(*game.script, *game.scene);
        return scene::draw_frame(*game.scene, context, game.play_time);
    }();
    if (drawn) return;
    game.print_error(drawn.error());
    cart_render::draw_script_error_banner(context.frame_colour, drawn.error());
}

void draw_scene_frame(CartGame& game, RenderContext& context) {
    const float period = std::fmax(game.record.loop_secs, 2.5F);
    const Result<> drawn = scene::draw_frame(*game.scene, context, figure::phase_of(game.clock / period));
    if (!drawn) game.print_error(drawn.error());
}

// --- The plain engine ---

// Puts the baked world back. Returns the origin of its window when the world is larger than the screen.
std::optional<WorldPixel> restore_world(const CartGame& game, RenderContext& context) {
    const int scroll_x = num::round_to_i32(game.scroll.x);
    const int scroll_y = num::round_to_i32(game.scroll.y);
    if (game.world_canvas) return context.show_world_window(*game.world_canvas, scroll_x, scroll_y);
    if (game.tile_cache) return game.tile_cache->blit_window(context, scroll_x, scroll_y);
    context.show_baked_world();
    return std::nullopt;
}

void draw_set_pieces(const CartGame& game, RenderContext& context) {
    if (game.record.is_sky_orchard()) sky_orchard::draw_set_piece(context, game.clock);
    if (game.tactics) tactics::draw_board_overlay(game, context);
    if (game.record.mode == CartMode::heist) modes::draw_lantern_lights(game, context);
}

void draw_actors(const CartGame& game, RenderContext& context) {
    const BallBatch batch(context);
    for (uint32_t i = 0; i < game.actors.size(); ++i) {
        if (cart::is_shown(game, game.actors[i])) cart_render::draw_actor(game, context, game.actors[i], i);
    }
}

void draw_figures(const CartGame& game, RenderContext& context) {
    draw_actors(game, context);
    if (game.record.mode == CartMode::cricket) modes::draw_cricket_match(game, context);
    cart_render::draw_player(game, context);
}

void draw_survivor_field(const CartGame& game, RenderContext& context) {
    if (game.phase == CartPhase::Camp) {
        roguelike::draw_camp_scene(game, context);
    } else {
        roguelike::draw_pickups(game, context);
    }
}

float grass_wind(WeatherKind weather) {
    switch (weather) {
    case WeatherKind::rain:
    case WeatherKind::snow: return 1.3F;
    case WeatherKind::storm: return 1.8F;
    default: return 1;
    }
}

// Grass and leaves, which move eight times a second.
void draw_greenery(const CartGame& game, RenderContext& context, std::optional<WorldPixel> window) {
    const float time = context.freeze_motion ? 0 : std::floor(8 * game.clock) / 8;
    if (game.world_canvas) return world_canvas::draw_overlays(*game.world_canvas, context, *window, time);
    if (game.tile_cache) return game.tile_cache->draw_overlays(context, *window, time);
    context.wind = grass_wind(game.record.weather);
    context.draw_animated_sprites(time);
    context.draw_glints(time);
    context.wind = 1;
}

void draw_phase_hud(const CartGame& game, RenderContext& context) {
    const bool run = game.record.wave_mode == WaveMode::survivor;
    Canvas& canvas = context.frame_colour;
    switch (game.phase) {
    case CartPhase::Camp: return roguelike::draw_camp_shop(game, context);
    case CartPhase::Intro: return;
    case CartPhase::Play:
        if (run) roguelike::draw_hud(game, context);
        if (run && game.survivor_run.build_menu) roguelike::draw_cards_panel(game, canvas);
        return;
    case CartPhase::Draft:
        return run ? roguelike::draw_card_chooser(game, canvas) : modes::draw_wave_upgrade_choice(game, canvas);
    case CartPhase::Won:
    case CartPhase::Lost:
        if (run) roguelike::draw_run_over(game, canvas);
    }
}

// In place: a row is read before another one is written over it.
void shift_picture(Canvas& canvas, int dx, int dy, uint32_t background) {
    dx = std::clamp(dx, -FRAME_WIDTH, FRAME_WIDTH);
    dy = std::clamp(dy, -FRAME_HEIGHT, FRAME_HEIGHT);
    const int first = std::max(dx, 0);
    const int count = FRAME_WIDTH - std::abs(dx);
    for (int i = 0; i < FRAME_HEIGHT; ++i) {
        const int y = dy > 0 ? FRAME_HEIGHT - 1 - i : i;
        uint32_t* row = canvas.data() + y * FRAME_WIDTH;
        if (y - dy < 0 || y - dy >= FRAME_HEIGHT) {
            std::fill_n(row, FRAME_WIDTH, background);
            continue;
        }
        const uint32_t* source = canvas.data() + (y - dy) * FRAME_WIDTH + std::max(-dx, 0);
        std::memmove(row + first, source, static_cast<size_t>(count) * sizeof(uint32_t));
        std::fill_n(row, first, background);
        std::fill_n(row + first + count, std::max(-dx, 0), background);
    }
}

void shake(const CartGame& game, RenderContext& context) {
    if (!(game.shake_timer > 0) || context.freeze_motion) return;
    const int dx = num::round_to_i32(std::sin(67 * game.clock) * game.shake_strength);
    const int dy = num::round_to_i32(std::cos(53 * game.clock) * game.shake_strength);
    if (dx != 0 || dy != 0) shift_picture(context.frame_colour, dx, dy, context.clear_colour);
}

void draw_world_frame(const CartGame& game, RenderContext& context) {
    const std::optional<WorldPixel> window = restore_world(game, context);
    draw_set_pieces(game, context);
    draw_greenery(game, context, window);
    context.cover_depth = context.frame_depth;
    draw_figures(game, context);
    if (game.record.wave_mode == WaveMode::survivor) draw_survivor_field(game, context);
    cart_render::draw_orbs(game, context);
    cart_render::draw_bolts(game, context);
    cart_render::draw_moving_props(game, context);

    context.flush_capsule_shadows();
    context.apply_static_shadows();
    context.apply_rim_and_ink();
    cart_render::draw_overlays(game, context);

    if (game.shows_words && game.tactics) tactics::draw_hud(game, context);
    cart_render::draw_words(game, context);
    if (game.shows_words && game.record.mode == CartMode::cricket) modes::draw_cricket_hud(game, context);
    kit::draw_weather_particles(context, game.record.weather, game.record.weather_amount, game.clock + 3);
    if (game.shows_words) draw_phase_hud(game, context);
    shake(game, context);
}

// --- Over every frame ---

// Script colours have red in the third byte.
uint32_t script_pixel(uint32_t colour) { return colour::swap_red_blue(colour) | colour::OPAQUE; }

void draw_script_overlay(const CartGame& game, Canvas& canvas) {
    const ui::OnPicture colours;
    for (const UiEntry& entry : game.ui_list) {
        if (const auto* rect = std::get_if<UiRect>(&entry)) {
            ui::fill_rect(canvas, rect->x, rect->y, rect->width, rect->height, script_pixel(rect->colour));
        } else if (const auto* text = std::get_if<UiText>(&entry)) {
            const uint32_t colour = script_pixel(text->colour);
            font::draw_text(canvas, text->x, text->y, text->text, colour, ui::outline_of(colour));
        }
    }
}

// A strip across the picture with a line of text.
void draw_banner(Canvas& canvas, std::string_view line) {
    constexpr uint32_t TEXT = colour::rgb(186, 237, 255);
    ui::fill_rect_plain(canvas, 12, 125, 336, 24, colour::rgb(52, 30, 36));
    font::draw_text(canvas, 19, 133, line, TEXT, ui::outline_of(TEXT));
}

// A custom cart has no end screen of its own.
void draw_custom_end(const CartGame& game, Canvas& canvas) {
    const bool won = game.phase == CartPhase::Won;
    if (!game.record.custom || (!won && game.phase != CartPhase::Lost)) return;
    draw_banner(canvas, won ? "YOU WIN   A RETRY" : "GAME OVER   A RETRY");
}

void draw_world(CartGame& game, RenderContext& context) {
    Canvas& canvas = context.frame_colour;
    if (game.record.custom) return draw_custom_frame(game, context);
    if (game.stack_cart && game.tactics) return game.stack_cart->draw(game, canvas);
    if (game.stack_cart) return stack_cart::draw_arcade_frame(game, *game.stack_cart, canvas);
    if (game.core_cart) return game.core_cart->draw(game, canvas);
    if (game.voxel_world) return voxel_cart::draw_frame(game, context);
    if (game.scene) return draw_scene_frame(game, context);
    draw_world_frame(game, context);
}

} // namespace

void cart_render::draw_script_error_banner(Canvas& canvas, std::string_view message) {
    draw_banner(canvas, text::format("Lua: {}", text::first_chars(message, 45)));
}

void CartGame::render(RenderContext& context) {
    // The update that follows a change of the stage would bake it only after this picture.
    if (rebake) cart_render::bake(*this, context);
    draw_world(*this, context);
    if (!shows_words) return;
    draw_script_overlay(*this, context.frame_colour);
    if (custom_error) cart_render::draw_script_error_banner(context.frame_colour, *custom_error);
    draw_custom_end(*this, context.frame_colour);
}

void CartGame::render_world(RenderContext& context) {
    shows_words = false;
    render(context);
    shows_words = true;
}
