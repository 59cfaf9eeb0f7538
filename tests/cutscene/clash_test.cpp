#include "engine/cutscene/clash.h"
#include "engine/ui/colours.h"
#include "engine/ui/font.h"

#include <gtest/gtest.h>

namespace {

ClashCutin clash(int32_t right_hp_after, uint8_t counter) {
    return {.title = "BRIDGE",
            .left_name = "Knight",
            .right_name = "Raider",
            .left_hp_before = 9,
            .left_hp_after = 3,
            .right_hp_before = 9,
            .right_hp_after = right_hp_after,
            .max_hp = 14,
            .left_color = {72, 140, 214},
            .right_color = {206, 74, 66},
            .left_kind = 3,
            .right_kind = 4,
            .counter = counter,
            .duration = 2.25F};
}

struct Stage {
    RenderContext context{0, 0, 0};

    const Canvas& draw(ClashCutin cutin, float time) {
        cutin.clock = time;
        ui::draw_clash_cutin(cutin, context);
        return context.frame_colour;
    }
    bool shows_banner(const ClashCutin& cutin, float time, std::string_view text) {
        Canvas expected(ui::INK);
        font::draw_text(expected, 10, 265, text, ui::PANEL);
        const Canvas& drawn = draw(cutin, time);
        return std::equal(&expected.at(0, 265), &expected.at(200, 265), &drawn.at(0, 265)) &&
               std::equal(&expected.at(0, 268), &expected.at(200, 268), &drawn.at(0, 268));
    }
};

} // namespace

TEST(ClashCutin, NamesEveryBeat) {
    struct Case {
        int32_t right_hp_after;
        uint8_t counter;
        float time;
        std::string_view banner;
    };
    Stage stage;
    for (const auto& [hp, counter, time, banner] : {
             Case{4, 1, 0.3F, "ENGAGING..."}, {4, 1, 1.0F, "FIRST STRIKE!"}, {4, 1, 1.1F, "COUNTER-ATTACK!"},
             {4, 1, 1.75F, "CLASH COMPLETE"}, {4, 0, 1.1F, "CLASH COMPLETE"}, {0, 1, 1.1F, "TARGET DESTROYED!"},
         }) {
        EXPECT_TRUE(stage.shows_banner(clash(hp, counter), time, banner)) << banner;
    }
}

TEST(ClashCutin, ShowsAtMostTenPipsAndWarnsInRed) {
    Stage stage;
    const Canvas& canvas = stage.draw(clash(4, 1), 2.2F);
    const auto pip = [&](int x) { return canvas.at(x + 3, 22); };
    const uint32_t spent = colour::pixel(54, 56, 66);
    EXPECT_EQ(pip(8 + 2 * 9), ui::RED);
    EXPECT_EQ(pip(8 + 3 * 9), spent);
    EXPECT_EQ(pip(8 + 9 * 9), spent);
    EXPECT_EQ(pip(8 + 10 * 9), ui::INK);
    EXPECT_EQ(pip(262 + 3 * 9), colour::pixel(206, 74, 66));
    EXPECT_EQ(pip(262 + 4 * 9), spent);
}

TEST(ClashCutin, AMomentLooksTheSameWhateverWasDrawnBefore) {
    Stage stage;
    const Canvas first = stage.draw(clash(4, 1), 0.6F);
    stage.draw(clash(0, 1), 1.8F);
    EXPECT_EQ(stage.draw(clash(4, 1), 0.6F), first);
    EXPECT_EQ(stage.context.centre_x, 180);
    EXPECT_TRUE(stage.context.capsule_shadows.empty());
}

TEST(ClashCutin, SwitchedOffItOnlyLetsTimePass) {
    Stage stage;
    EXPECT_EQ(stage.draw(clash(4, 2), 1), Canvas(0xFFFFFFFF));
    Synth synth;
    ClashCutin cutin = clash(4, 2);
    for (int i = 0; i < 40; ++i) ui::clash_cutin_sounds(cutin, synth, 0.1F);
    EXPECT_EQ(cutin.playing, 0);
    EXPECT_NEAR(cutin.clock, 2.3F, 0.01F) << "it stands still at the end";
    EXPECT_TRUE(synth.tones.empty() && synth.noise_bursts.empty());
}

TEST(ClashCutin, SoundsFollowTheFight) {
    struct Case {
        int32_t right_hp_after;
        uint8_t counter;
        std::vector<size_t> sounds; // queued by 0.1, 0.4, 0.8, 1.2 and 1.6 seconds
    };
    for (const auto& [hp, counter, sounds] : {
             Case{4, 1, {1, 5, 7, 8, 9}}, // a volley of four, the hit, a tank's answer, the damage
             {4, 0, {1, 5, 7, 7, 7}},
             {0, 1, {1, 5, 7, 7, 9}}, // nobody answers, and the tank goes up
         }) {
        Synth synth;
        ClashCutin cutin = clash(hp, counter);
        std::vector<size_t> heard;
        for (const float time : {0.1F, 0.4F, 0.8F, 1.2F, 1.6F}) {
            ui::clash_cutin_sounds(cutin, synth, time - cutin.clock);
            heard.push_back(synth.tones.size() + synth.noise_bursts.size());
        }
        EXPECT_EQ(heard, sounds) << hp << ' ' << int{counter};
        EXPECT_EQ(cutin.sound_step, 5);
    }
}
