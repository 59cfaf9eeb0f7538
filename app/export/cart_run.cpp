#include "app/export/cart_run.h"

#include "engine/ui/colours.h"

#include <array>

namespace {

constexpr uint32_t SAMPLES = synth::SAMPLE_RATE / 60 * 2; // a step's sound, left and right

RenderContext make_context(const CameraParams& camera) {
    return RenderContext(camera.centre_y_offset, camera.shadow_dx, camera.shadow_dy);
}

} // namespace

CartRun::CartRun(std::unique_ptr<CartGame> cart) : game(std::move(cart)), context(make_context(game->camera_params())) {
    context.set_clear_colour(ui::PAPERS.front().colour);
    game->memory.clear(); // the game's script ran when it was made, and runs again now
    game->reset(context);
}

void CartRun::step(const HeldButtons& held) {
    buttons = {held, buttons.held};
    game->update(context, buttons, synth, 1 / 60.0F);
    // Nobody hears it, but what has sounded makes room for what comes.
    std::array<int16_t, SAMPLES> samples;
    synth.render(samples.data(), SAMPLES);
}

const Canvas& CartRun::draw() {
    game->render(context);
    return context.frame_colour;
}

HeldButtons intro_buttons(uint32_t step) {
    HeldButtons held;
    held.a = step >= 30 && step < PLAY_STEP && (step & 6) == 0;
    held.b = step == 60 || step == 61;
    return held;
}
