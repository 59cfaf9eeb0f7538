#include "games/kurvane/game.h"
#include "games/kurvane/models.h"
#include "games/kurvane/screens.h"
#include "games/kurvane/view.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <memory>

namespace {

using namespace kurvane_drift;

RotationSet square(uint32_t colour) {
    const std::vector<uint32_t> pixels(81, colour);
    return {{BakedSprite::from_pixels(9, 9, 4, 4, pixels)}, 1};
}
uint32_t car_colour(uint32_t car) { return colour::pixel(250, 10 * car, 0); }

// A straight road along the screen's middle row by day. Samples 100 to 110 form a bridge, and the camera looks at its
// middle. Cars are squares.
struct RacePictures : testing::Test {
    std::unique_ptr<KurvaneDriftGame> game;
    Canvas canvas;

    RacePictures() {
        ::setenv("KEPLOW_SAVE_DIR", "/nonexistent", 1);
        game = std::make_unique<KurvaneDriftGame>();
        ::unsetenv("KEPLOW_SAVE_DIR");
        for (uint32_t i = 0; i < TRACK_SAMPLES; ++i) {
            const float z = i >= 100 && i <= 110 ? 6 : 0;
            game->track.road.push_back({10 * static_cast<float>(i), 0, z, {1, 0}, {0, 1}, 0});
        }
        game->camera.x = 1050;
        game->sky = SkyPreset::day;
        for (uint32_t car = 0; car < CAR_TABLE.size(); ++car) game->car_sprites.push_back(square(car_colour(car)));
        game->scenery_sprites.assign(TRACK_PROP_KINDS, square(colour::pixel(0, 0, 250)));
        for (uint32_t i = 0; i < 3; ++i) game->race.rivals[i].car = i + 1;
    }

    void draw(bool full = true) { draw_race_world(*game, canvas, full); }
    void draw_hud() {
        draw();
        draw_race_hud(*game, canvas);
    }
    bool shows(uint32_t colour, int x, int y, int w, int h) const {
        for (int row = y; row < y + h; ++row) {
            for (int column = x; column < x + w; ++column) {
                if (canvas.at(column, row) == colour) return true;
            }
        }
        return false;
    }
    bool shows(uint32_t colour) const { return shows(colour, 0, 0, FRAME_WIDTH, FRAME_HEIGHT); }
};

} // namespace

TEST_F(RacePictures, ABridgeCarriesTheCarsNearItAndHidesThoseBelow) {
    RaceCar& car = game->race.player;
    car.x = 1050;
    for (const auto& [sample, is_seen] : {std::pair{97U, false}, {98U, true}, {112U, true}, {113U, false}}) {
        car.sample = sample;
        draw();
        EXPECT_EQ(shows(car_colour(0)), is_seen) << sample;
    }
}

TEST_F(RacePictures, OnlyACircuitsLastSampleLeadsToTheFirst) {
    for (TrackSample& sample : game->track.road) sample.z = 0;
    game->track.road[0].z = 2.3F;
    EXPECT_TRUE(near_elevated_road(game->track, 318));
    EXPECT_FALSE(near_elevated_road(game->track, 317));
    game->track.is_sprint = true;
    EXPECT_FALSE(near_elevated_road(game->track, 318));
    EXPECT_TRUE(near_elevated_road(game->track, 2));

    game->camera.x = 3190;
    draw();
    const uint32_t deck = hex(0x4C5262);
    EXPECT_FALSE(shows(deck));
    game->track.is_sprint = false;
    draw();
    EXPECT_TRUE(shows(deck));
}

TEST_F(RacePictures, ARaisedRoadCarriesItsStartLine) {
    game->camera.x = game->track.road[START_LINE].x;
    for (const auto& [height, is_seen] : {std::pair{0.0F, false}, {6.0F, true}}) {
        for (uint32_t i = START_LINE - 4; i <= START_LINE + 4; ++i) game->track.road[i].z = height;
        draw();
        EXPECT_EQ(shows(hex(0xEAECF2)), is_seen) << height;
    }
}

