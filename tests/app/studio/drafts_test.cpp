#include "app/studio/drafts.h"

#include "app/studio/editor/editor.h"
#include "tests/app/studio/creator_fixture.h"

#include <algorithm>

namespace {

struct Drafts : CreatorFixture {
    // The server's answer to the upload in flight; the next upload, if there is one, is then on its way.
    void answer(DraftReply reply) {
        ASSERT_TRUE(studio.drafts.upload);
        studio.drafts.upload->reply.start(server::ready_reply(std::move(reply)));
        studio::sync_cloud_saves(studio);
    }
    EditorState& open(std::string_view id, std::string_view json) {
        put(text::format("{}.json", id), json);
        studio.editor = std::make_unique<EditorState>();
        studio.editor->cart = json::parse(json).value();
        studio.editor->id = id;
        return *studio.editor;
    }
};

} // namespace

TEST_F(Drafts, ComeWithTheirCloudId) {
    fake_server().reset(HttpResponse{.status = 200, .body = R"({"drafts":[
        {"item":{"id":"d1"},"cart":{"cloud_id":"old","title":"A"}}, {"item":{"id":"d2"},"cart":"{}"},
        {"cart":{"title":"B"}}]})"});
    EXPECT_EQ(server::fetch_drafts(studio.identity).wait(),
              (DraftsReply{R"({"title":"A","cloud_id":"d1"})", R"({"title":"B","cloud_id":""})"}));
    fake_server().reset(HttpResponse{.status = 500, .body = R"({"drafts":[{"cart":{}}]})"});
    EXPECT_EQ(server::fetch_drafts(studio.identity).wait(), DraftsReply());
}

TEST_F(Drafts, NeverReplaceLocalChanges) {
    const std::string changed = R"({"title":"Changed here","cloud_id":"d1","unsynced":true})";
    put("mine.json", changed);
    put("My Game.json", R"({"title":"Old","cloud_id":"d2"})");
    studio::receive_drafts(studio, {R"({"title":"A","cloud_id":"d1"})", R"({"title":"New","cloud_id":"d2"})"});
    EXPECT_EQ(content("mine.json"), changed);
    EXPECT_EQ(content("My Game.json"), R"({"title":"New","cloud_id":"d2"})");
    EXPECT_EQ(studio.notice, "");
    ASSERT_EQ(studio.outbox.carts.size(), 1U);
    EXPECT_EQ(studio.outbox.carts[0].id, "My Game");
    EXPECT_EQ(studio.drafts.upload_queue, std::vector<std::string>{"mine"});
    EXPECT_NE(content(".history/My Game-1.json"), "(none)");
}

TEST_F(Drafts, BecomeFilesInTheCartsFolder) {
    studio::receive_drafts(studio, {R"({"title":"A","cloud_id":"aB_1"})"});
    EXPECT_EQ(studio.notice, "1 game synced from your account");
    EXPECT_NE(content("cloud-aB_1.json"), "(none)");
    studio::receive_drafts(studio, {R"({"title":"A","cloud_id":"../../x"})", R"({"title":"A","cloud_id":""})"});
    EXPECT_EQ(studio.notice, "2 games synced from your account");
    EXPECT_NE(content("cloud-.json"), "(none)");
    EXPECT_EQ(cart_count(), 3U);

    const std::string renewed = R"({"title":"Better","cloud_id":"d2"})"; // once "aB_1", on another account
    put("cloud-aB_1.json", renewed);
    studio::receive_drafts(studio, {R"({"title":"A","cloud_id":"aB_1"})"});
    EXPECT_EQ(content("cloud-aB_1.json"), renewed);
    EXPECT_NE(content("cloud-aB_1-2.json"), "(none)");
}

TEST_F(Drafts, ReachTheOpenEditor) {
    EditorState& editor = open("a", R"({"title":"Old","cloud_id":"d1"})");
    studio::receive_drafts(studio, {R"({"title":"New","cloud_id":"d1"})"});
    editor::json_set_path(editor.cart, {"genre"}, "Race");
    studio::save_open_creation(studio);
    const std::string changed = R"({"title":"New","cloud_id":"d1","genre":"Race","unsynced":true})";
    EXPECT_EQ(content("a.json"), changed);
    studio::receive_drafts(studio, {R"({"title":"Newer","cloud_id":"d1"})"});
    EXPECT_EQ(content("a.json"), changed);
}

