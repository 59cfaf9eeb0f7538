// What stands over every frame of a running game: its status, its footer or who speaks, and on request its rules.
#pragma once

#include "engine/game/game.h"

#include <span>
#include <string>
#include <string_view>

namespace ui {

void draw_rules_overlay(Canvas& canvas, std::string_view title, std::span<const std::string> help_lines,
                        const StatusLine& status, bool music_off, bool rules_open);
inline void draw_rules_overlay(Canvas& canvas, const Game& game, bool music_off = false, bool rules_open = false) {
    draw_rules_overlay(canvas, game.title(), game.help_lines(), game.status_line(), music_off, rules_open);
}
// The rules alone, for a game that isn't running.
void draw_rules(Canvas& canvas, std::string_view title, std::span<const std::string> help_lines);

} // namespace ui
