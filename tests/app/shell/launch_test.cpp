#include "app/shell/launch.h"
#include "engine/cart/cart_game.h"
#include "engine/render/render_context.h"
#include "engine/save/files.h"

#include <gtest/gtest.h>

#include <unistd.h>

namespace {

namespace fs = file::fs;

struct Launch : testing::Test {
    const fs::path data = fs::temp_directory_path() / text::format("keplow-launch-{}", ::getpid());
    const fs::path save = save::game_save_path(data, "memo");
    RenderContext context{12, 1.05F, -0.32F};
    Synth synth;
    CartGame game = make_game();

    ~Launch() override { fs::remove_all(data); }

    // A cart whose script remembers.
    static CartGame make_game() {
        CartRecord record;
        record.id = "memo";
        record.persistent = true;
        record.script = "x = 1";
        record.music = MusicMood::waltz;
        return CartGame(std::move(record));
    }
    std::string load() {
        testing::internal::CaptureStderr();
        load_game(game, context, synth, data);
        return testing::internal::GetCapturedStderr();
    }
};

} // namespace

TEST_F(Launch, GoesOnFromTheSave) {
    synth.play_hub_music();
    EXPECT_TRUE(load().starts_with("[perf] game=memo bake_ms="));
    EXPECT_EQ(synth.music.mood, MusicMood::waltz);
    EXPECT_FALSE(synth.music.hub_music);

    game.memory["coins"] = 3;
    ASSERT_TRUE(save_game(game, data));
    game.memory.clear();
    load();
    EXPECT_EQ(game.memory["coins"], 3);
    EXPECT_TRUE(fs::exists(save));
}

TEST_F(Launch, PlaysTheTuneOfTheFirstStage) {
    game.stages.push_back(game.stages[0]);
    game.stages[1].music = MusicMood::heist;
    game.record = game.stages[game.stage = 1]; // there it was left
    load();
    EXPECT_EQ(synth.music.mood, MusicMood::waltz);

    game.record.music = MusicMood::battle; // a room's
    EXPECT_EQ(game.music_mood(), MusicMood::waltz);
}

TEST_F(Launch, KeepsASaveThatDoesNotLoad) {
    const fs::path kept = save.parent_path() / "savegame.bad";
    fs::create_directories(save.parent_path());
    for (const char* bytes : {"first", "second"}) {
        ASSERT_TRUE(file::write(save, bytes));
        EXPECT_TRUE(load().starts_with("[save] load_game(memo): "));
        EXPECT_FALSE(fs::exists(save));
        EXPECT_EQ(file::read(kept), bytes);
    }
    EXPECT_TRUE(load().starts_with("[perf]"));
}

TEST_F(Launch, TellsWhenSavingFails) {
    ASSERT_TRUE(file::write(data, "a file where the folder should be"));
    testing::internal::CaptureStderr();
    EXPECT_FALSE(save_game(game, data));
    EXPECT_TRUE(testing::internal::GetCapturedStderr().starts_with("[save] save_game(memo): "));
}
