/*
 * Checks the passes that work on a finished frame: ink, ambient occlusion, shadows, rim light and
 * light presets. Tests start from Ground, a level grey frame at depth 1, raise single pixels with
 * stand, run one pass and compare colours or count the pixels that are no longer grey. The passes
 * read shared layers (depths, masks, tags) and render settings, so the tests fix the settings they
 * depend on with ScopedSetting. Larger depths are nearer throughout.
 */
#include "engine/render/colour.h"
#include "engine/render/render_context.h"
#include "engine/render/screen_passes.h"
#include "tests/render/scoped_setting.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

constexpr uint32_t GREY = colour::pixel(100, 100, 100);

// Level ground everywhere, which takes shadows.
struct Ground : RenderContext {
    // frame_depth, ground_depth and static_depth agree at first, so a pixel counts both as bare
    // ground and as unchanged since baking. A test sets a pixel apart by altering one of them.
    Ground() : RenderContext(0, 0, 0) {
        frame_colour.fill(GREY);
        frame_depth.fill(1);
        ground_depth.fill(1);
        static_depth.fill(1);
        receiver_mask.fill(1);
    }
    void stand(int x, int y, float depth) { frame_depth.at(x, y) = depth; }
    // Counts by colour, so it is of use only while grey is the starting colour.
    size_t changed_pixels() const { return FRAME_PIXELS - static_cast<size_t>(std::ranges::count(frame_colour, GREY)); }
};

} // namespace

// --- Ink ---

TEST(InkOutlines, TellOutlinesFromCreasesAndSlopes) {
    const ScopedSetting half(RENDER_SETTINGS.ink_pct, 50); // outlines from a step of 0.48, creases from 0.18
    const ScopedSetting charcoal(RENDER_SETTINGS.ink_tone, 1);
    const uint32_t outline = colour::pixel(65, 63, 64); // 138 of 256 parts ink
    const uint32_t crease = colour::pixel(80, 79, 79);  // 79 parts
    struct Case {
        const char* shape;
        float above, below, left, right; // of a pixel of depth 0
        uint32_t expected;
    };
    // Ink falls on the nearer side of a step, which is why the foot of a ledge stays grey. On a
    // slope the two sides cancel out: -0.6 and 0.6 leave no bend, while 0.2 and -0.8 leave 0.6,
    // above 0.48. Two drops of 0.1 add up to 0.2, enough for a crease; two of 0.08 make 0.16 and
    // fall short of 0.18.
    const Case cases[] = {
        {"even", 0, 0, 0, 0, GREY},
        {"a ledge above nothing", EMPTY_DEPTH, 0, 0, 0, outline},
        {"a ledge below", 0, -0.5F, 0, 0, outline},
        {"a ledge to the left", 0, 0, -0.5F, 0, outline},
        {"a ledge to the right", 0, 0, 0, -0.5F, outline},
        {"the foot of a ledge", 0.5F, 0, 0, 0.5F, GREY},
        {"a steep slope", -0.6F, 0.6F, 0.6F, -0.6F, GREY},
        {"a slope that grows much steeper", 0, 0, 0.2F, -0.8F, outline},
        {"a crease across", 0, 0, -0.1F, -0.1F, crease},
        {"a crease down", -0.3F, 0, 0, 0, crease},
        {"a ridge too sharp for a crease and too flat for an outline", -0.3F, -0.3F, 0, 0, GREY},
        {"a bend too slight", -0.08F, -0.08F, 0, 0, GREY},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.shape);
        Ground context;
        // Replaces the level ground, so that the centre pixel and its four neighbours are the
        // whole shape.
        context.frame_depth.fill(EMPTY_DEPTH);
        context.stand(180, 140, 0);
        context.stand(180, 139, c.above);
        context.stand(180, 141, c.below);
        context.stand(179, 140, c.left);
        context.stand(181, 140, c.right);
        context.apply_ink_outlines(0);
        EXPECT_EQ(context.frame_colour.at(180, 140), c.expected);
        // An empty pixel among empty ones takes no ink.
        EXPECT_EQ(context.frame_colour.at(10, 10), GREY);
    }
}

