#include "app/studio/editor/editor.h"
#include "app/studio/update.h"
#include "engine/theme/pack/theme_cart.h"
#include "tests/app/studio/creator_fixture.h"

namespace {

struct CreationReplies : CreatorFixture {
    void edit(std::string_view json) {
        studio.editor = std::make_unique<EditorState>();
        studio.editor->cart = json::parse(json).value();
        studio.editor->id = "mine";
    }
    void receive(VersionsReply reply) {
        studio.editor->versions_request.start(server::ready_reply(std::move(reply)));
        studio::poll_versions(studio);
    }
    void receive(VersionReply reply) {
        studio.editor->version_request.start(server::ready_reply(std::move(reply)));
        studio::poll_versions(studio);
    }
    template <class Reply>
    void receive(ReplySlot<Reply>& slot, Reply reply) {
        slot.start(server::ready_reply(std::move(reply)));
        studio::poll_creation(studio, synth);
    }
    template <class Reply>
    void lose_worker(ReplySlot<Reply>& slot) {
        slot.start(make_channel<Reply>().second);
        studio::poll_creation(studio, synth);
    }
};

TEST_F(CreationReplies, ListsCloudVersions) {
    edit("{}");
    receive(VersionsReply{{CloudVersion{.n = 2, .title = "B", .age_s = 3}}});
    EXPECT_EQ(studio.editor->versions.size(), 1U);
    EXPECT_EQ(studio.editor->versions_notice, "");
    receive(VersionsReply{});
    EXPECT_EQ(studio.editor->versions_notice, "No cloud versions yet");
    receive(VersionsReply(std::unexpected(std::string(40, 'x'))));
    EXPECT_EQ(studio.editor->versions_notice, "Couldn't load versions: " + std::string(29, 'x') + "..");
}

TEST_F(CreationReplies, RestoresAVersionAsTheNewestOne) {
    edit(R"({"title":"Now","Cloud_ID":"c1"})");
    studio.editor->section = EditorSection::Versions;
    studio.editor->cursor = 4;
    studio.editor->stage = 2;
    receive(VersionReply(R"({"cloud_id":"c9","title":"Then","unsynced":true})"));
    EXPECT_EQ(json::write(studio.editor->cart), R"({"title":"Then","cloud_id":"c1"})");
    EXPECT_EQ(content("mine.json"), R"({"title":"Then","cloud_id":"c1","unsynced":true})");
    EXPECT_EQ(studio.editor->editor_notice, "Restored · saved as the newest version");
    EXPECT_EQ(studio.editor->section, EditorSection::Top);
    EXPECT_EQ(studio.editor->cursor, 0U);
    EXPECT_EQ(studio.editor->stage, 0U); // the version may have fewer

    edit(R"({"title":"Now"})");
    receive(VersionReply(R"({"cloud_id":"c9","title":"Then"})"));
    EXPECT_EQ(json::write(studio.editor->cart), R"({"title":"Then"})");
}

TEST_F(CreationReplies, KeepsWhatAVersionReplaces) {
    put("mine.json", R"({"title":"Before"})");
    edit(R"({"title":"Edited"})");
    studio::save_open_creation(studio);
    receive(VersionReply(R"({"title":"Then"})"));
    EXPECT_EQ(content(".history/mine-1.json"), R"({"title":"Before"})");
    EXPECT_EQ(content(".history/mine-2.json"), R"({"title":"Edited","unsynced":true})");
}

TEST_F(CreationReplies, SaysWhenAVersionIsNotRestored) {
    edit(R"({"title":"Now"})");
    for (const std::string_view version : {"[]", R"({"type":"loop"})"}) {
        studio.editor->editor_notice.clear();
        receive(VersionReply(version));
        EXPECT_EQ(studio.editor->editor_notice, "That version is broken") << version;
    }
    receive(VersionReply(fail("no route")));
    EXPECT_EQ(studio.editor->editor_notice, "Couldn't restore: no route");
    EXPECT_EQ(json::write(studio.editor->cart), R"({"title":"Now"})");

    ASSERT_TRUE(file::write_atomic(carts, "a file in the folder's place"));
    receive(VersionReply(R"({"title":"Then"})"));
    EXPECT_TRUE(studio.editor->editor_notice.starts_with("Not saved: ")) << studio.editor->editor_notice;
}

// Its editor was closed, and another creation may be open when it comes.
TEST_F(CreationReplies, DropsAVersionOfAClosedCreation) {
    edit(R"({"title":"Closed"})");
    auto [sender, receiver] = make_channel<VersionReply>();
    studio.editor->version_request.start(std::move(receiver));
    sender.send(R"({"title":"Other"})");
    edit(R"({"title":"Now"})");
    studio::poll_versions(studio);
    EXPECT_EQ(json::write(studio.editor->cart), R"({"title":"Now"})");
}

TEST_F(CreationReplies, ShowsWhatBecameOfARequest) {
    receive(studio.big_idea.check_request, std::string(70, 'x'));
    EXPECT_EQ(studio.notice, std::string(59, 'x') + "..");

    receive(studio.work.request, CreationReply(fail("Not here")));
    EXPECT_EQ(studio.notice, "Not here");
    EXPECT_EQ(studio.screen, StudioScreen::Failed);
    EXPECT_EQ(synth.tones.size(), 1U);

    receive(studio.work.theme_request, Result<PaintedTheme>({"Reef", "reef-pack"}));
    EXPECT_EQ(studio.screen, StudioScreen::Done);
    EXPECT_EQ(studio.work.saved_title, "Reef");
    ASSERT_TRUE(studio.work.pending_exit);
    EXPECT_EQ(studio.work.pending_exit->kind, StudioExit::Kind::OpenSaved);
    EXPECT_EQ(studio.work.pending_exit->id, "reef-pack");
    EXPECT_TRUE(studio.work.pending_exit->open);
    EXPECT_EQ(synth.tones.size(), 4U);

    lose_worker(studio.work.theme_request);
    EXPECT_EQ(studio.notice, "theme export stopped");
    EXPECT_EQ(studio.screen, StudioScreen::Failed);
    lose_worker(studio.work.request);
    EXPECT_EQ(studio.notice, "generation stopped");
}

} // namespace
