#include "engine/cart/cart_game.h"
#include "engine/cart/core/skins.h"
#include "engine/cart/core/weather.h"
#include "engine/cart/read/load.h"
#include "engine/render/colour.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

constexpr uint32_t RED = 0xFFFF0000;
constexpr std::array<uint32_t, 4> COLOURS = {0x000000, 0xFFFFFF, 0xFF0000, 0x4060A0};

const PixelCore& plain_core() {
    static const PixelCore core(COLOURS); // palettes are slow to build
    return core;
}

// A cart without layers: whatever is in the frame was drawn there.
struct SideView {
    CartGame game;
    CoreCart cart{plain_core()};
    Canvas canvas;

    explicit SideView(std::string_view text = "{}") : game(cart::load_cart(text).value()) {
        game.clock = 3;
        game.record.loop = true; // nobody plays
        cart.sprites = core_cart::built_in_sprites();
    }
    void draw() { cart.draw(game, canvas); }
    size_t count(auto wanted) { return static_cast<size_t>(std::ranges::count_if(cart.core.gbuf, wanted)); }
    size_t count_colour(uint32_t albedo) {
        return count([=](const GPixel& pixel) { return pixel.albedo == albedo; });
    }
    size_t count_layer(uint8_t layer, int first_row = 0) {
        size_t found = 0;
        for (int y = first_row; y < FRAME_HEIGHT; ++y) {
            for (int x = 0; x < FRAME_WIDTH; ++x) found += cart.core.gbuf.at(x, y).layer == layer;
        }
        return found;
    }
};

ArtEntry red_dot(std::string name) {
    constexpr std::array<std::string_view, 1> ROWS = {"r"};
    return {std::move(name), {CoreSprite::from_ascii(ROWS, "r"), {RED}, {0}}};
}

} // namespace

TEST(CoreFrame, OnlyHangingLanternsLightTheDay) {
    SideView view;
    view.cart.lights = {{.x = 50, .y = 150, .colour = 0xFFD080, .radius = 60},
                        {.x = 150, .y = 150, .hang = 34, .colour = 0xFFD080, .radius = 60, .hanging = true}};
    view.cart.window_glows = {{.x = 250, .y = 180, .colour = 0xFFD080}};
    constexpr std::array<size_t, 3> LIGHTS = {3, 3, 1};
    for (uint8_t style = 0; style < 3; ++style) {
        view.cart.style = TimeOfDay{style};
        view.draw();
        EXPECT_EQ(view.cart.core.lights.size(), LIGHTS[style]) << int{style};
    }
}

TEST(CoreFrame, EightLanternsShineAndSixteenAreLit) {
    SideView view;
    for (int i = 0; i < 20; ++i) {
        const float x = 15.0F * static_cast<float>(i);
        view.cart.lights.push_back({.x = x, .y = 90, .hang = 34, .radius = 60, .hanging = true});
    }
    view.draw();
    const std::vector<PointLight>& lights = view.cart.core.lights;
    EXPECT_EQ(lights.size(), 16);
    EXPECT_EQ(std::ranges::count(lights, 60.0F, &PointLight::radius), 8);
}

TEST(CoreFrame, AnActorAtTheEdgeOfTheArenaStaysInTheWorld) {
    SideView view(R"({"auto_scene": false, "entities": [{"name": "dot", "role": "foe", "count": 1}]})");
    view.cart.custom_art.push_back(red_dot("dot"));
    view.game.actors = {{.entity = 0, .at = {1000, 0}}, {.entity = 7, .at = {0, 0}}, {.entity = 0, .alive = false}};
    view.draw();
    EXPECT_EQ(view.count_colour(RED), 1);
    EXPECT_EQ(view.cart.core.gbuf.at(352, 217).albedo, RED); // 98 % of 360
}

