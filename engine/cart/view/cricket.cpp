// What a street cricket match shows besides its actors: the fielders, the batters who wait for their turn, and the
// marks that help to aim.
#include "engine/cart/modes/tables.h"
#include "engine/cart/view/poses.h"
#include "engine/cart/view/view.h"
#include "engine/figure/outfit.h"
#include "engine/figure/pose.h"
#include "engine/render/colour.h"
#include "engine/render/math.h"

#include <array>
#include <cmath>

namespace {

// --- People ---

void draw_fielders(const CartGame& game, RenderContext& context) {
    float number = 0;
    for (const Fielder& fielder : game.cricket.fielders) {
        const bool running = fielder.walk.blend > 0.2F;
        const FigurePose pose = running
                                    ? figure::compute_pose(PoseKind::Run, fielder.walk.phase / (2 * math::PI), 1)
                                    : cart_render::ready_pose(0.23F * number + 0.55F * game.clock, 1);
        context.draw_figure(pose, figure::colours_of(fielder.colours), fielder.at.x, fielder.at.y,
                            fielder.walk.heading);
        ++number;
    }
}

// They sit in a row at the side of the field, and jump up when their side has something to cheer about.
void draw_waiting_batters(const CartGame& game, RenderContext& context) {
    const bool cheering = game.flash > 0;
    for (uint32_t i = 0; i < BATTERS.size(); ++i) {
        if (i == game.cricket.batter) continue;
        const auto place = static_cast<float>(i);
        const FigurePose pose = figure::compute_pose(cheering ? PoseKind::Cheer : PoseKind::Sit,
                                                     0.29F * place + (cheering ? 1.2F : 0.45F) * game.clock, 0.9F);
        const FigureColours colours = {colour::rgb(BATTERS[i].colour), colour::rgb(242, 236, 214),
                                       colour::rgb(58, 56, 68), colour::rgb(44, 34, 30), colour::rgb(212, 162, 126)};
        context.draw_figure(pose, colours, 1.8F - game.record.arena.half_w,
                            game.cricket.crease.y - 1.2F + 1.15F * (place - 2), 0);
    }
}

// --- Marks on the pitch ---

void plot_ring(RenderContext& context, uint32_t pixel, Vec2 centre, float radius, float turn, float height) {
    for (int k = 0; k < 18; ++k) {
        const float angle = 6.283F * static_cast<float>(k) / 18 + turn;
        context.plot_point(pixel, centre.x + radius * std::cos(angle), centre.y + radius * std::sin(angle), height);
    }
}

// Where a stroke would send the ball.
void draw_aim_line(const CartGame& game, RenderContext& context) {
    constexpr uint32_t YELLOW = colour::pixel(255, 234, 78), ORANGE = colour::pixel(255, 166, 52);
    const CricketMatch& match = game.cricket;
    const float angle = std::atan2(match.bowl.y - game.player.at.y, match.bowl.x - game.player.at.x) + match.aim;
    for (int k = 1; k <= 11; ++k) {
        const float distance = 0.7F + 0.62F * static_cast<float>(k);
        const float x = game.player.at.x + distance * std::cos(angle);
        const float y = game.player.at.y + distance * std::sin(angle);
        context.plot_point(YELLOW, x, y, 0.12F);
        context.plot_point(YELLOW, x + 0.07F, y, 0.12F);
        context.plot_point(ORANGE, x, y + 0.07F, 0.12F);
    }
}

// Where the ball will bounce, in a colour for each kind of delivery, and its way there.
void draw_delivery(const CartGame& game, RenderContext& context) {
    constexpr std::array<uint32_t, DELIVERIES.size()> COLOURS = {
        colour::pixel(108, 246, 146), colour::pixel(255, 236, 86), colour::pixel(255, 174, 52),
        colour::pixel(255, 76, 66)};
    constexpr float HEIGHTS[] = {1.41596F, 1.4057F, 1.347F, 1.225F, 1.0345F, 0.7807F, 0.47846F, 0.15F};
    const CricketMatch& match = game.cricket;
    const size_t kind = match.delivery % DELIVERIES.size();
    const Vec2 bowler = match.bowl;
    const Vec2 bounce = mix(bowler, match.crease, DELIVERIES[kind].bounce_at);

    const float radius = 0.48F + 0.22F * std::abs(std::sin(10 * game.clock));
    plot_ring(context, COLOURS[kind], bounce, radius, 3 * game.clock, 0.09F);
    plot_ring(context, colour::pixel(255, 252, 232), bounce, 0.55F * radius, 3 * game.clock, 0.09F);
    float passed = 0;
    for (const float height : HEIGHTS) {
        passed += 0.125F;
        const Vec2 at = mix(bowler, bounce, passed);
        context.plot_point(colour::pixel(255, 248, 196), at.x, at.y, height);
    }
}

// The spot at which the player bowls.
void draw_bowling_target(const CartGame& game, RenderContext& context) {
    constexpr uint32_t PALE_YELLOW = colour::pixel(255, 246, 128);
    const Vec2 target = game.cricket.pitch;
    plot_ring(context, colour::pixel(98, 236, 255), target, 0.55F + 0.18F * std::abs(std::sin(8 * game.clock)), 0,
              0.1F);
    for (int k = -4; k <= 4; ++k) {
        const float off = 0.11F * static_cast<float>(k);
        context.plot_point(PALE_YELLOW, target.x + off, target.y, 0.1F);
        context.plot_point(PALE_YELLOW, target.x, target.y + off, 0.1F);
    }
}

} // namespace

void modes::draw_cricket_match(const CartGame& game, RenderContext& context) {
    const CricketState state = game.cricket.state;
    draw_fielders(game, context);
    draw_waiting_batters(game, context);
    if (game.cricket.batting && state != CricketState::InPlay) draw_aim_line(game, context);
    if (state == CricketState::Delivery) draw_delivery(game, context);
    if (!game.cricket.batting && (state == CricketState::ChooseSpot || state == CricketState::PowerMeter)) {
        draw_bowling_target(game, context);
    }
}
