#include "engine/cart/modes/modes.h"

namespace modes {

std::vector<Popup> words_over(const CartGame& game) {
    if (!game.shows_words) return {};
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

} // namespace modes
