#include "engine/cart/read/load.h"

#include "engine/cart/read/blocks.h"
#include "engine/cart/script_names.h"
#include "engine/scene/verb_names.h"
#include "engine/script/parser.h"

#include <algorithm>

namespace cart {

namespace {

std::vector<CartRecord> read_carts(const CartReader& outer, std::string_view key, CartPlace place, size_t limit) {
    const std::span<const JsonValue> list = json::get(outer.json, key).items();
    std::vector<CartRecord> carts;
    for (const JsonValue& cart : list.first(std::min(limit, list.size()))) {
        carts.push_back(read_cart(cart, outer.json, place));
    }
    return carts;
}

void read_nested_carts(CartReader& reader) {
    if (reader.place != CartPlace::Main) return;
    reader.record.levels = read_carts(reader, "levels", CartPlace::Level, 6);
    reader.record.interiors = read_carts(reader, "interiors", CartPlace::Interior, 4);
}

} // namespace

CartRecord read_cart(const JsonValue& json, const JsonValue& outer, CartPlace place) {
    CartRecord record;
    CartReader reader{json, outer, place, record};

    read_header(reader);
    read_arena(reader);
    read_props(reader);
    read_entities(reader);
    read_player(reader);

    read_rules(reader);
    read_nested_carts(reader);
    read_modes(reader);
    read_film(reader);
    read_engine(reader);
    arm_player(reader);
    read_goal(reader); // it counts what lies in the rooms, and whom the player can defeat
    read_high_score(reader);
    read_intro(reader);

    read_terrain(reader); // the scenery leaves its stairs free
    read_world(reader);
    read_weather(reader);
    read_decor(reader);

    record.custom_models = read_custom_models(reader.inherited("voxels"));
    read_sprites(reader);

    read_texts(reader);
    read_music(reader);

    read_scene(reader);
    read_script(reader);
    grow_town(reader);
    add_ways_out(reader);
    if (!record.interiors.empty()) set_doors_apart(record); // else they lead nowhere
    std::ranges::for_each(record.interiors, set_doors_apart);
    return record;
}

CartRecord read_cart(const JsonValue& json) { return read_cart(json, JsonValue(), CartPlace::Main); }

Result<JsonValue> parse_cart(std::string_view text, std::string_view what) {
    if (text.size() > MAX_CART_BYTES) return fail("{} is larger than 1 MB", what);
    JsonValue json = TRY(json::parse(text));
    if (!json.is_object()) return fail("{} must be a JSON object", what);
    return json;
}

namespace {

bool is_script(const JsonValue& value) {
    return value.is_string() || (value.is_array() && std::ranges::all_of(value.items(), &JsonValue::is_string));
}

Result<> check_modules(const JsonValue& modules) {
    if (modules.is_null()) return {};
    if (!modules.is_object()) return fail("modules must be a named object");
    const auto is_module = [](const JsonEntry& entry) {
        return !entry.key.empty() && entry.key.size() <= 48 && is_script(entry.value);
    };
    if (modules.entries().size() > 32 || !std::ranges::all_of(modules.entries(), is_module)) {
        return fail("modules: use up to 32 named scripts or arrays of lines");
    }
    return {};
}

} // namespace

Result<CartRecord> load_cart(std::string_view text) {
    const JsonValue json = TRY(parse_cart(text, "cartridge"));
    const std::string type = keyword(json::get(json, "type"));
    if (!type.empty() && type != "game") return fail("expected a game cartridge, got type '{}'", type);
    TRY(check_modules(json::get(json, "modules")));

    CartRecord record = read_cart(json);
    if (record.custom) {
        if (!record.scene) return fail("Invalid game art settings");
        TRY(compile_cart_script(record));
    }
    return record;
}

Result<ScriptProgram> compile_cart_script(const CartRecord& record) {
    std::vector<std::string_view> names;
    if (record.custom) names.assign(std::begin(scene::VERB_NAMES), std::end(scene::VERB_NAMES));
    names.insert(names.end(), std::begin(SCRIPT_FUNCTIONS), std::end(SCRIPT_FUNCTIONS));
    return script::compile(record.script, names);
}

} // namespace cart
