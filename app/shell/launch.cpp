#include "app/shell/launch.h"

#include "app/shell/app.h"
#include "engine/save/container.h"
#include "engine/save/files.h"
#include "engine/ui/colours.h"

#include <chrono>
#include <cstdio>

#include <malloc.h>

namespace {

namespace fs = file::fs;

template <class... Args>
void log_line(text::Pattern<std::type_identity_t<Args>...> pattern, const Args&... args) {
    std::fputs((text::format(pattern, args...) + "\n").c_str(), stderr);
}

Result<> restore_save(Game& game, RenderContext& context, const fs::path& path) {
    const std::string bytes = TRY(file::read(path));
    const auto container = save::decode_container(save::GAME_MAGIC, bytes);
    if (!container) return std::unexpected(container.error().message());
    LoadedSave loaded{container->label, SnapshotReader(container->payload), container->schema};
    const SaveResult<> read = game.read_save(loaded, context);
    if (!read) return std::unexpected(read.error().message());
    return {};
}

void load_save(Game& game, RenderContext& context, const fs::path& data) {
    const fs::path path = save::game_save_path(data, game.id());
    std::error_code error;
    if (!fs::exists(path, error)) return;
    const Result<> restored = restore_save(game, context, path);
    if (restored) return;
    log_line("[save] load_game({}): {}", game.id(), restored.error());
    // The next save would take its place, and with it the player's progress.
    (void)file::replace(fs::path(path).replace_extension(".bad"), path);
}

void start_game(Game& game, RenderContext& context, bool shown) {
    shown ? game.start_over(context) : game.reset(context);
}

} // namespace

void load_game(Game& game, RenderContext& context, Synth& synth, const fs::path& data, bool shown) {
    const auto start = std::chrono::steady_clock::now();
    start_game(game, context, shown);
    if (game.has_save_game()) load_save(game, context, data);
    const std::chrono::duration<double, std::milli> taken = std::chrono::steady_clock::now() - start;
    log_line("[perf] game={} bake_ms={:.2}", game.id(), taken.count());
    synth.play_game_music(game.music_mood()); // of its first stage, not of the one in which it was left
}

bool save_game(Game& game, const fs::path& data) {
    const bool recorded = game.write_records();
    const SaveResult<> saved = save::write_game_save(data, game);
    if (!saved) log_line("[save] save_game({}): {}", game.id(), saved.error().message());
    return saved && recorded;
}

// --- The game in ctx ---

namespace {

void take_back_ctx(App& app) {
    if (!app.kept_ctx) return;
    app.ctx = std::move(*app.kept_ctx);
    app.kept_ctx.reset();
}

} // namespace

void app::show_current_game(App& app) {
    take_back_ctx(app);
    if (app.shown_game != app.games[app.current].get()) reset_current_game(app);
}

void app::reset_current_game(App& app) {
    const bool shown = take_ctx(app);
    start_game(*app.games[app.current], app.ctx, shown);
}

bool app::take_ctx(App& app) {
    take_back_ctx(app);
    const Game* game = app.games[app.current].get();
    if (std::exchange(app.shown_game, game) == game) return true;
    for (const std::unique_ptr<Game>& other : app.games) { // the handheld has no room for the worlds of many games
        if (other.get() != game) other->drop_world();
    }
    app.ctx.sprites.clear(); // ten megabytes after a wood, and only games that are drawn in ctx would clear them
    malloc_trim(0); // what they leave between other things would stay with the program
    app.ctx.set_clear_colour(ui::PAPERS[app.background].colour); // themes and scenes bring their own
    return false;
}

void app::lend_ctx(App& app) {
    if (app.shown_game && !app.kept_ctx) app.kept_ctx = app.ctx;
}

void app::forget_shown_game(App& app) {
    app.shown_game = nullptr;
    app.kept_ctx.reset();
}

void app::drop_worlds(App& app) {
    forget_shown_game(app);
    for (const std::unique_ptr<Game>& game : app.games) game->drop_world();
    malloc_trim(0);
}
