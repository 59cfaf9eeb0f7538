// Pictures of a cart for the command line, and its way to the AI.
#pragma once

#include "app/studio/jobs.h"
#include "engine/base/result.h"
#include "engine/render/canvas.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct Shot {
    Canvas picture;
    std::string label; // the footer of the game's status line
};

namespace runner {

// The bytes of a PNG file.
Result<std::string> render_thumb(std::string_view json);
// Plays the cart by words such as "ra:30" (right held for 30 frames, A pressed at their start) and "shot".
Result<std::vector<Shot>> play_moves(std::string_view json, std::string_view moves);

// Asks for a new cart, or for a change to this one. The channel gives the cart's text or why there is none.
Receiver<CreationReply> ai_edit_cart(std::string_view request, std::optional<std::string_view> json);

} // namespace runner
