// frames N [GAME...]: plays N frames of each game with written buttons, and prints a digest of its pictures. Two builds
// that print the same digests draw the same games. A game is a cart's file or the id of a built-in game or loop;
// without any, all of these are played. Without arguments their ids are printed.
#include "app/carts/catalogue.h"
#include "engine/base/file.h"
#include "engine/cart/cart_game.h"
#include "engine/cart/read/load.h"
#include "engine/render/render_context.h"
#include "engine/synth/synth.h"

#include <cstdio>
#include <cstdlib>

#include <unistd.h>

namespace {

catalogue::Games built_in_games() {
    catalogue::Games games = catalogue::load_games();
    for (const std::string_view loop : carts::ZUMLETS) {
        games.push_back(std::make_unique<CartGame>(cart::load_zumlet(loop).value()));
    }
    return games;
}

Result<std::unique_ptr<Game>> find_game(std::string_view name) {
    for (std::unique_ptr<Game>& game : built_in_games()) {
        if (game->id() == name) return std::move(game);
    }
    return TRY(cart::game_from_json(TRY(file::read_text(name))));
}

Buttons buttons_at(int frame, const Buttons& last) {
    const int way = frame / 60 % 4;
    const int shoulder = frame % 50 == 45 ? frame / 50 % 4 : -1; // they change the light or turn the view
    return {{.up = way == 3,
             .down = way == 1,
             .left = way == 2,
             .right = way == 0,
             .a = frame % 24 < 4,
             .l1 = shoulder == 2,
             .r1 = shoulder == 0,
             .l2 = shoulder == 3,
             .r2 = shoulder == 1},
            last.held};
}

// count-frames counts what runs between two calls of getppid: the bake first, then every frame.
uint64_t play(Game& game, int frames) {
    RenderContext context(0, 1.3F, -0.12F);
    Synth synth;
    getppid();
    game.reset(context);
    getppid();
    Buttons buttons;
    uint64_t digest = 0;
    for (int frame = 0; frame < frames; ++frame) {
        buttons = buttons_at(frame, buttons);
        getppid();
        game.update(context, buttons, synth, 1 / 30.0F);
        game.render(context);
        getppid();
        for (size_t i = 0; i < FRAME_PIXELS; ++i) digest = (digest ^ context.frame_colour[i]) * 1099511628211U;
    }
    return digest;
}

} // namespace

int main(int argc, char** argv) {
    if (argc == 1) {
        for (const std::unique_ptr<Game>& game : built_in_games()) std::puts(game->id().c_str());
        return 0;
    }
    catalogue::Games games;
    if (argc == 2) games = built_in_games();
    for (int i = 2; i < argc; ++i) {
        Result<std::unique_ptr<Game>> game = find_game(argv[i]);
        if (!game) {
            std::fprintf(stderr, "%s: %s\n", argv[i], game.error().c_str());
            return 1;
        }
        games.push_back(std::move(*game));
    }
    for (const std::unique_ptr<Game>& game : games) {
        const uint64_t digest = play(*game, std::atoi(argv[1]));
        std::printf("%016llx %s\n", static_cast<unsigned long long>(digest), game->title().c_str());
    }
}
