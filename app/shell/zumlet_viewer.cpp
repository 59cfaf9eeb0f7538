#include "app/shell/zumlet_viewer.h"

#include "app/carts/carts.h"
#include "app/carts/catalogue.h"
#include "app/menus/menu_sounds.h"
#include "app/share/card.h"
#include "app/share/post.h"
#include "engine/base/file.h"
#include "engine/base/text.h"
#include "engine/cart/read/load.h"
#include "engine/record/fields.h"
#include "engine/scene/scene.h"
#include "engine/ui/text_fit.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <system_error>
#include <thread>

namespace fs = std::filesystem;

namespace {

constexpr MenuSound CLICK{ToneWave::Triangle, 420, 560, 0.05F, 0.08F};
constexpr MenuSound SHARE{ToneWave::Triangle, 540, 740, 0.05F, 0.08F};

std::vector<fs::path> stored_loops(const fs::path& folder) {
    std::vector<fs::path> paths;
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        if (entry->path().extension() == ".json") paths.push_back(entry->path());
    }
    std::ranges::sort(paths);
    return paths;
}

Result<CartRecord> load_stored_loop(const fs::path& path) {
    CartRecord record = TRY(cart::load_zumlet(TRY(file::read_text(path))));
    const std::string name = path.stem().string();
    if (name.starts_with(catalogue::shared_id("")) && text::is_utf8(name)) record.id = name;
    return record;
}

void log_line(std::string_view line) { std::fputs(text::format("[zumlets] {}\n", line).c_str(), stderr); }

std::optional<std::string> tag_text(uint32_t choice) {
    return share_card::footer_lines(zumlet::TAG_CHOICES[choice], "");
}

// Why a scene can't be seen: in its place stands what the console makes up for a cart without one. Or why it isn't
// whole, for its script has failed in some frame.
std::string scene_complaint(const ZumletViewer& viewer) {
    if (!viewer.game) return "";
    const CartGame& game = *viewer.game;
    std::string error = game.record.scene_error;
    if (error.empty() && game.scene) error = game.scene->last_error.value_or("");
    if (error.empty()) return "";
    constexpr size_t LINE = 55; // characters
    return text::ellipsize_within("Scene error: " + error, LINE);
}

// --- Exports ---

// The host reports on a file that it takes; what it leaves stays in the folder for the player.
void finish_export(ZumletViewer& viewer, FinishedExport done) {
    const std::string_view type = done.name.ends_with(".gif") ? "image/gif" : "image/png";
    const bool taken = viewer.job_kind == ExportKind::HostPicture
                           ? viewer.host->take_host_picture(done.path)
                           : viewer.host->share_file(done.path, done.name, type);
    if (taken) {
        viewer.status = "Saving..";
        viewer.pending = std::move(done.path);
    } else {
        viewer.status = text::format("Saved {}", done.name);
        viewer.pending.reset();
    }
}

void poll_job(ZumletViewer& viewer) {
    if (!viewer.job) return;
    std::optional<ExportResult> result = viewer.job->poll();
    if (!result && !viewer.job->closed()) return;
    viewer.job.reset();
    viewer.idle = 0; // the player has yet to read how it ended
    if (!result) {
        viewer.status = "Rendering stopped";
    } else if (!*result) {
        viewer.status = text::format("Failed: {}", result->error());
    } else {
        finish_export(viewer, std::move(**result));
    }
}

void poll_host(ZumletViewer& viewer) {
    const std::optional<Result<std::string>> report = viewer.host->poll_share();
    if (!report) return;
    viewer.idle = 0;
    viewer.status = *report ? **report : text::format("Failed: {}", report->error());
    if (!viewer.pending) return;
    (void)file::remove(*viewer.pending);
    viewer.pending.reset();
}

// The file is called after the title. Where other scenes would get the same name, the id takes its place, or their
// pictures would replace each other.
void name_apart(CartRecord& loop, const std::vector<CartRecord>& all) {
    const auto name = [](const CartRecord& other) { return cart::slug(other.title); };
    if (std::ranges::count(all, name(loop), name) > 1) loop.title = loop.id;
}

bool is_exporting(const ZumletViewer& viewer) { return viewer.job || viewer.pending; }

// --- Buttons ---

void choose_next_tag(ZumletViewer& viewer) {
    viewer.tag_choice = (viewer.tag_choice + 1) % zumlet::TAG_CHOICES.size();
    const std::optional<std::string> tag = tag_text(viewer.tag_choice);
    const std::string_view label = SHARE_TAGS[zumlet::TAG_CHOICES[viewer.tag_choice]];
    viewer.status = tag ? text::format("Tag: {}", *tag) : text::format("{}: saved loops carry no tag", label);
}

void share_link(ZumletViewer& viewer, Synth& synth) {
    if (viewer.selected >= viewer.loops.size()) return;
    const CartRecord& loop = viewer.loops[viewer.selected];
    const std::optional<std::string> link = zumlet::play_link(loop.id);
    if (!link) return;
    const std::string text = text::format("{} — Zumlet on Keplow: {}", loop.title, *link);
    viewer.status = viewer.host->share_text(loop.title, text) ? "Share link ready!" : *link;
    menu_sounds::play(synth, SHARE);
}

std::optional<ExportKind> wanted_export(const ZumletViewer& viewer, const Buttons& buttons) {
    if (buttons.pressed(&HeldButtons::a)) return ExportKind::Picture;
    if (buttons.pressed(&HeldButtons::x)) return ExportKind::Loop;
    if (buttons.pressed(&HeldButtons::y) && viewer.host->offers_host_picture()) return ExportKind::HostPicture;
    return std::nullopt;
}

} // namespace

// --- The list ---

