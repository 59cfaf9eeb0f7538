#include "engine/cart/modes/modes.h"

namespace modes {

namespace {

// Cards, or how a run or a match ended.
bool has_panel(const CartGame& game) {
    const bool over = game.outcome() != Outcome::Playing;
    return game.phase == CartPhase::Draft ||
           (over && (game.record.wave_mode == WaveMode::survivor || game.record.has_scoreboard()));
}

} // namespace

std::vector<Popup> words_over(const CartGame& game) {
    if (!game.shows_words || has_panel(game)) return {};
    std::vector<Popup> words(game.popups.rbegin(), game.popups.rend());
    if (game.tactics || game.outcome() != Outcome::Playing) return words;
    switch (game.record.mode) {
    case CartMode::plain: add_door_words(game, words); break;
    case CartMode::boat:
        add_courier_words(game, words);
        add_door_words(game, words);
        break;
    case CartMode::heist: add_heist_words(game, words); break;
    case CartMode::cricket: add_cricket_words(game, words); break;
    }
    return words;
}

std::optional<StatusSign> sign_of(const CartGame& game) {
    if (game.record.mode == CartMode::heist) return heist_sign(game);
    if (game.interior_state.inside_room) return room_sign(game); // also in place of a courier's chapter
    if (game.record.mode == CartMode::boat) return courier_sign(game);
    return std::nullopt;
}

} // namespace modes
