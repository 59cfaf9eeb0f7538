#include "runner/capture.h"

#include "app/export/cart_run.h"
#include "app/export/thumb.h"
#include "app/menus/rules.h"
#include "engine/codec/png_enc.h"
#include "runner/tools.h"

namespace runner {

namespace {

struct Move {
    HeldButtons held;
    uint32_t frames = 0;
};

Result<Move> read_move(std::string_view word) {
    const size_t colon = word.find(':');
    if (colon == word.npos) return fail("bad move '{}'", word);
    const std::optional<uint32_t> frames = read_count(word.substr(colon + 1));
    if (!frames) return fail("bad frame count in '{}'", word);
    const std::string_view keys = word.substr(0, colon);
    const HeldButtons held{
        .up = keys.contains('u'),
        .down = keys.contains('d'),
        .left = keys.contains('l'),
        .right = keys.contains('r'),
        .a = keys.contains('a'),
        .b = keys.contains('b'),
    };
    return Move{held, *frames};
}

// A and B are pressed once, directions are held.
void play(CartRun& run, Move move) {
    for (uint32_t frame = 0; frame < move.frames; ++frame) {
        run.step(move.held);
        move.held.a = move.held.b = false;
    }
}

Shot take_shot(CartRun& run) {
    run.draw();
    ui::draw_rules_overlay(run.context, *run.game, true);
    return {run.context.frame_colour, run.game->status_line().footer};
}

} // namespace

Result<std::string> render_thumb(std::string_view json) {
    return png::encode(FRAME_WIDTH, FRAME_HEIGHT, TRY(thumb::render_cart_thumbnail(json)));
}

Result<std::vector<Shot>> play_moves(std::string_view json, std::string_view moves) {
    CartRun run(TRY(cart::game_from_json(json)));
    std::vector<Shot> shots;
    for (const std::string_view word : text::words(moves)) {
        if (word == "shot") {
            shots.push_back(take_shot(run));
        } else {
            play(run, TRY(read_move(word)));
        }
    }
    return shots;
}

Receiver<CreationReply> ai_edit_cart(std::string_view, std::optional<std::string_view>) {
    return server::ready_reply<CreationReply>(std::unexpected(std::string(CREATE_ELSEWHERE)));
}

} // namespace runner
