#include "app/menus/rules.h"
#include "app/menus/settings_files.h"
#include "app/shell/screens.h"
#include "engine/render/load_progress.h"
#include "engine/ui/colours.h"

#include <algorithm>
#include <unordered_set>

namespace app {
namespace {

// --- The list and its cursor ---

// Behind the last game stands a tile that leads on to the Online Library.
bool has_end_tile(const LibraryScreen& library) { return !library.visible.empty() && !library.delete_marks; }

// Lists the games anew. When the filter hides the current one, the first of them takes its place.
void refresh_list(App& app) {
    LibraryScreen& library = app.library;
    library.visible = visible_games(app.games, library.favourites, library.filter);
    const std::vector<size_t>& visible = library.visible;
    if (!visible.empty() && std::ranges::find(visible, app.current) == visible.end()) app.current = visible.front();
    library.at_end_tile &= has_end_tile(library);
}

size_t cursor(const App& app) {
    const std::vector<size_t>& visible = app.library.visible;
    if (app.library.at_end_tile || visible.empty()) return visible.size();
    return static_cast<size_t>(std::ranges::find(visible, app.current) - visible.begin());
}

void move_cursor(App& app, const Buttons& buttons) {
    LibraryScreen& library = app.library;
    const size_t before = cursor(app), cards = library.visible.size() + has_end_tile(library);
    const size_t after = move_library_selection(buttons, library.view, before, cards, app.synth);
    if (after == before) return;
    library.clock = 0;
    library.at_end_tile = after == library.visible.size();
    if (!library.at_end_tile) app.current = library.visible[after];
}

bool is_shown(const App& app) { return app.shown_game == app.games[app.current].get(); }

// Without a preview the enlarged view shows the game itself, from its beginning. Returns whether it has to.
bool load_backdrop(App& app) {
    app.library.backdrop = previews::load_cached_preview(app.games[app.current]->id());
    return !app.library.backdrop && app.library.view == LibraryView::Enlarged;
}

// Baking a game's world takes a second: those who only pass by don't wait for it.
bool shows_game_itself(const App& app) {
    constexpr float REST = 0.4F; // seconds
    if (app.library.backdrop || app.library.view != LibraryView::Enlarged) return false;
    return is_shown(app) || app.library.clock > REST;
}

// --- Browsing ---

// Takes the id out of the list, or puts it at the end. Returns whether it is listed now.
bool toggle(std::vector<std::string>& ids, const std::string& id) {
    if (std::erase(ids, id) > 0) return false;
    ids.push_back(id);
    return true;
}

void toggle_favourite(App& app) {
    const bool starred = toggle(app.library.favourites, app.games[app.current]->id());
    menu_sounds::play(app.synth, starred ? MenuSound{ToneWave::Triangle, 660, 990, 0.08F, 0.10F}
                                         : MenuSound{ToneWave::Triangle, 520, 360, 0.06F, 0.08F});
    note_setting(app, save_favourites(app.data, app.library.favourites));
}

void next_view(App& app) {
    app.library.view = static_cast<LibraryView>((static_cast<uint32_t>(app.library.view) + 1) % 3);
    note_setting(app, save_games_view(app.data, app.library.view));
    app.synth.push_tone(ToneWave::Triangle, 480, 660, 0.05F, 0.08F);
}

void clear_search_or_leave(App& app) {
    if (app.library.filter.search_text.empty()) {
        app.mode = AppMode::Home;
        return;
    }
    app.library.filter.search_text.clear();
    app.synth.push_tone(ToneWave::Triangle, 420, 320, 0.05F, 0.07F);
}

void open_panel(App& app, bool& panel_open) {
    panel_open = true;
    app.synth.push_tone(ToneWave::Triangle, 540, 680, 0.05F, 0.08F);
}

void browse(App& app, const Buttons& buttons) {
    LibraryScreen& library = app.library;
    const auto pressed = [&](Button button) { return buttons.pressed(button); };
    const bool start = any_pressed(buttons, {&HeldButtons::a, &HeldButtons::start});
    const bool on_game = !library.at_end_tile && !library.visible.empty();

    if (start && library.at_end_tile) return enter_online_library(app);
    if (pressed(&HeldButtons::r2)) return open_panel(app, library.filters_open);
    if (pressed(&HeldButtons::x)) return next_view(app);
    if (pressed(&HeldButtons::y)) return open_panel(app, library.keyboard_open);
    if (pressed(&HeldButtons::l2) && on_game) {
        app.open.rules = true;
        return;
    }
    if (pressed(&HeldButtons::select) && on_game) return toggle_favourite(app);
    if (pressed(&HeldButtons::b)) return clear_search_or_leave(app);
    if (start && on_game) {
        library.backdrop.reset();
        return launch(app);
    }
    move_cursor(app, buttons);
}

void mark_games(App& app, const Buttons& buttons) {
    LibraryScreen& library = app.library;
    if (buttons.pressed(&HeldButtons::b)) {
        library.delete_marks.reset();
        app.synth.push_tone(ToneWave::Triangle, 500, 380, 0.04F, 0.06F);
    } else if (buttons.pressed(&HeldButtons::start) && !library.delete_marks->empty()) {
        library.delete_confirm_open = true;
    } else if (buttons.pressed(&HeldButtons::a) && !library.visible.empty()) {
        const bool marked = toggle(*library.delete_marks, app.games[app.current]->id());
        menu_sounds::play(app.synth, marked ? MenuSound{ToneWave::Triangle, 600, 760, 0.04F, 0.06F}
                                            : MenuSound{ToneWave::Triangle, 520, 400, 0.04F, 0.06F});
    } else {
        move_cursor(app, buttons);
    }
}

void handle_input(App& app, const Buttons& buttons) {
    LibraryScreen& library = app.library;
    if (app.open.rules) {
        using H = HeldButtons;
        app.open.rules = !any_pressed(buttons, {&H::a, &H::b, &H::y, &H::l2, &H::select});
        return;
    }
    if (library.keyboard_open) return update_keyboard(app, buttons);
    if (library.filters_open) return update_filters(app, buttons);
    if (library.delete_confirm_open) return update_delete_confirm(app, buttons);
    if (library.delete_marks) return mark_games(app, buttons);
    browse(app, buttons);
}

// --- Cards ---

constexpr std::string_view MORE_GAMES = "Get more in the Online Library"; // on the end tile

// Places in the list of the cards that show more than a title.
std::vector<size_t> detailed_cards(const App& app) {
    const size_t count = app.library.visible.size(), selected = cursor(app);
    std::vector<size_t> places;
    if (count == 0) return places;
    if (app.library.view == LibraryView::List) {
        return {selected % count, (selected + 1) % count, (selected + count - 1) % count};
    }
    constexpr size_t PAGE = 6;
    for (size_t place = selected / PAGE * PAGE; place < std::min(count, (selected / PAGE + 1) * PAGE); ++place) {
        places.push_back(place);
    }
    return places;
}

// In ctx, so that the game can start in the world that was baked for its picture.
void render_selected_card(App& app) {
    const QuietBake quiet; // the card says what goes on
    Game& game = *app.games[app.current];
    reset_current_game(app);
    game.render(app.ctx);
    keep_card_picture(app, game, app.ctx.frame_colour);
}

// At most one picture in a step: both a file and a game take their time.
void make_next_card_picture(App& app) {
    std::vector<size_t> seen;
    for (const size_t place : detailed_cards(app)) seen.push_back(app.library.visible[place]);
    if (const auto missing = next_uncached_card(seen, app.card_images, app.games)) {
        const std::string& id = app.games[*missing]->id();
        forget_unseen_cards(seen, app.card_images, app.games);
        app.card_images[id] = load_card_images(app.data, id, app.cart_times);
        return;
    }
    const float rest = app.library.clock;
    if (card_render_due(seen, app.card_images, app.games, false, app.current, rest)) render_selected_card(app);
}

void add_details(const App& app, size_t index, LibraryCard& card) {
    const Game& game = *app.games[index];
    card.subtitle = strip_control_hints(game.subtitle());
    card.tags = game_tags(game);
    const auto images = app.card_images.find(game.id());
    if (images == app.card_images.end() || !images->second) {
        card.preview_pending = index == app.current;
    } else if (app.library.view == LibraryView::Grid) {
        card.picture = images->second->small;
        card.picture_width = SMALL_CARD_WIDTH;
        card.picture_height = SMALL_CARD_HEIGHT;
    } else {
        card.picture = images->second->large;
        card.picture_width = LARGE_CARD_WIDTH;
        card.picture_height = LARGE_CARD_HEIGHT;
    }
}

std::vector<LibraryCard> make_cards(const App& app) {
    const LibraryScreen& library = app.library;
    std::vector<LibraryCard> cards;
    const std::unordered_set<std::string_view> starred(library.favourites.begin(), library.favourites.end());
    for (const size_t index : library.visible) {
        const Game& game = *app.games[index];
        cards.push_back({.title = game.title(),
                         .author = game.author(),
                         .badge = ENGINE_NAMES[static_cast<size_t>(game.render_engine())],
                         .starred = starred.contains(game.id()),
                         .marked = library.delete_marks && std::ranges::count(*library.delete_marks, game.id()) > 0});
    }
    for (const size_t place : detailed_cards(app)) add_details(app, library.visible[place], cards[place]);
    if (has_end_tile(library)) {
        cards.push_back({.title = "That's all your games",
                         .author = "Keplow",
                         .subtitle = std::string(MORE_GAMES),
                         .end_tile = true});
    }
    return cards;
}

// --- Drawing ---

void draw_backdrop(App& app) {
    if (app.library.backdrop) {
        app.ctx.frame_colour = *app.library.backdrop;
    } else if (shows_game_itself(app)) {
        show_current_game(app);
        app.games[app.current]->render_world(app.ctx);
    } else {
        app.ctx.frame_colour.fill(ui::PAPERS[app.background].colour);
    }
}

LibraryBars bars_of(const App& app) {
    const LibraryScreen& library = app.library;
    const LibraryFilter& filter = library.filter;
    const int filters = filter.tag.has_value() + (filter.engine != 0) + filter.a_to_z + filter.starred_only;
    return {.view = library.view,
            .search = filter.search_text,
            .keyboard_open = library.keyboard_open,
            .starred_only = filter.starred_only,
            .active_filters = static_cast<uint32_t>(filters),
            .deleting = library.delete_marks.has_value(),
            .marked = library.delete_marks ? static_cast<uint32_t>(library.delete_marks->size()) : 0};
}

// The line below the title of the enlarged view.
std::string_view status_of(const App& app) {
    if (app.library.at_end_tile) return MORE_GAMES;
    const std::vector<std::string>& help = app.games[app.current]->help_lines();
    return help.empty() ? std::string_view() : help.front();
}

void draw_view(App& app) {
    Canvas& canvas = app.ctx.frame_colour;
    const std::vector<LibraryCard> cards = make_cards(app);
    const LibraryBars bars = bars_of(app);
    const auto selected = static_cast<uint32_t>(cursor(app));
    const float seconds = app.library.clock;
    switch (app.library.view) {
    case LibraryView::Enlarged: return ui::draw_game_details(canvas, cards, selected, bars, status_of(app));
    case LibraryView::Grid: return ui::draw_library_grid(canvas, cards, selected, bars, seconds);
    case LibraryView::List: return ui::draw_library_list(canvas, cards, selected, bars, seconds);
    }
}

} // namespace

void keep_card_picture(App& app, const Game& game, const Canvas& frame) {
    CardImages images = previews::card_images_from_frame(frame);
    save_card_thumbnail(images, app.data, game.id(), app.cart_times);
    app.card_images[game.id()] = std::move(images);
}

void enter_library(App& app) {
    LibraryScreen& library = app.library;
    library.filter.search_text.clear();
    library.filter.starred_only = false;
    library.keyboard_open = library.at_end_tile = false;
    refresh_list(app);
    if (load_backdrop(app)) reset_current_game(app);
    app.mode = AppMode::Library;
}

void update_library(App& app, const Buttons& buttons, float dt) {
    LibraryScreen& library = app.library;
    const std::string id_before = app.games[app.current]->id(); // deleting games moves them
    const LibraryView view_before = library.view;
    handle_input(app, buttons);
    if (app.mode != AppMode::Library) return;
    refresh_list(app);

    const bool enlarged = library.view == LibraryView::Enlarged;
    if (app.games[app.current]->id() != id_before || (enlarged && view_before != LibraryView::Enlarged)) {
        library.clock = 0;
        app.synth.cut_ambience();
        if (load_backdrop(app) && is_shown(app)) reset_current_game(app);
    }
    library.clock += dt;

    if (!enlarged) {
        make_next_card_picture(app);
    } else if (shows_game_itself(app)) {
        show_current_game(app);
        app.games[app.current]->update(app.ctx, {}, app.synth, dt);
    }
}

void draw_library(App& app) {
    draw_backdrop(app);
    draw_view(app);
    if (app.library.keyboard_open) draw_keyboard(app);
    if (app.library.filters_open) draw_filters(app);
    if (app.library.delete_confirm_open) draw_delete_confirm(app);
    if (!app.open.rules) return;
    const Game& game = *app.games[app.current];
    ui::draw_rules(app.ctx.frame_colour, game.title(), game.help_lines()); // its status would cover the bars
}

} // namespace app
