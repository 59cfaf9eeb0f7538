#include "engine/pixel_core/layer_props.h"

#include "engine/render/colour.h"

#include <algorithm>

namespace core_cart {
namespace {

using pixel_core::LEAFY, pixel_core::SHINY;

constexpr uint32_t IRON = 0x242830;
constexpr uint32_t IRON_LIGHT = 0x444C58;
constexpr uint32_t CRATE_FRAME = 0x2A2C34;

float to_f32(int32_t value) { return static_cast<float>(value); }

uint32_t brace_colour(uint32_t colour) {
    const auto channel = [](uint32_t byte, float base) {
        return uint32_t{num::to_u8(static_cast<float>(byte & 0xFF) * 0.75F + base)};
    };
    return channel(colour >> 16, 58) << 16 | channel(colour >> 8, 52) << 8 | channel(colour, 42);
}

} // namespace

int32_t paint_lamp_post(CoreLayer& layer, int32_t x, int32_t height, uint32_t seed) {
    const int32_t top = std::max(GROUND_ROW - height, 32);
    const int32_t side = seed % 2 == 0 ? 1 : -1;
    const int32_t head = x + 8 * side;
    layer.fill_rect(x - 3, 212, 6, 8, IRON, BevelProfile::Framed, 1, 126, 0, SHINY, 1);
    layer.fill_rect(x - 1, top, 2, GROUND_ROW - top, IRON, BevelProfile::Flat, 1, 126, 0, SHINY, 0);
    layer.plot(x - 1, top + 4,
               {.albedo = colour::OPAQUE | IRON_LIGHT, .layer = 125, .normal_x = -80, .material = SHINY});
    layer.stroke_line(IRON, 126, SHINY, to_f32(x), to_f32(top + 2), to_f32(head), to_f32(top - 2), 0.9F);
    layer.stroke_line(IRON_LIGHT, 126, SHINY, to_f32(x), to_f32(top + 8), to_f32(x + 5 * side), to_f32(top + 1), 0.7F);
    layer.fill_rect(head - 3, top, 7, 2, IRON, BevelProfile::Framed, 1, 125, 0, SHINY, 0);
    layer.plot(head, top - 1,
               {.albedo = colour::OPAQUE | IRON_LIGHT, .layer = 125, .normal_y = -90, .material = SHINY});
    return head;
}

void paint_generic_prop(CoreLayer& layer, int32_t x, uint32_t colour, float size_x, float size_y) {
    const int32_t wished_height = num::to_i32(size_y * 13.0F);
    const int32_t height = num::clamp(wished_height, 11, 18);
    const int32_t width = num::clamp(num::to_i32(size_x * 13.0F), 11, 20);
    const int32_t left = x - width / 2;
    const int32_t top = GROUND_ROW - height;
    layer.fill_rect(left, top, width, height, colour, BevelProfile::Framed, 2, 126, 0, 0, 1);

    const uint32_t dark = colour::scaled(colour, 0.52F);
    const auto plank = [&](int32_t row) {
        layer.fill_rect(left + 1, row, width - 2, 1, dark, BevelProfile::Flat, 1, 125, 0, 0, 0);
    };
    plank(top + 3);
    plank(top + 7);
    if (wished_height >= 14) plank(top + 11);
    if (wished_height >= 18) plank(top + 15);
    layer.stroke_line(brace_colour(colour), 125, 0, to_f32(left + 2), to_f32(top + 2), to_f32(left + width - 3), 215,
                      0.7F);

    const auto frame = [&](int32_t frame_x, int32_t y, int32_t w, int32_t h) {
        layer.fill_rect(frame_x, y, w, h, CRATE_FRAME, BevelProfile::Framed, 1, 125, 0, SHINY, 0);
    };
    frame(left, top, width, 2);
    frame(left, 216, width, 2);
    frame(left, top, 2, height);
    frame(left + width - 2, top, 2, height);
}

void paint_grass_tuft(CoreLayer& layer, int32_t x, uint32_t seed) {
    for (int32_t blade = 0; blade < 5; ++blade) {
        const auto length = static_cast<int32_t>(pixel_core::hash32(seed + 17 * static_cast<uint32_t>(blade)) % 9) + 7;
        const int32_t lean = blade % 2 == 0 ? 1 : -1;
        for (int32_t i = 0; i < length; ++i) {
            layer.plot(x + 2 * blade - 4 + lean * (i / 5), GROUND_ROW - i,
                       {.albedo = i >= length - 2 ? 0xFF5A7E44 : 0xFF2A482C,
                        .layer = 124,
                        .normal_y = -40,
                        .material = LEAFY});
        }
    }
}

} // namespace core_cart
