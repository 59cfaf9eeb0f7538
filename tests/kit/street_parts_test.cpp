#include "engine/kit/street_parts.h"

#include "engine/kit/prefab.h"
#include "engine/render/ink_tag.h"
#include "tests/kit/drawn.h"

#include <gtest/gtest.h>

#include <limits>

namespace {

constexpr uint32_t OUTER = 0x80010203;

Drawn part(std::string_view name, const PartOptions& options = {}, Vec3 at = {}, uint32_t outer_tag = 0) {
    Drawn drawn;
    drawn.context->ink_tag = outer_tag;
    drawn.samples.budget = 160'000;
    drawn.known = kit::draw_street_part(*drawn.context, drawn.samples, name, at, options);
    return drawn;
}

TEST(KitStreetParts, AreKnownByNameAndCharged) {
    const struct {
        const char* name;
        uint64_t charged;
        uint32_t tag; // own
    } cases[] = {
        {"ac_unit", 105, INK_NEVER}, {"utility_pole", 450, kit::tinted_ink_tag(colour::rgb(108, 86, 68), 0xA6)},
        {"bicycle", 168, kit::tinted_ink_tag(colour::rgb(54, 58, 64), 0x8D)},
        {"stairs", 2400, kit::tinted_ink_tag(colour::rgb(190, 184, 172), 0xA6)}, {"parasol", 600, 0},
        {"umbrella", 0, kit::tinted_ink_tag(colour::rgb(244, 230, 194), 0x9F)},
        {"awning", 0, kit::tinted_ink_tag(colour::rgb(192, 74, 62), 0xAE)},
        {"lamp", 156, kit::tinted_ink_tag(colour::rgb(62, 64, 70), 0xAE)}, {"window_box", 75, INK_NEVER},
        {"weathervane", 345, kit::tinted_ink_tag(colour::rgb(62, 64, 70), 0xA6)},
        {"stovepipe", 180, kit::tinted_ink_tag(colour::rgb(142, 152, 156), 0xAE)}, {"barrel", 45, 0},
        {"crates", 180, 0}, {"bench", 180, 0},
    };
    for (const auto& [name, charged, tag] : cases) {
        SCOPED_TRACE(name);
        const Drawn alone = part(name), grouped = part(name, {}, {}, OUTER);
        EXPECT_TRUE(alone.known);
        EXPECT_FALSE(alone.empty());
        EXPECT_EQ(alone.samples.charged, charged);
        EXPECT_EQ(alone.samples.plotted > 0, charged == 0);
        EXPECT_TRUE(alone.has_tag(tag));
        EXPECT_TRUE(grouped.has_tag(OUTER));
        EXPECT_EQ(alone.context->ink_tag, 0U);
        EXPECT_EQ(grouped.context->ink_tag, std::string_view(name) == "ac_unit" ? 0U : OUTER);
    }
    for (const char* unknown : {"Lamp", "", "lamps"}) {
        const Drawn nothing = part(unknown);
        EXPECT_FALSE(nothing.known);
        EXPECT_TRUE(nothing.empty());
        EXPECT_EQ(nothing.samples.total(), 0U);
    }
}

TEST(KitStreetParts, StairsHaveTheStepsThatAreAskedForWithinReason) {
    const auto stairs = [](uint32_t steps) { return part("stairs", {.steps = steps}); };
    const Drawn usual = stairs(12);
    EXPECT_TRUE(stairs(0).looks_like(usual));
    EXPECT_TRUE(stairs(1).looks_like(usual));
    EXPECT_FALSE(stairs(2).looks_like(usual));
    EXPECT_FALSE(stairs(2).looks_like(stairs(3)));
    EXPECT_TRUE(stairs(std::numeric_limits<uint32_t>::max()).looks_like(stairs(256)));
    EXPECT_TRUE(part("stairs", {.to = Vec3{-4, 0, 4}}).looks_like(usual));
    EXPECT_FALSE(part("stairs", {.to = Vec3{0, 0, 3}}).empty()); // upright
}

TEST(KitStreetParts, ReadOnlyTheirOwnOptions) {
    EXPECT_TRUE(part("parasol", {}, {0, 0, 3}).looks_like(part("parasol")));
    for (const char* name : {"ac_unit", "utility_pole"}) {
        EXPECT_TRUE(part(name, {.color = 0xFF}).looks_like(part(name))) << name;
        EXPECT_FALSE(part(name, {.axis_x = false}).looks_like(part(name))) << name;
    }
    EXPECT_EQ(part("utility_pole", {.h = 6}).samples.charged, 900U);
    EXPECT_GT(part("weathervane", {.accent = 0xFF}).pixels(), part("weathervane").pixels());

    Drawn crates;
    kit::draw_prefab(*crates.context, PropKind::crates, {}, 1.5F, RGB{200, 90, 40}, 9);
    EXPECT_TRUE(part("crates", {.color = colour::rgb(200, 90, 40), .scale = 1.5F, .seed = 9}).looks_like(crates));
}

TEST(KitStreetParts, WildSizesEnd) {
    constexpr float WILD = 2'000'000;
    EXPECT_TRUE(part("parasol", {.h = 2, .w = WILD}).looks_like(part("parasol", {.h = 2, .w = 128})));
    EXPECT_TRUE(part("lamp", {.h = WILD}).looks_like(part("lamp", {.h = 128})));
    for (const char* name : {"umbrella", "awning"}) {
        EXPECT_TRUE(part(name, {.w = WILD, .d = WILD}).samples.over_budget()) << name;
    }
    EXPECT_TRUE(part("stairs", {.to = Vec3{WILD, WILD, 1e30F}}).samples.over_budget());
    constexpr float NONE = std::numeric_limits<float>::quiet_NaN();
    EXPECT_TRUE(part("lamp", {.h = NONE}).looks_like(part("lamp")));
    for (const std::string_view name : kit::STREET_PARTS) {
        EXPECT_TRUE(part(name, {.scale = NONE, .phase = NONE}, {NONE, NONE, NONE}).known) << name;
    }
}

} // namespace
