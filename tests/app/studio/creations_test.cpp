#include "app/studio/creations.h"

#include "app/studio/screens.h"
#include "engine/ui/buttons.h"
#include "tests/app/full_card.h"
#include "tests/app/studio/creator_fixture.h"

namespace {

struct Creations : CreatorFixture {
    // `age` in seconds.
    void put_old(std::string_view name, std::string_view json, int age) {
        put(name, json);
        file::fs::last_write_time(carts / name, file::fs::file_time_type::clock::now() - std::chrono::seconds(age));
    }
};

TEST_F(Creations, ListsGamesWithTheNewestFirstAndTheSampleLast) {
    put_old("old.json", R"({"title":"Old","genre":"Puzzle","edits":[1]})", 30);
    put_old("new.json", R"({"title":"New","prompt":"A boat","genre":"Puzzle","edits":[1,2,3]})", 10);
    put_old("shared-x.json", R"({"title":"Theirs","prompt":"A boat","author":"Ann","share_id":"x","edits":3})", 20);
    put_old("mine.json", R"({"title":"Mine","prompt":"A boat","share_id":""})", 40);
    put("loop.json", R"({"type":"loop","props":[{"kind":"tree"}]})");
    put("broken.json", "{");
    put("latin.json", "{\"title\":\"\xE9\"}");
    put("upper.JSON", R"({"title":"Upper"})");

    studio::scan_creations(studio);
    std::string list;
    for (const CreationEntry& entry : studio.creations) {
        list += text::format("{}|{}|{}\n", entry.id.value_or("-"), entry.title, entry.detail);
    }
    EXPECT_EQ(list, "new|New|3 changes · A boat\n"
                    "shared-x|Theirs|Downloaded · by Ann\n"
                    "old|Old|1 change · Puzzle\n"
                    "mine|Mine|A boat\n"
                    "-|Firefly Supper|Built-in sample · remix it into your own\n");

    file::fs::remove_all(carts);
    studio::scan_creations(studio);
    ASSERT_EQ(studio.creations.size(), 1U);
    EXPECT_EQ(studio.creations[0].json, studio::SAMPLE_CREATION);
}

TEST_F(Creations, RemixesWhatIsNotThePlayersOwn) {
    struct Case {
        CreationEntry entry;
        bool force, remix;
        CreationKind kind;
    };
    const std::string game = R"({"type":"game"})";
    for (const Case& c : {Case{{"", "", game, "mine"}, false, false, CreationKind::Game},
                          Case{{"", "", game, "mine"}, true, true, CreationKind::Game},
                          Case{{"", "", game, std::nullopt}, false, true, CreationKind::Game},
                          Case{{"", "", R"({"share_id":"x"})", "shared-x"}, false, true, CreationKind::Game},
                          Case{{"", "", R"({"type":"loop","props":[{"kind":"tree"}]})", "rain"}, false, false,
                               CreationKind::Zumlet}}) {
        studio.idea.text = studio.notice = "before";
        studio::begin_change_request(studio, c.entry, c.force);
        EXPECT_EQ(studio.idea.is_remix, c.remix) << c.entry.json;
        EXPECT_EQ(studio.idea.kind, c.kind) << c.entry.json;
        EXPECT_EQ(studio.idea.text + studio.notice, "");
        EXPECT_EQ(studio.screen, keyboard_screen(TextField::Idea));
    }
}

TEST_F(Creations, StoresZumletsUnderPlainNamesOnly) {
    const file::fs::path zumlets = folder / "a" / "zumlets";
    for (const std::string_view id : {"", "a b", "é", "../x"}) {
        EXPECT_EQ(studio::store_loop_file(zumlets, id, "{}").error(), "Invalid Zumlet id");
    }
    EXPECT_FALSE(file::fs::exists(zumlets));
    ASSERT_TRUE(studio::store_loop_file(zumlets, "loop-Ab_9", "{}"));
    EXPECT_EQ(file::read(zumlets / "loop-Ab_9.json"), "{}");
}

TEST_F(Creations, NamesDownloadsAfterTheirPlayCode) {
    EXPECT_EQ(studio::store_shared_cart(carts, "AbC 12", "{}"), "shared-abc-12");
    EXPECT_EQ(content("shared-abc-12.json"), "{}");
    // The file has the name that was returned, however long the code is.
    const std::string id = studio::store_shared_cart(carts, std::string(40, 'x'), "{}").value();
    EXPECT_EQ(content(id + ".json"), "{}");
}

TEST_F(Creations, DownloadsWhatIsThereAlreadyWithoutACopy) {
    ASSERT_TRUE(studio::store_loop_file(carts, "loop", "{}"));
    ASSERT_TRUE(studio::store_shared_cart(carts, "ab12", "{}"));
    const FullCard full;
    EXPECT_TRUE(studio::store_loop_file(carts, "loop", "{}"));
    EXPECT_TRUE(studio::store_shared_cart(carts, "ab12", "{}"));
    EXPECT_FALSE(file::fs::exists(carts / ".history"));
}

TEST_F(Creations, ShowsSevenRowsUpToTheCursor) {
    studio.creations.assign(12, {"Game", "", "{}", "game"});
    const auto rows = [&](uint32_t cursor) {
        studio.creations_cursor = cursor;
        ui::start_frame();
        Canvas canvas;
        studio::draw_creations(studio, canvas);
        std::string shown;
        for (const TapRegion& row : ui::tap_regions()) shown += row.selected ? '#' : '.';
        return shown;
    };
    EXPECT_EQ(rows(2), "..#....");
    EXPECT_EQ(rows(9), "......#");
    studio.creations.resize(2);
    EXPECT_EQ(rows(1), ".#");
    studio.creations.clear();
    EXPECT_EQ(rows(0), "");
    studio.jobs.list.emplace_back().status = "queued";
    EXPECT_EQ(rows(0), "#");
}

} // namespace
