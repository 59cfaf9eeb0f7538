// Plays samples that chance has changed, with any buttons. They may be nonsense, so only a crash is a fault.
#include "app/export/cart_run.h"
#include "engine/cart/play/play.h"
#include "engine/cart/script_names.h"
#include "engine/codec/json.h"
#include "engine/scene/verb_names.h"
#include "tests/fuzz/calls.h"
#include "tests/fuzz/play/player.h"
#include "tests/fuzz/targets.h"

#include <functional>

namespace {

// --- The cart on any engine, at times with a script that calls whatever there is ---

// Before the entry that the cart has: of two equal keys the first counts.
void set_key(JsonValue& cart, const char* key, std::string value) {
    JsonObject& entries = cart.make_object();
    entries.insert(entries.begin(), {key, std::move(value)});
}

std::string any_script(const JsonValue& cart, bool draws, Chooser& random) {
    const std::span<const JsonValue> entities = json::get(cart, "entities").items();
    const std::string name = entities.empty() ? "x" : std::string(json::get(entities[0], "name").text());
    const std::string quoted = name.find_first_of("'\\\n") == std::string::npos ? "'" + name + "'" : "''";
    const std::string handle = "each(" + quoted + ")[1]";
    const std::string_view words[] = {quoted, quoted, handle, handle, handle, "px()", "py()", "'left'", "'a'", "nil"};
    std::string script = "function update(dt)\n";
    for (int i = 0; i < 6; ++i) script += any_calls(cart::SCRIPT_FUNCTIONS, words, random);
    script += "end\n";
    if (!draws) return script;
    for (const char* function : {"bake()", "draw(t)"}) {
        script += text::format("function {}\n{}end\n", function, any_calls(scene::VERB_NAMES, SCENE_WORDS, random));
    }
    return script;
}

std::string dress(std::string_view input, Chooser& random) {
    constexpr const char* ENGINES[] = {"plain", "pixel_stack", "pixel_core", "voxel_world"};
    Result<JsonValue> cart = json::parse(input);
    if (!cart || !cart->is_object()) return std::string(input);
    if (random.below(2) == 0) set_key(*cart, "engine", ENGINES[random.below(std::size(ENGINES))]);
    if (random.below(3) == 0) {
        const bool draws = random.below(2) == 0;
        set_key(*cart, "script", any_script(*cart, draws, random));
        if (draws) set_key(*cart, "script_mode", "custom");
    }
    return json::write(*cart);
}

// A script ends at its first error: it starts again without that line.
void mend_script(CartGame& game) {
    if (!game.custom_error) return;
    std::optional<std::string> rest = without_bad_line(game.record.script, *game.custom_error);
    if (!rest) return;
    game.record.script = std::move(*rest);
    game.start_script();
    if (game.record.custom) game.rebake = true;
}

// --- The player ---

void use_pause_menu(CartRun& run, Chooser& random) {
    const PauseMenu menu = run.game->pause_items();
    if (menu.items.empty()) return;
    const auto input = static_cast<PauseInput>(random.below(4));
    run.game->pause_action(menu.items[random.below(menu.items.size())].id, input, run.context, run.synth);
}

} // namespace

// A minute of game time with buttons from the same dice.
void fuzz_play(std::string_view input) {
    Chooser random{std::hash<std::string_view>{}(input)};
    Result<std::unique_ptr<CartGame>> game = cart::game_from_json(dress(input, random));
    if (!game) return;
    const auto run = std::make_unique<CartRun>(std::move(*game));
    HeldButtons held;
    for (int step = 0; step < 3600; ++step) {
        if (random.below(12) == 0) held = any_buttons(random);
        if (random.below(400) == 0) use_pause_menu(*run, random);
        run->step(held);
        mend_script(*run->game);
        if (step % 60 != 0) continue;
        run->draw();
        run->game->status_line();
    }
}