TEST(InkOutlines, TakeTheColourOfTheToneOrTheTag) {
    const ScopedSetting half(RENDER_SETTINGS.ink_pct, 50);
    const uint32_t brick = colour::pixel(200, 100, 40);
    struct Case {
        uint8_t tone;
        uint32_t tag;
        uint32_t expected;
    };
    // With tone 0 the tag decides, and tone 9, which is out of range, behaves the same. Tone 3
    // brings its own ink and overrides even INK_NEVER. Worked through for the third case: red goes
    // from 200 towards 104 by 92 / 256, which takes off 34.5 and leaves 165.
    const Case cases[] = {
        {0, INK_NEVER, brick},
        {3, INK_NEVER, colour::pixel(107, 66, 49)},
        {0, INK_FROM_PIXEL, colour::pixel(165, 76, 30)}, // ink (104, 35, 14), 92 parts of 256
        {9, INK_FROM_PIXEL, colour::pixel(165, 76, 30)},
        {0, 0x80FF0000, colour::pixel(146, 73, 97)}, // half strength, blue
        {0, 0x010000FF, brick},                      // too weak to show
    };
    for (const Case& c : cases) {
        const ScopedSetting tone(RENDER_SETTINGS.ink_tone, c.tone);
        Ground context;
        context.frame_colour.fill(brick);
        context.frame_tags.fill(c.tag);
        // A spike 8 above the ground on all sides, well past the step for an outline.
        context.stand(20, 200, 9);
        context.apply_ink_outlines(0);
        EXPECT_EQ(context.frame_colour.at(20, 200), c.expected) << int{c.tone} << " " << c.tag;
    }
}

TEST(InkOutlines, LeaveTheBorderAndTheStaticLayerAlone) {
    Ground context;
    // One pixel on each side of the frame. They have no neighbour beyond the edge to compare with
    // and stay as they are.
    context.stand(0, 5, 9);
    context.stand(359, 5, 9);
    context.stand(7, 0, 9);
    context.stand(7, 279, 9);
    context.stand(100, 100, 9);
    // The same depth in both layers marks the spike as baked. With the argument 1 the pass skips
    // such a pixel, with 0 it inks it, which makes the fifth changed pixel at the end.
    context.static_depth.at(100, 100) = 9;
    context.apply_ink_outlines(1);
    EXPECT_EQ(context.changed_pixels(), 0U);
    // The first and last columns inside the border, and two that touch each other.
    for (const int x : {1, 23, 24, 358}) context.stand(x, 140, 9);
    context.apply_ink_outlines(1);
    EXPECT_EQ(context.changed_pixels(), 4U);
    context.apply_ink_outlines(0);
    EXPECT_EQ(context.changed_pixels(), 5U);
}

TEST(InkOutlines, AreDrawnAnewWhenTheSettingChanges) {
    Ground context;
    context.static_depth.at(50, 50) = 9;
    context.static_tags.at(50, 50) = 0xFF0000FF;
    context.uninked_colour.fill(GREY);
    // An odd value that must survive: reinking works on the static layers and leaves the frame
    // alone.
    context.frame_colour.fill(7);
    {
        const ScopedSetting full(RENDER_SETTINGS.ink_pct, 100);
        context.reink_static_layer();
    }
    // The tag asks for pure red at full strength, so red climbs from 100 to 238 and the others
    // sink to 10.
    EXPECT_EQ(context.static_colour.at(50, 50), colour::pixel(238, 10, 10));
    EXPECT_EQ(context.static_colour.at(51, 50), GREY);
    EXPECT_EQ(context.frame_colour.at(50, 50), 7U);
    const ScopedSetting off(RENDER_SETTINGS.ink_pct, 0);
    context.reink_static_layer();
    // Inking starts from uninked_colour each time, so turning the ink off brings the plain picture
    // back and strokes do not pile up.
    EXPECT_EQ(context.static_colour, context.uninked_colour);
}

// --- Occlusion and shadows ---

