// What the canal courier sees over the picture: where to go, the chapter, and what B does here.
#include "engine/cart/modes/modes.h"

#include "engine/base/text.h"
#include "engine/base/vec.h"
#include "engine/cart/modes/rooms.h"
#include "engine/cart/modes/tables.h"
#include "engine/render/render_context.h"

#include <algorithm>
#include <cmath>

namespace modes {

namespace {

constexpr uint32_t TARGET_COLOUR = 0xFF60E8FF;

} // namespace

void add_courier_words(const CartGame& game, std::vector<Popup>& words) {
    const CourierState& state = game.courier_state;
    const bool outside = !game.interior_state.inside_room;
    const float bob = 0.2F * std::sin(4.5F * game.clock); // of all: neighbours would change places otherwise
    if (outside) {
        const float height = 3.4F + bob;
        if (state.delivery_target) {
            const Actor& recipient = game.actors.at(*state.delivery_target);
            const std::string& name = game.record.entities[recipient.entity].name;
            words.push_back({text::format("TO: {}", name), recipient.at, height, TARGET_COLOUR});
        } else {
            words.push_back({"CANAL DEPOT", state.depot, height, TARGET_COLOUR});
        }
    }
    if (!game.popups.empty()) return;
    if (!state.boat_on_foot) {
        if (const std::optional<Vec2> spot = find_landing_spot(game, game.player.at)) {
            words.push_back({"[B] ASHORE", *spot, 2.8F + bob, 0xFFBAF290});
        }
    } else if (outside && length(state.boat - game.player.at) < 2.6F) {
        words.push_back({"[B] BOARD", state.boat, 2.4F + bob, 0xFFFFE090});
    }
}

std::string courier_chapter(const CartGame& game) {
    return text::format("{}/{}", std::min(game.courier_state.delivery_chapter + 1, ERRANDS), ERRANDS);
}

StatusSign courier_sign(const CartGame& game) {
    const CourierState& state = game.courier_state;
    const std::string_view parcel =
        state.parcel_kind < PARCELS.size() ? PARCELS[state.parcel_kind].name : "VISIT DEPOT";
    return {text::format("CH {} · {}", courier_chapter(game), parcel), 0xFF8AEAFF};
}

} // namespace modes
