#include "engine/cart/read/blocks.h"
#include "engine/cart/read/load.h"

#include <algorithm>

namespace cart {

namespace {

bool has_something_to_show(const JsonValue& json) {
    constexpr std::string_view KEYS[] = {"arena",   "props",   "world",        "voxels",
                                         "sprites", "terrain", "custom_biome", "scene"};
    return std::ranges::any_of(KEYS, [&](std::string_view key) { return !json::get(json, key).is_null(); });
}

void strip_game(CartRecord& record) {
    record.loop = true;
    record.tactics.reset();
    record.intro.reset();
    record.endless = false;
    record.high_score = false;
    record.persistent = false;
    record.wave_mode = WaveMode::none;
    record.mode = CartMode::plain;
    record.goal_kind = GoalKind::survive;
    record.time_limit = 0;
    record.script.clear(); // the scene keeps its own
}

// A loop without a usable title takes its name, and its id from that.
void name_loop(CartRecord& record, const JsonValue& json) {
    if (record.title != "AI Game") return;
    record.title = clean_text(json::get(json, "name"), 24, "");
    if (record.title.empty()) record.title = "AI Zumlet";
    if (text::trim(json::get(json, "id").text()).empty()) record.id = "loop-" + slug(record.title);
}

// Nobody fights, hunts or flees.
void calm(CartEntity& entity) {
    switch (entity.role) {
    case EntityRole::foe:
    case EntityRole::hazard:
    case EntityRole::goal: entity.role = EntityRole::npc; break;
    default: break;
    }
    switch (entity.move) {
    case MoveKind::chase:
    case MoveKind::flee:
    case MoveKind::flank:
    case MoveKind::charge:
    case MoveKind::hop:
    case MoveKind::shoot: entity.move = MoveKind::wander; break;
    default: break;
    }
}

} // namespace

Result<CartRecord> load_zumlet(std::string_view text) {
    JsonValue json = TRY(parse_cart(text, "Zumlet"));
    if (keyword(json::get(json, "type")) == "game") return fail("expected a Zumlet, got type 'game'");
    if (!has_something_to_show(json)) return fail("Zumlet must define a real scene (arena, world, or props)");
    // Or its script would draw in the place of the Zumlet's own scene, or of its props.
    std::erase_if(json.make_object(), [](const JsonEntry& entry) { return text::lower(entry.key) == "script_mode"; });

    CartRecord record = read_cart(json);
    if (!record.scene_error.empty()) return fail("scene: {}", record.scene_error);
    strip_game(record);
    name_loop(record, json);
    std::ranges::for_each(record.entities, calm);
    return record;
}

} // namespace cart