// A list that was asked for before an upload holds the old text, and would put it back after the upload.
TEST_F(Drafts, AreListedAndUploadedInTurn) {
    put("a.json", R"({"title":"A","cloud_id":"d1","unsynced":true})");
    studio.drafts.upload_queue = {"a"};
    studio.drafts.fetched = false;
    studio::sync_cloud_saves(studio);
    EXPECT_FALSE(studio.drafts.upload);
    studio.drafts.fetched = true;
    studio::sync_cloud_saves(studio);
    EXPECT_TRUE(studio.drafts.upload);
    studio.drafts.fetched = false;
    studio::poll_jobs(studio);
    EXPECT_FALSE(studio.drafts.request.pending());
    answer("d1");
    studio::poll_jobs(studio);
    EXPECT_TRUE(studio.drafts.request.pending());
    sent(2);
}

TEST_F(Drafts, LeaveOutWhatTheEditorHasUploadedMeanwhile) {
    put("a.json", R"({"title":"New","cloud_id":"d1"})");
    studio.drafts.upload_queue = {"a", "deleted"};
    for (int frame = 0; frame < 3; ++frame) studio::sync_cloud_saves(studio);
    EXPECT_TRUE(studio.drafts.upload_queue.empty());
    sent(0);
}

TEST_F(Drafts, AreMadeOfWhatTheServerLacks) {
    for (int i = 0; i < 25; ++i) put(text::format("g{}.json", i), R"({"title":"G"})");
    put("shared.json", R"({"title":"S","share_id":"abcd"})");
    open("open", R"({"title":"O"})");
    studio::receive_drafts(studio, {});
    EXPECT_EQ(studio.drafts.upload_queue.size(), 20U);
    for (const std::string& id : studio.drafts.upload_queue) EXPECT_TRUE(id.starts_with("g")) << id;
}

TEST_F(Drafts, AreSentWithoutTheDevicesOwnMarks) {
    EXPECT_EQ(server::save_draft(studio.identity, "[]").wait()->error(), "That game file is broken");
    fake_server().reset(HttpResponse{.status = 201, .body = R"({"id":"new"})"});
    EXPECT_EQ(server::save_draft(studio.identity, R"({"title":"A","unsynced":true,"thumb_png_b64":"x"})").wait(),
              DraftReply("new"));
    EXPECT_EQ(server::save_draft(studio.identity, R"({"cloud_id":"a b"})").wait(), DraftReply("a b"));
    const std::vector<HttpRequest> requests = sent(2);
    EXPECT_EQ(requests[0].method + " " + requests[0].url, "POST https://share.example/v1/drafts");
    EXPECT_EQ(requests[0].body, R"({"title":"A"})");
    EXPECT_EQ(requests[1].method + " " + requests[1].url, "PUT https://share.example/v1/drafts/a%20b");
    EXPECT_EQ(requests[1].body, R"({"cloud_id":"a b"})");
}

TEST_F(Drafts, MarkTheFileThatWasUploaded) {
    const std::string json = R"({"unsynced":true,"title":"A"})";
    put("a.json", json);
    put("b.json", json);
    studio.drafts.upload_queue = {"a", "b"};
    studio::sync_cloud_saves(studio);
    put("b.json", R"({"title":"Changed"})"); // while it was on its way
    answer("d1");
    EXPECT_EQ(content("b.json"), R"({"title":"Changed"})");
    answer("d2");
    EXPECT_EQ(content("a.json"), R"({"title":"A","cloud_id":"d2"})");
    EXPECT_FALSE(studio.drafts.upload);
    sent(2);
}

TEST_F(Drafts, AreMadeAnewWhenTheServerLostThem) {
    const std::string json = R"({"title":"A","cloud_id":"gone","unsynced":true})";
    put("a.json", json);
    studio.drafts.upload_queue = {"a"};
    studio::sync_cloud_saves(studio);
    answer(fail("draft not found"));
    EXPECT_EQ(content("a.json"), R"({"title":"A","unsynced":true})");
    answer("d2");
    EXPECT_EQ(content("a.json"), R"({"title":"A","cloud_id":"d2"})");

    // A server without drafts is not asked again and again.
    put("a.json", R"({"title":"A"})");
    studio.drafts.upload_queue = {"a"};
    studio::sync_cloud_saves(studio);
    answer(fail("not found"));
    EXPECT_FALSE(studio.drafts.upload);
    EXPECT_EQ(studio.notice, "Couldn't save a game to the cloud: not found");
    sent(3);
}

