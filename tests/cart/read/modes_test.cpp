#include "engine/base/text.h"
#include "engine/cart/read/load.h"
#include "tests/cart/read/read_blocks.h"

#include <gtest/gtest.h>

namespace {

using cart::CartPlace;

TEST(CartModes, ReadTheBiomeOfThisCartAlone) {
    EXPECT_EQ(read_blocks(R"({"custom_biome": "  Sky_Orchard "})", cart::read_modes).custom_biome, "sky_orchard");
    EXPECT_EQ(read_blocks(R"({"custom_biome": " "})", cart::read_modes).custom_biome, std::nullopt);
    const CartRecord level = read_inner_blocks(CartPlace::Level, R"({"custom_biome": "sky", "weather": "fog"})",
                                               R"({"weather": null})", cart::read_modes, cart::read_weather);
    EXPECT_EQ(level.custom_biome, std::nullopt);
    EXPECT_EQ(level.weather, WeatherKind::mist);
}

TEST(CartModes, BattlesHaveTheirBoardInPlaceOfTheIsland) {
    const auto read = [](const char* role) {
        const std::string json = R"({"custom_biome": "sky_orchard", "entities": [{"role": ")" + std::string(role) + "\"}]}";
        return read_blocks(json, cart::read_arena, cart::read_modes);
    };
    EXPECT_TRUE(read("foe").is_sky_orchard());
    EXPECT_FALSE(read("unit").is_sky_orchard());
}

TEST(CartModes, ChooseHowTheCartIsPlayed) {
    struct Case {
        const char* json;
        GoalKind goal;
        CartMode mode;
        WaveMode waves;
        bool auto_fire;
        bool high_score;
    };
    const Case cases[] = {
        {R"({"mode": "Boat Delivery"})", GoalKind::reach, CartMode::boat, WaveMode::none, false, false},
        {R"({"mode": "querlin cricket"})", GoalKind::reach, CartMode::cricket, WaveMode::none, false, true},
        {R"({"wave_mode": "survivor"})", GoalKind::reach, CartMode::plain, WaveMode::survivor, true, true},
        {R"({"wave_mode": "survivor", "auto_fire": "off"})", GoalKind::reach, CartMode::plain, WaveMode::survivor,
         false, true},
        {R"({"goal": {"endless": "yes"}, "endless": false})", GoalKind::collect, CartMode::plain, WaveMode::none, false,
         true},
        {R"({"goal": {"endless": "maybe"}, "endless": true, "high_score": 0})", GoalKind::collect, CartMode::plain,
         WaveMode::none, false, false},
        {"{}", GoalKind::defeat, CartMode::plain, WaveMode::none, false, true},
        {"{}", GoalKind::script, CartMode::plain, WaveMode::none, false, false},
    };
    for (const Case& c : cases) {
        const CartRecord cart =
            read_blocks(c.json, cart::read_modes, [&](auto& reader) { reader.record.goal_kind = c.goal; },
                        cart::read_high_score);
        EXPECT_EQ(cart.mode, c.mode) << c.json;
        EXPECT_EQ(cart.wave_mode, c.waves) << c.json;
        EXPECT_EQ(cart.auto_fire, c.auto_fire) << c.json;
        EXPECT_EQ(cart.high_score, c.high_score) << c.json;
        EXPECT_EQ(cart.wave_size, 5u) << c.json;
    }
}

TEST(CartModes, LevelsTakeOverAGameThatCanBePlayedThere) {
    constexpr CartMode PLAIN = CartMode::plain;
    constexpr WaveMode NO_WAVES = WaveMode::none;
    struct Case {
        const char* cart;
        const char* level;
        CartMode mode;
        WaveMode waves;
    };
    const Case cases[] = {
        {R"("mode": "cricket")", R"("entities": [{"role": "ball"}])", CartMode::cricket, NO_WAVES},
        {R"("mode": "cricket")", R"("entities": [{"name": "Apple"}])", PLAIN, NO_WAVES},
        {R"("mode": "courier")", R"("props": [{"kind": "pond"}], "entities": [{"role": "npc"}])", CartMode::boat,
         NO_WAVES},
        {R"("mode": "courier")", R"("entities": [{"role": "npc"}])", PLAIN, NO_WAVES},
        {R"("mode": "courier")", R"("props": [{"kind": "pond"}])", PLAIN, NO_WAVES},
        {R"("mode": "heist")", R"("entities": [{}, {"role": "foe"}])", CartMode::heist, NO_WAVES},
        {R"("mode": "heist")", R"("entities": [{}, {"role": "goal"}])", CartMode::heist, NO_WAVES},
        {R"("mode": "heist")", R"("entities": [{}])", PLAIN, NO_WAVES},
        {R"("mode": "heist")", R"("entities": [{"role": "foe"}, {"role": "goal"}])", PLAIN, NO_WAVES},
        {R"("wave_mode": "arcade")", R"("entities": [{"role": "foe"}])", PLAIN, WaveMode::arcade},
        {R"("wave_mode": "arcade")", "", PLAIN, NO_WAVES},
        // Its script may bring them.
        {R"("wave_mode": "arcade", "script": "")", R"("entities": [{"role": "foe", "count": 0}])", PLAIN,
         WaveMode::arcade},
        {R"("mode": "heist", "wave_mode": "arcade")", R"("entities": [{"role": "foe"}])", PLAIN, WaveMode::arcade},
        // What it names itself.
        {R"("wave_mode": "arcade")", R"("mode": "cricket", "entities": [{"role": "foe"}])", CartMode::cricket,
         NO_WAVES},
        {R"("mode": "cricket")", R"("wave_mode": "survivor", "entities": [{"role": "ball"}])", PLAIN,
         WaveMode::survivor},
        {R"("mode": "cricket")", R"("mode": "none", "entities": [{"role": "ball"}])", PLAIN, NO_WAVES},
        {R"("mode": "cricket")", R"("wave_mode": "none", "entities": [{"role": "ball"}])", CartMode::cricket, NO_WAVES},
        {R"("wave_mode": "arcade")", R"("mode": "heist", "entities": [{"role": "unit"}])", PLAIN, NO_WAVES}, // a battle
    };
    for (const Case& c : cases) {
        const std::string json = text::format(R"({{{}, "levels": [{{{}}}]}})", c.cart, c.level);
        const CartRecord level = cart::load_cart(json).value().levels.at(0);
        EXPECT_EQ(level.mode, c.mode) << json;
        EXPECT_EQ(level.wave_mode, c.waves) << json;
    }
}

} // namespace
