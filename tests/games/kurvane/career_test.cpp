#include "engine/base/file.h"
#include "engine/save/career.h"

#include <gtest/gtest.h>

#include <unistd.h>

namespace {

namespace fs = std::filesystem;

struct CareerFile : testing::Test {
    fs::path folder = fs::temp_directory_path() / text::format("keplow-career-{}", ::getpid());
    ~CareerFile() override { fs::remove_all(folder); }

    RaceCareer read(std::string_view content) const {
        EXPECT_TRUE(file::write_atomic(save::race_career_path(folder), content));
        return save::load_race_career(folder);
    }
};

} // namespace

TEST_F(CareerFile, ComesBackAsItWasSaved) {
    RaceCareer career{.coins = 4294967295, .unlocked_cars = 5, .unlocked_tracks = 3, .trophies = 2, .cleared_tracks = 3,
                      .selected_car = 2};
    career.car_upgrades[2] = {1, 2, 3, 4, 5};
    career.best_scores = {10, 20, 0, 0, 0, 60};
    career.best_times_ds[1] = 1234;
    EXPECT_EQ(save::load_race_career(folder), RaceCareer());
    ASSERT_TRUE(save::save_race_career(folder, career));
    EXPECT_EQ(save::race_career_path(folder).filename(), "kurvane_kurvane-drift.txt");
    EXPECT_EQ(save::load_race_career(folder), career);
}

TEST_F(CareerFile, WritesOnlyWhatIsValid) {
    RaceCareer career{.unlocked_cars = 0, .unlocked_tracks = 0, .selected_car = 9};
    career.car_upgrades[5][4] = 200;
    ASSERT_TRUE(save::save_race_career(folder, career));
    EXPECT_EQ(*file::read(save::race_career_path(folder)),
              "coins=0\nunlocked_cars=1\nselected_car=5\nunlocked_tracks=1\ntrophies=0\ncleared_tracks=0\n"
              "best_scores=0,0,0,0,0,0\nbest_times_ds=0,0,0,0,0,0\n"
              "car_upg_0=0,0,0,0,0\ncar_upg_1=0,0,0,0,0\ncar_upg_2=0,0,0,0,0\n"
              "car_upg_3=0,0,0,0,0\ncar_upg_4=0,0,0,0,0\ncar_upg_5=0,0,0,0,5\n");
}

TEST_F(CareerFile, BadValuesCostOnlyThemselves) {
    const RaceCareer career = read("coins = 42\r\n"
                                   "nonsense\n"
                                   "trophies=\xFF\xFE\n"
                                   "unlocked_cars=0\n"
                                   "unlocked_tracks=+6\n"
                                   "selected_car=300\n"
                                   "best_scores=10,,30,-4,x,60,70\n"
                                   "upgrades=1,2\n"
                                   "car_upg_=3\n"
                                   "car_upg_6=3\n"
                                   "car_upg_2=7,1\n"
                                   "cleared_tracks=3");
    RaceCareer expected{.coins = 42, .unlocked_tracks = 7, .cleared_tracks = 3};
    expected.best_scores = {10, 0, 30, 0, 0, 60};
    expected.car_upgrades[0] = {1, 2};
    expected.car_upgrades[2] = {5, 1};
    EXPECT_EQ(career, expected);
    EXPECT_EQ(read("selected_car=9").selected_car, 5);
}
