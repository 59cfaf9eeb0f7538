/*
 * Draws single boxes and blocks into a fresh RenderContext(0, 0, 0) and measures the picture that
 * results. extent_of gets world points back from the pixels by way of drawn_pixels and keeps their
 * bounds, which the tests compare with the sizes they asked for. bridge supplies the block that
 * the later tests vary. At this camera's zoom of 10 a pixel is a tenth of a unit wide, so the
 * tolerance of 0.15 allows for one and a half pixels.
 */
#include "engine/render/colour.h"
#include "engine/render/math.h"
#include "tests/render/picture.h"
#include "tests/render/scoped_setting.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

constexpr uint32_t SAND = colour::rgb(220, 200, 170);
constexpr auto PLASTER = static_cast<uint8_t>(MaterialKind::plaster);

struct Extent {
    // The corners start inside out, so that the first pixel sets both. An empty picture leaves low
    // at 1e9 and high at -1e9, which fails the checks on the bounds.
    Vec3 low = {1e9F, 1e9F, 1e9F};
    Vec3 high = {-1e9F, -1e9F, -1e9F};
};

Extent extent_of(const RenderContext& context) {
    Extent extent;
    for (const DrawnPixel& pixel : drawn_pixels(context)) {
        for (float Vec3::*axis : {&Vec3::x, &Vec3::y, &Vec3::z}) {
            extent.low.*axis = std::min(extent.low.*axis, pixel.world.*axis);
            extent.high.*axis = std::max(extent.high.*axis, pixel.world.*axis);
        }
    }
    return extent;
}

MaterialBlock bridge(uint8_t orientation) {
    return {.half_width = 4, .half_depth = 1, .height = 1.5F, .red = 160, .green = 160, .blue = 150,
            .material = static_cast<uint8_t>(MaterialKind::stone), .orientation = orientation};
}

} // namespace

TEST(MaterialBox, FillsTheWallBetweenItsEnds) {
    RenderContext context(0, 0, 0);
    context.draw_material_box(PLASTER, SAND, 3, -2, 1, 2, 1, 0.5F, 2);
    Extent wall = extent_of(context);
    EXPECT_NEAR(wall.low.x, -2, 0.15F);
    EXPECT_NEAR(wall.high.x, 2, 0.15F);
    EXPECT_NEAR(wall.low.z, 0.5F, 0.15F);
    EXPECT_NEAR(wall.high.z, 2, 0.15F);
    RenderContext upside_down(0, 0, 0);
    // The lower height lies above the upper one here, and such a wall draws nothing.
    upside_down.draw_material_box(PLASTER, SAND, 3, -2, 1, 2, 1, 2, 0.5F);
    EXPECT_TRUE(drawn_pixels(upside_down).empty());
    RenderContext column(0, 0, 0);
    // Both ends share the point (1, 1), which leaves a column one pixel wide. The view shortens
    // heights by 0.866, so 2 units at zoom 10 cover about 17 pixels.
    column.draw_material_box(PLASTER, SAND, 3, 1, 1, 1, 1, 0, 2);
    EXPECT_NEAR(static_cast<float>(drawn_pixels(column).size()), 2 * 0.866F * column.zoom, 2);
}

TEST(MaterialBox, WeathersFromTheFootUp) {
    auto shades = [](uint8_t weathering) {
        ScopedSetting setting(RENDER_SETTINGS.weathering_pct, weathering);
        RenderContext context(0, 0, 0);
        context.draw_material_box(static_cast<uint8_t>(MaterialKind::metal), SAND, 2, -2, 1, 2, 1, 0, 2);
        Ramp ramp = shade_ramp(SAND);
        int dark_foot = 0, dark = 0;
        for (const DrawnPixel& pixel : drawn_pixels(context)) {
            // The two lowest steps of the ramp count as dark.
            if (pixel.colour != ramp[1] && pixel.colour != ramp[0]) continue;
            ++dark;
            if (pixel.world.z < 0.7F) ++dark_foot;
        }
        return std::pair{dark, dark_foot};
    };
    EXPECT_EQ(shades(15), (std::pair{0, 0}));
    auto [dark, dark_foot] = shades(40);
    EXPECT_GT(dark, 50);
    EXPECT_EQ(dark, dark_foot);
    EXPECT_GT(shades(80).first, shades(80).second); // an old wall has stains and a dark top edge too
}

TEST(MaterialBlock, SpansItsWidthAndTurnsAQuarter) {
    for (uint8_t orientation : {0, 1}) {
        RenderContext context(0, 0, 0);
        context.draw_material_block(bridge(orientation));
        Extent extent = extent_of(context);
        // A quarter turn swaps the axes: the half width of 4 runs along y at orientation 0 and
        // along x at orientation 1.
        float Vec3::*across = orientation == 0 ? &Vec3::y : &Vec3::x;
        float Vec3::*along = orientation == 0 ? &Vec3::x : &Vec3::y;
        EXPECT_NEAR(extent.high.*across, 4.24F, 0.15F) << int{orientation}; // the cap of a corner post
        EXPECT_NEAR(extent.high.*along, 1.14F, 0.15F) << int{orientation};
        EXPECT_NEAR(extent.high.z, 2.06F, 0.15F) << int{orientation}; // the rim over the crown of the roof
    }
}

TEST(MaterialBlock, ACanopyStandsOnPoles) {
    RenderContext context(0, 0, 0);
    MaterialBlock block = bridge(0);
    block.canopy = 1;
    context.draw_material_block(block);
    EXPECT_NEAR(extent_of(context).high.z, 1.5F + 0.06F + 1.52F + 0.65F, 0.15F);
}

TEST(MaterialBlock, WithoutWidthOnlyThePostsAndPanelsRemain) {
    // A negative width has to behave like none at all.
    for (float half_width : {0.0F, -1.0F}) {
        RenderContext context(0, 0, 0);
        MaterialBlock block = bridge(0);
        block.half_width = half_width;
        context.draw_material_block(block);
        EXPECT_NEAR(extent_of(context).high.z, 0.78F, 0.15F);
    }
}
