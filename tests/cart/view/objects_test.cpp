#include "engine/cart/view/view.h"
#include "engine/render/ink_tag.h"

#include <gtest/gtest.h>

#include <set>

namespace {

RenderContext drawn(const CartRecord& record, float shift = 0) {
    RenderContext context(12, 1.05F, -0.32F);
    context.centre_x += shift;
    cart_render::draw_world_object(record, context);
    return context;
}

CartRecord record_with(CartProp prop) {
    CartRecord record;
    record.props.push_back(std::move(prop));
    return record;
}

CartProp prop_of(PropKind kind) {
    CartProp prop;
    prop.kind = kind;
    prop.color = {200, 120, 80};
    return prop;
}

int drawn_pixels(const RenderContext& context) {
    return static_cast<int>(std::ranges::count_if(context.frame_depth, [](float d) { return d > EMPTY_BELOW; }));
}

} // namespace

TEST(WorldObjects, CarryTheirOwnInk) {
    const uint32_t own = kit::ink_of_colour(colour::rgb(200, 120, 80));
    const struct {
        std::optional<RGB> colour;
        std::optional<float> strength;
        uint32_t tag;
    } cases[] = {
        {{}, {}, INK_FROM_PIXEL},
        {RGB{1, 2, 3}, {}, 0xFF030201},
        {RGB{1, 2, 3}, 0.0F, INK_NEVER},
        {RGB{1, 2, 3}, 0.5F, 0x81030201},
        {{}, 7.0F, 0xFF000000 | own},
    };
    for (const auto& [colour, strength, tag] : cases) {
        CartProp box = prop_of(PropKind::box);
        box.ink_color = colour;
        box.ink_strength = strength;
        const RenderContext context = drawn(record_with(box));
        std::set<uint32_t> tags;
        for (size_t i = 0; i < FRAME_PIXELS; ++i) {
            if (context.frame_depth[i] > EMPTY_BELOW) tags.insert(context.frame_tags[i]);
        }
        EXPECT_EQ(tags, std::set{tag});
        EXPECT_EQ(context.ink_tag, INK_FROM_PIXEL);
    }
}

TEST(WorldObjects, PowerLinesCrossAViewThatHoldsNeitherPole) {
    CartProp line = prop_of(PropKind::power_line);
    line.x = -18;
    line.y = 18;
    line.x2 = 18;
    line.y2 = -18;
    EXPECT_GT(drawn_pixels(drawn(record_with(line))), 300);
    line.kind = PropKind::fence;
    EXPECT_EQ(drawn_pixels(drawn(record_with(line))), 0);
}

TEST(WorldObjects, FlowersGrowAsBedsOnlyInTheCricketStreet) {
    CartRecord record = record_with(prop_of(PropKind::flower));
    EXPECT_EQ(drawn_pixels(drawn(record)), 0);
    record.id = "querlin-championship";
    EXPECT_GT(drawn_pixels(drawn(record)), 50);
}

TEST(WorldObjects, DecorLiesWhereItLiesInEveryTile) {
    static constexpr PropKind KINDS[] = {PropKind::barrel};
    CartRecord record;
    record.id = "meadow";
    record.decor_kinds = KINDS;
    EXPECT_EQ(drawn_pixels(drawn(record)), 0);
    record.decor_count = 12;
    const RenderContext here = drawn(record);
    const RenderContext there = drawn(record, 40);
    int pixels = 0;
    int moved = 0;
    for (int y = 0; y < FRAME_HEIGHT; ++y) {
        for (int x = 0; x + 40 < FRAME_WIDTH; ++x) {
            pixels += here.frame_depth.at(x, y) > EMPTY_BELOW;
            moved += (here.frame_depth.at(x, y) > EMPTY_BELOW) != (there.frame_depth.at(x + 40, y) > EMPTY_BELOW);
        }
    }
    EXPECT_GT(pixels, 500);
    EXPECT_LT(moved, pixels / 100); // roundings
}

TEST(WorldObjects, ShowWhatIsInsideThem) {
    const struct {
        PropKind kind;
        uint32_t inside;
        int pixels;
    } cases[] = {
        {PropKind::mine, colour::pixel(32, 28, 34), 120},
        {PropKind::fountain, colour::pixel(112, 176, 198), 180},
    };
    for (const auto& [kind, inside, pixels] : cases) {
        CartProp prop = prop_of(kind);
        prop.w = prop.d = 3;
        const RenderContext context = drawn(record_with(prop));
        EXPECT_GT(std::ranges::count(context.frame_colour, inside), pixels) << static_cast<int>(kind);
    }
}