TEST_F(Drafts, FollowTheEditorWhenItRests) {
    EditorState& editor = open("My Game", R"({"title":"A"})");
    for (const float time : {2.0F, 4.0F, 9.0F}) {
        studio.clock = time;
        studio::save_open_creation(studio);
        studio.clock = time + 5.9F;
        studio::sync_cloud_saves(studio);
        EXPECT_FALSE(studio.drafts.upload);
    }
    EXPECT_EQ(content("My Game.json"), R"({"title":"A","unsynced":true})");
    EXPECT_EQ(content(".history/My Game-1.json"), R"({"title":"A"})");
    EXPECT_EQ(content(".history/My Game-2.json"), "(none)");

    studio.clock = 15;
    studio::sync_cloud_saves(studio);
    answer(fail("no route"));
    EXPECT_EQ(editor.editor_notice, "Cloud save failed: no route · retrying");
    studio.clock = 44.9F;
    studio::sync_cloud_saves(studio);
    EXPECT_FALSE(studio.drafts.upload);
    studio.clock = 45;
    studio::sync_cloud_saves(studio);
    studio::save_open_creation(studio); // changed while it was on its way
    answer("d1");
    EXPECT_TRUE(editor.unsynced);
    EXPECT_EQ(content("My Game.json"), R"({"title":"A","cloud_id":"d1","unsynced":true})");
    studio.clock = 51;
    studio::sync_cloud_saves(studio);
    answer("d1");
    EXPECT_FALSE(editor.unsynced);
    EXPECT_EQ(content("My Game.json"), R"({"title":"A","cloud_id":"d1"})");
    sent(3);
}

TEST_F(Drafts, OutliveTheEditor) {
    open("a", R"({"title":"A"})");
    studio::save_open_creation(studio);
    studio.clock = 6;
    studio::sync_cloud_saves(studio);
    studio.editor.reset();
    answer("d1");
    EXPECT_EQ(content("a.json"), R"({"title":"A","cloud_id":"d1"})");
    sent(1);
}

TEST_F(Drafts, KeepTheirMarkWhenTheEditorOpensAgainDuringTheUpload) {
    open("a", R"({"title":"A"})");
    studio::save_open_creation(studio);
    studio.clock = 6;
    studio::sync_cloud_saves(studio);
    EditorState& editor = open("a", R"({"title":"B"})");
    studio::save_open_creation(studio); // the first change again
    answer("d1");
    EXPECT_TRUE(editor.unsynced);
    EXPECT_EQ(content("a.json"), R"({"title":"B","cloud_id":"d1","unsynced":true})");
    sent(1);
}

TEST_F(Drafts, StayOneWhenTheEditorOpensDuringAnUpload) {
    put("a.json", R"({"title":"A"})");
    studio.drafts.upload_queue = {"a"};
    studio::sync_cloud_saves(studio);
    open("a", R"({"title":"A"})");
    studio::save_open_creation(studio);
    answer("d1");
    studio.clock = 6;
    studio::sync_cloud_saves(studio);
    EXPECT_EQ(std::ranges::count(sent(2), "https://share.example/v1/drafts/d1", &HttpRequest::url), 1);
}

TEST_F(Drafts, SayWhenTheCreationCouldNotBeSaved) {
    EditorState& editor = open("a", R"({"title":"A"})");
    editor.cart = JsonObject{{"type", "song"}};
    studio::save_open_creation(studio);
    EXPECT_TRUE(editor.editor_notice.starts_with("Not saved: expected")) << editor.editor_notice;
    EXPECT_FALSE(editor.unsynced);

    editor.cart = JsonObject{{"title", "B"}};
    studio.carts_dir = carts / "a.json"; // no folder
    studio::save_open_creation(studio);
    EXPECT_TRUE(editor.editor_notice.starts_with("Not saved: ")) << editor.editor_notice;
    EXPECT_TRUE(editor.unsynced);
    EXPECT_FALSE(editor.history_saved);
    EXPECT_EQ(content("a.json"), R"({"title":"A"})");
}
