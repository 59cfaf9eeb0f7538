#include "app/studio/versions.h"

#include "app/studio/editor/editor.h"
#include "tests/app/studio/linked_studio.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

struct CloudVersions : testing::Test {
    LinkedStudio studio;

    CloudVersions() { fake_server().reset(HttpResponse{.status = 200, .body = R"({"versions": [{"n": 1}]})"}); }

    void open(std::string_view cart) {
        studio.editor = std::make_unique<EditorState>();
        studio.editor->cart = *json::parse(cart);
        studio.editor->versions = {{.n = 9, .title = "Old", .age_s = 0}};
    }
    const std::string& notice_after_fetch() {
        server::fetch_versions(studio);
        EXPECT_TRUE(studio.editor->versions.empty());
        return studio.editor->versions_notice;
    }
};

} // namespace

TEST_F(CloudVersions, AreListedForTheOpenCreation) {
    server::fetch_versions(studio); // none is open: nothing happens
    open(R"({"Cloud_Id": "a/b c"})");
    EXPECT_EQ(notice_after_fetch(), "Loading versions..");
    std::optional<VersionsReply> reply;
    while (!reply && studio.editor->versions_request.pending()) reply = studio.editor->versions_request.poll();
    EXPECT_EQ(reply.value()->at(0).n, 1U);
    EXPECT_EQ(fake_server().requests().at(0).url, "https://share.example/v1/drafts/a%2Fb%20c/versions");
    EXPECT_EQ(fake_server().requests().at(0).headers, (std::vector<HttpHeader>{{"Authorization", "Bearer s3"}}));

    // An empty id is one, too.
    open(R"({"cloud_id": ""})");
    EXPECT_EQ(notice_after_fetch(), "Loading versions..");
    open(R"({"cloud_id": 5})");
    EXPECT_EQ(notice_after_fetch(), "Saving it to the cloud first..");
    EXPECT_FALSE(studio.editor->versions_request.pending());
    while (fake_server().requests().size() < 2) std::this_thread::yield();
    EXPECT_EQ(fake_server().requests().at(1).url, "https://share.example/v1/drafts//versions");
}

TEST_F(CloudVersions, NeedAnAccount) {
    open(R"({"cloud_id": "a"})");
    studio.identity.server.clear();
    EXPECT_EQ(notice_after_fetch(), "Sign in to keep versions in the cloud");
    studio.identity = {.server = "https://share.example", .secret = "s3", .handle = "Mo", .email = "", .user_id = ""};
    EXPECT_EQ(notice_after_fetch(), "Sign in to keep versions in the cloud");
    EXPECT_TRUE(fake_server().requests().empty());
}

TEST_F(CloudVersions, AreReadWithCare) {
    const VersionsReply versions = server::parse_versions(json::parse(
        R"({"versions": [{"n": "3", "title": "Snowy", "age_s": 90.7}, {"title": 5, "age_s": -5}, {"age_s": 1e30}]})"));
    ASSERT_EQ(versions->size(), 3U);
    EXPECT_EQ(versions->at(0).n, 3U);
    EXPECT_EQ(versions->at(0).title, "Snowy");
    EXPECT_EQ(versions->at(0).age_s, 90U);
    EXPECT_EQ(versions->at(1).n, 0U);
    EXPECT_EQ(versions->at(1).title, "");
    EXPECT_EQ(versions->at(1).age_s, 0U);
    EXPECT_EQ(versions->at(2).age_s, UINT64_MAX);
    EXPECT_TRUE(server::parse_versions(JsonValue())->empty());
    EXPECT_EQ(server::parse_versions(std::unexpected("Gone")).error(), "Gone");
}

TEST_F(CloudVersions, CanBeOpened) {
    fake_server().reset(HttpResponse{.status = 200, .body = R"({"cart": {"title": "Fox"}})"});
    EXPECT_EQ(server::fetch_version(studio.identity, "a b", 7).wait().value(), R"({"title":"Fox"})");
    EXPECT_EQ(fake_server().requests().at(0).url, "https://share.example/v1/drafts/a%20b/versions/7");
    fake_server().reset(HttpResponse{.status = 404});
    EXPECT_EQ(server::fetch_version(studio.identity, "a", 7).wait().value().error(), "Share server answered HTTP 404");
}
