// frames N [CART...]: plays N frames of each cart, or of all built-in games, with written buttons, and prints a digest of
// their pictures. Two builds that print the same digests draw the same games.
#include "app/carts/catalogue.h"
#include "engine/base/file.h"
#include "engine/cart/cart_game.h"
#include "engine/cart/read/load.h"
#include "engine/synth/synth.h"

#include <cstdio>
#include <cstdlib>

#include <unistd.h>

namespace {

Buttons buttons_at(int frame, const Buttons& last) {
    const int way = frame / 60 % 4;
    return {{.up = way == 3, .down = way == 1, .left = way == 2, .right = way == 0, .a = frame % 24 < 4}, last.held};
}

uint64_t play(Game& game, int frames) {
    RenderContext context(0, 1.3F, -0.12F);
    Synth synth;
    game.reset(context);
    Buttons buttons;
    uint64_t digest = 0;
    for (int frame = 0; frame < frames; ++frame) {
        buttons = buttons_at(frame, buttons);
        getppid(); // count-frames counts what runs between two of these
        game.update(context, buttons, synth, 1 / 30.0F);
        game.render(context);
        getppid();
        for (size_t i = 0; i < FRAME_PIXELS; ++i) digest = (digest ^ context.frame_colour[i]) * 1099511628211U;
    }
    return digest;
}

} // namespace

int main(int argc, char** argv) {
    if (argc < 2) {
        std::fputs("frames N [CART...]\n", stderr);
        return 2;
    }
    catalogue::Games games;
    if (argc == 2) games = catalogue::load_games();
    for (int i = 2; i < argc; ++i) {
        const Result<std::string> text = file::read_text(argv[i]);
        Result<CartRecord> record = text ? cart::load_cart(*text) : std::unexpected(text.error());
        if (!record) {
            std::fprintf(stderr, "%s: %s\n", argv[i], record.error().c_str());
            return 1;
        }
        games.push_back(std::make_unique<CartGame>(std::move(*record)));
    }
    for (const std::unique_ptr<Game>& game : games) {
        const uint64_t digest = play(*game, std::atoi(argv[1]));
        std::printf("%016llx %s\n", static_cast<unsigned long long>(digest), std::string(game->title()).c_str());
    }
}
