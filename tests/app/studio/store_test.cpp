#include "app/studio/store.h"

#include "app/studio/editor/editor.h"
#include "engine/cart/read/load.h"
#include "tests/app/studio/creator_fixture.h"

namespace {

struct CreationStore : CreatorFixture {
    void finish(CreationKind kind, std::string_view json) {
        studio.idea.kind = kind;
        studio.screen = StudioScreen::Working;
        studio::apply_job_result(studio, std::string(json), synth);
    }
};

} // namespace

TEST_F(CreationStore, GivesGamesWithTheSameTitleNumbers) {
    for (const std::string_view name : {"ai-castle-run", "ai-castle-run-2", "ai-castle-run-3"}) {
        const Result<SavedCreation> saved = studio::save_finished_cart(carts, R"({"title":"Castle Run!"})");
        ASSERT_TRUE(saved) << saved.error();
        EXPECT_EQ(saved->name, name);
        EXPECT_EQ(saved->title, "Castle Run!");
        EXPECT_EQ(saved->message, text::format("Saved to carts/{}.json", name));
    }
    EXPECT_EQ(cart_count(), 3U);
    EXPECT_FALSE(studio::save_finished_cart(carts, "{"));
    EXPECT_EQ(cart_count(), 3U);
}

TEST_F(CreationStore, ReplacesTheGameThatWasChanged) {
    const std::string before = R"({"title":"Mine"})";
    put("My Game.json", before);
    studio.idea.change_target = CreationEntry{"Mine", "", before, "My Game"};
    studio.idea.trace_id = "t_new";
    finish(CreationKind::Game, "not a cart");
    EXPECT_EQ(studio.screen, StudioScreen::Failed);
    EXPECT_EQ(content("My Game.json"), before);

    studio.editor = std::make_unique<EditorState>();
    studio.editor->id = "My Game";
    finish(CreationKind::Game, R"({"trace_id":"x","title":"Better"})");
    EXPECT_FALSE(studio.editor); // it would save the old game again
    EXPECT_EQ(studio.screen, StudioScreen::Done);
    EXPECT_EQ(studio.notice, "Updated carts/My Game.json · old version in carts/.history");
    EXPECT_EQ(content("My Game.json"), R"({"title":"Better","trace_id":"t_new"})");
    EXPECT_EQ(content(".history/My Game-1.json"), before);
    EXPECT_EQ(studio.work.saved_title, "Better");
    ASSERT_TRUE(studio.work.pending_exit && studio.work.pending_exit->cart);
    EXPECT_EQ(studio.work.pending_exit->kind, StudioExit::Kind::PlayCart);
    EXPECT_EQ(studio.work.pending_exit->cart->id, "My Game");
    EXPECT_EQ(synth.tones.size(), 3U);
}

TEST_F(CreationStore, KeepsTheOriginOfARemix) {
    studio.idea.change_target = CreationEntry{"Theirs", "", R"({"title":"Theirs","share_id":"abcd"})", "shared-abcd"};
    studio.idea.is_remix = true;
    finish(CreationKind::Game, R"({"title":"Mine now"})");
    EXPECT_EQ(studio.screen, StudioScreen::Done) << studio.notice;
    EXPECT_EQ(content("shared-abcd.json"), "(none)");
    ASSERT_TRUE(studio.work.finished && studio.work.finished->id);
    EXPECT_TRUE(studio.work.finished->id->starts_with("ai-"));
    EXPECT_TRUE(studio.work.finished->json.contains("abcd")) << studio.work.finished->json;
}

TEST_F(CreationStore, PutsZumletsIntoTheirFolder) {
    const std::string_view zumlet = R"({"type":"loop","id":"rain-1","title":"Rain","props":[{"kind":"tree"}]})";
    finish(CreationKind::Zumlet, zumlet);
    EXPECT_EQ(studio.screen, StudioScreen::Failed);
    EXPECT_EQ(studio.notice, "Zumlets are only available on desktop, web, and Android");

    studio.zumlet_dir = folder / "zumlets";
    finish(CreationKind::Zumlet, zumlet);
    EXPECT_EQ(studio.notice, "Saved to Zumlets. Press A to see it.");
    EXPECT_EQ(file::read(studio.zumlet_dir / "rain-1.json"), zumlet);
    ASSERT_TRUE(studio.work.pending_exit);
    EXPECT_EQ(studio.work.pending_exit->id, "rain-1");
    EXPECT_TRUE(studio.work.pending_exit->open);
}

TEST_F(CreationStore, KeepsZumletsOfTheSameTitleApart) {
    const std::string_view first = R"({"type":"loop","title":"Rain","props":[{"kind":"tree"}]})";
    const std::string_view second = R"({"type":"loop","title":"Rain","props":[{"kind":"pond"}]})";
    const std::string id = studio::save_finished_loop(folder, first).value().name;
    EXPECT_EQ(studio::save_finished_loop(folder, second).value().name, id + "-2");
    EXPECT_EQ(studio::save_finished_loop(folder, second).value().name, id + "-2"); // came again
    EXPECT_EQ(file::read(folder / (id + ".json")), first);
    EXPECT_EQ(cart::load_zumlet(file::read(folder / (id + "-2.json")).value()).value().id, id + "-2");
}

TEST_F(CreationStore, SaysWhyAThemeCannotBePainted) {
    finish(CreationKind::Theme, R"({"type":"game"})");
    EXPECT_EQ(studio.screen, StudioScreen::Failed);
    EXPECT_EQ(studio.notice, "expected a theme cartridge, got type 'game'");
    EXPECT_FALSE(studio.work.theme_request.pending());
}
