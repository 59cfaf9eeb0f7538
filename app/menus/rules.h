// What stands over every frame of a running game: its status, its footer or who speaks, and on request its rules.
#pragma once

#include "engine/game/game.h"
#include "engine/render/render_context.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace ui {

// `background` is the plain colour around the game's picture, if it has one of its own.
void draw_rules_overlay(Canvas& canvas, std::string_view title, std::span<const std::string> help_lines,
                        const StatusLine& status, bool music_off, bool rules_open,
                        std::optional<uint32_t> background = std::nullopt);
inline void draw_rules_overlay(RenderContext& context, const Game& game, bool music_off = false,
                               bool rules_open = false) {
    draw_rules_overlay(context.frame_colour, game.title(), game.help_lines(), game.status_line(), music_off, rules_open,
                       context.clear_colour);
}
// The rules alone, for a game that isn't running.
void draw_rules(Canvas& canvas, std::string_view title, std::span<const std::string> help_lines);

} // namespace ui