TEST(AmbientOcclusion, DarkensGroundByItsCoveredNeighbours) {
    const ScopedSetting strength(RENDER_SETTINGS.ao_pct, 60); // the formulas' neutral strength
    const uint32_t weak = colour::pixel(74, 72, 84);
    const uint32_t strong = colour::pixel(56, 53, 72);
    // A case covers the first so many of these. The offset (2, 0) comes first, so it is covered in
    // every case and can be checked below.
    constexpr int NEIGHBOURS[][2] = {{2, 0}, {1, 1}, {0, 1}, {-1, 1}, {-2, 0}, {-1, -1}, {0, -1}, {4, 0}};
    struct Case {
        int covered;
        uint8_t dither;
        int x; // the dither threshold at (8, 8) is 0 of 16, at (9, 9) 4
        uint32_t expected;
    };
    // Without dither the ground darkens from 4 covered neighbours and again at 8. With it the
    // count needed depends on the pixel: one neighbour is enough at (8, 8), while (9, 9) needs
    // three at a dither of 60.
    const Case cases[] = {{3, 0, 8, GREY}, {4, 0, 8, weak},  {7, 0, 8, weak}, {8, 0, 8, strong},
                          {1, 1, 8, weak}, {2, 60, 9, GREY}, {3, 60, 9, weak}};
    for (const Case& c : cases) {
        const ScopedSetting dither(RENDER_SETTINGS.dither_pct, c.dither);
        Ground context;
        for (int i = 0; i < c.covered; ++i) context.stand(c.x + NEIGHBOURS[i][0], c.x + NEIGHBOURS[i][1], 2);
        context.apply_ambient_occlusion();
        EXPECT_EQ(context.frame_colour.at(c.x, c.x), c.expected) << c.covered << " " << int{c.dither};
        EXPECT_EQ(context.frame_colour.at(c.x + 2, c.x), GREY) << "the covering pixel itself";
    }
}

TEST(AmbientOcclusion, SparesTheBorderAndWhatIsNoGround) {
    const ScopedSetting no_dither(RENDER_SETTINGS.dither_pct, 0);
    Ground context;
    // Raises every other row, which leaves the odd rows as ground with covered neighbours.
    for (int y = 0; y < FRAME_HEIGHT; y += 2) {
        for (int x = 0; x < FRAME_WIDTH; ++x) context.stand(x, y, 2);
    }
    context.receiver_mask.at(60, 61) = 0;
    context.apply_ambient_occlusion();
    EXPECT_EQ(context.frame_colour.at(60, 61), GREY);
    EXPECT_EQ(context.frame_colour.at(60, 3), GREY);
    EXPECT_EQ(context.frame_colour.at(3, 61), GREY);
    EXPECT_EQ(context.frame_colour.at(356, 61), GREY);
    EXPECT_NE(context.frame_colour.at(4, 5), GREY);
    EXPECT_NE(context.frame_colour.at(355, 275), GREY);
    const size_t changed = context.changed_pixels();
    // Columns 4 to 355 make 352, and the odd rows from 5 to 275 make 136. The one pixel taken out
    // of receiver_mask is missing.
    EXPECT_EQ(changed, 136U * 352 - 1);
    const ScopedSetting off(RENDER_SETTINGS.ao_pct, 0);
    // At strength 0 the pass does nothing, so the count stays where it was.
    context.apply_ambient_occlusion();
    EXPECT_EQ(context.changed_pixels(), changed);
}

TEST(Shadows, DarkenBareGroundOnce) {
    const ScopedSetting full(RENDER_SETTINGS.shadow_pct, 100);
    const uint32_t white = colour::pixel(255, 255, 255);
    for (const bool to_static : {false, true}) {
        Ground context;
        context.frame_colour.fill(white);
        // The other variant looks at depths that never fit.
        (to_static ? context.ground_depth : context.static_depth).fill(5);
        // Five pixels in the last row, both corners among them. Mask value 2 stands for a deeper
        // shadow than 1.
        for (const int x : {0, 1, 2, 3, 359}) context.shadow_mask.at(x, 279) = x == 1 ? 2 : 1;
        // Two reasons to stay white: this pixel takes no shadows, and the next one has something
        // standing in front of the ground.
        context.receiver_mask.at(2, 279) = 0;
        context.stand(3, 279, 2);
        // The first pass empties the mask, so the second finds nothing to darken and the colours
        // must stay the same.
        for (int pass = 0; pass < 2; ++pass) {
            if (to_static) context.apply_static_shadows();
            else context.apply_ground_shadows();
            EXPECT_EQ(context.frame_colour.at(0, 279), colour::pixel(86, 79, 152)); // 87, 80, 153 of 256
            EXPECT_EQ(context.frame_colour.at(1, 279), colour::pixel(41, 37, 93));  // 42, 38, 94
            EXPECT_EQ(context.frame_colour.at(2, 279), white);
            EXPECT_EQ(context.frame_colour.at(3, 279), white);
            EXPECT_EQ(context.frame_colour.at(359, 279), colour::pixel(86, 79, 152));
        }
        const ScopedSetting off(RENDER_SETTINGS.shadow_pct, 0);
        // With shadows switched off the ground keeps its colour, but the mask is emptied all the
        // same. Otherwise old shadows would turn up once the setting is raised again.
        context.shadow_mask.fill(1);
        context.apply_ground_shadows();
        EXPECT_EQ(context.frame_colour.at(9, 9), white);
        EXPECT_EQ(context.shadow_mask.at(9, 9), 0);
    }
}

