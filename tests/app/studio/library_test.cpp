#include "app/studio/library.h"

#include "app/carts/carts.h"
#include "engine/base/file.h"
#include "tests/app/studio/linked_studio.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <unistd.h>

namespace {

namespace fs = file::fs;

CartSummary summary_of(std::string_view text) { return server::parse_cart_summary(*json::parse(text)); }

std::string failure_of(const ServerReply& reply) { return std::get<reply::Failed>(reply).text; }

} // namespace

TEST(OnlineLibrary, AsksForAPage) {
    LinkedStudio studio;
    studio.device_profile.device_class = "miyoo-mini";
    studio.library.sort = LibrarySort::Rated;
    studio.library.search = "  red fox ";
    studio.library.cursor = 25;
    studio.library.scroll = 21;
    fake_server().reset(HttpResponse{.status = 200, .body = R"({"items": [{"id": "a"}, 5], "next": "60"})"});
    server::fetch_library_page(studio, 40);
    EXPECT_EQ(studio.status, "Loading..");
    const std::optional<ServerReply> reply = studio.wait_for_reply();
    const auto& page = std::get<reply::LibraryPage>(reply.value());
    EXPECT_EQ(page.items.size(), 2U);
    EXPECT_EQ(page.next, 60U);
    EXPECT_TRUE(page.appended);
    EXPECT_EQ(studio.library.cursor, 25U);

    // A first page starts at the top. Blanks are no search.
    studio.library.sort = LibrarySort::Played;
    studio.library.search = " \t";
    server::fetch_library_page(studio, 0);
    EXPECT_FALSE(std::get<reply::LibraryPage>(studio.wait_for_reply().value()).appended);
    EXPECT_EQ(studio.library.cursor, 0U);
    EXPECT_EQ(studio.library.scroll, 0U);

    const std::vector<HttpRequest> requests = fake_server().requests();
    ASSERT_EQ(requests.size(), 2U);
    EXPECT_EQ(requests[0].url, "https://share.example/v1/carts?sort=rated&offset=40&limit=20&builtins=1"
                               "&class=miyoo-mini&q=red+fox");
    EXPECT_TRUE(requests[0].headers.empty());
    EXPECT_EQ(requests[1].url,
              "https://share.example/v1/carts?sort=top&offset=0&limit=20&builtins=1&class=miyoo-mini");
}

TEST(OnlineLibrary, RemembersARefusedFirstPage) {
    LinkedStudio studio;
    studio.device_profile.device_class = "miyoo-mini";
    fake_server().reset(HttpResponse{.status = 200, .body = "{}"});
    studio.keep_busy();
    server::fetch_library_page(studio, 20);
    EXPECT_EQ(studio.notice, "One moment, still talking to the share server");
    EXPECT_FALSE(studio.library.refused);
    server::fetch_library_page(studio, 0);
    EXPECT_TRUE(studio.library.refused);
    EXPECT_TRUE(fake_server().requests().empty());

    studio.server_request.clear();
    server::fetch_library_page(studio, 0);
    EXPECT_FALSE(studio.library.refused);
    EXPECT_TRUE(studio.wait_for_reply());

    studio.identity.server.clear();
    server::fetch_library_page(studio, 0);
    EXPECT_EQ(studio.notice, "Sharing isn't set up yet (no share server)");
    EXPECT_TRUE(studio.library.answered);
    EXPECT_FALSE(studio.server_request.pending());
}

TEST(OnlineLibrary, ReadsWhereTheNextPageBegins) {
    const struct {
        std::string_view reply;
        std::optional<uint32_t> next;
    } rows[] = {
        {R"({"next": 40})", 40},           {R"({"next": " 40 "})", 40}, {R"({"next": -3})", 0},
        {R"({"next": 1e30})", UINT32_MAX}, {R"({"next": null})", {}},   {R"({"next": "end"})", {}},
        {"null", {}},                      {"[1]", {}},
    };
    for (const auto& row : rows) {
        const ServerReply reply = server::parse_library_page(0, json::parse(row.reply));
        EXPECT_EQ(std::get<reply::LibraryPage>(reply).next, row.next) << row.reply;
        EXPECT_TRUE(std::get<reply::LibraryPage>(reply).items.empty()) << row.reply;
    }
    EXPECT_EQ(failure_of(server::parse_library_page(0, std::unexpected("No"))), "No");
}

TEST(OnlineLibrary, TakesNoPageWithoutEnd) {
    std::string items = "{}";
    for (int i = 0; i < 1000; ++i) items += ", {}";
    const ServerReply reply = server::parse_library_page(0, json::parse(R"({"items": [)" + items + "]}"));
    EXPECT_EQ(std::get<reply::LibraryPage>(reply).items.size(), 100U);
}

