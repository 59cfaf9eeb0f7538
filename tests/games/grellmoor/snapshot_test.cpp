#include "games/grellmoor/snapshot.h"

#include "games/grellmoor/sim/sim.h"

#include <gtest/gtest.h>

#include <functional>
#include <limits>

namespace grellmoor {
namespace {

using Kind = SaveError::Kind;

// Where some fields stand in the save of an empty kingdom.
constexpr size_t TIME = 4;
constexpr size_t GAME_OVER = 16;
constexpr size_t BANNER_SIZE = 25;
constexpr size_t GAIT = 65;
constexpr size_t LOOSE_COINS = 262;
constexpr size_t EMPTY_SIZE = 377;

std::string saved(const Kingdom& kingdom) {
    std::string out;
    write_snapshot(kingdom, out);
    return out;
}

SaveResult<> load(Kingdom& kingdom, std::string_view bytes, uint32_t schema = SAVE_SCHEMA) {
    LoadedSave save{"", SnapshotReader(bytes), schema};
    return read_snapshot(kingdom, save);
}

template <class T>
std::string with(std::string bytes, size_t position, T value) {
    std::string written;
    write_value(written, value);
    return bytes.replace(position, written.size(), written);
}

// Something in every list and every optional place.
Kingdom busy_kingdom() {
    Kingdom kingdom;
    start_new_reign(kingdom);
    kingdom.day = 12;
    kingdom.monarch.gait = MountGait::Rear;
    kingdom.monarch.cloak[6] = {-0.0F, 1e-40F};
    kingdom.monarch.last_tap_dir = -1;
    kingdom.ring = {.phase = PayPhase::Paying, .target = RingTarget{{PaySite::Tree, 66}, 4, 5, 9, 7},
                    .ring_coins = {{.slot = 3, .landed = true}}, .flying = {{1, 2, 3}}};
    kingdom.loose_coins = {{.x = 7, .bounces = 2, .tossed = true}};
    kingdom.keep_level = 2;
    kingdom.keep_build = Construction{.work_done = 3, .segments = std::vector<BuildSegment>(5), .settled = 4};
    kingdom.walls[7].build = WallBuild{4, {.segments = std::vector<BuildSegment>(5)}};
    kingdom.walls[1].hp = -3;
    kingdom.towers[1].build = Construction{.segments = std::vector<BuildSegment>(4)};
    kingdom.farm.build = Construction{.segments = {{}, {0.5F, true, 0.3F}, {}}};
    kingdom.trees[5].fall = TreeFall{-1, 0.5F};
    kingdom.subjects[0].task = {.kind = SubjectTask::Build, .site = {PaySite::Wall, 7}};
    kingdom.subjects[1].task = {.kind = SubjectTask::Build, .site = {PaySite::Keep}};
    kingdom.subjects[2].task = {.kind = SubjectTask::Repair, .site = {}, .index = 7};
    kingdom.subjects[3].task = {.kind = SubjectTask::Hunt, .site = {}, .index = 99};
    kingdom.subjects[4].task = {.kind = SubjectTask::ShootMurk, .site = {}, .x = 12.5F};
    kingdom.murk = {{.x = 5, .hp = 4, .loot = {Loot::Tool, ToolKind::Scythe}}, {.loot = {Loot::Crown}}};
    kingdom.arrows = {{.x = 1, .active = false}};
    kingdom.tool_drops = {{.x = 1, .tool = ToolKind::Hammer}};
    kingdom.camp_x = {1, 2};
    kingdom.red_moon = true;
    return kingdom;
}

TEST(GrellmoorSnapshot, BringsEverythingBack) {
    const Kingdom kingdom = busy_kingdom();
    const std::string bytes = saved(kingdom);
    Kingdom loaded;
    loaded.particles.resize(3);
    ASSERT_TRUE(load(loaded, bytes + "more"));
    EXPECT_EQ(saved(loaded), bytes);
    EXPECT_TRUE(loaded.particles.empty());

    EXPECT_EQ(loaded.banner_text, "DAY I");
    EXPECT_EQ(loaded.walls[1].hp, -3);
    EXPECT_EQ(loaded.ring.target->site, (PaySite{PaySite::Tree, 66}));
    EXPECT_EQ(loaded.subjects[0].task.site, (PaySite{PaySite::Wall, 7}));
    EXPECT_EQ(loaded.subjects[3].task.index, 99U);
    EXPECT_EQ(loaded.subjects[4].task.x, 12.5F);
    EXPECT_EQ(loaded.murk[0].loot.tool, ToolKind::Scythe);
    EXPECT_TRUE(loaded.red_moon);
}

TEST(GrellmoorSnapshot, StandsWhereOldSavesHaveIt) {
    Kingdom kingdom;
    kingdom.monarch.gait = MountGait::Eat;
    const std::string bytes = saved(kingdom);
    EXPECT_EQ(bytes.size(), EMPTY_SIZE);
    EXPECT_EQ(bytes.substr(0, 4), "\xA7\x51\x0F\x2D");
    EXPECT_EQ(bytes[GAIT], 3);
}

TEST(GrellmoorSnapshot, UnreadableBytesChangeNothing) {
    const std::string empty = saved({});
    const auto coins = [&empty](uint32_t count, size_t left) {
        return with(empty, LOOSE_COINS, count).substr(0, LOOSE_COINS + 4) + std::string(left, '\0');
    };
    struct Case {
        std::string_view name;
        std::string bytes;
        Kind kind;
    };
    const std::vector<Case> cases = {
        {"nothing", "", Kind::UnexpectedEnd},
        {"last byte missing", empty.substr(0, EMPTY_SIZE - 1), Kind::UnexpectedEnd},
        {"NaN", with(empty, TIME, std::numeric_limits<float>::quiet_NaN()), Kind::CorruptHeader},
        {"infinite", with(empty, TIME, -std::numeric_limits<float>::infinity()), Kind::CorruptHeader},
        {"game over", with(empty, GAME_OVER, uint8_t{2}), Kind::CorruptHeader},
        {"long banner", with(empty, BANNER_SIZE, uint32_t{5000}), Kind::UnexpectedEnd},
        {"banner", with(empty, BANNER_SIZE, uint32_t{1}).insert(BANNER_SIZE + 4, "\xFF"), Kind::BadUtf8},
        {"gait", with(empty, GAIT, uint8_t{5}), Kind::CorruptHeader},
        {"too many coins", coins(16385, 900000), Kind::CorruptHeader},
        {"more coins than bytes", coins(10, 9), Kind::CorruptHeader},
        {"half a coin", coins(9, 9), Kind::UnexpectedEnd},
    };
    Kingdom kingdom = busy_kingdom();
    const std::string before = saved(kingdom);
    for (const Case& c : cases) {
        const SaveResult<> result = load(kingdom, c.bytes);
        ASSERT_FALSE(result) << c.name;
        EXPECT_EQ(result.error().kind, c.kind) << c.name;
    }
    EXPECT_EQ(load(kingdom, before, 2).error().message(), "unsupported save schema version 2");
    for (size_t size = 0; size < before.size(); size += 7) EXPECT_FALSE(load(kingdom, before.substr(0, size)));
    EXPECT_EQ(saved(kingdom), before);
}

TEST(GrellmoorSnapshot, NonsenseStartsANewReign) {
    const std::vector<std::function<void(Kingdom&)>> edits = {
        [](Kingdom& kingdom) { kingdom.keep_level = 4; },
        [](Kingdom& kingdom) { kingdom.keep_level = 3; }, // and something goes up on top
        [](Kingdom& kingdom) { // and more is being paid for
            kingdom.keep_level = 3;
            kingdom.keep_build.reset();
            kingdom.ring.target->site = {PaySite::Keep};
        },
        [](Kingdom& kingdom) { kingdom.keep_build->segments.pop_back(); },
        [](Kingdom& kingdom) { kingdom.stalls.pop_back(); },
        [](Kingdom& kingdom) { kingdom.trees[3].art = 8; },
        [](Kingdom& kingdom) { kingdom.walls[0].level = 5; },
        [](Kingdom& kingdom) { kingdom.walls[7].build->target_level = 0; },
        [](Kingdom& kingdom) { kingdom.walls[7].build->target_level = 5; },
        [](Kingdom& kingdom) { kingdom.walls[7].build->work.segments.clear(); },
        [](Kingdom& kingdom) { kingdom.towers[1].build->segments.emplace_back(); },
        [](Kingdom& kingdom) { kingdom.farm.build->segments.emplace_back(); },
        [](Kingdom& kingdom) { kingdom.ring.target->price = 10; },
        [](Kingdom& kingdom) { kingdom.ring.target->site.index = 67; },
        [](Kingdom& kingdom) { kingdom.subjects[0].task.site.index = 8; },
        [](Kingdom& kingdom) { kingdom.subjects[2].task.index = 8; },
        [](Kingdom& kingdom) { kingdom.subjects[2].task = {.kind = SubjectTask::Fell, .site = {}, .index = 67}; },
        [](Kingdom& kingdom) { kingdom.monarch.coins = 1000; },
    };
    Kingdom fresh;
    start_new_reign(fresh);
    for (size_t i = 0; i < edits.size(); ++i) {
        Kingdom edited = busy_kingdom();
        edits[i](edited);
        Kingdom kingdom = busy_kingdom();
        const SaveResult<> result = load(kingdom, saved(edited));
        ASSERT_FALSE(result) << i;
        EXPECT_EQ(result.error().kind, Kind::CorruptHeader);
        EXPECT_EQ(saved(kingdom), saved(fresh)) << i; // nothing of the save is left
    }
}

TEST(GrellmoorSnapshot, ForgetsTasksThatNobodyHas) {
    Kingdom kingdom;
    kingdom.stalls.resize(3);
    kingdom.subjects = {{.task = {.kind = SubjectTask::ShootMurk, .site = {}, .x = 5}, .id = 77}};
    std::string bytes = saved(kingdom);
    const size_t task = bytes.find(std::string("\x08\0\0\xA0\x40", 5));
    ASSERT_NE(task, std::string::npos);
    for (const uint8_t tag : {1, 2, 3, 10}) { // each with four bytes, as the one that it replaces
        ASSERT_TRUE(load(kingdom, with(bytes, task, tag)));
        EXPECT_EQ(kingdom.subjects[0].task.kind, SubjectTask::Idle);
        EXPECT_EQ(kingdom.subjects[0].id, 77U);
    }
    for (const uint8_t tag : {0, 9, 11}) {
        ASSERT_TRUE(load(kingdom, with(bytes, task, tag).erase(task + 1, 4)));
        EXPECT_EQ(kingdom.subjects[0].id, 77U);
    }
    EXPECT_FALSE(load(kingdom, with(bytes, task, uint8_t{12})));
}

} // namespace
} // namespace grellmoor
