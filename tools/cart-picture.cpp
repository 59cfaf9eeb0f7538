// Plays a cart without a player and draws it, to look at.
//   scripts/build release cart-picture && build/release/cart-picture CART.json OUT.png [SECONDS]
#include "engine/base/file.h"
#include "engine/buttons.h"
#include "engine/cart/cart_game.h"
#include "engine/codec/png_enc.h"
#include "engine/render/render_context.h"
#include "engine/synth/synth.h"

#include <cstdio>
#include <cstdlib>
#include <memory>

namespace {

Result<> draw(const char* cart, const char* out, double seconds) {
    const std::string text = TRY(file::read_text(cart));
    const std::unique_ptr<CartGame> game = TRY(cart::game_from_json(text));
    const CameraParams camera = game->camera_params();
    const auto context = std::make_unique<RenderContext>(camera.centre_y_offset, camera.shadow_dx, camera.shadow_dy);
    Synth synth;
    game->reset(*context);
    for (double time = 0; time < seconds; time += 1 / 30.0) game->update(*context, {}, synth, 1 / 30.0F);
    game->render(*context);
    return file::write(out, png::encode_truecolor(FRAME_WIDTH, FRAME_HEIGHT, context->frame_colour, false));
}

} // namespace

int main(int argc, char** argv) {
    if (argc < 3) {
        std::fputs("cart-picture CART.json OUT.png [SECONDS]\n", stderr);
        return 2;
    }
    if (const Result<> drawn = draw(argv[1], argv[2], argc > 3 ? std::atof(argv[3]) : 1); !drawn) {
        std::fprintf(stderr, "cart-picture: %s\n", drawn.error().c_str());
        return 1;
    }
    return 0;
}