void ZumletViewer::load_loops() {
    loops.clear();
    for (const std::string_view text : carts::ZUMLETS) {
        if (Result<CartRecord> loop = cart::load_zumlet(text)) loops.push_back(std::move(*loop));
    }
    for (const fs::path& path : stored_loops(folder)) {
        Result<CartRecord> loop = load_stored_loop(path);
        if (!loop) {
            log_line(text::format("skip {}: {}", path.string(), loop.error()));
            continue;
        }
        const bool downloaded = !catalogue::play_code(loop->id).empty(); // it may be one of the program's own
        const size_t before = loops.size();
        const uint32_t place = add_or_replace(std::move(*loop));
        if (loops.size() == before && !downloaded) {
            log_line(text::format("{} replaces another with the id {}", path.string(), loops[place].id));
        }
    }
    if (!loops.empty()) selected = std::min(selected, static_cast<uint32_t>(loops.size() - 1));
}

void ZumletViewer::load_selected(RenderContext& context) {
    idle = 0;
    status.clear();
    if (selected >= loops.size()) return;
    game.emplace(loops[selected]);
    game->reset(context);
    for (int step = 0; step < 6; ++step) game->advance_and_render(context, 0.05F);
    status = scene_complaint(*this);
}

uint32_t ZumletViewer::add_or_replace(CartRecord record) {
    record.id = zumlet::canonical_id(record.id);
    const auto place = std::ranges::find(loops, record.id, &CartRecord::id);
    const auto index = static_cast<uint32_t>(place - loops.begin());
    if (place == loops.end()) {
        loops.push_back(std::move(record));
    } else {
        *place = std::move(record);
    }
    return index;
}

void ZumletViewer::select_by_id(std::string_view id) {
    const auto place = std::ranges::find(loops, zumlet::canonical_id(id), &CartRecord::id);
    if (place != loops.end()) selected = static_cast<uint32_t>(place - loops.begin());
}

// --- A frame ---

bool ZumletViewer::update(RenderContext& context, const Buttons& buttons, Synth& synth, float dt) {
    if (game) game->advance_and_render(context, std::fmin(dt, 0.05F));
    poll_job(*this);
    poll_host(*this);

    const auto is_held = [&](const NamedButton& named) { return buttons.held.*named.button; };
    idle = std::ranges::any_of(BUTTON_NAMES, is_held) ? 0 : idle + dt;
    if ((idle > 4 || status.empty()) && !is_exporting(*this)) status = scene_complaint(*this);

    const auto pressed = [&](Button button) { return buttons.pressed(button); };
    if (pressed(&HeldButtons::b)) return true;

    const auto count = static_cast<uint32_t>(std::max<size_t>(loops.size(), 1));
    uint32_t step = 0;
    if (pressed(&HeldButtons::left) || pressed(&HeldButtons::l1)) {
        step = count - 1;
    } else if (pressed(&HeldButtons::right) || pressed(&HeldButtons::r1)) {
        step = 1;
    }

    if (pressed(&HeldButtons::select)) {
        choose_next_tag(*this);
        menu_sounds::play(synth, CLICK);
    } else if (pressed(&HeldButtons::start)) {
        share_link(*this, synth);
    } else if (step != 0) {
        selected = (selected + step) % count;
        load_selected(context);
        menu_sounds::play(synth, CLICK);
    } else if (!is_exporting(*this)) {
        if (const std::optional<ExportKind> kind = wanted_export(*this, buttons)) {
            zumlet::start_export(*this, *kind);
            menu_sounds::play(synth, menu_sounds::CONFIRM);
        }
    }
    return false;
}

namespace zumlet {

bool start_export(ZumletViewer& viewer, ExportKind kind) {
    if (viewer.selected >= viewer.loops.size()) return false;
    if (std::string complaint = scene_complaint(viewer); !complaint.empty()) {
        viewer.status = std::move(complaint);
        return false;
    }
    ExportJob job{viewer.loops[viewer.selected], kind, viewer.host->screen_size(), std::nullopt,
                  viewer.folder / "out"};
    name_apart(job.record, viewer.loops);
    if (kind != ExportKind::HostPicture) job.tag = tag_text(viewer.tag_choice);
    auto [sender, receiver] = make_channel<ExportResult>();
    try {
        std::thread(export_worker, std::move(job), std::move(sender)).detach();
    } catch (const std::system_error& error) {
        viewer.status = text::format("Failed: {}", error.code().message());
        return true;
    }
    viewer.status = kind == ExportKind::Loop ? "Rendering the Zumlet.." : "Rendering..";
    viewer.job = std::move(receiver);
    viewer.job_kind = kind;
    return true;
}

std::string canonical_id(std::string_view id) {
    for (const app::LoopCode& loop : app::BUILTIN_LOOP_CODES) {
        if (catalogue::play_code(id) == loop.code) return std::string(loop.id);
    }
    return std::string(id);
}

std::optional<std::string> play_link(std::string_view id) {
    const std::string name = canonical_id(id);
    const auto builtin = std::ranges::find(app::BUILTIN_LOOP_CODES, name, &app::LoopCode::id);
    if (builtin != app::BUILTIN_LOOP_CODES.end()) return share_post::play_link(builtin->code);
    const std::string_view play_code = catalogue::play_code(name);
    return play_code.empty() ? std::nullopt : std::optional(share_post::play_link(play_code));
}

} // namespace zumlet

void app::write_export_file(ZumletViewer& viewer, std::string_view bytes, std::string_view name,
                            std::string_view mime_type) {
    const fs::path path = viewer.folder / "out" / name;
    const bool written = file::create_folders(path.parent_path()) && file::write(path, bytes);
    if (written) viewer.host->share_file(path, name, mime_type);
}
