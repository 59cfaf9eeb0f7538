#include "engine/cart/modes/rooms.h"

#include "engine/arch/nav.h"
#include "engine/base/number.h"
#include "engine/cart/modes/modes.h"
#include "engine/cart/stage/stage.h"
#include "engine/cart/stage/touch.h"
#include "engine/record/side_view.h"
#include "engine/render/math.h"
#include "engine/ui/font.h"

#include <algorithm>
#include <cmath>

namespace modes {

namespace {

bool can_stand(const CartRecord& record, Vec2 at) {
    return record.mode == CartMode::boat ? can_walk_ashore(record, at) : cart::can_stand(record, at);
}

// South of where the player goes in; away from the door to one side where a canal or a crate would hold them for good.
// Nothing may stand between: behind it there may be a nook that nobody gets out of.
Vec2 way_out(const CartGame& game, float step) {
    const Vec2 here = game.player.at;
    const CartProp* door = door_at_player(game);
    const float aside = door != nullptr && here.x < door->x ? -step : step;
    for (const Vec2 way : {Vec2{0, step}, Vec2{aside, 0}, Vec2{-aside, 0}}) {
        constexpr float PARTS[] = {0.25F, 0.5F, 0.75F, 1};
        if (std::ranges::all_of(PARTS, [&](float part) { return can_stand(game.record, here + way * part); })) {
            return here + way;
        }
    }
    return here;
}

// What is gone stays gone, but for what comes back by itself.
void remember_removed(CartGame& game) {
    InteriorState& rooms = game.interior_state;
    if (rooms.current_room >= rooms.room_removed_lists.size()) return;
    std::vector<uint32_t>& removed = rooms.room_removed_lists[rooms.current_room];
    removed.clear();
    for (uint32_t i = 0; i < game.actors.size(); ++i) {
        if (!cart::is_there(game, game.actors[i])) removed.push_back(i);
    }
}

void place_room_actors(CartGame& game) {
    game.actors.clear();
    cart::place_actors(game);
    for (const uint32_t index : game.interior_state.room_removed_lists[game.interior_state.current_room]) {
        if (index >= game.actors.size()) break; // rules had brought more
        Actor& actor = game.actors[index];
        actor.alive = game.record.entities[actor.entity].role == EntityRole::foe; // those are back at each visit
    }
}

// A room with the stage's own rules goes on with the stage's timers, or every door would fire its once-only rules
// again. A room with other rules has timers of its own, kept between visits.
void store_rule_timers(CartGame& game) {
    InteriorState& rooms = game.interior_state;
    const bool own_rules = game.record.rules != rooms.outside_record->rules;
    (own_rules ? rooms.room_rule_timers[rooms.current_room] : rooms.outside_rule_timers) = game.rule_timers;
}

void take_rule_timers(CartGame& game) {
    InteriorState& rooms = game.interior_state;
    const bool own_rules = game.record.rules != rooms.outside_record->rules;
    game.rule_timers = own_rules ? rooms.room_rule_timers[rooms.current_room] : rooms.outside_rule_timers;
    game.rule_timers.resize(game.record.rules.size(), 0);
}

// The script waits outside, and nobody could close a menu that it left over the room. Displays at the picture's edges,
// such as gold, stay.
void keep_displays(std::vector<UiEntry>& overlay) {
    constexpr UiRect MIDDLE{90, 70, 180, 140, 0};
    std::vector<UiRect> taken{MIDDLE}; // with the panels that reach into it, and what stands on them
    std::erase_if(overlay, [&](const UiEntry& entry) {
        const UiRect box = box_of(entry);
        const bool goes = std::ranges::any_of(taken, [&](const UiRect& other) { return overlap(box, other); });
        if (goes && std::holds_alternative<UiRect>(entry)) taken.push_back(box);
        return goes;
    });
}

// A door of a side view takes only those who come to it: one who appeared in the way out would wait there in vain. And
// nobody shall appear on a spike.
bool is_beside_everything(const CartRecord& room, float x) {
    constexpr float BESIDE = 1.5F;
    const auto is_door = [x](const CartProp& prop) {
        return prop.kind == PropKind::doorway && std::fabs(prop.x - x) < BESIDE;
    };
    const auto is_touched = [x](const CartEntity& entity) {
        const float radius = cart::touch_radius(entity, false);
        return entity.role != EntityRole::npc && std::ranges::any_of(entity.positions, [&](const Vec3& at) {
            return at.z < cart::TOUCH_HEIGHT && std::fabs(at.x - x) <= radius;
        });
    };
    return std::ranges::none_of(room.props, is_door) && std::ranges::none_of(room.entities, is_touched);
}

// Where whoever enters appears. Some bedrooms have a wall there.
Vec2 arrival_in(const CartRecord& room) {
    return cart::nearest_place(room.player.at(), 2.5F, [&](Vec2 at) {
        return can_stand(room, at) && (!cart::is_side_view(room) || is_beside_everything(room, at.x));
    });
}

void stand_in_room(CartGame& game, uint32_t room, float silence) {
    InteriorState& rooms = game.interior_state;
    const CartRecord& outside = *rooms.outside_record;
    rooms.inside_room = true;
    rooms.current_room = room;
    rooms.door_cooldown = silence;
    rooms.room_removed_lists.resize(std::max<size_t>(rooms.room_removed_lists.size(), room + 1));
    rooms.room_rule_timers.resize(std::max<size_t>(rooms.room_rule_timers.size(), room + 1));

    game.record = outside.interiors[room];
    game.record.custom = game.record.loop = false; // a room has no program, boat or pitch of its own
    CartMode& mode = game.record.mode;
    if (mode == CartMode::boat || mode == CartMode::cricket) mode = outside.mode;
    if (outside.wave_mode == WaveMode::survivor) { // the hero stays the hero
        const CartPlayer start = game.record.player;
        game.record.player = outside.player;
        game.record.player.x = start.x;
        game.record.player.y = start.y;
    }
    take_rule_timers(game);
    const Vec2 start = arrival_in(game.record);
    game.record.player.x = start.x;
    game.record.player.y = start.y;
    game.player.at = {start.x, cart::depth_of(game.record, start.y)};
    place_room_actors(game); // away from the player
    game.player.height = cart::ground_height(game, game.player.at);
    game.projectiles.clear();
    game.rebake = true;
}

} // namespace

UiRect box_of(const UiEntry& entry) {
    if (const auto* rect = std::get_if<UiRect>(&entry)) return *rect;
    const UiText& text = std::get<UiText>(entry);
    return {text.x, text.y, font::text_width(text.text), 8, 0};
}

bool overlap(const UiRect& a, const UiRect& b) {
    return a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height;
}

float distance_to_door(const CartGame& game, const CartProp& door) {
    return length(Vec2{door.x - game.player.at.x, cart::depth_of(game.record, door.y) - game.player.at.y});
}

const CartProp* door_at_player(const CartGame& game) {
    const float reach = cart::is_side_view(game.record) ? 0.8F : cart::DOOR_REACH;
    const auto door = std::ranges::find_if(game.record.props, [&](const CartProp& prop) {
        return prop.kind == PropKind::doorway && distance_to_door(game, prop) < reach;
    });
    return door == game.record.props.end() ? nullptr : &*door;
}

std::optional<uint32_t> room_behind(const CartGame& game, const CartProp& door) {
    const InteriorState& rooms = game.interior_state;
    const bool leads_out = rooms.inside_room && door.room == rooms.current_room;
    if (leads_out || door.room >= cart::goal_record(game).interiors.size()) return std::nullopt;
    return door.room;
}

void enter_from_outside(CartGame& game, uint32_t room, float step, float silence) {
    InteriorState& rooms = game.interior_state;
    const Vec2 out = way_out(game, step);
    rooms.outside_return = {out.x, out.y};
    rooms.outside_actors = std::move(game.actors);
    rooms.outside_record = std::move(game.record);
    rooms.outside_rule_timers = game.rule_timers;
    game.outside_ways = std::move(game.ways);
    if (game.can_wait()) game.outside_world = std::move(static_cast<BakedWorld&>(game));
    keep_displays(game.ui_list);
    stand_in_room(game, room, silence);
}

void enter_from_room(CartGame& game, uint32_t room, float silence) {
    remember_removed(game);
    store_rule_timers(game);
    stand_in_room(game, room, silence);
}

void leave_room(CartGame& game, float silence) {
    InteriorState& rooms = game.interior_state;
    remember_removed(game);
    store_rule_timers(game);
    game.record = std::move(*rooms.outside_record);
    rooms.outside_record.reset();
    game.actors = std::move(rooms.outside_actors);
    game.ways = std::move(game.outside_ways);
    game.rule_timers = rooms.outside_rule_timers;
    rooms.outside_actors.clear();
    rooms.inside_room = false;
    rooms.door_cooldown = silence;
    game.player.at = rooms.outside_return;
    game.player.height = cart::ground_height(game, game.player.at);
    game.projectiles.clear();
    game.rebake = true;
}

} // namespace modes
