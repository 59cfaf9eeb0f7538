#include "engine/base/file.h"
#include "engine/save/container.h"
#include "engine/save/files.h"
#include "engine/save/scores.h"

#include <gtest/gtest.h>

#include <unistd.h>

namespace {

namespace fs = std::filesystem;

struct SaveFiles : testing::Test {
    fs::path folder = fs::temp_directory_path() / text::format("keplow-saves-{}", ::getpid());
    ~SaveFiles() override { fs::remove_all(folder); }
};

std::string kind_of(std::string_view bytes) {
    const auto container = save::decode_container(save::GAME_MAGIC, bytes);
    return container ? "fine" : container.error().message();
}

} // namespace

TEST(SaveContainer, RefusesAnyDamage) {
    const std::string good = save::encode_container(save::GAME_MAGIC, 7, "A label", "payload");
    const auto container = save::decode_container(save::GAME_MAGIC, good);
    ASSERT_TRUE(container);
    EXPECT_EQ(container->label, "A label");
    EXPECT_EQ(container->schema, 7U);
    EXPECT_EQ(container->payload, "payload");

    for (size_t size = 0; size < good.size(); ++size) EXPECT_NE(kind_of(good.substr(0, size)), "fine") << size;
    EXPECT_EQ(kind_of(good + "x"), "corrupt save header");
    for (size_t i = 0; i < good.size(); ++i) {
        std::string bad = good;
        bad[i] = static_cast<char>(bad[i] ^ 0x55);
        EXPECT_NE(kind_of(bad), "fine") << i;
    }
}

TEST(SaveContainer, CutsLongLabelsBetweenCharacters) {
    const std::string label = std::string(95, 'a') + "\u00e9" + "tail";
    const std::string bytes = save::encode_container(save::SLOT_MAGIC, 1, label, "");
    EXPECT_EQ(save::decode_container(save::SLOT_MAGIC, bytes)->label, std::string(95, 'a'));
}

TEST_F(SaveFiles, KeysAndSlotsNameFilesInsideTheFolder) {
    EXPECT_EQ(save::file_key("My Game!"), "My_Game_");
    EXPECT_EQ(save::file_key("h\u00e9ro-1"), "h_ro-1");
    EXPECT_EQ(save::file_key("../x"), "___x");
    EXPECT_EQ(save::file_key(""), "game");
    EXPECT_EQ(save::state_slot_path(folder, "a", 5).error().message(), "invalid save state slot 5");
    EXPECT_FALSE(save::list_state_slots(folder, "a")[0].present);

    ASSERT_TRUE(file::write_atomic(save::state_slot_path(folder, "a", 2).value(), "rubbish"));
    EXPECT_EQ(save::list_state_slots(folder, "a")[1].label, "Corrupt slot");
}

TEST_F(SaveFiles, BestScoresSurviveABadLine) {
    ASSERT_TRUE(file::write_atomic(folder / "highscores.txt", "a=5\r\na=9\nb=+7\nc=-1\nd=x\nnothing\n\xFF\xFE=3\n"));
    EXPECT_FALSE(save::record_highscore(folder, "a", 8).new_best);
    EXPECT_FALSE(save::record_highscore(folder, "new", 0).new_best);
    const save::RecordedScore recorded = save::record_highscore(folder, "a", 12);
    EXPECT_TRUE(recorded.new_best);
    EXPECT_EQ(recorded.best, 12U);
    EXPECT_EQ(file::read(folder / "highscores.txt").value(), "a=12\nb=7\n");
}

TEST_F(SaveFiles, AScoreTableWithAFalseSizeIsReplaced) {
    ASSERT_TRUE(file::write_atomic(folder / "highscores.txt", "a=5\n"));
    fs::resize_file(folder / "highscores.txt", 1 << 30);
    EXPECT_TRUE(save::record_highscore(folder, "a", 3).new_best);
    EXPECT_EQ(file::read(folder / "highscores.txt").value(), "a=3\n");
}

TEST_F(SaveFiles, AnUnreadableScoreTableIsNotReplaced) {
    fs::create_directories(folder / "highscores.txt"); // reading a folder fails for every user
    const save::RecordedScore recorded = save::record_highscore(folder, "a", 12);
    EXPECT_TRUE(recorded.new_best && !recorded.stored);
    EXPECT_TRUE(fs::is_directory(folder / "highscores.txt"));
}

TEST_F(SaveFiles, SurvivorProgressReadsWhatItCan) {
    ASSERT_TRUE(file::write_atomic(folder / "rogue_run.txt",
                                   "coins=70000\nheroes=0\ncards=1024\nselected_hero=9\nshards=255\n"
                                   "true_ending=TRUE\nlevels=1,,9,x,2\nseen_cards=99999999999\nodd\n"));
    const RogueMeta meta = save::read_rogue_progress(folder, "run").value();
    EXPECT_EQ(meta.coins, 70000U);
    EXPECT_EQ(meta.heroes, 1);
    EXPECT_EQ(meta.cards, 1024U | 5119U);
    EXPECT_EQ(meta.selected_hero, 3);
    EXPECT_EQ(meta.flames, 15);
    EXPECT_EQ(meta.seen_cards, 0U);
    EXPECT_TRUE(meta.true_ending);
    EXPECT_EQ(meta.card_levels, (std::array<uint8_t, CARD_COUNT>{1, 0, 5, 0, 2}));

    ASSERT_TRUE(save::write_rogue_progress(folder, "run", meta));
    EXPECT_EQ(file::read(folder / "rogue_run.txt").value(),
              "coins=70000\nheroes=1\ncards=6143\nselected_hero=3\nshards=15\nseen_cards=0\ntrue_ending=1\n"
              "levels=1,0,5,0,2,0,0,0,0,0,0,0,0,0,0,0\n");
}
