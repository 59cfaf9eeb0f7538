// Buttons on the screens that make new things and lead to the player's own creations.
#include "app/studio/update.h"

#include "app/studio/actions.h"
#include "app/studio/json_text.h"
#include "app/studio/keyboard.h"
#include "app/studio/share_upload.h"
#include "app/studio/tones.h"
#include "engine/base/text.h"
#include "engine/cart/read/load.h"
#include "engine/ui/text_fit.h"

#include <algorithm>
#include <utility>

namespace studio {
namespace {

void play_confirm(const StudioInput& input) { menu_sounds::play(input.synth, menu_sounds::CONFIRM); }

bool chosen(const StudioInput& input) {
    return input.pressed(&HeldButtons::a) || input.pressed(&HeldButtons::start);
}

// -1, 0 or 1.
int sideways(const StudioInput& input) {
    return int{input.pressed(&HeldButtons::right)} - int{input.pressed(&HeldButtons::left)};
}

void show_home(StudioState& studio, uint32_t row) {
    studio.screen = StudioScreen::Home;
    studio.selection = row;
}

void show_wizard(StudioState& studio, CreationKind kind) {
    studio.idea.kind = kind;
    studio.idea.change_target.reset();
    studio.selection = 0;
    studio.screen = StudioScreen::NewCreation;
}

void type_idea(StudioState& studio, CreationKind kind) {
    studio.idea.kind = kind;
    studio.idea.change_target.reset();
    type_text(studio, TextField::Idea);
}

// --- Home ---

enum class HomeRow : uint8_t { Game, ZumletOrTheme, Creations, Back };

void start_zumlet_or_theme(StudioState& studio, const StudioInput& input) {
    if (refuse_if_cooking(studio, input.synth)) return;
    if (ensure_can_create(studio, input.synth)) {
        if (studio.zumlet_dir.empty()) {
            type_idea(studio, CreationKind::Theme);
        } else {
            studio.wizard.setting = 0;
            studio.wizard.pacing = 0;
            show_wizard(studio, CreationKind::Zumlet);
        }
    }
    play_confirm(input);
}

void show_creations(StudioState& studio) {
    scan_creations(studio);
    studio.creations_cursor = 0;
    studio.screen = StudioScreen::Creations;
    studio.notice.clear();
}

} // namespace

StudioExit input_home(StudioState& studio, const StudioInput& input) {
    move_cursor(studio.selection, 4, input);
    if (input.pressed(&HeldButtons::b)) return {.kind = StudioExit::Kind::Leave};
    if (!chosen(input)) return {};
    switch (static_cast<HomeRow>(studio.selection)) {
    case HomeRow::Game:
        if (!refuse_if_cooking(studio, input.synth)) show_wizard(studio, CreationKind::Game);
        return {};
    case HomeRow::ZumletOrTheme: start_zumlet_or_theme(studio, input); return {};
    case HomeRow::Creations:
        show_creations(studio);
        play_confirm(input);
        return {};
    case HomeRow::Back: break;
    }
    return {.kind = StudioExit::Kind::Leave};
}

// --- Wizard ---

namespace {

// False on a row without a value to step through.
bool step_choice(WizardState& wizard, WizardRow row, int step) {
    const auto change = [step](uint32_t& value, const auto& table) {
        value = stepped(value, step, static_cast<uint32_t>(table.size()));
        return true;
    };
    switch (row) {
    case WizardRow::Engine: return change(wizard.engine, ENGINE_CHOICES);
    case WizardRow::Setting: return change(wizard.setting, SETTINGS);
    case WizardRow::Pacing: return change(wizard.pacing, PACINGS);
    case WizardRow::Mood: return change(wizard.setting, MOODS);
    case WizardRow::Camera: return change(wizard.pacing, CAMERAS);
    default: return false;
    }
}

void choose_wizard_row(StudioState& studio, WizardRow row, const StudioInput& input) {
    const bool is_zumlet = studio.idea.kind == CreationKind::Zumlet;
    if (row == WizardRow::Idea) return type_idea(studio, is_zumlet ? CreationKind::Zumlet : CreationKind::Game);
    if (row == WizardRow::InspiredBy) return type_text(studio, TextField::InspiredBy);
    if (row == WizardRow::Genres) {
        studio.screen = StudioScreen::Genres;
        fit_cursor(studio.wizard.genre_cursor, GENRES.size());
        studio.notice.clear();
    } else {
        step_choice(studio.wizard, row, 1);
    }
    play_move(input);
}

void clear_optional_fields(StudioState& studio) {
    WizardState& wizard = studio.wizard;
    wizard.setting = 0;
    wizard.pacing = 0;
    wizard.inspired_by.clear();
    wizard.genres.clear();
    studio.notice = "Optional fields cleared";
}

} // namespace

StudioExit input_wizard(StudioState& studio, const StudioInput& input) {
    const std::span<const WizardRow> rows = wizard_rows(studio.idea.kind);
    move_cursor(studio.selection, rows.size(), input);
    if (input.pressed(&HeldButtons::b)) {
        show_home(studio, 0);
        studio.notice.clear();
        return {};
    }
    if (input.pressed(&HeldButtons::x)) clear_optional_fields(studio);
    const WizardRow row = rows[studio.selection];
    const int step = sideways(input);
    if (step != 0 && step_choice(studio.wizard, row, step)) play_move(input);
    if (chosen(input)) choose_wizard_row(studio, row, input);
    return {};
}

void toggle_genre(std::vector<uint32_t>& genres, uint32_t genre) {
    if (genre >= GENRES.size()) return;
    const auto place = std::ranges::lower_bound(genres, genre);
    if (place != genres.end() && *place == genre) {
        genres.erase(place);
    } else {
        genres.insert(place, genre);
    }
}

StudioExit input_genres(StudioState& studio, const StudioInput& input) {
    WizardState& wizard = studio.wizard;
    constexpr uint32_t COLUMNS = 3;
    constexpr uint32_t ROWS = GENRES.size() / COLUMNS;
    fit_cursor(wizard.genre_cursor, GENRES.size());
    uint32_t row = wizard.genre_cursor / COLUMNS;
    move_cursor(row, ROWS, input);
    const int step = sideways(input);
    wizard.genre_cursor = row * COLUMNS + stepped(wizard.genre_cursor % COLUMNS, step, COLUMNS);
    if (step != 0) play_move(input);

    if (input.pressed(&HeldButtons::a)) {
        toggle_genre(wizard.genres, wizard.genre_cursor);
        menu_sounds::play(input.synth, TOGGLE_TONE);
    } else if (input.pressed(&HeldButtons::x)) {
        wizard.genres.clear();
        play_move(input);
    } else if (input.pressed(&HeldButtons::b) || input.pressed(&HeldButtons::start)) {
        studio.screen = StudioScreen::NewCreation;
        studio.selection = 2;
        play_move(input);
    }
    return {};
}

// --- Working, Done, Failed ---

StudioExit input_working(StudioState& studio, const StudioInput& input) {
    if (!input.pressed(&HeldButtons::b)) return {};
    studio.screen = StudioScreen::Home;
    studio.notice = "Still generating in the background";
    return {};
}

namespace {

StudioExit take_pending_exit(StudioState& studio) {
    return std::exchange(studio.work.pending_exit, std::nullopt).value_or(StudioExit());
}

// The app learns of the finished game without starting it.
StudioExit only_add_game(StudioState& studio) {
    StudioExit exit = take_pending_exit(studio);
    if (exit.kind != StudioExit::Kind::PlayCart) return {};
    exit.kind = StudioExit::Kind::AddCart;
    return exit;
}

StudioExit leave_for_later(StudioState& studio) {
    StudioExit exit = take_pending_exit(studio);
    if (exit.kind == StudioExit::Kind::PlayCart) {
        studio.notice = text::format("\"{}\" is in Games", exit.cart->title);
        exit.kind = StudioExit::Kind::AddCart;
    } else if (exit.kind == StudioExit::Kind::OpenSaved) {
        studio.notice = studio.zumlet_dir.empty() ? "New theme is in Themes" : "New Zumlet is in Zumlets";
        exit.open = false;
    }
    return exit;
}

} // namespace

StudioExit input_done(StudioState& studio, const StudioInput& input) {
    if (chosen(input)) {
        show_home(studio, 0);
        return take_pending_exit(studio);
    }
    if (input.pressed(&HeldButtons::b)) {
        studio.screen = StudioScreen::Home;
        return leave_for_later(studio);
    }
    if (studio.idea.kind != CreationKind::Game) return {};
    if (input.pressed(&HeldButtons::y)) {
        if (refuse_if_cooking(studio, input.synth) || !studio.work.finished) return {};
        begin_change_request(studio, *studio.work.finished, false);
        return only_add_game(studio);
    }
    if (input.pressed(&HeldButtons::x) && studio.work.finished && studio.work.finished->id) {
        open_creation_in_editor(studio, *studio.work.finished);
        return only_add_game(studio);
    }
    return {};
}

StudioExit input_failed(StudioState& studio, const StudioInput& input) {
    if (input.pressed(&HeldButtons::a)) {
        start_creation(studio, studio.idea.kind, studio.idea.text, input.synth);
    } else if (input.pressed(&HeldButtons::b)) {
        studio.keyboard.caret = KeyboardState::CARET_AT_END;
        studio.screen = keyboard_screen(TextField::Idea);
    }
    return {};
}

// --- A big idea ---

namespace {

// The part under the cursor changes places with its neighbour, and the cursor stays on it.
void move_part(BigIdeaScreen& big_idea, int step, const StudioInput& input) {
    const uint32_t from = big_idea.cursor;
    const uint32_t to = from + static_cast<uint32_t>(step); // above the first it wraps far behind the last
    if (std::max(from, to) >= big_idea.parts.size()) return;
    std::swap(big_idea.parts[from], big_idea.parts[to]);
    big_idea.cursor = to;
    play_move(input);
}

void rework_part(StudioState& studio) {
    const PlanPart* part = plan_part(studio.big_idea, studio.big_idea.cursor);
    studio.keyboard.edit_text = part ? part->ask : "";
    open_keyboard(studio, TextField::ReworkPart);
}

} // namespace

StudioExit input_big_idea(StudioState& studio, const StudioInput& input) {
    BigIdeaScreen& big_idea = studio.big_idea;
    if (big_idea.check_request.pending()) return {};
    move_cursor(big_idea.cursor, big_idea.parts.size() + 1, input);
    if (const int step = sideways(input); step != 0) move_part(big_idea, step, input);

    const bool on_part = big_idea.cursor < big_idea.parts.size();
    const bool a = input.pressed(&HeldButtons::a);
    if (input.pressed(&HeldButtons::b)) {
        server::cancel_plan(studio);
    } else if (input.pressed(&HeldButtons::start) || input.pressed(&HeldButtons::y) || (a && !on_part)) {
        make_big_idea_parts(studio, input.synth);
    } else if (a) {
        bool& is_chosen = big_idea.parts[big_idea.cursor].chosen;
        is_chosen = !is_chosen;
        play_move(input);
    } else if (input.pressed(&HeldButtons::x) && on_part) {
        rework_part(studio);
    }
    return {};
}

// --- The player's creations ---

namespace {

void show_progress(StudioState& studio, const StudioInput& input) {
    if (studio.work.request.pending()) {
        studio.screen = StudioScreen::Working;
    } else {
        studio.notice = "Cooking on the server.. shows up here when ready";
    }
    play_move(input);
}

StudioExit play_creation(StudioState& studio, const CreationEntry& entry, const StudioInput& input) {
    Result<CartRecord> cart = cart::load_cart(entry.json);
    if (!cart) {
        studio.notice = text::ellipsize(cart.error(), 40);
        return {};
    }
    if (entry.id) cart->id = *entry.id; // the name under which the app knows the file
    play_confirm(input);
    return {.kind = StudioExit::Kind::PlayCart, .cart = std::make_unique<CartRecord>(std::move(*cart))};
}

void remix(StudioState& studio, const CreationEntry& entry, const StudioInput& input) {
    if (refuse_if_cooking(studio, input.synth) || !ensure_can_create(studio, input.synth)) return;
    begin_change_request(studio, entry, true);
    play_confirm(input);
}

void edit_or_remix(StudioState& studio, const CreationEntry& entry, const StudioInput& input) {
    if (!entry.id || json_text::has_share_id(entry.json)) return remix(studio, entry, input);
    play_confirm(input);
    open_creation_in_editor(studio, entry);
}

void share(StudioState& studio, const CreationEntry& entry) {
    if (entry.id) {
        server::share_game(studio, entry.json);
    } else {
        studio.notice = "Built-in games cannot be shared.";
    }
}

} // namespace

StudioExit input_creations(StudioState& studio, const StudioInput& input) {
    // While something is being made, a row for it stands above the others.
    const uint32_t first_entry = active_jobs(studio) == 0 ? 0 : 1;
    move_cursor(studio.creations_cursor, std::max<size_t>(first_entry + studio.creations.size(), 1), input);
    if (input.pressed(&HeldButtons::b)) {
        show_home(studio, 2);
        return {};
    }
    if (studio.creations_cursor < first_entry) {
        if (chosen(input)) show_progress(studio, input);
        return {};
    }
    const size_t index = studio.creations_cursor - first_entry;
    if (index >= studio.creations.size()) return {};
    const CreationEntry& entry = studio.creations[index];
    if (chosen(input)) return play_creation(studio, entry, input);
    if (input.pressed(&HeldButtons::x)) {
        edit_or_remix(studio, entry, input);
    } else if (input.pressed(&HeldButtons::r1)) {
        remix(studio, entry, input);
    } else if (input.pressed(&HeldButtons::y)) {
        share(studio, entry);
    }
    return {};
}

} // namespace studio