TEST(OnlineLibrary, ReadsAnEntry) {
    const CartSummary full = summary_of(R"({
        "id": "ab12", "title": "Fox", "genre": "race", "engine": "", "author": "Mo", "remix_of": "cd34",
        "KIND": "zumlet", "downloads": "12", "remixes": 3.9, "stars": -1, "rating_avg": 4.5, "rating_count": 7e9,
        "builtin": "tarnwick", "perf": {"verdict": "smooth", "p95_ms": "31.5", "devices": 4}})");
    EXPECT_EQ(full.id + "," + full.title + "," + full.genre + "," + full.author + "," + full.remix_of,
              "ab12,Fox,race,Mo,cd34");
    EXPECT_EQ(full.engine, "");
    EXPECT_TRUE(full.is_loop);
    EXPECT_EQ(full.downloads, 12U);
    EXPECT_EQ(full.remixes, 3U);
    EXPECT_EQ(full.stars, 0U);
    EXPECT_EQ(full.rating_avg, 4.5F);
    EXPECT_EQ(full.rating_count, UINT32_MAX);
    EXPECT_EQ(full.builtin, "tarnwick");
    EXPECT_EQ(full.verdict, "smooth");
    EXPECT_EQ(full.p95_ms, 31.5F);
    EXPECT_EQ(full.devices, 4U);

    const CartSummary bare = summary_of(R"({"engine": null, "kind": "Zumlet", "stars": true, "perf": 5})");
    EXPECT_EQ(bare.engine, "dovrel");
    EXPECT_FALSE(bare.is_loop);
    EXPECT_EQ(bare.stars, 0U);
    EXPECT_EQ(bare.verdict, "");
}

TEST(OnlineLibrary, DownloadsWhatLoads) {
    const LinkedStudio studio;
    fake_server().reset(
        HttpResponse{.status = 200,
                     .body = R"({"item": {"id": "ab12"}, "cart": {"kind": "zumlet", "props": [{"kind": "tree"}]}})"});
    const std::optional<ServerReply> reply = server::download_cart(studio.identity, "a/{b,c} d", true).wait();
    const auto& loop = std::get<reply::CartDownloaded>(reply.value());
    EXPECT_EQ(loop.summary.id, "ab12");
    EXPECT_EQ(loop.cart, R"({"kind":"zumlet","props":[{"kind":"tree"}]})");
    EXPECT_TRUE(loop.remix);
    const HttpRequest request = fake_server().requests().at(0);
    EXPECT_EQ(request.url, "https://share.example/v1/carts/a%2F%7Bb%2Cc%7D%20d");
    EXPECT_EQ(request.headers, (std::vector<HttpHeader>{{"Authorization", "Bearer s3"}}));

    const std::string game = text::format("{{\"cart\": {}}}", carts::TARNWICK);
    EXPECT_TRUE(std::holds_alternative<reply::CartDownloaded>(server::parse_cart_download(false, json::parse(game))));
    EXPECT_TRUE(failure_of(server::parse_cart_download(false, JsonValue())).starts_with("That game doesn't load: "));
    EXPECT_EQ(failure_of(server::parse_cart_download(false, std::unexpected("Gone"))), "Gone");
}

TEST(OnlineLibrary, OpensASharedGame) {
    LinkedStudio studio;
    studio.notice = "Old";
    studio.report_target = "x";
    fake_server().reset(HttpResponse{.status = 404});
    studio.keep_busy();
    studio::open_shared_link(studio, "ab12", false);
    EXPECT_EQ(studio.screen, StudioScreen::OnlineLibrary);
    EXPECT_EQ(studio.notice + studio.status, "");
    EXPECT_FALSE(studio.report_target);
    EXPECT_TRUE(fake_server().requests().empty());

    studio.server_request.clear();
    studio::open_shared_link(studio, "ab12", false);
    EXPECT_EQ(studio.status, "Opening shared game..");
    EXPECT_EQ(failure_of(studio.wait_for_reply().value()), "Share server answered HTTP 404");
    EXPECT_EQ(fake_server().requests().at(0).url, "https://share.example/v1/carts/ab12");

    studio.identity.server.clear();
    studio::open_shared_link(studio, "ab12", false);
    EXPECT_EQ(studio.notice, "Sharing isn't set up yet (no share server)");
}

TEST(OnlineLibrary, KnowsWhatIsOnThisDevice) {
    const fs::path folder = fs::temp_directory_path() / text::format("keplow-local-{}", ::getpid());
    const fs::path carts = folder / "carts";
    const fs::path zumlets = folder / "zumlets";
    ::setenv("KEPLOW_SAVE_DIR", folder.c_str(), 1);
    EXPECT_TRUE(file::write_atomic(folder / "hidden_builtins.txt", "tarnwick\n"));
    EXPECT_TRUE(file::write_atomic(carts / "shared-red-fox.json", "{}"));
    EXPECT_TRUE(file::write_atomic(carts / "shared-tarn.json", "{}"));
    EXPECT_TRUE(file::write_atomic(zumlets / "shared-pond.json", "{}"));

    const std::vector<CartSummary> entries = {
        summary_of(R"({"id": "Red Fox"})"),
        summary_of(R"({"id": "pond"})"),
        summary_of(R"({"id": "pond2", "kind": "zumlet"})"),
        summary_of(R"({"id": "Pond", "kind": "zumlet"})"),
        summary_of(R"({"id": "lq7m2xpa", "kind": "zumlet"})"),
        summary_of(R"({"id": "grell", "builtin": "grellmoor"})"),
        summary_of(R"({"id": "tarn", "builtin": "tarnwick"})"), // hidden
        summary_of(R"({"id": "red-fox", "builtin": "red-fox"})"),
    };
    std::unordered_set<std::string> ids = {"old"};
    studio::refresh_local_ids(ids, entries, carts, zumlets);
    EXPECT_EQ(ids, (std::unordered_set<std::string>{"Red Fox", "Pond", "lq7m2xpa", "grell"}));
    studio::refresh_local_ids(ids, entries, carts, {});
    EXPECT_EQ(ids, (std::unordered_set<std::string>{"Red Fox", "lq7m2xpa", "grell"}));

    ::unsetenv("KEPLOW_SAVE_DIR");
    fs::remove_all(folder);
}
