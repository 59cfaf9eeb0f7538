#include "app/export/thumb.h"

#include "app/export/cart_run.h"

#include <algorithm>

namespace thumb {

namespace {

constexpr uint32_t WARM_UP_STEPS = 150;
constexpr size_t MAX_GAPS = 3;

// Walks about.
HeldButtons warm_up_buttons(uint32_t step) {
    if (step < PLAY_STEP) return intro_buttons(step);
    HeldButtons held;
    held.a = step % 30 < 2;
    held.right = step % 50 < 34;
    held.up = step >= 100 && step % 50 >= 40;
    return held;
}

} // namespace

Result<std::vector<Canvas>> render_cart_frames(std::string_view json, std::span<const uint32_t> gaps) {
    CartRun run(TRY(cart::game_from_json(json)));
    for (uint32_t step = 0; step < WARM_UP_STEPS; ++step) run.step(warm_up_buttons(step));
    std::vector<Canvas> frames{run.draw()};
    for (const uint32_t gap : gaps.first(std::min(gaps.size(), MAX_GAPS))) {
        for (uint32_t step = 0; step < gap; ++step) run.step({});
        frames.push_back(run.draw());
    }
    return frames;
}

Result<Canvas> render_cart_thumbnail(std::string_view json) { return std::move(TRY(render_cart_frames(json, {}))[0]); }

} // namespace thumb
