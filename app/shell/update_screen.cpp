#include "app/shell/launch.h"
#include "app/shell/screens.h"
#include "app/shell/text.h"
#include "app/update/boot.h"
#include "app/update/check.h"
#include "app/update/download.h"
#include "app/update/releases.h"
#include "engine/ui/buttons.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"
#include "version.h"

#include <algorithm>
#include <utility>

namespace app {
namespace {

using State = OtaStatus::State;

// --- Each step ---

constexpr float TRIAL_SECONDS = 8;

// An update that is there and was not skipped, or that the last one had to be taken back.
bool has_news(const OtaHandle& ota) {
    const OtaStatus status = ota::status_snapshot(*ota.shared);
    if (status.state == State::Available) return status.manifest.version != ota.skipped;
    return ota.rolled_back.has_value();
}

void announce_update(App& app) {
    OtaHandle& ota = *app.ota;
    if (app.mode != AppMode::Home || is_covered(app) || ota.announce_done || !has_news(ota)) return;
    ota.update_screen_open = ota.update_announced = ota.announce_done = true;
    ota.announced_at = ota.trial_clock;
}

} // namespace

void watch_updates(App& app, float dt) {
    app.ota->trial_clock += dt;
    if (app.ota->trial_clock >= TRIAL_SECONDS) ota::confirm_trial_boot(*app.ota);
    announce_update(app);
}

// --- Buttons ---

namespace {

// When the game that is played loses something, the player has to ask twice.
void restart_into_update(App& app) {
    const std::string_view question = app.mode == AppMode::Playing ? save_before(app, PauseAction::Quit) : "";
    const bool asked = !std::exchange(app.restart_question, question).empty();
    if (!question.empty() && !asked) return;
    ota::confirm_trial_boot(*app.ota);
    ota::request_restart(*app.ota);
    app.quit = true;
}

} // namespace

void update_update_screen(App& app, const Buttons& buttons) {
    OtaHandle& ota = *app.ota;
    if (buttons.pressed(&HeldButtons::b)) {
        ota.update_screen_open = false;
        app.restart_question = {};
        ota.rolled_back.reset();
        return;
    }
    const bool asks = !app.restart_question.empty();
    const auto chosen = [&](Button button) { return asks ? buttons.answers(button) : buttons.pressed(button); };
    if (!chosen(&HeldButtons::a) && !chosen(&HeldButtons::start)) return;
    constexpr float UNSEEN = 1; // seconds in which a press was meant for the menu below
    if (ota.update_announced && ota.trial_clock - ota.announced_at < UNSEEN) return;

    const OtaStatus status = ota::status_snapshot(*ota.shared);
    switch (status.state) {
    case State::Idle:
    case State::UpToDate:
    case State::CheckFailed:
    case State::Failed:
        ota.rolled_back.reset();
        return ota::start_check(ota);
    case State::Available: return ota::start_download(ota, status.manifest);
    case State::Staged: return restart_into_update(app);
    case State::Checking:
    case State::Downloading:
    case State::Installing: return;
    }
}

// --- Picture ---

namespace {

constexpr uint32_t NOTICE_RED = 0xFF283AAA;
constexpr size_t MAX_LINES = 8;
constexpr size_t MAX_NOTE_LINES = 4;

struct Line {
    std::string text;
    uint32_t colour;
};

// What the screen tells, and what its two buttons do. Without a word A does nothing.
struct Page {
    std::vector<Line> lines;
    std::string_view a = "";
    std::string_view b = "Close";
};

double megabytes(uint64_t bytes) { return static_cast<double>(bytes) / 1'048'576; }

void add_wrapped(std::vector<Line>& lines, std::string_view text, size_t max_lines = MAX_LINES) {
    for (std::string& line : wrap_text(text)) {
        if (max_lines-- == 0) return;
        lines.push_back({std::move(line), ui::GREY});
    }
}

Page available_page(const UpdateManifest& manifest, bool announced) {
    Page page{.lines = {{text::format("Version {} is here ({:.1} MB).", manifest.version, megabytes(manifest.size)),
                         ui::INK}},
              .a = "Update now",
              .b = announced ? "Later" : "Close"};
    add_wrapped(page.lines, manifest.notes, MAX_NOTE_LINES);
    page.lines.push_back({"Your games and saves stay as they are.", ui::BLUE});
    return page;
}

Page downloading_page(const OtaStatus& status) {
    const UpdateManifest& manifest = status.manifest;
    return {.lines = {{text::format("Downloading version {}..", manifest.version), ui::INK},
                      {text::format("{:.1} of {:.1} MB", megabytes(status.bytes), megabytes(manifest.size)), ui::GREY},
                      {"You can keep playing; it carries on.", ui::GREY}},
            .b = "Hide"};
}

Page check_failed_page(std::string_view error) {
    Page page{.lines = {{"Can't reach the update server.", ui::INK}, {"Turn on Wi-Fi and try again.", ui::GREY}},
              .a = "Try again"};
    add_wrapped(page.lines, error, 3);
    return page;
}

Page failed_page(std::string_view error) {
    Page page{.lines = {{"The update didn't work:", ui::INK}}, .a = "Try again"};
    add_wrapped(page.lines, error);
    page.lines.push_back({"Nothing was changed.", ui::GREY});
    return page;
}

Page page_for(const OtaStatus& status, bool announced) {
    switch (status.state) {
    case State::Idle:
    case State::Checking: return {.lines = {{"Checking for updates..", ui::INK}}};
    case State::UpToDate: return {.lines = {{"You have the newest version.", ui::INK}}, .a = "Check again"};
    case State::CheckFailed:
        return status.text == ota::CANT_WRITE ? failed_page(status.text) : check_failed_page(status.text);
    case State::Available: return available_page(status.manifest, announced);
    case State::Downloading: return downloading_page(status);
    case State::Installing:
        return {.lines = {{text::format("Checking and unpacking {}..", status.manifest.version), ui::INK}},
                .b = "Hide"};
    case State::Staged:
        return {.lines = {{text::format("Version {} is ready.", status.text), ui::INK},
                          {"Restart Keplow to finish. If it doesn't", ui::GREY},
                          {"start, the old version comes back by itself.", ui::GREY}},
                .a = "Restart now",
                .b = "Later"};
    case State::Failed: return failed_page(status.text);
    }
    return {};
}

void add_rollback_notice(std::vector<Line>& lines, std::string_view version) {
    const Line notice[]{{text::format("Version {} didn't start, so Keplow", version), NOTICE_RED},
                        {"went back to " KEPLOW_VERSION ". Your saves are safe.", NOTICE_RED}};
    lines.insert(lines.begin(), std::begin(notice), std::end(notice));
}

void draw_progress(Canvas& canvas, const OtaStatus& status) {
    constexpr int LEFT = 42, TOP = 192, WIDTH = 276, HEIGHT = 7;
    const uint64_t total = std::max<uint64_t>(status.manifest.size, 1);
    const auto done = static_cast<int>(WIDTH * std::min(status.bytes, total) / total);
    ui::fill_rect(canvas, LEFT, TOP, WIDTH, HEIGHT, 0xFFC4D0D6);
    ui::fill_rect(canvas, LEFT, TOP, done, HEIGHT, ui::BLUE);
    ui::draw_rect_outline(canvas, LEFT, TOP, WIDTH, HEIGHT, ui::INK);
}

void draw_buttons(Canvas& canvas, const Page& page) {
    int x = 42;
    if (!page.a.empty()) {
        ui::draw_button_glyph(canvas, x, 211, U'A');
        font::draw_text(canvas, x + 14, 212, page.a, ui::GREY);
        x = 6 * static_cast<int>(page.a.size()) + 71;
    }
    ui::draw_button_glyph(canvas, x, 211, U'B');
    font::draw_text(canvas, x + 14, 212, page.b, ui::GREY);
}

} // namespace

void draw_update_screen(App& app) {
    const OtaHandle& ota = *app.ota;
    const OtaStatus status = ota::status_snapshot(*ota.shared);
    Page page = page_for(status, ota.update_announced);
    if (ota.rolled_back) add_rollback_notice(page.lines, *ota.rolled_back);
    if (!app.restart_question.empty()) page.lines.push_back({std::string(app.restart_question), NOTICE_RED});

    Canvas& canvas = app.ctx.frame_colour;
    ui::tint_frame(canvas);
    ui::draw_panel(canvas, 30, 52, 300, 176, 3, 2, ui::PANEL);
    ui::draw_bold_text(canvas, 42, 62, "KEPLOW UPDATE", ui::INK);
    ui::draw_right_text(canvas, 319, 63, "This handheld: v" KEPLOW_VERSION, ui::GREY);
    for (size_t i = 0; i < std::min(page.lines.size(), MAX_LINES); ++i) {
        font::draw_text(canvas, 42, 84 + 14 * static_cast<int>(i), page.lines[i].text, page.lines[i].colour);
    }
    if (status.state == State::Downloading) draw_progress(canvas, status);
    draw_buttons(canvas, page);
}

// --- On the settings page ---

std::string update_summary(const App& app) {
    if (!app.ota) return "";
    const OtaStatus status = ota::status_snapshot(*app.ota->shared);
    const UpdateManifest& manifest = status.manifest;
    constexpr std::string_view UPDATED = "v" KEPLOW_VERSION " · Updated";
    switch (status.state) {
    case State::Idle: return std::string(app.ota->updated ? UPDATED : "v" KEPLOW_VERSION);
    case State::Checking: return "Checking..";
    case State::UpToDate: return std::string(app.ota->updated ? UPDATED : "v" KEPLOW_VERSION " · Up to date");
    case State::CheckFailed: return "v" KEPLOW_VERSION " · Offline";
    case State::Available: return text::format("v{} available", manifest.version);
    case State::Downloading: {
        const uint64_t total = std::max<uint64_t>(manifest.size, 1);
        return text::format("Downloading {}%", std::min<uint64_t>(100, 100 * status.bytes / total));
    }
    case State::Installing: return "Installing..";
    case State::Staged: return text::format("v{} · Restart", status.text);
    case State::Failed: return "Update failed";
    }
    return "";
}

} // namespace app
