#include "engine/game/freeze.h"

#include <algorithm>

Buttons through_freeze(const std::optional<Buttons>& frozen, const Buttons& buttons) {
    const auto held_then = [&](const NamedButton& named) {
        return frozen->held.*named.button == buttons.previous.*named.button;
    };
    const bool goes_on = frozen && std::ranges::all_of(BUTTON_NAMES, held_then);
    return {buttons.held, goes_on ? frozen->previous : buttons.previous, buttons.hasty};
}