TEST_F(RacePictures, OfCarsInOnePlaceTheLastRivalIsSeen) {
    game->race.player.x = 1050;
    for (RaceCar& rival : game->race.rivals) rival.x = 1050;
    for (TrackSample& sample : game->track.road) sample.z = 0;
    draw();
    EXPECT_TRUE(shows(car_colour(3)));
    EXPECT_FALSE(shows(car_colour(0)));
}

TEST_F(RacePictures, LightsNeedDarkness) {
    RaceCar& car = game->race.player;
    car.x = 1050;
    car.y = 100; // beside the bridge
    car.sample = 50;
    for (const auto& [glow, are_seen] : {std::pair{0.25F, false}, {0.3F, true}}) {
        game->light.glow = glow;
        car.drifting = false;
        draw();
        const Canvas cruising = canvas;
        car.drifting = true;
        draw();
        EXPECT_EQ(canvas != cruising, are_seen) << glow;
    }
}

TEST_F(RacePictures, MenusShowTheSceneryWithoutTheRace) {
    TrackProp& shop = game->track.props.emplace_back();
    shop.x = 1050;
    shop.y = 100;
    game->track.coins.push_back({1100, 100, 0, 0});
    draw(false);
    const Canvas scenery = canvas;
    EXPECT_TRUE(shows(colour::pixel(0, 0, 250)));
    game->track.coins.clear();
    game->race.player.x = 1050;
    game->race.player.sample = 105;
    game->race.rockets.emplace_back().x = 1050;
    draw(false);
    EXPECT_TRUE(canvas == scenery);
    draw();
    EXPECT_TRUE(shows(car_colour(0)));
}

TEST_F(RacePictures, TheReticleClosesInOnItsTarget) {
    Race& race = game->race;
    race.held_item = RaceItem::Rocket;
    race.rivals[1].x = 1050;
    const int x = 180;
    const int y = 141; // 10 above the ground
    const auto corner = [&](int reach) { return canvas.at(x - reach, y - reach); };

    race.lock = {.target = 1, .lock_time = 0};
    draw_hud();
    EXPECT_EQ(corner(22), hex(0xFFD64E));
    race.lock.lock_time = 0.25F;
    draw_hud();
    EXPECT_EQ(corner(13), hex(0xFF4448));
    race.lock.target = 3; // nobody
    draw_hud();
    EXPECT_NE(corner(13), hex(0xFF4448));
}

TEST_F(RacePictures, ANewTextMovesOlderOnesUp) {
    constexpr uint32_t NEW = hex(0xFF00FF), OLD = hex(0x00FF00);
    push_floating_text(game->race, "+800", 1050, 0, OLD);
    age_race_effects(game->race, 0.3F);
    push_floating_text(game->race, "SUPER-TURBO!", 1050, 0, NEW);
    draw_hud();
    const auto first_row = [this](uint32_t colour) {
        int y = 0;
        while (y < FRAME_HEIGHT && !shows(colour, 0, y, FRAME_WIDTH, 1)) ++y;
        return y;
    };
    EXPECT_EQ(first_row(OLD), first_row(NEW) - 10);

    game->camera.x = 1300; // has driven on
    draw_hud();
    EXPECT_FALSE(shows(NEW));
}

TEST_F(RacePictures, TextsStayClearOfTheMessageAtTheTop) {
    constexpr uint32_t TEXT = hex(0xFF00FF);
    push_floating_text(game->race, "EMP RING", 1050, 0, TEXT);
    game->race.floating_texts.back().rise = 130;
    for (const auto& [seconds, row] : {std::pair{0.0F, 28}, {1.0F, 48}}) {
        game->show_toast("Coastal Daylight", seconds);
        draw_hud();
        EXPECT_FALSE(shows(TEXT, 0, 0, FRAME_WIDTH, row)) << row;
        EXPECT_TRUE(shows(TEXT, 0, row, FRAME_WIDTH, 1)) << row;
    }
}

