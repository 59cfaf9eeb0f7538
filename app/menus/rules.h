// What stands over every frame of a running game: its status, its footer or who speaks, and on request its rules.
#pragma once

#include "engine/game/game.h"

#include <span>
#include <string>
#include <string_view>

namespace ui {

void draw_rules_overlay(Canvas& canvas, std::string_view title, std::span<const std::string> help_lines,
                        const StatusLine& status, bool music_off, bool rules_open);
// The rules alone, for a game that isn't running.
void draw_rules(Canvas& canvas, std::string_view title, std::span<const std::string> help_lines);

} // namespace ui
