#include "app/studio/share_upload.h"

#include "app/studio/state.h"
#include "tests/app/net/fake_server.h"

#include <gtest/gtest.h>

namespace {

struct ShareGame : testing::Test {
    StudioState studio{"/nowhere", "/nowhere", "/nowhere"};

    ShareGame() {
        studio.identity = {.server = "https://share.example", .secret = "s3", .handle = "Ann", .email = "",
                           .user_id = ""};
        studio.screen = StudioScreen::Creations;
        studio.notice = "old";
        fake_server().reset(HttpResponse{.status = 200, .body = R"({"id": "abc", "item": {"title": "X"}})"});
    }

    ServerReply answer() {
        while (studio.server_request.pending()) {
            if (std::optional<ServerReply> reply = studio.server_request.poll()) return std::move(*reply);
        }
        return reply::Failed{"no answer"};
    }
};

} // namespace

TEST_F(ShareGame, UploadsANewGameWithItsPicture) {
    const std::string cart = R"({"thumb_png_b64": "old", "title": "A", "share_id": "", "Share_ID": "", "unsynced": true,
                                 "id": "a", "goal": {"kind": "script"}, "script": "function update(dt) end"})";
    server::share_game(studio, cart);
    EXPECT_EQ(studio.status, "Sharing..");
    EXPECT_EQ(studio.sharing.uploaded_cart, cart);
    const ServerReply reply = answer();
    EXPECT_EQ(std::get<reply::Shared>(reply).id, "abc");
    EXPECT_EQ(std::get<reply::Shared>(reply).title, "X");

    const HttpRequest request = fake_server().requests().at(0);
    EXPECT_EQ(request.method, "POST");
    EXPECT_EQ(request.url, "https://share.example/v1/carts");
    EXPECT_TRUE(request.body->starts_with(R"({"title":"A","Share_ID":"","id":"a","goal":{"kind":"script"},"script":)"
                                          R"("function update(dt) end","thumb_png_b64":"iVBORw0KGgo)"));
}

TEST_F(ShareGame, UploadsAGameThatCannotBeDrawn) {
    server::share_game(studio, R"({"title": "A", "modules": 5})");
    answer();
    EXPECT_EQ(fake_server().requests().at(0).body, R"({"title":"A","modules":5})");
}

TEST_F(ShareGame, OpensThePostOfASharedGame) {
    constexpr std::string_view REST = R"("id": "a", "goal": {"kind": "script"}, "script": "function update(dt) end"})";
    studio.sharing.choices.look = 2;
    server::share_game(studio, R"({"SHARE_id": "xyz", "author": "Bob", )" + std::string(REST));
    ASSERT_TRUE(studio.sharing.post);
    EXPECT_EQ(studio.sharing.post->title, "Keplow game");
    EXPECT_EQ(studio.sharing.post->author, "Bob");
    EXPECT_EQ(studio.sharing.post->play_code, "xyz");
    EXPECT_EQ(studio.sharing.post->choices, studio.sharing.choices);
    EXPECT_FALSE(studio.sharing.post->shared);
    EXPECT_EQ(studio.screen, StudioScreen::SharePost);
    EXPECT_EQ(studio.post_return_screen, StudioScreen::Creations);
    EXPECT_EQ(studio.notice, "");

    server::share_game(studio, R"({"share_id": "xyz", "title": "", )" + std::string(REST));
    EXPECT_EQ(studio.sharing.post->title, "");
    EXPECT_EQ(studio.post_return_screen, StudioScreen::Creations);
    EXPECT_TRUE(fake_server().requests().empty());
}

TEST_F(ShareGame, SaysWhyThereIsNoPost) {
    server::share_game(studio, R"({"share_id": "xyz", "modules": 5})");
    EXPECT_TRUE(studio.notice.starts_with("Couldn't build share card: ")) << studio.notice;
    EXPECT_FALSE(studio.sharing.post);
    EXPECT_EQ(studio.screen, StudioScreen::Creations);
}

TEST_F(ShareGame, AsksAStrangerForANickname) {
    studio.identity.secret.clear();
    studio.identity.email = "a@b.c";
    studio.sharing.nickname = "Bob";
    server::share_game(studio, "{}");
    EXPECT_EQ(studio.sharing.unnamed_cart, "{}");
    EXPECT_EQ(studio.screen, keyboard_screen(TextField::RegisterNickname));
    EXPECT_TRUE(studio.sharing.nickname.empty() && studio.notice.empty());
    EXPECT_FALSE(studio.server_request.pending());
}

TEST_F(ShareGame, RefusesWhatItCannotSend) {
    server::share_game(studio, "[1]");
    EXPECT_EQ(std::get<reply::Failed>(answer()).text, "That game file is broken");

    auto [sender, receiver] = make_channel<ServerReply>();
    studio.server_request.start(std::move(receiver));
    server::share_game(studio, "{}");
    EXPECT_EQ(studio.notice, server::BUSY);

    studio.identity.server = "share.example";
    server::share_game(studio, "{}");
    EXPECT_EQ(studio.notice, server::NO_SERVER);
    EXPECT_TRUE(fake_server().requests().empty());
}
