#include "app/shell/launch.h"
#include "app/shell/screens.h"
#include "app/studio/pairing.h"
#include "app/studio/state.h"
#include "app/studio/update.h"
#include "engine/cart/cart_store.h"
#include "engine/record/fields.h"
#include "engine/theme/catalogue.h"
#include "engine/ui/text_fit.h"

#include <algorithm>
#include <utility>

namespace app {

// --- Ways in ---

void enter_online_library(App& app) {
    if (!app.studio) return;
    studio::open_online_library(*app.studio);
    app.mode = AppMode::Studio;
}

void enter_pairing(App& app) {
    if (!app.studio) return;
    if (app.mode == AppMode::Playing) {
        Game& game = *app.games[app.current];
        if (game.has_unsaved_run()) return show_toast(app, "Finish this game first", 2);
        if (!save_game(game, app.data)) return show_toast(app, "Save failed. Pair from the home menu", 3);
        leave_game(app);
    }
    close_pages(app);

    StudioState& studio = *app.studio;
    studio.screen = StudioScreen::PairThisHandheld;
    studio.code_entry.digits = {};
    studio.code_entry.cursor = 0;
    studio.code_entry.refused = false;
    studio.notice.clear();
    studio.back_to_app = true;
    studio.code_entry.to_reviews = false;
    app.mode = AppMode::Studio;
}

namespace {

size_t put_into_catalogue(App& app, CartRecord record) {
    if (app.shown_game && app.shown_game->id() == record.id) forget_shown_game(app);
    app.card_images.erase(record.id);
    (void)file::remove(thumb_path(app.data, record.id)); // without a clock, the new file has the time of the old one
    app.cart_times.erase(cart::slug(record.id));
    app.cart_times.merge(catalogue::file_times(cart_store::carts_dir())); // adds what isn't there
    return catalogue::upsert_cart_game(app.games, std::move(record));
}

// --- What the Studio leaves behind ---

void save_exported_file(App& app, const ExportedFile& file) {
    write_export_file(app.viewer, file.bytes, file.name, file.mime_type);
}

void take_files(App& app) {
    StudioState& studio = *app.studio;
    for (const ExportedFile& file : std::exchange(studio.outbox.files, {})) save_exported_file(app, file);
    for (const ShareRequest& request : std::exchange(studio.outbox.share_requests, {})) {
        if (!app.viewer.host->offer_file(request)) save_exported_file(app, request.file);
    }
    for (const TextShare& share : std::exchange(studio.outbox.links, {})) {
        app.viewer.host->share_text(share.text, share.link);
    }
}

void launch_game(App& app, size_t game) {
    app.current = game;
    launch(app);
}

void launch_builtin(App& app, std::string_view id) {
    const std::optional<size_t> game = catalogue::ensure_builtin_game(app.games, id);
    if (!game) return show_toast(app, "This game needs a newer Keplow", 3);
    catalogue::set_builtin_hidden(app.data, id, false);
    launch_game(app, *game);
}

// The id is that of a Zumlet, or the folder of a theme pack.
void open_saved(App& app, const StudioExit& exit) {
    app.viewer.load_loops();
    app.theme_page.packs = theme::list_theme_packs(app.studio->theme_packs_dir);
    if (!exit.open) return;
    const auto pack = std::ranges::find(app.theme_page.packs, exit.id, &ThemePackInfo::folder);
    if (pack != app.theme_page.packs.end()) {
        app.theme_page.index = static_cast<uint32_t>(pack - app.theme_page.packs.begin());
        return enter_theme_page(app);
    }
    app.viewer.select_by_id(exit.id);
    enter_zumlets(app);
}

} // namespace

// --- Each frame ---

void carry_out(App& app, StudioExit exit) {
    using enum StudioExit::Kind;
    switch (exit.kind) {
    case Stay: return;
    case PlayCart: return launch_game(app, put_into_catalogue(app, std::move(*exit.cart)));
    case AddCart: put_into_catalogue(app, std::move(*exit.cart)); return;
    case TestPlay:
        launch_game(app, put_into_catalogue(app, std::move(*exit.cart)));
        app.play.from_editor = true;
        return;
    case OpenSaved: return open_saved(app, exit);
    case PlayById: return launch_builtin(app, exit.id);
    case ShowLoop:
        app.viewer.selected = app.viewer.add_or_replace(std::move(*exit.cart));
        return enter_zumlets(app);
    case Leave: app.mode = AppMode::Home;
    }
}

void update_studio(App& app, const Buttons& buttons, float dt) {
    StudioExit exit = app.studio->update(buttons, app.synth, dt);
    take_files(app);
    carry_out(app, std::move(exit));
    if (app.mode != AppMode::Studio) return;
    show_current_game(app);
    app.games[app.current]->update(app.ctx, {}, app.synth, dt);
}

void draw_studio(App& app) {
    show_current_game(app);
    app.games[app.current]->render_world(app.ctx);
    app.studio->draw(app.ctx.frame_colour);
}

void finish_pairing(App& app) {
    constexpr size_t LONGEST = 54; // characters of a toast
    if (!app.studio->code_entry.claimed) return;
    (void)studio::poll_server(*app.studio, app.synth);
    if (app.studio->code_entry.claimed) return;
    if (app.studio->code_entry.refused) return server::claim_pairing(*app.studio); // it was corrected
    const std::string_view what = app.studio->identity.linked() ? "" : "Pairing failed: ";
    show_toast(app, text::ellipsize(text::format("{}{}", what, app.studio->notice), LONGEST), 3);
}

void take_stored_carts(App& app) {
    if (!app.studio) return;
    for (CartRecord& record : std::exchange(app.studio->outbox.carts, {})) {
        if (catalogue::is_builtin(record.id)) continue;
        put_into_catalogue(app, std::move(record));
    }
}

} // namespace app
