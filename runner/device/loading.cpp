#include "runner/device/loading.h"

#include "engine/render/load_progress.h"
#include "engine/ui/colours.h"

namespace runner {

namespace {

// A game that starts has a look already; else the variant decides on both parts of it.
LoadingLook loading_look(uint32_t variant) {
    const int32_t chosen = LOADING_STYLE;
    const uint32_t look = chosen == -1 ? variant | variant << 2 : static_cast<uint32_t>(chosen);
    return {static_cast<SignStyle>(look & 3), look >> 2};
}

void show(DisplayMailbox& mailbox, uint32_t variant, float seconds, std::optional<float> progress) {
    Canvas frame(ui::PAPERS.front().colour);
    logo::draw_loading_screen(frame, loading_look(variant), seconds, progress);
    miyoo::present_frame(mailbox, frame, true);
}

} // namespace

void show_first_loading_frame(DisplayMailbox& mailbox) { show(mailbox, logo::next_variant(), 0, std::nullopt); }

void install_loading_hook(DisplayMailbox& mailbox) {
    install_load_progress_hook([hook = LoadingHook{mailbox}](float progress) mutable {
        draw_loading_frame(hook, progress);
    });
}

void draw_loading_frame(LoadingHook& hook, float progress) {
    if (std::this_thread::get_id() != hook.thread) return;
    if (progress < hook.last_progress) hook.variant = logo::next_variant(); // another bake has begun
    hook.last_progress = progress;
    const std::chrono::duration<float> running = std::chrono::steady_clock::now() - hook.start;
    show(hook.mailbox, hook.variant, running.count(), progress);
}

} // namespace runner
