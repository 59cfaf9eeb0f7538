#include "tests/fuzz/play/cart_maker.h"

#include "engine/base/file.h"
#include "engine/base/text.h"

#include <algorithm>
#include <initializer_list>

namespace {

template <class T>
T one_of(std::initializer_list<T> list, Chooser& random) {
    return list.begin()[random.below(list.size())];
}

int between(int low, int high, Chooser& random) {
    return low + static_cast<int>(random.below(static_cast<size_t>(high - low + 1)));
}

bool one_in(size_t times, Chooser& random) { return random.below(times) == 0; }

void add(JsonObject& object, std::string_view key, JsonValue value) {
    object.push_back({std::string(key), std::move(value)});
}

// Where the object says nothing itself.
void add_missing(JsonObject& object, std::string_view key, JsonValue value) {
    if (std::ranges::find(object, key, &JsonEntry::key) == object.end()) add(object, key, std::move(value));
}

// --- Who is there ---

JsonObject pickup(const char* name, Chooser& random) {
    JsonObject thing{{"name", name},
                     {"look", one_of({"gem", "coin", "fruit", "key", "star"}, random)},
                     {"count", between(1, 6, random)},
                     {"points", 10 * between(0, 3, random)}};
    if (one_in(8, random)) add(thing, "respawn", true);
    return thing;
}

JsonObject foe(Chooser& random) {
    return {{"name", "Rat"},
            {"role", "foe"},
            {"look", one_of({"dog", "blob", "bat", "figure"}, random)},
            {"move", one_of({"wander", "chase", "patrol", "orbit", "bounce", "flank", "charge", "hop", "shoot", "none"},
                            random)},
            {"speed", between(1, 2, random)},
            {"count", between(1, 3, random)}};
}

JsonObject exit() { return {{"name", "Gate"}, {"role", "goal"}, {"look", "flag"}}; }
JsonObject friendly() { return {{"name", "Ada"}, {"role", "npc"}, {"say", "Mind the rats!"}}; }
JsonObject trap() { return {{"name", "Thorn"}, {"role", "hazard"}, {"count", 2}}; }

// --- Rules ---

JsonObject rule(Chooser& random) {
    JsonObject rule{{"when", one_of({"collect", "defeat", "every", "time", "score"}, random)},
                    {"at", between(2, 30, random)}};
    switch (random.below(6)) {
    case 0: add(rule, "do", "say"); break;
    case 1: add(rule, "do", "heal"); break;
    case 2: add(rule, "do", "cheer"); break;
    case 3:
        add(rule, "do", one_of({"speed_up", "slow_down"}, random));
        add(rule, "what", "Rat");
        add(rule, "amount", 20);
        break;
    default:
        add(rule, "do", "spawn");
        add(rule, "what", one_of({"Apple", "Bread", "Rat"}, random));
        break;
    }
    if (one_in(2, random)) add(rule, "text", "Hark!");
    return rule;
}

JsonArray rules(Chooser& random) {
    JsonArray list;
    for (size_t i = random.below(4); i > 0; --i) list.push_back(rule(random));
    return list;
}

// --- Scripts: each tells how often it was called ---

JsonArray counting_script(const char* line) {
    return {"function start() remember('starts', recall('starts', 0) + 1) end", "function update(dt)",
            "remember('updates', recall('updates', 0) + 1)", line, "end"};
}

// --- Stages with a goal ---

void add_goal(JsonObject& stage, JsonArray& entities, Chooser& random) {
    JsonObject goal;
    const char* kind = one_of({"collect", "defeat", "reach", "score", "survive", "script", "hit"}, random);
    const std::string_view word = kind;
    if (word == "hit") {
        entities.push_back(JsonObject{{"name", "Ball"}, {"role", "ball"}, {"at", JsonArray{JsonArray{0, -3}}}});
        const bool counts_balls = one_in(2, random);
        goal = {{"kind", counts_balls ? "collect" : "score"},
                {"target", counts_balls ? between(1, 8, random) : between(10, 90, random)}};
        add(stage, "goal", std::move(goal));
        return;
    }
    add(goal, "kind", kind);
    if (word == "reach" || one_in(4, random)) entities.push_back(exit());
    if (word == "defeat") entities.push_back(foe(random));
    if (word == "collect" || word == "score" || word == "script" || one_in(3, random)) {
        entities.push_back(pickup("Apple", random));
    }
    if (word == "collect" || word == "defeat") add(goal, "target", between(1, 9, random));
    if (word == "score") {
        JsonObject& apples = entities.back().make_object();
        std::ranges::find(apples, "points", &JsonEntry::key)->value = 20;
        add(goal, "target", 20);
    }
    if (word == "survive") add(goal, "time_limit", between(5, 15, random));
    if (word == "script") add(stage, "script", counting_script("if #each('Apple') == 0 or time() > 30 then win() end"));
    add(stage, "goal", std::move(goal));
}

JsonObject arena(bool has_town, Chooser& random) {
    JsonObject arena{{"half_w", has_town ? between(16, 26, random) : between(7, 14, random)},
                     {"half_h", has_town ? between(12, 18, random) : between(5, 9, random)}};
    if (one_in(4, random)) add(arena, "shape", "round");
    return arena;
}

// Away from where the player starts, who couldn't come down.
JsonObject terrain(Chooser& random) {
    const int x = between(-6, 2, random);
    const int y = between(-6, -3, random);
    const int height = between(1, 2, random);
    return {{"plateaus", JsonArray{JsonObject{{"min", JsonArray{x, y}}, {"max", JsonArray{x + 4, y + 3}}, {"h", height}}}}};
}

// A finished plan, or one of parts that chance puts anywhere.
JsonObject town(Chooser& random) {
    JsonObject plan{{"seed", between(1, 999, random)},
                    {"style", one_of({"plain", "harbor", "alpine", "sandstone", "timber", "kyoto"}, random)}};
    if (one_in(2, random)) {
        add(plan, "preset", one_of({"harbor", "fort", "monastery"}, random));
        return plan;
    }
    const auto somewhere = [&] { return JsonObject{{"x", between(-12, 12, random)}, {"y", between(-8, 8, random)}}; };
    for (const char* part : {"buildings", "courtyards", "districts", "mountains", "hills", "forests"}) {
        JsonArray parts;
        for (size_t i = random.below(3); i > 0; --i) parts.push_back(somewhere());
        add(plan, part, std::move(parts));
    }
    if (one_in(2, random)) add(plan, "waterways", JsonArray{JsonObject{{"width", between(2, 5, random)}}});
    return plan;
}

JsonObject plain_stage(Chooser& random) {
    const bool has_town = one_in(6, random);
    JsonObject stage{{"title", one_of({"Old Mill", "Marsh", "Harbour Lane", "Snow Pass", "Apple Yard"}, random)},
                     {"engine", one_of({"context", "context", "stack", "core", "voxel_world"}, random)},
                     {"arena", arena(has_town, random)},
                     {"player", JsonObject{{"action", one_of({"none", "dash", "shoot", "jump", "swing"}, random)},
                                           {"lives", between(3, 9, random)}}}};
    JsonArray entities;
    add_goal(stage, entities, random);
    if (one_in(3, random)) entities.push_back(foe(random));
    if (one_in(4, random)) entities.push_back(trap());
    if (one_in(4, random)) entities.push_back(friendly());
    const auto is_foe = [](const JsonValue& entity) { return json::get(entity, "role").text() == "foe"; };
    if (std::ranges::any_of(entities, is_foe)) add(stage, "wave_mode", "none"); // or waves may go on in it
    add(stage, "entities", std::move(entities));
    add(stage, "logic", rules(random));
    if (one_in(3, random)) add(stage, "auto_scene", false);
    if (has_town) {
        add(stage, "world", town(random));
        for (const char* list : {"interiors", "props"}) add(stage, list, JsonArray()); // its houses may stand on doors
    } else if (one_in(5, random)) {
        add(stage, "terrain", terrain(random));
    }
    if (one_in(4, random)) add(stage, "weather", one_of({"rain", "snow", "fog"}, random));
    if (one_in(4, random)) add(stage, "time_of_day", one_of({"sunset", "night"}, random));
    if (one_in(5, random)) add(stage, "intro", JsonObject{{"lines", JsonArray{"Hello!", "Off you go."}}});
    return stage;
}

// --- Stages of a mode ---

constexpr std::string_view ENDING_SAMPLES[] = {"courier", "cricket", "heist", "town"};

// One of the samples. Some end in time by themselves, others get a rule for it: waves come until the player falls.
JsonObject mode_stage(Chooser& random) {
    const char* name = one_of({"courier", "cricket", "heist", "survivor", "tactics", "waves", "town"}, random);
    const std::string path = text::format("{}/play/{}.json", FUZZ_SAMPLES, name);
    JsonObject stage = json::parse(file::read(path).value()).value().make_object();
    std::erase_if(stage, [](const JsonEntry& entry) { return entry.key == "levels" || entry.key == "logic"; });
    const bool ends = std::ranges::find(ENDING_SAMPLES, name) != std::end(ENDING_SAMPLES);
    if (!ends && one_in(3, random)) add_missing(stage, "custom_biome", "sky_orchard");
    if (!ends || one_in(3, random)) {
        add(stage, "logic", JsonArray{JsonObject{{"when", "time"}, {"at", between(6, 40, random)}, {"do", "win"}}});
    }
    return stage;
}

JsonObject any_stage(Chooser& random) {
    JsonObject stage = one_in(3, random) ? mode_stage(random) : plain_stage(random);
    if (one_in(12, random)) add_missing(stage, "id", "querlin-championship"); // left over from a copy
    if (one_in(2, random)) add_missing(stage, "mode", "none");
    if (one_in(2, random)) add_missing(stage, "wave_mode", "none");
    add_missing(stage, "script", one_in(2, random) ? counting_script("") : JsonArray());
    return stage;
}

// --- Rooms ---

JsonObject doorway(int x, int y, size_t room) {
    return {{"kind", "doorway"}, {"x", x}, {"y", y}, {"room", static_cast<double>(room)}};
}

JsonObject room(size_t other, Chooser& random) {
    JsonObject room{{"title", one_of({"Kitchen", "Cellar", "Study"}, random)},
                    {"arena", JsonObject{{"half_w", 6}, {"half_h", 4}}}};
    JsonArray entities;
    if (!one_in(4, random)) entities.push_back(pickup("Bread", random));
    if (one_in(4, random)) entities.push_back(foe(random));
    if (one_in(6, random)) entities.push_back(exit());
    if (one_in(6, random)) entities.push_back(friendly());
    add(room, "entities", std::move(entities));
    if (one_in(3, random)) add(room, "logic", rules(random));
    if (one_in(3, random)) add(room, "props", JsonArray{doorway(-4, 0, other)});
    return room;
}

void add_rooms(JsonObject& cart, Chooser& random) {
    const size_t count = 1 + random.below(3);
    JsonArray rooms;
    JsonArray doors;
    for (size_t i = 0; i < count; ++i) {
        rooms.push_back(room(random.below(count), random));
        const int x = 4 * static_cast<int>(i) + between(-5, -3, random); // apart from each other in a side view, too
        doors.push_back(doorway(x, between(1, 3, random), i));
    }
    add_missing(cart, "interiors", std::move(rooms));
    add_missing(cart, "props", std::move(doors));
}

} // namespace

JsonValue make_mixed_cart(Chooser& random) {
    JsonObject cart = any_stage(random);
    if (one_in(2, random)) add_rooms(cart, random);
    JsonArray levels;
    for (size_t i = random.below(3); i > 0; --i) levels.push_back(any_stage(random));
    add(cart, "levels", std::move(levels));
    return cart;
}