TEST(CoreFrame, HeightsCountFromTheGround) {
    SideView view(R"({"auto_scene": false, "entities": [{"name": "dot", "role": "foe", "count": 1}]})");
    view.cart.custom_art.push_back(red_dot("dot"));
    view.game.actors = {{.entity = 0, .height = 1, .hop_height = 0.5F}};
    view.draw();
    EXPECT_EQ(view.cart.core.gbuf.at(180, 217 - 24).albedo, RED);
}

TEST(CoreFrame, OnlyArtNamedPlayerStandsForThePlayer) {
    const auto shows_dot = [](const char* name, bool loop) {
        SideView view;
        view.game.record.loop = loop;
        view.cart.custom_art.push_back(red_dot(name));
        view.draw();
        return view.count_colour(RED) == 1;
    };
    EXPECT_TRUE(shows_dot("player", false));
    EXPECT_FALSE(shows_dot("Player", false));
    EXPECT_FALSE(shows_dot("player", true));
}

TEST(CoreFrame, ShotsShineAndTheHurtBlink) {
    SideView view;
    view.game.record.loop = false;
    view.cart.custom_art.push_back(red_dot("player"));
    view.game.projectiles = {{.at = {3, 0}, .life = 1, .hostile = true}, {.at = {-3, 0}, .life = 1}};
    view.game.player.hurt_timer = 1;
    for (const float clock : {0.0F, 0.08F}) {
        view.game.clock = clock;
        view.draw();
        EXPECT_EQ(view.cart.core.lights.size(), 2U);
        EXPECT_EQ(view.count_colour(RED), clock == 0 ? 0U : 1U) << clock;
    }
}

TEST(CoreFrame, PopupsAreWrittenOverThePicture) {
    SideView view;
    view.draw();
    const Canvas before = view.canvas;
    view.game.popups = {{.text = "+10", .at = {2, 0}, .height = 1.5F, .colour = 0xFF0102FE}};
    view.draw();
    EXPECT_GT(std::ranges::count(view.canvas, 0xFF0102FE), 20);
    EXPECT_EQ(std::ranges::count(before, 0xFF0102FE), 0);
}

TEST(CoreFrame, WhatIsGoneLeavesNoShadowBehind) {
    SideView view(R"({"auto_scene": false, "entities": [{"name": "Box", "look": "coin", "count": 1}]})");
    view.cart.core.layers.emplace_back(360, 128, 1.0F, 1.0F);
    view.cart.core.layers[0].fill_rect(0, 150, 360, 130, 0x80A060, BevelProfile::Flat, 1, 128, 0, 0, 0);
    view.game.actors.clear();
    view.draw();
    const Canvas empty = view.canvas;
    view.game.actors = {{.entity = 0}};
    view.cart.core.sun_shadow_scroll.reset();
    view.cart.core.bounce_scroll.reset();
    view.draw();
    EXPECT_NE(view.canvas, empty);
    view.game.actors.clear();
    view.draw();
    EXPECT_EQ(view.canvas, empty);
}

TEST(CoreFrame, ThePlayerCarriesALanternAtNight) {
    SideView view;
    view.game.record.loop = false;
    for (const uint8_t style : {0, 2}) {
        view.cart.style = TimeOfDay{style};
        view.draw();
        EXPECT_EQ(view.cart.core.lights.size(), style == 0 ? 1 : 0);
    }
}

TEST(CoreFrame, FoesShowTheirOwnColoursAtNight) {
    SideView view(R"({"auto_scene": false, "entities": [{"role": "foe", "look": "dog", "color": [120, 120, 132]}]})");
    view.game.actors = {{.entity = 0}};
    for (const uint8_t style : {0, 2}) {
        view.cart.style = TimeOfDay{style};
        view.draw();
        EXPECT_EQ(std::ranges::count(view.canvas, colour::pixel(120, 120, 132)) > 10, style == 0);
    }
}

