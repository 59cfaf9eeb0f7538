#include "engine/kit/vehicles.h"

#include "engine/kit/hats.h"
#include "engine/render/colour.h"
#include "engine/render/math.h"
#include "tests/kit/drawn.h"

#include <gtest/gtest.h>

#include <limits>

namespace {

Drawn vehicle(std::string_view kind, float degrees = 0, uint32_t outer_tag = 0) {
    Drawn drawn;
    drawn.context->ink_tag = outer_tag;
    drawn.known = kit::draw_vehicle(*drawn.context, drawn.samples, kind, {}, degrees * math::PI / 180, {});
    return drawn;
}

} // namespace

TEST(Vehicles, AreKnownByName) {
    const Drawn car = vehicle("car");
    EXPECT_TRUE(car.known);
    EXPECT_EQ(car.samples.charged, 462U);
    EXPECT_TRUE(car.looks_like(vehicle("van")));
    EXPECT_TRUE(car.looks_like(vehicle("carriage")));

    const Drawn broom = vehicle("broom");
    EXPECT_EQ(broom.samples.charged, 540U);
    EXPECT_TRUE(broom.looks_like(vehicle("broom", 90)));
    EXPECT_FALSE(broom.empty());

    for (const char* unknown : {"Car", "", "cars"}) {
        const Drawn nothing = vehicle(unknown);
        EXPECT_FALSE(nothing.known);
        EXPECT_TRUE(nothing.empty());
        EXPECT_EQ(nothing.samples.total(), 0U);
    }
}

TEST(Vehicles, CarsStandAlongTheNearerAxis) {
    const Drawn along_x = vehicle("car", 0), along_y = vehicle("car", 90);
    EXPECT_TRUE(vehicle("car", 44).looks_like(along_x));
    EXPECT_TRUE(vehicle("car", 46).looks_like(along_y));
    EXPECT_FALSE(along_x.looks_like(along_y));
    EXPECT_FALSE(along_x.looks_like(vehicle("car", 180)));
}

TEST(Vehicles, CarsAreInkedInTheirColourOrTheCallers) {
    constexpr uint32_t OWN = 0xB813476C, OUTER = 0x80010203;
    const Drawn alone = vehicle("car"), grouped = vehicle("car", 0, OUTER);
    EXPECT_TRUE(alone.has_tag(OWN));
    EXPECT_TRUE(grouped.has_tag(OUTER));
    EXPECT_FALSE(grouped.has_tag(OWN));
    EXPECT_TRUE(grouped.has_tag(INK_NEVER)); // windows
    EXPECT_EQ(grouped.context->ink_tag, INK_FROM_PIXEL);
}

TEST(Hats, AreKnownByNameAndAlwaysCharged) {
    struct Case {
        const char* name;
        float size;
        bool known;
        uint64_t charged;
    };
    constexpr uint64_t MOST = std::numeric_limits<uint64_t>::max();
    constexpr float NONE = std::numeric_limits<float>::quiet_NaN();
    for (const Case& c : {Case{"witch", 1, true, 56}, {"pointed", 1, true, 56}, {"cap", 2, true, 226},
                          {"beanie", 0, true, 2}, {"straw", NONE, true, 2}, {"cap", 1e12F, true, MOST},
                          {"Cap", 1, false, 56}, {"hat", 0, false, 2}}) {
        SCOPED_TRACE(c.name);
        Drawn drawn;
        drawn.known = kit::draw_hat(*drawn.context, drawn.samples, c.name, {{0, 0, 1}, 0, c.size}, 0x804020, {});
        EXPECT_EQ(drawn.known, c.known);
        EXPECT_EQ(drawn.samples.charged, c.charged);
        if (c.size == 1) {
            EXPECT_EQ(drawn.empty(), !c.known);
        }
    }
}

TEST(Hats, OnlyTheWitchHasABand) {
    const uint32_t felt = colour::rgb(60, 40, 90), gold = colour::rgb(226, 184, 84);
    const auto wear = [&](const char* name, std::optional<uint32_t> band) {
        Drawn drawn;
        drawn.known = kit::draw_hat(*drawn.context, drawn.samples, name, {{0, 0, 1}, 0, 2}, felt, band);
        return drawn;
    };
    EXPECT_FALSE(wear("witch", gold).looks_like(wear("witch", {})));
    EXPECT_TRUE(wear("pointed", gold).looks_like(wear("pointed", {})));
}
