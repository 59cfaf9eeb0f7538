// What the canal courier sees over the picture: where to go, the chapter, and what B does here.
#include "engine/cart/modes/modes.h"

#include "engine/base/text.h"
#include "engine/base/vec.h"
#include "engine/cart/modes/rooms.h"
#include "engine/cart/modes/tables.h"
#include "engine/ui/font.h"

#include <algorithm>
#include <cmath>

namespace modes {

namespace {

void draw_target_label(const CartGame& game, RenderContext& context) {
    const CourierState& state = game.courier_state;
    std::string label = "CANAL DEPOT";
    Vec3 point{state.depot.x, state.depot.y, 2.8F};
    if (state.delivery_target) {
        const Actor& recipient = game.actors.at(*state.delivery_target);
        label = text::format("TO: {}", game.record.entities[recipient.entity].name);
        point = {recipient.at.x, recipient.at.y, 2.8F};
    }
    const Projected at = context.project(point.x, point.y, point.z);
    const int bob = num::to_i32(2 * std::sin(4.5F * game.clock));
    const int x = std::clamp(num::round_to_i32(at.x), 18, 270);
    const int y = std::clamp(num::round_to_i32(num::clamp(at.y, 0.0F, 280.0F)) + bob - 6, 24, 256);
    font::draw_text(context.frame_colour, x, y, label, 0xFF60E8FF, WORD_OUTLINE);
}

void draw_chapter(const CourierState& state, Canvas& canvas) {
    const uint32_t chapter = std::min(state.delivery_chapter + 1, 5U);
    const std::string_view errand =
        state.parcel_kind < PARCELS.size() ? PARCELS[state.parcel_kind].name : "VISIT DEPOT";
    draw_sign_box(canvas, text::format("CH {}/5 · {}", chapter, errand), 0xFF8AEAFF);
}

} // namespace

void draw_courier_hud(const CartGame& game, RenderContext& context) {
    const CourierState& state = game.courier_state;
    const bool outside = !game.interior_state.inside_room;
    if (outside) { // in a room its name stands in place of the chapter
        draw_target_label(game, context);
        draw_chapter(state, context.frame_colour);
    }
    if (!game.popups.empty()) return; // they stand in the same place
    if (!state.boat_on_foot) {
        if (const auto spot = find_landing_spot(game, game.player.at)) {
            const auto [x, z] = *spot;
            draw_word_at(context, "[B] ASHORE", 0xFFBAF290, {x, z, 2.2F}, -26, -6);
        }
    } else if (outside && length(state.boat - game.player.at) < 2.6F) {
        draw_word_at(context, "[B] BOARD", 0xFFFFE090, {state.boat.x, state.boat.y, 1.8F}, -24, -6);
    }
}

} // namespace modes
