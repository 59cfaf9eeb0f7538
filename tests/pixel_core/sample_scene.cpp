#include "tests/pixel_core/sample_scene.h"

#include "engine/pixel_core/layer_props.h"

#include <array>
#include <string_view>

namespace {

constexpr uint32_t WORLD_WIDTH = 720;
constexpr int32_t WATER_LINE = 232;
constexpr uint8_t WATER = 3;

constexpr std::array<std::string_view, 12> SAILOR = {
    "...hhh...", //
    "..hhhhh..", //
    "..sssss..", //
    "...sss...", //
    ".ccccccc.", //
    ".ccccccc.", //
    ".sccwccs.", //
    "..ccccc..", //
    "..ppppp..", //
    "..pp.pp..", //
    "..pp.pp..", //
    "..bb.bb..", //
};

CoreLayer paint_hills() {
    CoreLayer layer(WORLD_WIDTH, 220, 0.3F, 0);
    for (int32_t i = 0; i < 9; ++i) {
        layer.fill_ellipse(i * 90, 226, 80, 70 + 9 * (i % 3), 0x4A6070, BevelProfile::Dome, 220, 0);
    }
    return layer;
}

CoreLayer paint_town() {
    CoreLayer layer(WORLD_WIDTH, 180, 0.6F, 0);
    constexpr std::array<int32_t, 3> COURSES = {7, 9, 8};
    constexpr std::array<uint32_t, 3> STONES = {0x6E6252, 0x7E5038, 0x948670};
    for (int32_t i = 0; i < 6; ++i) {
        const int32_t x = 20 + i * 118;
        const int32_t top = 130 + 12 * (i % 3);
        const uint32_t seed = 7 + static_cast<uint32_t>(i);
        layer.fill_masonry(x, top, 74, 230 - top, COURSES, 16, 3, STONES, 0x2A2420, 170, 0, seed);
        layer.fill_rect(x - 4, top - 14, 82, 15, 0x6C1E22, BevelProfile::Roof, 1, 168, 0, 0, 1);
        layer.fill_rect(x + 30, top + 18, 12, 14, 0xFFC854, BevelProfile::Framed, 1, 167, 120, 0, 0);
    }
    layer.bake_occlusion(0.24F);
    return layer;
}

CoreLayer paint_quay() {
    constexpr std::array<uint32_t, 5> LEAVES = {0x18291A, 0x253F22, 0x375A2C, 0x50783A, 0x7A9C4E};
    constexpr std::array<BranchPoint, 3> TRUNK = {{{260, 220, 7}, {250, 170, 5}, {268, 120, 3}}};
    constexpr std::array<int32_t, 1> COURSES = {7};
    constexpr std::array<uint32_t, 3> STONES = {0x494A54, 0x686A72, 0x8E9096};
    CoreLayer layer(WORLD_WIDTH, 128, 1, 0);
    layer.fill_masonry(0, 218, WORLD_WIDTH, 14, COURSES, 22, 4, STONES, 0x1B1B22, 128, 1, 3);
    layer.fill_rect(0, WATER_LINE, WORLD_WIDTH, 48, 0x1C3650, BevelProfile::Flat, 1, 128, 0, WATER, 0);
    layer.stroke_branch(TRUNK, 1, true, 11);
    layer.fill_foliage(262, 112, 46, 30, LEAVES, 130, 2, 5);
    layer.hang_line(0x2A2420, 127, 0, 268, 130, 398, 150, 14, 0xCC5A3E, 9);
    core_cart::paint_generic_prop(layer, 120, 0x86643E, 1.2F, 1.4F);
    core_cart::paint_generic_prop(layer, 190, 0x7E5030, 1, 1);
    for (int32_t i = 0; i < 12; ++i) core_cart::paint_grass_tuft(layer, 14 + i * 57, static_cast<uint32_t>(i));
    core_cart::paint_lamp_post(layer, 70, 70, 0);
    core_cart::paint_lamp_post(layer, 330, 70, 1);
    layer.bake_occlusion(0.34F);
    return layer;
}

} // namespace

