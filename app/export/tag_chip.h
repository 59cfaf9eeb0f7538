// The line of credit in the corner of an exported picture.
#pragma once

#include "engine/render/canvas.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

namespace wallpaper {

// The band behind the text darkens the colour of the scene's lowest rows. A picture that is too small gets no chip.
void draw_tag_chip(const Canvas& scene, std::span<uint32_t> picture, uint32_t width,
                   std::optional<std::string_view> text);

} // namespace wallpaper
