// The functions through which a cart's script plays its game.
#include "engine/cart/play/play.h"
#include "engine/cart/play/script_args.h"

#include "engine/base/number.h"
#include "engine/cart/script_names.h"
#include "engine/scene/verb_names.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <tuple>

namespace script_api {

namespace {

constexpr size_t CUE_LIMIT = 96;
constexpr size_t MESSAGE_CHARS = 60;
constexpr uint32_t POPUP_COLOUR = colour::pixel(255, 236, 150);
constexpr uint32_t SPARK_COLOUR = colour::pixel(255, 230, 140);

using Host = CartScriptHost;
using Args = ScriptArgs;
using Answer = Result<ScriptValue>;

const ScriptValue NOTHING;

// --- The player and the buttons ---

Answer px(Host& host, const Args&) { return ScriptValue(host.game.player.at.x); }
Answer py(Host& host, const Args&) { return ScriptValue(host.game.player.at.y); }

Answer set_player(Host& host, const Args& args) {
    const float x = TRY(args.float32(1));
    const float y = TRY(args.float32(2));
    if (cart::in_arena(host.game.record, {x, y}, 0.4F)) {
        host.game.player.at = {x, y};
    }
    return NOTHING;
}

Result<Button> button_named(std::string_view name) {
    const auto* found = std::ranges::find(BUTTON_NAMES, name, &NamedButton::name);
    if (found == BUTTON_NAMES.end() || name == "start" || name == "select") {
        return fail("unknown button '{}' (use a, b, x, y, l1, r1, l2, r2, up, down, left, right)", name);
    }
    return found->button;
}

Answer btn(Host& host, const Args& args) {
    if (host.buttons == nullptr) return ScriptValue(false);
    const Button button = TRY(button_named(args.text(1, 60)));
    return ScriptValue(host.buttons->held.*button);
}

Answer btnp(Host& host, const Args& args) {
    if (host.buttons == nullptr) return ScriptValue(false);
    const Button button = TRY(button_named(args.text(1, 60)));
    return ScriptValue(host.buttons->pressed(button));
}

Answer time(Host& host, const Args&) { return ScriptValue(host.game.play_time); }

// --- Actors ---

// Or a script that asks for all of thousands in a loop would run for seconds.
void charge_for_all(const CartGame& game) { script::charge_steps(game.actors.size() / 64); }

// A key in a house can be counted, but no handle leads to it.
Answer each_in_rooms(const CartGame& game, std::string_view name) {
    std::optional<size_t> left;
    for (uint32_t room = 0; room < game.record.interiors.size(); ++room) {
        const std::optional<uint32_t> entity = cart::find_entity(game.record.interiors[room], name);
        if (entity) left = left.value_or(0) + cart::left_in_room(game, room, *entity);
    }
    if (!left) return fail("each: no entity named '{}' in this cart", name);
    return script::new_table(ScriptList(*left, ScriptValue(UINT32_MAX)));
}

Answer each(Host& host, const Args& args) {
    const std::string name = args.count() > 0 ? script::to_display_string(args.at(1)) : std::string();
    const std::optional<uint32_t> entity = cart::find_entity(host.game.record, name);
    if (!entity) return each_in_rooms(host.game, name);
    charge_for_all(host.game);
    ScriptList handles;
    for (uint32_t i = 0; i < host.game.actors.size(); ++i) {
        const Actor& actor = host.game.actors[i];
        if (actor.alive && actor.entity == *entity) handles.push_back(ScriptValue(i));
    }
    return script::new_table(std::move(handles));
}

Answer ex(Host& host, const Args& args) { return ScriptValue(host.game.actors[TRY(args.handle(host.game))].at.x); }
Answer ey(Host& host, const Args& args) { return ScriptValue(host.game.actors[TRY(args.handle(host.game))].at.y); }

Answer move_to(Host& host, const Args& args) {
    Actor& actor = host.game.actors[TRY(args.handle(host.game))];
    const float x = TRY(args.float32(2));
    const float y = TRY(args.float32(3));
    if (!cart::in_arena(host.game.record, {x, y}, 0.2F)) return NOTHING;
    const float dx = x - actor.at.x;
    const float dy = y - actor.at.y;
    if (dx * dx + dy * dy > 1e-6F) actor.facing = std::atan2(dy, dx);
    actor.led.x += dx;
    actor.led.y += dy;
    actor.height = cart::ground_height(host.game, {x, y});
    actor.at.x = actor.home.x = x;
    actor.at.y = actor.home.y = y;
    return NOTHING;
}

Answer alive(Host& host, const Args& args) {
    return ScriptValue(host.game.actors[TRY(args.handle(host.game))].alive);
}

Answer remove(Host& host, const Args& args) {
    Actor& actor = host.game.actors[TRY(args.handle(host.game))];
    actor.respawn_timer = std::numeric_limits<float>::infinity();
    actor.alive = false;
    return NOTHING;
}

// As long as fewer than MAX_ACTORS are there. Whom the script removed makes room for another of that name. Who was taken
// or defeated keeps the handle that the script knows, until thousands have come: then handles are given again in turn.
std::optional<size_t> free_place(CartGame& game, uint32_t entity) {
    constexpr size_t MOST_HANDLES = 4096;
    charge_for_all(game);
    const std::vector<Actor>& actors = game.actors;
    if (cart::count_there(game) >= MAX_ACTORS) return std::nullopt;
    if (actors.size() < MAX_ACTORS) return actors.size();
    const auto removed = std::ranges::find_if(actors, [&](const Actor& actor) {
        return actor.entity == entity && !actor.alive && std::isinf(actor.respawn_timer);
    });
    if (removed != actors.end()) return removed - actors.begin();
    if (actors.size() < MOST_HANDLES) return actors.size();
    size_t place = 0;
    do {
        place = MAX_ACTORS + game.reused_handles++ % (MOST_HANDLES - MAX_ACTORS);
    } while (cart::is_there(game, actors[place]));
    return place;
}

Answer spawn(Host& host, const Args& args) {
    CartGame& game = host.game;
    const std::string name = script::to_display_string(args.at(1));
    const std::optional<uint32_t> entity = cart::find_entity(game.record, name);
    if (!entity) return fail("spawn: no entity named '{}' in this cart (add it to entities with count 0)", name);
    const float x = TRY(args.float32(2));
    const float y = TRY(args.float32(3));
    if (!(std::fabs(x) < 4096) || !(std::fabs(y) < 4096)) return NOTHING;

    const std::optional<size_t> place = free_place(game, *entity);
    if (!place) return NOTHING;
    if (*place == game.actors.size()) game.actors.emplace_back();
    Actor& actor = game.actors[*place];
    actor = cart::make_actor(game, *entity, {x, y}, cart::ground_height(game, {x, y}));
    actor.appear_timer = cart::APPEAR_SECONDS;
    if (!cart::waits_for_landing(game, actor)) actor.appear_timer = 0; // at once
    if (game.tactics) game.place_unit(static_cast<uint32_t>(*place));
    return ScriptValue(*place);
}

Answer kind(Host& host, const Args& args) {
    const Actor& actor = host.game.actors[TRY(args.handle(host.game))];
    return script::new_string(host.game.record.entities[actor.entity].name);
}

// --- Score and end ---

Answer add_score(Host& host, const Args& args) {
    const float sum = static_cast<float>(host.game.score) + TRY(args.float32(1));
    host.game.score = num::to_u32(sum);
    return NOTHING;
}

Answer score(Host& host, const Args&) { return ScriptValue(host.game.score); }

Answer win(Host& host, const Args& args) {
    CartGame& game = host.game;
    if (game.phase != CartPhase::Play) return NOTHING;
    if (args.count() > 0) game.message = args.text(1, MESSAGE_CHARS);
    if (host.synth != nullptr) {
        host.won = true;
    } else {
        cart::end_game(game, CartPhase::Won);
    }
    return NOTHING;
}

Answer lose(Host& host, const Args& args) {
    CartGame& game = host.game;
    if (game.phase != CartPhase::Play || host.won) return NOTHING;
    if (args.count() > 0) game.message = args.text(1, MESSAGE_CHARS);
    if (host.synth != nullptr) {
        std::ignore = cart::lose_on_points(game, *host.synth); // run_script_update looks at the end of the call
    } else {
        cart::end_game(game, CartPhase::Lost);
    }
    return NOTHING;
}

Answer hurt(Host& host, const Args&) {
    CartGame& game = host.game;
    if (host.synth != nullptr) std::ignore = cart::hurt_player(game, 1, *host.synth, game.player.at);
    return NOTHING;
}

// --- What the player sees and hears ---

Answer hud(Host& host, const Args& args) {
    host.game.message = args.count() > 0 ? args.text(1, MESSAGE_CHARS) : std::string();
    return NOTHING;
}

Answer popup(Host& host, const Args& args) {
    const float x = TRY(args.float32(1));
    const float y = TRY(args.float32(2));
    cart::push_popup(host.game, args.count() >= 3 ? args.text(3, 24) : std::string(), POPUP_COLOUR, {x, y},
                     cart::ground_height(host.game, {x, y}) + 1.6F);
    return NOTHING;
}

Answer sfx(Host& host, const Args& args) {
    if (host.synth != nullptr) host.synth->sfx_named(args.count() > 0 ? args.text(1, 24) : std::string());
    return NOTHING;
}

Answer shake(Host& host, const Args& args) {
    const float seconds = TRY(args.float32(1));
    host.game.shake_timer = num::clamp(std::isnan(seconds) ? 0.0F : seconds, 0.0F, 1.0F);
    host.game.shake_strength = std::fmax(host.game.shake_strength, 2.0F);
    return NOTHING;
}

Answer sparkle(Host& host, const Args& args) {
    const float x = TRY(args.float32(1));
    const float y = TRY(args.float32(2));
    cart::spawn_particles(host.game, SPARK_COLOUR, 8, {x, y}, cart::ground_height(host.game, {x, y}) + 0.4F);
    return NOTHING;
}

Answer say(Host& host, const Args& args) {
    host.game.say_box =
        SayBox{args.count() > 0 ? args.text(1, 160) : std::string(), host.game.record.player.palette};
    host.game.say_timer = 0;
    return NOTHING;
}

// An effect that the renderer draws in this frame.
Answer vfx(Host& host, const Args& args) {
    CartGame& game = host.game;
    if (game.voxel_cues.size() >= CUE_LIMIT) return fail("too many voxel cues");
    std::array<float, 4> place;
    for (size_t i = 0; i < place.size(); ++i) {
        place[i] = TRY(args.float32(i + 2));
        if (!(std::fabs(place[i]) < 1024)) return fail("invalid cue position");
    }
    const std::string what = script::to_display_string(args.at(1));
    if (what == "life") {
        place[2] = static_cast<float>(game.lives);
        place[3] = static_cast<float>(game.record.player.lives);
    }
    game.voxel_cues.push_back({std::string(text::first_chars(what, 12)),
                               args.count() >= 6 ? args.text(6, 26) : std::string(), place[0], place[1], place[2],
                               place[3]});
    return NOTHING;
}

// --- The world ---

Answer map_w(Host& host, const Args&) { return ScriptValue(2 * host.game.record.arena.half_w); }
Answer map_h(Host& host, const Args&) { return ScriptValue(2 * host.game.record.arena.half_h); }

Answer walkable(Host& host, const Args& args) {
    const float x = TRY(args.float32(1));
    const float y = TRY(args.float32(2));
    const CartRecord& record = host.game.record;
    return ScriptValue(cart::in_arena(record, {x, y}, 0.35F) && !cart::is_blocked(record, {x, y}, 0.35F));
}

Answer dist(Host&, const Args& args) {
    const Vec2 from{TRY(args.float32(1)), TRY(args.float32(2))};
    const Vec2 to{TRY(args.float32(3)), TRY(args.float32(4))};
    return ScriptValue(length(to - from));
}

struct NamedFunction {
    std::string_view name;
    Function* run;
};

constexpr NamedFunction FUNCTIONS[] = {
    {"px", px}, {"py", py}, {"set_player", set_player}, {"btn", btn}, {"btnp", btnp}, {"time", time}, {"each", each},
    {"ex", ex}, {"ey", ey}, {"move_to", move_to}, {"alive", alive}, {"remove", remove}, {"spawn", spawn},
    {"kind", kind}, {"add_score", add_score}, {"score", score}, {"win", win}, {"lose", lose}, {"hud", hud},
    {"popup", popup}, {"sfx", sfx}, {"shake", shake}, {"sparkle", sparkle}, {"say", say}, {"map_w", map_w},
    {"map_h", map_h}, {"walkable", walkable}, {"dist", dist}, {"hurt", hurt}, {"vfx", vfx}, {"remember", remember},
    {"recall", recall}, {"ui_rect", ui_rect}, {"ui_text", ui_text}, {"ui_bar", ui_bar}, {"ui_panel", ui_panel},
    {"tone", tone}, {"sweep", sweep}, {"rotate", rotate}, {"spline", spline}, {"spring", spring}, {"steer", steer},
    {"overlap", overlap}, {"ik2", ik2}, {"grid_step", grid_step},
};
static_assert(std::ranges::equal(FUNCTIONS, cart::SCRIPT_FUNCTIONS, {}, &NamedFunction::name),
              "scripts call functions by their place");

} // namespace

} // namespace script_api

Result<ScriptValue> CartScriptHost::call(uint16_t function, std::span<const ScriptValue> arguments) {
    size_t index = function;
    if (game.record.custom) {
        if (index < std::size(scene::VERB_NAMES)) return fail("Use scene functions inside bake/draw");
        index -= std::size(scene::VERB_NAMES);
    }
    if (index >= std::size(script_api::FUNCTIONS)) return fail("Invalid game function");
    const script_api::NamedFunction& called = script_api::FUNCTIONS[index];
    return called.run(*this, {called.name, arguments});
}

namespace cart {

std::optional<uint32_t> find_entity(const CartRecord& record, std::string_view name) {
    for (uint32_t i = 0; i < record.entities.size(); ++i) {
        if (text::equal_ignoring_case(record.entities[i].name, name)) return i;
    }
    return std::nullopt;
}

} // namespace cart
