#include "app/shell/launch.h"
#include "app/shell/screens.h"
#include "engine/base/text.h"
#include "engine/save/files.h"

#include <algorithm>

namespace app {
namespace {

Game& current_game(App& app) { return *app.games[app.current]; }

void list_slots(App& app) {
    const auto summaries = save::list_state_slots(app.data, current_game(app).id());
    std::ranges::transform(summaries, app.slots.list.begin(), [](const save::SlotSummary& summary) {
        return SaveSlot{summary.label, summary.size, summary.slot, summary.present};
    });
}

void open_slots(App& app) {
    list_slots(app);
    app.open.slots = true;
    app.slots.row = 0;
    app.slots.message.clear();
}

// What can't be taken back happens when the player chooses it twice. True for the second time, and without a question.
bool is_confirmed(PauseState& pause, PauseAction action, std::string_view question) {
    if (question.empty() || pause.question == action) return true;
    pause.question = action;
    pause.message = question;
    return false;
}

// A press on the selected row. Where it would be the answer to a question, the second half of a double press is none.
bool is_chosen(const PauseState& pause, const Buttons& buttons) {
    return pause.question ? buttons.answers(&HeldButtons::a) : buttons.pressed(&HeldButtons::a);
}

// The question is gone when the player looks at another row.
void move_menu_row(App& app, uint32_t& row, uint32_t rows, const Buttons& buttons) {
    const uint32_t before = row;
    move_row(row, rows, buttons, app.synth);
    if (row != before && std::exchange(app.pause.question, {})) app.pause.message.clear();
}

constexpr std::string_view GIVE_UP = "Give up this game? Press A again";
constexpr std::string_view SAVE_ERROR = "Save error"; // begins every message of one

bool tells_save_error(const PauseState& pause) { return pause.message.starts_with(SAVE_ERROR); }

// Both give false while the player hasn't answered.
bool restart(App& app) {
    Game& game = current_game(app);
    const bool gives_up = game.restarts_save() || game.has_unsaved_run();
    if (!is_confirmed(app.pause, PauseAction::Restart, gives_up ? GIVE_UP : "")) return false;
    (void)save_game(game, app.data); // a cart remembers on, also when the handheld is switched off now
    launch(app, false);
    return true;
}

bool exit_game(App& app) {
    if (!is_confirmed(app.pause, PauseAction::Exit, save_before(app, PauseAction::Exit))) return false;
    leave_game(app);
    return true;
}

} // namespace

std::string_view save_before(App& app, PauseAction action) {
    Game& game = current_game(app);
    if (save_game(game, app.data)) return game.has_unsaved_run() ? GIVE_UP : "";
    return action == PauseAction::Quit ? "Save error! A again quits unsaved" : "Save error! A again leaves unsaved";
}

// --- The game's own menu ---

namespace {

std::optional<PauseInput> pause_input(const App& app, const Buttons& buttons) {
    if (is_chosen(app.pause, buttons)) return PauseInput::A;
    if (buttons.pressed(&HeldButtons::left)) return PauseInput::Left;
    if (buttons.pressed(&HeldButtons::right)) return PauseInput::Right;
    if (buttons.pressed(&HeldButtons::x)) return PauseInput::X;
    return std::nullopt;
}

// Does what the game asks for. Returns whether its menu stays open.
bool answer(App& app, const PauseReply& reply) {
    Game& game = current_game(app);
    switch (reply.code) {
    case PauseReply::None: return true;
    case PauseReply::Restart: return !restart(app);
    case PauseReply::Settings: app.open.settings = true; return true;
    case PauseReply::Rules: app.open.rules = true; return false;
    case PauseReply::SaveGame:
        show_toast(app, save::write_game_save(app.data, game) ? "Game saved" : "Save failed", 2);
        return true;
    case PauseReply::StateSlots:
        if (game.has_state_slots()) open_slots(app);
        return true;
    case PauseReply::SaveSlot: (void)save::save_state_slot(app.data, reply.slot, game); return true;
    case PauseReply::LoadSlot: return !save::load_state_slot(app.data, reply.slot, game, app.ctx).value_or(false);
    case PauseReply::SaveAndExit: return !exit_game(app);
    default: return false;
    }
}

void choose_item(App& app, const PauseMenu& menu, PauseInput input) {
    if (app.game_menu_row >= menu.items.size()) { // the row that closes the menu
        app.open.game_menu = false;
        return;
    }
    const PauseItem& item = menu.items[app.game_menu_row];
    if (!item.enabled) return;
    const PauseReply reply = current_game(app).pause_action(item.id, input, app.ctx, app.synth);
    app.open.game_menu = answer(app, reply);
}

} // namespace

void update_game_menu(App& app, const Buttons& buttons, float dt) {
    if (buttons.pressed(&HeldButtons::y)) toggle_mute(app);
    if (any_pressed(buttons, {&HeldButtons::b, &HeldButtons::select})) {
        app.open.game_menu = false;
        return;
    }
    const PauseMenu menu = current_game(app).pause_items();
    const uint32_t rows = std::max(static_cast<uint32_t>(menu.items.size()) + menu.close_row, 1U);
    app.game_menu_row = std::min(app.game_menu_row, rows - 1);
    move_menu_row(app, app.game_menu_row, rows, buttons);
    if (const std::optional<PauseInput> input = pause_input(app, buttons)) choose_item(app, menu, *input);

    constexpr uint8_t LIVE = 1;
    if (app.open.game_menu && menu.live == LIVE) current_game(app).update(app.ctx, {}, app.synth, dt);
}

void draw_game_menu(App& app) {
    PauseMenu menu = current_game(app).pause_items();
    const bool asks = app.pause.question && app.game_menu_row < menu.items.size();
    if (asks) menu.items[app.game_menu_row].description = app.pause.message;
    ui::draw_game_menu(app.ctx.frame_colour, menu, app.game_menu_row, asks && tells_save_error(app.pause));
}

// --- The shell's pause menu ---

namespace {

std::string_view exit_label(const App& app) { return app.play.from_editor ? "Back to Editor" : "Main Menu"; }

// The menus' lines are short, and the system's own text says enough.
std::string reason(const SaveError& error) {
    return error.kind == SaveError::Kind::Io ? error.system_text : error.message();
}

std::string save_failure(const SaveError& error) { return text::format("{}: {}", SAVE_ERROR, reason(error)); }

void save_by_menu(App& app) {
    const SaveResult<> saved = save::write_game_save(app.data, current_game(app));
    app.pause.message = saved ? "Save game written!" : save_failure(saved.error());
    if (saved) menu_sounds::play(app.synth, menu_sounds::SAVED);
}

void reset_save(App& app) {
    if (!is_confirmed(app.pause, PauseAction::ResetSave, "Erase your save? Press A again")) return;
    Game& game = current_game(app);
    (void)save::delete_game_save(app.data, game.id());
    game.forget_save();
    launch(app, false);
}

void carry_out(App& app, PauseAction action) {
    switch (action) {
    case PauseAction::Resume: app.open.pause = false; return;
    case PauseAction::SaveStates: return open_slots(app);
    case PauseAction::SaveGame: return save_by_menu(app);
    case PauseAction::ResetSave: return reset_save(app);
    case PauseAction::Restart: restart(app); return;
    case PauseAction::Rules:
        app.open.pause = false;
        app.open.rules = true;
        return;
    case PauseAction::Settings: app.open.settings = true; return;
    case PauseAction::Exit: exit_game(app); return;
    case PauseAction::Quit: app.quit = is_confirmed(app.pause, action, save_before(app, action)); return;
    }
}

} // namespace

void update_pause_menu(App& app, const Buttons& buttons) {
    if (any_pressed(buttons, {&HeldButtons::b, &HeldButtons::start})) {
        app.open.pause = false;
        return;
    }
    const Game& game = current_game(app);
    const auto items = ui::app_pause_items(game.has_save_game(), game.has_state_slots(), exit_label(app));
    const auto rows = static_cast<uint32_t>(items.size());
    app.pause.row = std::min(app.pause.row, rows - 1);
    move_menu_row(app, app.pause.row, rows, buttons);
    if (is_chosen(app.pause, buttons)) carry_out(app, items[app.pause.row].action);
}

void draw_pause_menu(App& app) {
    const Game& game = current_game(app);
    ui::draw_app_pause_menu(app.ctx.frame_colour, game.title(), app.pause.row, game.has_save_game(),
                            game.has_state_slots(), app.pause.message, exit_label(app), tells_save_error(app.pause));
}

// --- Save states ---

namespace {

void save_slot(App& app, uint32_t slot) {
    const SaveResult<> saved = save::save_state_slot(app.data, slot, current_game(app));
    menu_sounds::play(app.synth, saved ? menu_sounds::SAVED : menu_sounds::FAILED);
    if (saved) list_slots(app);
    app.slots.message = saved ? text::format("Saved state to Slot {}", slot)
                              : text::format("Save failed: {}", reason(saved.error()));
}

void load_slot(App& app, uint32_t slot) {
    const SaveResult<bool> loaded = save::load_state_slot(app.data, slot, current_game(app), app.ctx);
    if (!loaded) {
        app.slots.message = text::format("Load failed: {}", reason(loaded.error()));
        menu_sounds::play(app.synth, menu_sounds::FAILED);
    } else if (!*loaded) {
        app.slots.message = text::format("Slot {} is empty", slot);
        app.synth.push_tone(ToneWave::Sine, 240, 180, 0.06F, 0.07F);
    } else {
        app.open.slots = app.open.pause = app.open.game_menu = false;
        app.synth.push_tone(ToneWave::Triangle, 520, 920, 0.09F, 0.09F);
    }
}

void clear_slot(App& app, uint32_t slot) {
    const SaveResult<> cleared = save::delete_state_slot(app.data, current_game(app).id(), slot);
    if (!cleared) {
        app.slots.message = text::format("Delete failed: {}", reason(cleared.error()));
        return;
    }
    list_slots(app);
    app.slots.message = text::format("Cleared Slot {}", slot);
    app.synth.push_tone(ToneWave::Triangle, 340, 220, 0.06F, 0.07F);
}

} // namespace

void update_save_slots(App& app, const Buttons& buttons) {
    if (buttons.pressed(&HeldButtons::b)) {
        app.open.slots = false;
        return;
    }
    move_row(app.slots.row, app.slots.list.size(), buttons, app.synth);
    const uint32_t slot = app.slots.row + 1;
    if (buttons.pressed(&HeldButtons::a)) return save_slot(app, slot);
    if (buttons.pressed(&HeldButtons::x)) return load_slot(app, slot);
    if (buttons.pressed(&HeldButtons::y)) clear_slot(app, slot);
}

void draw_save_slots(App& app) {
    ui::draw_save_slots(app.ctx.frame_colour, current_game(app).title(), app.slots.list, app.slots.row,
                        app.slots.message);
}

} // namespace app
