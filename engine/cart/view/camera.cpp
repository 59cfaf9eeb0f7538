// What the view of a large world follows.
#include "engine/base/number.h"
#include "engine/cart/roguelike/roguelike.h"
#include "engine/cart/stage/stage.h"
#include "engine/cart/tactics/tactics.h"
#include "engine/cart/view/view.h"

#include <algorithm>
#include <cmath>

namespace cart_render {

namespace {

// Keeps a struck ball near the middle of the screen.
Vec3 follow_ball(const CartGame& game, const RenderContext& context, Vec3 focus) {
    const auto ball = std::ranges::find_if(game.actors, [&](const Actor& actor) {
        return game.record.entities[actor.entity].role == EntityRole::ball;
    });
    if (ball == game.actors.end()) return focus;
    const Vec3 way{ball->at.x - focus.x, ball->at.y - focus.y, ball->height};
    const float sx = (way.x * context.yaw_cos - way.y * context.yaw_sin) * 10;
    const float sy =
        (context.elev_sin * (way.y * context.yaw_cos + way.x * context.yaw_sin) - way.z * context.elev_cos) * 10;
    const float distance = std::fmax(std::fmax(std::fabs(sx) / 91, std::fabs(sy) / 54), 1.0F);
    return focus + way * (1 - 1 / distance);
}

// The cursor, but only as far out as there is board beyond the picture's edges.
Vec3 board_focus(const CartGame& game, const RenderContext& context) {
    constexpr float SEEN_ACROSS = 18, SEEN_DEEP = 10; // units on the screen from its middle, free of signs
    const auto hold = [](float at, float board, float seen) {
        const float reach = std::fmax(board - seen, 0.0F);
        return num::clamp(at, -reach, reach);
    };
    const float half_x = static_cast<float>(game.record.tactics->cols) * TACTICS_CELL / 2;
    const float half_y = static_cast<float>(game.record.tactics->rows) * TACTICS_CELL / 2;
    const float cos = context.yaw_cos, sin = context.yaw_sin;
    const auto [x, y] = tactics::focus_point(game);
    const float right = hold(x * cos - y * sin, half_x * std::fabs(cos) + half_y * std::fabs(sin), SEEN_ACROSS);
    const float near = hold(y * cos + x * sin, half_x * std::fabs(sin) + half_y * std::fabs(cos),
                            SEEN_DEEP / context.elev_sin);
    return {right * cos + near * sin, near * cos - right * sin, 0};
}

// The ground point and height that the view follows.
Vec3 camera_focus(const CartGame& game, const RenderContext& context) {
    if (game.record.mode == CartMode::cricket) {
        const CricketMatch& match = game.cricket;
        const Vec3 focus{match.crease.x - 0.4F, match.crease.y - 8.4F, 0};
        const bool in_the_field = match.state == CricketState::InPlay || match.state == CricketState::RivalStroke;
        return in_the_field ? follow_ball(game, context, focus) : focus;
    }
    if (game.tactics) return board_focus(game, context);
    if (game.phase == CartPhase::Camp && game.record.wave_mode == WaveMode::survivor) {
        const Vec2 fire = roguelike::camp_spot(game);
        return {fire.x, fire.y, cart::ground_height(game, fire)};
    }
    return {game.player.at.x, game.player.at.y, game.player.height};
}

} // namespace

Vec2 window_target(const CartGame& game, const RenderContext& context, int width, int height) {
    return window_at(context, width, height, camera_focus(game, context));
}

Vec2 window_at(const RenderContext& context, int width, int height, Vec3 focus) {
    const auto [x, y] = project(width, height, context, focus.x, focus.y, focus.z);
    return {num::clamp(x - 180, 0.0F, std::fmax(static_cast<float>(width) - 360, 0.0F)),
            num::clamp(y - 140, 0.0F, std::fmax(static_cast<float>(height) - 280, 0.0F))};
}

} // namespace cart_render
