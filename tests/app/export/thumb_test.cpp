#include "app/export/thumb.h"
#include "engine/codec/json.h"
#include "engine/ui/colours.h"

#include <gtest/gtest.h>

namespace {

// Draws a red bar for each count: steps, and steps with A, B, right and up held.
constexpr std::string_view COUNTER = R"(
    local counts = {0, 0, 0, 0, 0}
    function update(dt)
        local held = {true, btn('a'), btn('b'), btn('right'), btn('up')}
        for i = 1, 5 do
            if held[i] then counts[i] = counts[i] + 1 end
            ui_rect(0, i * 2, counts[i], 1, 'FF0000')
        end
    end)";

std::string counting_cart() {
    std::string cart = R"({"id": "counter", "auto_scene": false, "goal": {"kind": "script"}, "script": )";
    json::write_string(COUNTER, cart);
    return cart + "}";
}

std::vector<int> counts(const Canvas& frame) {
    std::vector<int> lengths;
    for (int row = 2; row <= 10; row += 2) {
        int length = 0;
        while (frame.at(length, row) == 0xFF0000FF) ++length;
        lengths.push_back(length);
    }
    return lengths;
}

} // namespace

TEST(Thumbnail, ShowsTheCartAfterItsWarmUp) {
    const ui::ThemeScope theme(3);
    const std::array<uint32_t, 5> gaps = {12, 0, 1, 7, 7};
    const std::vector<Canvas> frames = thumb::render_cart_frames(counting_cart(), gaps).value();
    ASSERT_EQ(frames.size(), 4U);
    EXPECT_EQ(counts(frames[0]), (std::vector{150, 14, 2, 48, 10}));
    EXPECT_EQ(counts(frames[1]), (std::vector{162, 14, 2, 48, 10}));
    EXPECT_EQ(frames[1], frames[2]);
    EXPECT_EQ(counts(frames[3])[0], 163);
    EXPECT_EQ(ui::theme_index(), 3U);
}

TEST(Thumbnail, OfABrokenCartIsItsError) {
    EXPECT_FALSE(thumb::render_cart_thumbnail("{").has_value());
}
