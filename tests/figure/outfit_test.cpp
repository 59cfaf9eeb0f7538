/*
 * Dresses a bare pose in outfits and checks what the drawing leaves in the context. Shapes and
 * motion are read from the capsule shadows through shadows(), which uses one context over and
 * over. Tests of pixels and colours make their own, so that nothing drawn earlier shows up in
 * them.
 */
#include "engine/figure/outfit.h"

#include "engine/render/ramps.h"
#include "engine/render/render_context.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace {

using enum FigurePose::Channel;

constexpr RGB ACCENT{214, 76, 70};
constexpr uint32_t HAIR = 0x222A38, SKIN = 0x9ABAE8;

// Every hat, garment and hair style once.
constexpr Outfit EVERYTHING[] = {
    {HairStyle::long_hair, Garment::saree, HatKind::straw, ACCENT},
    {HairStyle::bun, Garment::robe, HatKind::cap, ACCENT},
    {HairStyle::braid, Garment::apron, HatKind::turban, ACCENT},
    {HairStyle::bald, Garment::cape, HatKind::helmet, ACCENT},
    {HairStyle::beard, Garment::armor, HatKind::scarf, ACCENT},
    {.hat = HatKind::crown, .accent = ACCENT},
    {.hat = HatKind::pointed, .accent = ACCENT},
};

using Values = std::initializer_list<std::pair<FigurePose::Channel, float>>;

void dress(RenderContext& context, const Outfit& outfit, Values values = {}, float time = 0) {
    FigurePose pose;
    pose.leg_angles = true;
    for (auto [channel, value] : values) pose.values[channel] = value;
    figure::draw_outfit(context, pose, HAIR, SKIN, 0, 0, 0, time, outfit);
}

std::vector<CapsuleShadow> shadows(const Outfit& outfit, Values values = {}, float time = 0) {
    // Just the shadows are cleared between calls; pixels of earlier outfits stay. Callers get a
    // copy, which the next call leaves alone.
    static RenderContext context(60, 0, 0);
    context.capsule_shadows.clear();
    dress(context, outfit, values, time);
    return context.capsule_shadows;
}

} // namespace

TEST(FigureOutfit, PlainPeopleWearNothingMore) {
    RenderContext context(60, 0, 0);
    dress(context, {.accent = ACCENT});
    EXPECT_TRUE(context.capsule_shadows.empty());
    EXPECT_EQ(context.frame_depth, Layer<float>(EMPTY_DEPTH));
}

TEST(FigureOutfit, GrowsWithTheFigure) {
    for (const Outfit& outfit : EVERYTHING) {
        // Without SCALE the pose must come out as at scale 1. The figure stands at the origin, so
        // scale 2 doubles the points themselves.
        const auto one = shadows(outfit, {{SCALE, 1}}), two = shadows(outfit, {{SCALE, 2}}), zero = shadows(outfit);
        ASSERT_EQ(one.size(), two.size());
        for (size_t i = 0; i < one.size(); ++i) {
            EXPECT_LT(length(two[i].start - one[i].start * 2), 0.0001F);
            EXPECT_LT(length(two[i].end - one[i].end * 2), 0.0001F);
            EXPECT_FLOAT_EQ(two[i].end_radius, one[i].end_radius * 2);
            EXPECT_EQ(length(zero[i].end - one[i].end), 0);
        }
    }
}

TEST(FigureOutfit, FollowsTheFaceOrTheBody) {
    struct Case { Outfit outfit; bool with_face; };
    constexpr Case CASES[] = {
        {{.hair = HairStyle::long_hair}, true}, {{.hair = HairStyle::braid}, true}, {{.hair = HairStyle::beard}, true},
        {{.hat = HatKind::cap}, true},          {{.hat = HatKind::scarf}, true},    {{.hat = HatKind::pointed}, true},
        {{.hat = HatKind::turban}, false},      {{.garment = Garment::robe}, false},
    };
    for (const Case& c : CASES) {
        const auto ahead = shadows(c.outfit), aside = shadows(c.outfit, {{HEAD_YAW, 1}});
        // Turning the head must move the last capsule of whatever follows the face by more than
        // 0.03; a turban or a robe stays within that.
        EXPECT_EQ(length(ahead.back().start - aside.back().start) > 0.03F, c.with_face) << &c - CASES;
    }
}

// The bands of a skirt lie still in the world: they don't rise with the one who wears it.
TEST(FigureOutfit, BandsFollowTheWorldsHeight) {
    const Ramp light = shade_ramp(colour::rgb(ACCENT)), dark = shade_ramp(colour::scaled(colour::rgb(ACCENT), 0.68F));
    const auto bands = [&](float base_z) {
        RenderContext context(60, 0, 0);
        context.capture.emplace();
        dress(context, {.garment = Garment::saree, .accent = ACCENT}, {{BASE_Z, base_z}});
        std::string bands;
        for (const Fragment& sample : *context.capture) {
            for (auto [band, ramp] : {std::pair{'l', light}, {'d', dark}}) {
                // A letter is added just where the band changes, so the samples l l d d l give
                // "ldl".
                if (std::ranges::count(ramp, sample.colour) && !bands.ends_with(band)) bands += band;
            }
        }
        return bands;
    };
    EXPECT_EQ(bands(0), "ldldld") << "the lowest ball lies on the edge of its dark band";
    // Bands that rose with the wearer would give the same string twice; a lift of 0.25 swaps light
    // and dark instead.
    EXPECT_EQ(bands(0.25F), "dldldl");
}

TEST(FigureOutfit, CapesSwayAndClearTheGround) {
    const Outfit cape = {.garment = Garment::cape};
    const float still = shadows(cape)[0].end.x;
    EXPECT_NEAR(shadows(cape, {}, 0.5F)[0].end.x - still, 0.06F * std::sin(1.5F), 0.0001F);
    // A crouch of 2 would take the cape's end into the ground, so it is held at 0.28.
    EXPECT_FLOAT_EQ(shadows(cape, {{CROUCH, 2}})[0].end.z, 0.28F);
}

TEST(FigureOutfit, CrownsHaveSpikes) {
    RenderContext context(60, 0, 0);
    context.zoom = 300; // no two points share a pixel
    // Puts the height 2.8 on row 140. project adds centre_y to an offset that depends on the zoom,
    // so the zoom must be set first; 140 minus that offset is the new centre.
    context.centre_y = 140 - context.project(0, 0, 2.8F).y + context.centre_y;
    dress(context, {.hat = HatKind::crown});
    const auto points = std::ranges::count_if(context.frame_depth, [](float depth) { return depth > EMPTY_BELOW; });
    EXPECT_EQ(points, 8 * 5 + 20 * 3);
}

TEST(FigureOutfit, WildPosesEnd) {
    for (const Outfit& outfit : EVERYTHING) {
        // Nothing is compared: the test passes by coming to an end, which a loop that counts up to
        // such numbers would not do in good time.
        for (float wild : {1e9F, INFINITY, NAN}) shadows(outfit, {{CROUCH, wild}, {SCALE, -1}}, wild);
    }
}