TEST_F(RacePictures, TheMostUrgentMessageStandsInTheBanner) {
    constexpr uint32_t WARNING = hex(0xFF4048);
    constexpr uint32_t DRIFT = hex(0xFFB248);
    constexpr uint32_t TOAST = hex(0x54ECFF);
    struct Case {
        float clock = 0;
        float rocket_warning = 0;
        float drift_points = 0;
        uint32_t border = 0;
    };
    game->show_toast("CAM: ISOMETRIC", 1);
    game->race.player.drift_charge = 1.65F;
    for (const Case& moment : {Case{0.05F, 1, 50, WARNING}, {0.15F, 1, 50, DRIFT}, {0.15F, 1, 9.9F, TOAST},
                               {0.05F, 0, 10, DRIFT}}) {
        game->clock = moment.clock;
        game->race.rocket_warning = moment.rocket_warning;
        game->race.drift_points = moment.drift_points;
        draw_hud();
        EXPECT_EQ(canvas.at(180, 30), moment.border) << moment.clock << ' ' << moment.drift_points;
    }
}

TEST_F(RacePictures, TheGarageSaysWhatTheNextStepCosts) {
    constexpr uint32_t RED = hex(0xF87070);
    constexpr uint32_t UPGRADE = hex(0xFFE86C);
    constexpr uint32_t UNLOCK = hex(0xFFE056);
    constexpr uint32_t MAXED = hex(0x60F8B2);
    struct Case {
        uint8_t car = 0;
        uint8_t level = 0;
        uint32_t coins = 0;
        uint32_t colour = 0;
    };
    for (uint32_t car = 0; car < 2; ++car) game->car_models.push_back(kurvane_models::build_car_model(car));
    for (const Case& shop : {Case{0, 1, 240, UPGRADE}, {0, 1, 239, RED}, {0, 3, 0, MAXED}, {0, 5, 0, MAXED},
                             {1, 0, 420, UNLOCK}, {1, 0, 419, RED}}) {
        game->career.selected_car = shop.car;
        game->career.car_upgrades[shop.car][0] = shop.level;
        game->career.coins = shop.coins;
        draw(false);
        draw_garage(*game, canvas);
        EXPECT_TRUE(shows(shop.colour, 60, 214, 240, 8)) << int{shop.car} << ' ' << shop.coins;
    }
}

TEST_F(RacePictures, EveryPriceFitsIntoTheShowroom) {
    game->career.unlocked_cars = 0;
    for (uint8_t car = 0; car < CAR_TABLE.size(); ++car) {
        game->career.selected_car = car;
        canvas.fill(0);
        draw_showroom(*game, canvas);
        constexpr uint32_t PRICE = hex(0xDCE8FA);
        EXPECT_TRUE(shows(PRICE, 187, 53, 164, 7)) << CAR_TABLE[car].driver;
        EXPECT_FALSE(shows(PRICE, 181, 53, 6, 7) || shows(PRICE, 351, 53, 6, 7)) << CAR_TABLE[car].driver;
    }
}

TEST_F(RacePictures, TheGarageLightsUpTheEndWhereThePartSits) {
    game->car_models.push_back(kurvane_models::build_car_model(0));
    game->clock = 6.745F; // the nose points up the screen
    const auto is_lit = [this](int y) { return colour::green(canvas.at(183, y)) > 120; };
    for (const auto& [part, in_nose] : {std::pair{UpgradePart::Turbo, true}, {UpgradePart::NitroInject, false}}) {
        game->garage_part = static_cast<uint32_t>(part);
        draw(false);
        draw_garage(*game, canvas);
        EXPECT_EQ(is_lit(92), in_nose) << game->garage_part;
        EXPECT_EQ(is_lit(142), !in_nose) << game->garage_part;
    }
}

TEST(RaceTexts, SayTimesWaysAndConditions) {
    EXPECT_EQ(time_text(59.96F), "01:00.0");
    EXPECT_EQ(time_text(-1), "00:00.0");
    EXPECT_EQ(time_text(NAN), "00:00.0");

    Race race;
    for (const auto& [sample, percent] : {std::pair{0U, 0U}, {154U, 50U}, {308U, 100U}, {319U, 100U}}) {
        race.player.sample = sample;
        EXPECT_EQ(sprint_percent(race), percent);
    }
    EXPECT_EQ(stage_unlock_text(0), "STAGE 1 OPEN");
    EXPECT_EQ(stage_unlock_text(1), "TOP 2 ON STG 1 OR 450Y");
    EXPECT_EQ(stage_unlock_text(4), "WIN STG 4 (1ST) OR 1700Y");
}
