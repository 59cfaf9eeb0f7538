#include "engine/cart/view/view.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

// A camera that looks along the y axis: x = 0 shows at column 180, and a unit is as wide as the zoom.
RenderContext front_view(float zoom) {
    RenderContext context(12, 0, 0);
    context.yaw_cos = 1;
    context.yaw_sin = 0;
    context.zoom = zoom;
    return context;
}

CartProp prop_of(PropKind kind, float w = 1, float d = 1, float h = 1, float z = 0) {
    CartProp prop;
    prop.kind = kind;
    prop.w = w;
    prop.d = d;
    prop.h = h;
    prop.z = z;
    return prop;
}

CartProp castle_tower() {
    CartProp tower = prop_of(PropKind::tower);
    tower.battlements = true;
    tower.arch_styled = true;
    return tower;
}

CartProp house_of_four_floors() {
    CartProp house = prop_of(PropKind::house);
    house.floors = 4;
    return house;
}

TEST(ObjectBoundsTest, PropsCountAsSeenUntilTheirMarginHasLeftTheScreen) {
    struct Case {
        const char* what;
        CartProp prop;
        float margin; // pixels beyond the side
    };
    const Case cases[] = {
        {"crate", prop_of(PropKind::crate), 89},
        {"kit prefab", prop_of(PropKind::barrel, 1, 1, 2), 106},
        {"wide", prop_of(PropKind::well, 3, 4), 125},
        {"low house of one floor", prop_of(PropKind::house), 162.1F},
        {"low house of four floors", house_of_four_floors(), 330.4F},
        {"tree", prop_of(PropKind::tree), 213.6F},
        {"arch", prop_of(PropKind::arch, 2), 121.4F},
        {"tower with battlements", castle_tower(), 188.5F},
        {"hill", prop_of(PropKind::hill, 4, 2), 79.25F},
        {"mountain", prop_of(PropKind::mountain, 4, 2, 2), 96.5F},
        {"unknown sizes", prop_of(PropKind::crate, NAN, 1, NAN, NAN), 89},
        {"raised", prop_of(PropKind::crate, 1, 1, 1, 1), 106},
    };
    for (const float zoom : {10.0F, 20.0F}) { // the margin does not follow the zoom
        const RenderContext context = front_view(zoom);
        for (const Case& c : cases) {
            const auto is_seen = [&](float column) {
                CartProp prop = c.prop;
                prop.x = (column - 180) / zoom;
                return cart_render::object_on_screen(context, prop);
            };
            EXPECT_TRUE(is_seen(180)) << c.what;
            EXPECT_TRUE(is_seen(-c.margin + 0.5F)) << c.what;
            EXPECT_FALSE(is_seen(-c.margin - 0.5F)) << c.what;
            EXPECT_TRUE(is_seen(360 + c.margin - 0.5F)) << c.what;
            EXPECT_FALSE(is_seen(360 + c.margin + 0.5F)) << c.what;
        }
    }
}

TEST(ObjectBoundsTest, TallThingsAreSeenFromFartherBelowTheScreen) {
    const RenderContext context = front_view(10);
    CartProp crate = prop_of(PropKind::crate);
    const auto is_seen = [&](float row) {
        crate.y = (row - context.centre_y) / 5;
        return cart_render::object_on_screen(context, crate);
    };
    EXPECT_TRUE(is_seen(-77.5F));
    EXPECT_FALSE(is_seen(-78.5F));
    EXPECT_TRUE(is_seen(280 + 105.5F));
    EXPECT_FALSE(is_seen(280 + 106.5F));
}

TEST(ObjectBoundsTest, ThingsBehindAPerspectiveCameraKeepAPlaceOnTheScreen) {
    RenderContext context = front_view(10);
    context.perspective = 20;
    CartProp crate = prop_of(PropKind::crate);
    crate.y = 5;
    EXPECT_TRUE(cart_render::object_on_screen(context, crate));
    crate.y = 40; // behind it
    EXPECT_FALSE(cart_render::object_on_screen(context, crate));
}

} // namespace
