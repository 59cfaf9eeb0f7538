// What stands still in a cart's world, made into pictures once: a scene when the cart has one, else the world of its
// engine.
#include "engine/cart/core/core_cart.h"
#include "engine/cart/sky_orchard/overlays.h"
#include "engine/cart/sky_orchard/sky_orchard.h"
#include "engine/cart/read/prelude.h"
#include "engine/cart/stack/stack_cart.h"
#include "engine/cart/stage/stage.h"
#include "engine/cart/view/ground.h"
#include "engine/cart/view/lent_program.h"
#include "engine/cart/view/stack_world.h"
#include "engine/cart/view/view.h"
#include "engine/cart/voxel/voxel_cart.h"
#include "engine/record/side_view.h"
#include "engine/render/tile_cache.h"
#include "engine/render/world_canvas.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace cart_render {

namespace {

void place_camera(const CartRecord& record, RenderContext& context) {
    static_cast<Camera&>(context) = {.centre_x = 180, .centre_y = 152};
    context.shadow_dx = 1.05F;
    context.shadow_dy = -0.32F;
    if (!record.tactics && !cart::is_side_view(record)) return;
    // A side view is seen straight on, and a board, which is seen from higher up.
    context.yaw_cos = 1;
    context.yaw_sin = 0;
    if (!record.tactics) return;
    context.elev_sin = 0.75128F;
    context.elev_cos = 0.65998F;
}

// --- Scenes ---

Result<std::unique_ptr<CompiledScene>> make_scene(CartGame& game, RenderContext& context) {
    auto scene = std::make_unique<CompiledScene>(TRY(scene::compile_scene(*game.record.scene)));
    if (!game.record.custom) {
        TRY(scene::bake(*scene, context, true));
        return scene;
    }
    if (!game.script) return fail("Game script unavailable");
    const LentProgram lent(*game.script, *scene);
    TRY(scene::bake(*scene, context, false)); // the game ran the main chunk already
    return scene;
}

// Whether the picture is done. A cart whose own script should have drawn it gets no other.
bool bake_scene(CartGame& game, RenderContext& context) {
    Result<std::unique_ptr<CompiledScene>> scene = make_scene(game, context);
    if (scene) {
        game.scene = std::move(*scene);
        return true;
    }
    if (game.record.custom) {
        if (!game.custom_error) game.set_script_error(scene.error());
        return true;
    }
    // The stage goes on as one that never had a scene.
    game.show_error("Scene", scene.error());
    game.record.scene_error = scene.error();
    game.record.scene.reset();
    place_camera(game.record, context); // the scene may have moved it
    return false;
}

// Whether a script asks for what it remembers, itself or by the kit's help.
bool recalls(const CartRecord& record) {
    const std::string_view script = record.script;
    const std::string_view own = script.substr(0, script.find(cart::SCRIPT_PRELUDE));
    return own.contains("recall") || own.contains("restore_values");
}

// What a custom cart's script recalls may lead it to another picture.
bool show_scene_beginning(CartGame& game, const RenderContext& context) {
    if (!game.scene || context.clear_colour != colour::pixel(game.scene->spec.paper)) return false;
    if (!game.record.custom) return scene::forget_frames(*game.scene);
    if (!game.script || recalls(game.record)) return false;
    const LentProgram lent(*game.script, *game.scene);
    return scene::forget_frames(*game.scene);
}

// --- Worlds of the plain engine ---

// From here on a world is too large to be painted whole before it is shown.
constexpr int STREAMED_PIXELS = 887809;

// Places the view on what it will follow; returns it in whole pixels.
WorldPixel place_window(CartGame& game, const RenderContext& context, WorldSize size) {
    game.scroll = cart_render::window_target(game, context, size.width, size.height);
    return {num::round_to_i32(game.scroll.x), num::round_to_i32(game.scroll.y)};
}

void show_canvas(CartGame& game, RenderContext& context, std::unique_ptr<WorldCanvas> canvas) {
    const auto [x, y] = place_window(game, context, {canvas->width, canvas->height});
    context.show_world_window(*canvas, x, y);
    game.world_canvas = std::move(canvas);
}

// What lies beyond the world.
uint32_t edge_colour(const CartRecord& record) {
    if (record.is_sky_orchard()) return colour::pixel(240, 244, 252);
    return record.arena.edge ? colour::pixel(*record.arena.edge) : 0xFFFFFFFF;
}

void bake_orchard(CartGame& game, RenderContext& context) {
    // The first frames that need these would take too long.
    sky_orchard::find_ways(game);
    sky_orchard::water_surface_points();
    sky_orchard::waterfall_points();
    auto canvas = std::make_unique<WorldCanvas>(848, 640);
    render_bands(*canvas, context);
    show_canvas(game, context, std::move(canvas));
}

void bake_streamed_world(CartGame& game, RenderContext& context, WorldSize size) {
    game.tile_cache = std::make_unique<TileCache>(size.width, size.height, paint_ground_job(game.record), context);
    const auto [x, y] = place_window(game, context, size);
    game.tile_cache->show_first_view(context, x, y);
}

void bake_large_world(CartGame& game, RenderContext& context) {
    const WorldSize size = world_size(game.record.arena);
    if (size.width * size.height >= STREAMED_PIXELS && !game.record.tactics) {
        bake_streamed_world(game, context, size);
        return;
    }
    auto canvas = std::make_unique<WorldCanvas>(size.width, size.height);
    world_canvas::render_tiles(*canvas, context, [&](RenderContext& tile) { ground_pass(game, tile); }, true);
    show_canvas(game, context, std::move(canvas));
}

void bake_plain_world(CartGame& game, RenderContext& context) {
    context.clear_colour = edge_colour(game.record);
    if (game.record.is_sky_orchard()) {
        bake_orchard(game, context);
        return;
    }
    if (game.record.arena.scrollable) {
        bake_large_world(game, context);
        return;
    }
    context.clear();
    ground_pass(game, context);
}

void bake_engine_world(CartGame& game, RenderContext& context) {
    const CartRecord& record = game.record;
    switch (record.engine) {
    case RenderEngine::context: bake_plain_world(game, context); break;
    case RenderEngine::stack: game.stack_cart = build_stack_world(record); break;
    case RenderEngine::core: game.core_cart = std::make_unique<CoreCart>(CoreCart::bake(record)); break;
    case RenderEngine::voxel:
        game.voxel_world = std::make_unique<VoxelWorld>(voxel_cart::build_world(record));
        break;
    }
}

// Shows a plain world that is baked already; what the other engines show doesn't stand in the context.
void show_plain_world(CartGame& game, RenderContext& context) {
    if (game.record.engine == RenderEngine::context) context.set_clear_colour(edge_colour(game.record));
    if (game.world_canvas) {
        game.world_canvas->refresh_style(context.clear_colour);
        place_window(game, context, {game.world_canvas->width, game.world_canvas->height});
    }
    if (game.tile_cache) {
        const auto [x, y] = place_window(game, context, {game.tile_cache->width, game.tile_cache->height});
        game.tile_cache->prepare_view(context, x, y);
    }
}

// Takes back the world that was put aside when the player went in. False when there is none.
bool return_outside(CartGame& game, RenderContext& context) {
    if (game.interior_state.inside_room) return false;
    BakedWorld world = std::exchange(game.outside_world, {});
    if (!world.can_wait() || world.world_stage != game.stage) return false;
    static_cast<BakedWorld&>(game) = std::move(world);
    if (game.voxel_world) game.voxel_world->forget_camera();
    if (game.stack_cart) turn_buttons(*game.stack_cart, context);
    show_plain_world(game, context);
    return true;
}

} // namespace

void turn_buttons(const StackCart& stack, RenderContext& context) {
    context.yaw_cos = std::cos(stack.camera.yaw);
    context.yaw_sin = std::sin(stack.camera.yaw);
}

void bake(CartGame& game, RenderContext& context) {
    place_camera(game.record, context);
    context.clear();
    static_cast<BakedWorld&>(game) = {};
    if (!return_outside(game, context)) {
        game.world_stage = game.stage;
        if (!game.record.scene || !bake_scene(game, context)) bake_engine_world(game, context);
    }
    game.rebake = false;
}

bool show_beginning(CartGame& game, RenderContext& context) {
    if (game.record.scene) return show_scene_beginning(game, context);
    if (game.stack_cart && !show_beginning(*game.stack_cart, game.record)) return false;
    if (game.core_cart) game.core_cart->show_beginning(game.record);
    if (game.voxel_world) game.voxel_world->show_beginning();
    place_camera(game.record, context);
    show_plain_world(game, context);
    return true;
}

} // namespace cart_render
