#include "app/studio/store.h"

#include "app/studio/editor/editor.h"
#include "app/studio/json_text.h"
#include "app/studio/state.h"
#include "app/studio/tones.h"
#include "engine/base/core_worker.h"
#include "engine/base/table.h"
#include "engine/cart/cart_store.h"
#include "engine/cart/read/load.h"
#include "engine/record/fields.h"
#include "engine/theme/pack/theme_cart.h"

namespace studio {

namespace fs = std::filesystem;

namespace {

// "ai-castle-run", then "ai-castle-run-2" and so on.
std::string free_name(const fs::path& folder, std::string_view title) {
    const std::string base = "ai-" + cart::slug(title);
    std::string name = base;
    std::error_code error;
    for (uint32_t n = 2; fs::exists(folder / (name + ".json"), error); ++n) name = text::format("{}-{}", base, n);
    return name;
}

// A Zumlet without an id is named after its title. When that is another one's name, it gets an id with a number.
std::string number_loop(const fs::path& folder, std::string_view json, std::string& id) {
    std::string numbered(json);
    const Result<JsonValue> zumlet = json::parse(json);
    if (zumlet && !text::trim(json::get(*zumlet, "id").text()).empty()) return numbered;
    const auto is_taken = [&] {
        const Result<std::string> stored = file::read(folder / (id + ".json"));
        return stored && *stored != numbered; // the same text came before, and its claim got lost
    };
    constexpr size_t MAX_BASE = 26; // an id is cut to 32 bytes when it is read
    const std::string base = cart::slug(std::string_view(id).substr(0, MAX_BASE));
    for (uint32_t n = 2; is_taken(); ++n) {
        id = text::format("{}-{}", base, n);
        numbered = json_text::set_key(json, "id", id);
    }
    return numbered;
}

} // namespace

Result<SavedCreation> save_finished_cart(const fs::path& carts_dir, std::string_view json) {
    std::string title = TRY(cart::load_cart(json)).title;
    std::string name = free_name(carts_dir, title);
    (void)TRY(cart_store::save_file(carts_dir, name, json));
    std::string message = text::format("Saved to carts/{}.json", name);
    return SavedCreation{std::move(name), std::move(title), std::move(message)};
}

Result<SavedCreation> save_finished_loop(const fs::path& zumlet_dir, std::string_view json) {
    CartRecord zumlet = TRY(cart::load_zumlet(json));
    const std::string numbered = number_loop(zumlet_dir, json, zumlet.id);
    TRY(store_loop_file(zumlet_dir, zumlet.id, numbered));
    return SavedCreation{std::move(zumlet.id), std::move(zumlet.title), {}};
}

// --- The result of the Studio's own request, by its kind ---

namespace {

bool is_remix(const CreationIdea& idea) { return idea.change_target && idea.is_remix; }

std::string mark_origin(const CreationIdea& idea, std::string json) {
    if (is_remix(idea)) {
        const Result<JsonValue> origin = json::parse(idea.change_target->json);
        const std::string_view share_id = origin ? json::get(*origin, "share_id").text() : "";
        json = json_text::mark_as_remix(json, idea.change_target->title, share_id);
    }
    if (idea.trace_id.empty()) return json;
    return json_text::set_key(json, "trace_id", idea.trace_id);
}

// A change replaces the player's own game; everything else is a new one.
Result<SavedCreation> store_game(const StudioState& studio, std::string_view json) {
    const std::optional<CreationEntry>& target = studio.idea.change_target;
    if (!target || !target->id || studio.idea.is_remix) return save_finished_cart(studio.carts_dir, json);
    const std::string& id = *target->id;
    (void)TRY(cart_store::save_file(studio.carts_dir, id, json));
    return SavedCreation{id, {}, text::format("Updated carts/{}.json · old version in carts/.history", id)};
}

Result<> finish_game(StudioState& studio, std::string result) {
    std::string json = mark_origin(studio.idea, std::move(result));
    // Read before it is stored: a broken text must not take the place of the player's game.
    auto record = std::make_unique<CartRecord>(TRY(cart::load_cart(json)));
    SavedCreation saved = TRY(store_game(studio, json));
    // An upload of the game as it was before would put that back.
    if (studio.editor && studio.editor->id == saved.name) studio.editor.reset();
    record->id = saved.name;
    studio.work.saved_title = record->title;
    studio.work.finished = CreationEntry{record->title, {}, std::move(json), std::move(saved.name)};
    studio.notice = std::move(saved.message);
    studio.screen = StudioScreen::Done;
    studio.work.pending_exit = StudioExit{.kind = StudioExit::Kind::PlayCart, .cart = std::move(record), .id = {}};
    return {};
}

Result<> finish_zumlet(StudioState& studio, std::string json) {
    if (studio.zumlet_dir.empty()) return fail("Zumlets are only available on desktop, web, and Android");
    if (is_remix(studio.idea)) json = remix_as_copy(json, *studio.idea.change_target);
    SavedCreation saved = TRY(save_finished_loop(studio.zumlet_dir, json));
    studio.work.saved_title = std::move(saved.title);
    studio.notice = "Saved to Zumlets. Press A to see it.";
    studio.screen = StudioScreen::Done;
    studio.work.pending_exit = StudioExit{
        .kind = StudioExit::Kind::OpenSaved, .cart = {}, .id = std::move(saved.name), .open = true};
    return {};
}

// The Working screen stays until the thread has painted the pack.
Result<> paint_theme(StudioState& studio, std::string json) {
    ThemeDef theme = TRY(theme::theme_from_ai_cart(json));
    studio.work.title = text::format("Painting \"{}\" with the pellago engine", theme.title);
    auto [sender, receiver] = make_channel<ThemeApplyReply>();
    ThemeApplyJob job{std::move(theme), studio.theme_packs_dir, std::move(json), std::move(sender)};
    const bool paints =
        pixel_core::run_detached([job = std::move(job)]() mutable { theme::theme_apply_worker(std::move(job)); });
    if (!paints) return fail("failed to spawn thread");
    studio.work.theme_request.start(std::move(receiver));
    return {};
}

} // namespace

void apply_job_result(StudioState& studio, std::string json, Synth& synth) {
    using Finish = Result<> (*)(StudioState&, std::string);
    constexpr auto BY_KIND = table_by_kind<CreationKind::Theme, Finish>(
        {{CreationKind::Game, finish_game}, {CreationKind::Zumlet, finish_zumlet}, {CreationKind::Theme, paint_theme}});
    const Result<> finished = BY_KIND[static_cast<size_t>(studio.idea.kind)](studio, std::move(json));
    if (!finished) {
        studio.notice = finished.error();
        studio.screen = StudioScreen::Failed;
    }
    if (studio.screen == StudioScreen::Done) play_ready_chime(synth);
}

} // namespace studio