TEST(CoreFrame, WindmillsTurnAsFastAsTheWindAlsoInALongGame) {
    SideView view;
    constexpr float STEP = 0.125F;
    for (const WeatherKind weather : {WeatherKind::clear, WeatherKind::storm, WeatherKind::embers}) {
        view.game.record.weather = weather;
        const auto at = [&](float time) {
            return core_cart::CoreFrame{.cart = view.cart, .record = view.game.record, .time = time};
        };
        EXPECT_EQ(at(0).wind_run(70), 0);
        for (float time = 600; time < 607; ++time) {
            const float passed = at(time + STEP).wind_run(70) - at(time - STEP).wind_run(70);
            EXPECT_NEAR(passed / (2 * STEP), at(time).gust(70), 0.01F) << time;
        }
    }
}

// --- Weather ---

TEST(CoreWeather, KeepsTheNumberOfParticlesInBounds) {
    SideView view;
    view.game.record.weather = WeatherKind::snow;
    const auto flakes = [&](float amount) {
        view.game.record.weather_amount = amount;
        view.draw();
        return view.count([](const GPixel& pixel) { return pixel.normal_y == -40; });
    };
    EXPECT_GT(flakes(0), 0);
    EXPECT_EQ(flakes(0), flakes(0.15F));
    EXPECT_GT(flakes(1), 3 * flakes(0));
    EXPECT_EQ(flakes(1), flakes(40));
}

TEST(CoreWeather, RainAndSnowAreNoSilhouettes) {
    for (const WeatherKind weather : {WeatherKind::rain, WeatherKind::storm, WeatherKind::snow}) {
        SideView view;
        view.game.record.weather = weather;
        view.cart.style = TimeOfDay::day;
        view.draw();
        const uint8_t dark = view.cart.core.unlit_max_layer;
        EXPECT_GT(view.count([=](const GPixel& pixel) { return pixel.layer > dark && pixel.layer < 110; }), 0U);
        EXPECT_EQ(view.count([=](const GPixel& pixel) { return pixel.layer <= dark; }), 0U);
    }
}

TEST(CoreWeather, FlakesAreLargeOnlyBeforeALightSky) {
    SideView view;
    view.game.record.weather = WeatherKind::snow;
    const auto near_flakes = [&](TimeOfDay time) {
        view.cart.style = time;
        view.draw();
        return view.count_layer(29);
    };
    EXPECT_EQ(near_flakes(TimeOfDay::day), 3 * near_flakes(TimeOfDay::night)); // with their shadows
}

TEST(CoreWeather, FirefliesSleepByDay) {
    SideView view;
    view.game.record.weather = WeatherKind::fireflies;
    for (const uint8_t style : {0, 1, 2}) {
        view.cart.style = TimeOfDay{style};
        view.draw();
        EXPECT_EQ(view.count_layer(109) > 0, style != 2) << int{style};
    }
}

TEST(CoreWeather, RoofsKeepRainAndSnowOut) {
    for (const WeatherKind weather : {WeatherKind::rain, WeatherKind::storm, WeatherKind::snow}) {
        SideView view;
        view.game.record.weather = weather;
        view.draw();
        EXPECT_GT(view.count_layer(110, 75), 0);
        // Its ends, which drip, are out of view.
        view.cart.ledges = {{-900, 60, 900, 60, -900, 900, 60, 280}};
        view.draw();
        EXPECT_EQ(view.count_layer(110, 75), 0);
        EXPECT_GT(view.count_layer(110), 0);
    }
}

TEST(CoreWeather, OnlyWaterHasRipplesAndFloatingLeaves) {
    SideView view;
    view.game.record.weather = WeatherKind::leaves;
    view.draw();
    EXPECT_EQ(view.count_layer(125), 0);
    EXPECT_EQ(view.count_layer(110, 220), 0);
    view.cart.water_spans = {{.x0 = 0, .x1 = 360, .y = 220}};
    view.draw();
    EXPECT_GT(view.count_layer(125), 0);
    EXPECT_GT(view.count_layer(110, 220), 0);
}