std::unique_ptr<PixelCore> make_sample_scene() {
    constexpr std::array<std::array<uint32_t, 4>, 9> RAMPS = {{{0x0A0D18, 0x1E2C44, 0x4C6C8A, 0xB8D0DC},
                                                               {0x0E1912, 0x253F22, 0x50783A, 0xC8D88C},
                                                               {0x170F0B, 0x43301F, 0x86643E, 0xE8CFA0},
                                                               {0x1B1B22, 0x494A54, 0x8E9096, 0xF2EEE4},
                                                               {0x1C1224, 0x4A3058, 0x9A6A80, 0xF0B8A0},
                                                               {0x3A1016, 0x8A2C2C, 0xCC5A3E, 0xFFC89A},
                                                               {0x3A2414, 0x8A6020, 0xEEC244, 0xFFF6D0},
                                                               {0x0F1E2E, 0x2C5878, 0x4A86A2, 0xA8E0E8},
                                                               {0x2A1C16, 0x7E5038, 0xDCAE88, 0xFFE8D8}}};
    std::vector<std::vector<uint32_t>> lists;
    for (const auto& keys : RAMPS) lists.push_back(pixel_core::oklab_ramp(keys, 16));
    auto core = std::make_unique<PixelCore>(pixel_core::merge_palette(lists, {}));
    core->layers.push_back(paint_hills());
    core->layers.push_back(paint_town());
    core->layers.push_back(paint_quay());
    core->sky_top = 0x28345C;
    core->sky_mid = 0x9A6A80;
    core->sky_bottom = 0xF0B890;
    core->sun = Vec2{96, 92};
    core->sun_radius = 20;
    core->reflection = WaterReflection{WATER_LINE, 1.5F, {0.6F, 0.76F, 0.95F}};
    core->beams.push_back({200, 0, 14, 0.3F, 0.1F, 200, {0.30F, 0.24F, 0.14F}, 0.8F, 120, 4});
    return core;
}

void draw_sample_scene(PixelCore& core, float camera_x, float time) {
    static const CoreSprite sailor = CoreSprite::from_ascii(SAILOR, "hscwpb");
    constexpr std::array<uint32_t, 6> COLOURS = {0x2A1C16, 0xDCAE88, 0xA0322C, 0xF2EEE4, 0x2C5878, 0x170F0B};
    core.begin_frame(camera_x, time);
    const BlitOptions plain{.layer = 120, .occluder = 1};
    core.blit_sprite(sailor, COLOURS, {}, 150, 219, plain);
    BlitOptions large = plain;
    large.outline = 0x0A0D18;
    large.scale_x = large.scale_y = 2.5F;
    large.flip = true;
    core.blit_sprite(sailor, COLOURS, {}, 222, 219, large);
    core.blit_sprite_rotated(sailor, {}, 300, 210, 0.9F, plain);
    constexpr std::array<Vec2, 4> ROPE = {{{20, 200}, {34, 190}, {44, 206}, {58, 196}}};
    core.stroke_polyline(ROPE, 0xB88A34, 5, 1, 0x5C3A1E, 118);
    core.draw_rod(0xA67A48, 2, 118, 92, 218, 110, 180);
    core.fill_bevel_rect(10, 204, 12, 14, 0x7E5030, BevelProfile::Dome, 119, 0, 0);
    core.fill_ellipse(78, 152, 3, 3, 0xFFF2B8, 117, 255, 0);
    core.fill_ellipse(322, 152, 3, 3, 0xFFF2B8, 117, 255, 0);
    core.draw_line(0xFF5A7A, 118, 200, 120, 198, 128, 190, 2, 0);
    core.fill_ellipse(340, 262, 16, 8, 0x0A0D18, 20, 0, 0); // a bush right before the eye

    PointLight lamp{.x = 78, .y = 152, .r = 1, .g = 0.72F, .b = 0.36F, .radius = 80, .intensity = 2.2F};
    lamp.shadows = 1;
    lamp.flicker = 0.1F;
    core.lights.push_back(lamp);
    lamp.x = 322;
    lamp.falloff = 1;
    lamp.intensity = 3;
    core.lights.push_back(lamp);
    for (int i = 0; i < 6; ++i) { // windows
        const auto x = static_cast<float>(30 + 60 * i);
        core.lights.push_back({.x = x, .y = 170, .r = 1, .g = 0.6F, .b = 0.3F, .radius = 30});
    }
}