TEST(Shadows, OfLimbsRunAlongThemAndStayBounded) {
    Ground context;
    // The limb runs from the middle of the frame along x. In this view 6 units reach 42 pixels
    // right and 21 down, so the shadow falls one row for every two columns.
    context.capsule_shadows.push_back({{0, 0, 0}, 0.3F, {6, 0, 0}, 0.3F});
    context.flush_capsule_shadows();
    EXPECT_EQ(context.shadow_mask.at(180, 140), 2); // a foot on the ground
    for (int x = 184; x < 222; ++x) EXPECT_EQ(context.shadow_mask.at(x, 140 + (x - 180) / 2), 1) << x;
    // Flushing reads the list without emptying it.
    EXPECT_EQ(context.capsule_shadows.size(), 1U);

    context.shadow_mask.fill(0);
    // The last value is the height of the surface that takes the shadow. At 2 units up it appears
    // 2 * 0.866 * 10 = 17 rows higher, and nothing may fall on the ground below.
    context.capsule_shadows = {{{0, 0, 2.1F}, 0.3F, {0, 0, 4}, 0.3F, 2}}; // on a bridge
    context.flush_capsule_shadows();
    EXPECT_EQ(context.shadow_mask.at(180, 140 - 17), 2);
    EXPECT_EQ(context.shadow_mask.at(180, 140), 0);

    context.shadow_mask.fill(0);
    // Projected, the far end lies some 2e10 pixels away, beyond the range of a 32-bit int. The
    // pass has to keep within the frame and still shade the near end, which gets 1 and not 2
    // because it hangs a unit above the ground.
    context.capsule_shadows = {{{0, 0, 1}, 0.3F, {3e9F, 0, 0}, 0.3F}}; // a limb of a wildly posed figure
    context.flush_capsule_shadows();
    EXPECT_EQ(context.shadow_mask.at(180, 140), 1);
}

// --- Light ---

TEST(RimLight, LightsTheUpperLeftAndShadesTheLowerRight) {
    const ScopedSetting rim(RENDER_SETTINGS.classic_rim, 1);
    const ScopedSetting no_ink(RENDER_SETTINGS.ink_pct, 0);
    Ground context;
    // No pixel touches the ground at first; one neighbour of the block is given a matching ground
    // depth further down.
    context.ground_depth.fill(EMPTY_DEPTH);
    for (int y = 100; y < 104; ++y) {
        for (int x = 100; x < 104; ++x) context.stand(x, y, 3);
    }
    context.stand(102, 104, 5); // something nearer below
    // Makes the pixel right of the block bare ground, so the block's edge at (103, 102) comes out
    // darker than the one at (102, 103).
    context.ground_depth.at(104, 102) = context.frame_depth.at(104, 102);
    context.apply_rim_and_ink();
    EXPECT_EQ(context.frame_colour.at(100, 102), colour::pixel(146, 139, 117));
    EXPECT_EQ(context.frame_colour.at(102, 100), colour::pixel(146, 139, 117));
    EXPECT_EQ(context.frame_colour.at(102, 103), colour::pixel(73, 71, 82));
    EXPECT_EQ(context.frame_colour.at(103, 102), colour::pixel(67, 66, 76)); // touches the ground
    // Inside the block, with neighbours of the same depth on all sides, so there is no edge to
    // light.
    EXPECT_EQ(context.frame_colour.at(101, 102), GREY);
    EXPECT_EQ(context.frame_colour.at(99, 102), GREY); // still as it was baked
}

TEST(LightPreset, TintsWhatWasDrawn) {
    Ground context;
    // An empty pixel, which no preset may tint.
    context.stand(0, 0, EMPTY_DEPTH);
    // Kinds that leave the picture as it is, the largest possible value among them.
    for (const uint8_t kind : {0, 4, 5, 9, 255}) kit::apply_light_preset(kind, context);
    EXPECT_EQ(context.changed_pixels(), 0U);
    // Channels at both ends of the range: the tint lowers the full ones and lifts the empty one to
    // 30.
    context.frame_colour.at(2, 0) = colour::pixel(255, 255, 0);
    kit::apply_light_preset(8, context);
    EXPECT_EQ(context.frame_colour.at(0, 0), GREY);
    EXPECT_EQ(context.frame_colour.at(1, 0), colour::pixel(112, 116, 120));
    EXPECT_EQ(context.frame_colour.at(2, 0), colour::pixel(245, 252, 30));
}
