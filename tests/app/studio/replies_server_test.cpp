#include "app/studio/update.h"

#include "app/studio/library.h"
#include "app/studio/reviews.h"
#include "tests/app/studio/creator_fixture.h"

namespace {

constexpr std::string_view GAME = R"({"type":"game","title":"Castle Run"})";
constexpr std::string_view ZUMLET = R"({"type":"loop","title":"Rain","props":[{"kind":"tree"}]})";

struct ServerReplies : CreatorFixture {
    std::optional<StudioExit> receive(ServerReply reply) {
        studio.status = "Loading..";
        studio.server_request.start(server::ready_reply(std::move(reply)));
        std::optional<StudioExit> exit = studio::poll_server(studio, synth);
        EXPECT_NE(studio.status, "Loading..");
        return exit;
    }
    // What the next start of the program knows.
    ShareIdentity saved_identity() const { return share::load_identity(studio.ai_dir / "share.txt"); }
    static ShareIdentity mira() {
        return {.server = "https://share.example", .secret = "s4", .handle = "Mira", .email = "", .user_id = "u4"};
    }
    static CartSummary entry(std::string_view id) {
        CartSummary entry;
        entry.id = id;
        entry.title = "Listed";
        entry.author = "Ann";
        return entry;
    }
    std::string library_ids() const {
        std::string ids;
        for (const CartSummary& entry : studio.library.entries) ids += entry.id;
        return ids;
    }
};

// --- Account ---

TEST_F(ServerReplies, SharesTheGameThatWaitedForANickname) {
    studio.screen = keyboard_screen(TextField::RegisterNickname);
    studio.sharing.unnamed_cart = "not a game";
    receive(reply::Registered{mira()});
    EXPECT_EQ(studio.notice, "You're Mira on Keplow (beta)");
    EXPECT_EQ(studio.screen, StudioScreen::Creations);
    EXPECT_EQ(saved_identity(), mira());
    EXPECT_FALSE(studio.sharing.unnamed_cart);
    EXPECT_TRUE(studio.server_request.pending());
}

TEST_F(ServerReplies, KeepsTheGameWhenTheNicknameIsNotSaved) {
    studio.ai_dir = "/dev/null";
    studio.screen = keyboard_screen(TextField::RegisterNickname);
    studio.sharing.unnamed_cart = GAME;
    receive(reply::Registered{mira()});
    EXPECT_TRUE(studio.notice.starts_with("Couldn't save share key: ")) << studio.notice;
    EXPECT_EQ(studio.screen, keyboard_screen(TextField::RegisterNickname));
    EXPECT_TRUE(studio.sharing.unnamed_cart);
}

TEST_F(ServerReplies, TellsWhatANewAccountGets) {
    for (const auto& [pending, allowed, notice] : std::initializer_list<std::tuple<float, bool, std::string_view>>{
             {3, false, "Free trial unavailable. Sign in to your original account or buy credits."},
             {3, true, "Check your email: confirm it to unlock 3 free credits"},
             {0, true, "Signed in as Mira"}}) {
        studio.form.password = "secret";
        studio.screen = StudioScreen::SignIn;
        receive(reply::Account{mira(), 7, pending, allowed});
        EXPECT_EQ(studio.notice, notice);
        EXPECT_EQ(studio.screen, StudioScreen::Account);
        EXPECT_EQ(studio.form.password, "");
        EXPECT_EQ(ai_config::load(studio.ai_dir / "config.txt").credits, 7);
    }
    receive(reply::SignedOut{});
    EXPECT_EQ(studio.notice, "Signed out");
    EXPECT_EQ(saved_identity(), (ShareIdentity{"https://share.example", "s4", "Mira", "", ""}));
    receive(reply::AccountDeleted{});
    EXPECT_EQ(saved_identity(), (ShareIdentity{"https://share.example", "", "", "", ""}));
    EXPECT_EQ(studio.ai_config.credits, 0);
}

TEST_F(ServerReplies, ThanksOnceForBoughtCredits) {
    studio.ai_config.credits = 5;
    receive(reply::Checkout{"https://pay.example"});
    EXPECT_EQ(studio.shop.checkout_url, "https://pay.example");
    studio.notice.clear();
    receive(reply::NothingNew{5.0F});
    EXPECT_EQ(studio.shop.refreshes_left, 60U);
    receive(reply::NothingNew{25.0F});
    EXPECT_EQ(studio.notice, "Thanks! 20 credits added");
    EXPECT_EQ(studio.shop.refreshes_left, 0U);
    receive(reply::NothingNew{30.0F});
    EXPECT_EQ(studio.notice, "Thanks! 20 credits added");
    EXPECT_EQ(studio.ai_config.credits, 30);

    studio.platform = PlatformKind::Handheld;
    receive(reply::Checkout{"https://other.example"});
    EXPECT_EQ(studio.notice, "Buy credits at keplow.example (beta) on your phone or computer");
    EXPECT_EQ(studio.shop.checkout_url, "https://pay.example");
}

// --- Pairing ---

TEST_F(ServerReplies, NoticesTheDeviceThatUsedTheCode) {
    const PairedDevice old{"a", "Old", 1}, added{"b", "Mini", 2};
    studio.screen = StudioScreen::PairHandheld;
    receive(reply::PairCode{"123456", 600});
    // The first list of the session: this one was paired long ago.
    receive(reply::Devices{{old}});
    EXPECT_EQ(studio.pairing.code, "123456");
    receive(reply::Devices{{old}});
    EXPECT_EQ(studio.notice, "");
    receive(reply::Devices{{added, old}});
    EXPECT_EQ(studio.notice, "Mini paired!");
    EXPECT_EQ(studio.pairing.code, "");

    studio.pairing.cursor = 1;
    receive(reply::Unpaired{"a"});
    EXPECT_EQ(studio.pairing.devices.size(), 1U);
    EXPECT_EQ(studio.pairing.cursor, 0U);
}

TEST_F(ServerReplies, GoesOnWhereThePairingWasNeeded) {
    studio.back_to_app = studio.code_entry.refused = true;
    receive(reply::Failed{"Wrong code"});
    receive(reply::Paired{mira()});
    EXPECT_FALSE(studio.library.answered); // so that it is asked for
    EXPECT_EQ(studio.notice, "Paired as Mira · you can rate games now");
    EXPECT_EQ(studio.screen, StudioScreen::OnlineLibrary);
    EXPECT_FALSE(studio.back_to_app || studio.code_entry.refused);
    EXPECT_EQ(saved_identity(), mira());
    studio.code_entry.to_reviews = true;
    ShareIdentity nameless = mira();
    nameless.handle.clear();
    receive(reply::Paired{nameless});
    EXPECT_EQ(studio.notice, "Paired · you can rate games now");
    EXPECT_EQ(studio.screen, StudioScreen::GameReviews);

    studio.screen = StudioScreen::PairThisHandheld;
    receive(reply::Paired{{.server = "https://share.example", .secret = "s5", .handle = "", .email = "", .user_id = ""}});
    EXPECT_EQ(studio.notice, "The server named no account. Try again");
    EXPECT_EQ(studio.screen, StudioScreen::PairThisHandheld);
    EXPECT_EQ(studio.identity, nameless);
}

// --- Online Library ---

TEST_F(ServerReplies, FillsTheLibraryPageByPage) {
    studio.library.previews = {{"a", {}}, {"b", {1}}}; // the first one didn't come
    receive(reply::LibraryPage{{entry("a"), entry("b")}, 20, false});
    EXPECT_TRUE(studio.library.answered);
    EXPECT_FALSE(studio.library.previews.contains("a"));
    EXPECT_TRUE(studio.library.previews.contains("b"));
    EXPECT_EQ(studio.library.next, 20U);
    studio.library.cursor = 1;
    receive(reply::LibraryPage{{entry("c")}, std::nullopt, true});
    EXPECT_EQ(library_ids(), "abc");
    EXPECT_EQ(studio.library.cursor, 1U);

    // Another game has been armed since the report was sent.
    studio.library.reported_id = "b";
    studio.report_target = "c";
    receive(reply::Reported{true});
    EXPECT_EQ(library_ids(), "ac");
    EXPECT_EQ(studio.report_target, "c");
    receive(reply::Reported{false});
    EXPECT_EQ(library_ids(), "ac");

    receive(reply::Starred{"c", 9, true});
    EXPECT_EQ(studio.library.entries[1].stars, 9U);
    receive(reply::LibraryPage{});
    EXPECT_EQ(library_ids(), "");
    EXPECT_EQ(studio.library.cursor, 0U);
}

TEST_F(ServerReplies, ShowsOnlyTheReviewsOfTheOpenGame) {
    studio.library.entries = {entry("a"), entry("b")};
    studio.reviews.game = entry("b");
    studio.reviews.list = {{"Ann", "old", 1}, {"Bo", "fine", 4}};
    studio.reviews.text = "typed";
    receive(reply::Reviews{"a", {}, 4.5F, 2});
    receive(reply::ReviewPosted{"a", {"Ann", "new", 5}, 4.5F, 2});
    EXPECT_EQ(studio.reviews.list.size(), 2U);
    EXPECT_EQ(studio.reviews.text, "typed");
    EXPECT_EQ(studio.library.entries[0].rating_avg, 4.5F);
    EXPECT_EQ(studio.reviews.game->rating_count, 0U);

    receive(reply::ReviewPosted{"b", {"Ann", "new", 5}, 4.5F, 2});
    ASSERT_EQ(studio.reviews.list.size(), 2U);
    EXPECT_EQ(studio.reviews.list[0].comment, "new");
    EXPECT_EQ(studio.reviews.text, "");
    EXPECT_EQ(studio.reviews.game->rating_count, 2U);
    EXPECT_EQ(studio.library.entries[1].rating_count, 2U);
}

TEST_F(ServerReplies, KeepACommentThatWasNotSentWithTheStars) {
    const auto rate = [&](std::string_view comment) {
        studio.server_request.start(server::post_review(studio.identity, "b", 4, comment));
        while (studio.server_request.pending()) studio::poll_server(studio, synth);
    };
    studio.reviews.game = entry("b");
    rate("");
    EXPECT_EQ(studio.notice, "Rating & review saved!");
    studio.reviews.text = "It took me long";
    rate("");
    EXPECT_EQ(studio.notice, "Rating saved! X and START send your comment");
    server::fetch_reviews(studio, entry("b"));
    EXPECT_EQ(studio.reviews.text, "It took me long");
    studio.server_request.clear();
    rate(studio.reviews.text);
    EXPECT_EQ(studio.reviews.text, "");
}

TEST_F(ServerReplies, KeepACommentForItsGameUntilItIsSent) {
    const auto comment_on = [&](std::string_view game) {
        server::fetch_reviews(studio, entry(game));
        return studio.reviews.text;
    };
    comment_on("a");
    studio.reviews.text = "It took me long";
    EXPECT_EQ(comment_on("b"), "");
    EXPECT_EQ(comment_on("a"), "It took me long");
    comment_on("b");
    receive(reply::ReviewPosted{"a", {"Ann", "It took me long", 5}, 4.5F, 2});
    EXPECT_EQ(comment_on("a"), "");
}

// --- Downloads ---

TEST_F(ServerReplies, PlaysADownloadedGame) {
    const std::optional<StudioExit> exit = receive(reply::CartDownloaded{entry("abcd"), std::string(GAME), false});
    ASSERT_TRUE(exit && exit->cart);
    EXPECT_EQ(exit->kind, StudioExit::Kind::PlayCart);
    EXPECT_EQ(exit->cart->id, "shared-abcd");
    EXPECT_EQ(studio.notice, "\"Castle Run\" is in your Games list");
    EXPECT_EQ(content("shared-abcd.json"), GAME);
}

TEST_F(ServerReplies, ShowsADownloadedZumlet) {
    studio.zumlet_dir = folder / "zumlets";
    const std::optional<StudioExit> exit = receive(reply::CartDownloaded{entry("abcd"), std::string(ZUMLET), false});
    ASSERT_TRUE(exit && exit->cart);
    EXPECT_EQ(exit->kind, StudioExit::Kind::ShowLoop);
    EXPECT_EQ(exit->cart->id, "shared-abcd");
    EXPECT_EQ(file::read(studio.zumlet_dir / "shared-abcd.json"), ZUMLET);

    EXPECT_FALSE(receive(reply::CartDownloaded{entry("a/b"), std::string(ZUMLET), false}));
    EXPECT_EQ(studio.notice, "Download failed: Invalid Zumlet id");
}

TEST_F(ServerReplies, TakesWhatLoadsAsBothForWhatTheLibraryCallsIt) {
    constexpr std::string_view BOTH = R"({"title":"Rain","props":[{"kind":"tree"}]})";
    using enum StudioExit::Kind;
    for (const auto& [is_loop, kind] : {std::pair{false, PlayCart}, {true, ShowLoop}}) {
        CartSummary listed = entry("abcd");
        listed.is_loop = is_loop;
        const std::optional<StudioExit> exit = receive(reply::CartDownloaded{listed, std::string(BOTH), false});
        ASSERT_TRUE(exit);
        EXPECT_EQ(exit->kind, kind);

        studio.sharing.after_download = true;
        studio.screen = StudioScreen::OnlineLibrary;
        receive(reply::CartDownloaded{listed, std::string(BOTH), false});
        EXPECT_EQ(studio.screen == StudioScreen::SharePost, !is_loop);
    }
}

TEST_F(ServerReplies, StartsNothingUnderThePlayersThumbs) {
    using enum StudioExit::Kind;
    for (const StudioScreen screen : {keyboard_screen(TextField::Search), StudioScreen::PairThisHandheld}) {
        for (const auto& [json, kind] : {std::pair{GAME, AddCart}, {ZUMLET, OpenSaved}}) {
            studio.screen = screen;
            const std::optional<StudioExit> exit =
                receive(reply::CartDownloaded{entry("abcd"), std::string(json), false});
            ASSERT_TRUE(exit);
            EXPECT_EQ(exit->kind, kind);
            EXPECT_FALSE(exit->open);
        }
    }
}

TEST_F(ServerReplies, OpensADownloadForARemix) {
    for (const auto& [json, kind] : {std::pair{GAME, CreationKind::Game}, {ZUMLET, CreationKind::Zumlet}}) {
        EXPECT_FALSE(receive(reply::CartDownloaded{entry("abcd"), std::string(json), true}));
        ASSERT_TRUE(studio.idea.change_target);
        EXPECT_EQ(studio.idea.change_target->id, "shared-abcd");
        EXPECT_EQ(studio.idea.change_target->title, "Listed");
        EXPECT_EQ(studio.idea.change_target->detail, "by Ann");
        EXPECT_TRUE(studio.idea.is_remix);
        EXPECT_EQ(studio.idea.kind, kind);
    }
}

TEST_F(ServerReplies, StoresNothingWhenADownloadIsOnlyShared) {
    studio.sharing.after_download = true;
    EXPECT_FALSE(receive(reply::CartDownloaded{entry("abcd"), std::string(ZUMLET), false}));
    EXPECT_EQ(studio.notice, "Open this Zumlet to save a PNG or GIF from it");
    EXPECT_FALSE(studio.sharing.after_download);
    EXPECT_FALSE(file::fs::exists(carts));
}

TEST_F(ServerReplies, SharesWithoutAPictureWhenTheGameDoesNotRun) {
    studio.sharing.uploaded_cart = "not a game";
    receive(reply::Shared{"abcd", "Castle Run"});
    EXPECT_TRUE(studio.notice.starts_with("Shared, but the post picture failed: ")) << studio.notice;
    EXPECT_FALSE(studio.sharing.post);
    EXPECT_EQ(synth.tones.size(), 3U);
}

// --- Failures ---

TEST_F(ServerReplies, ShowsFailures) {
    studio.sharing.after_download = true;
    receive(reply::Failed{"no route"});
    EXPECT_EQ(studio.notice, "no route");
    EXPECT_TRUE(studio.library.answered);
    EXPECT_FALSE(studio.sharing.after_download || studio.library.failed);
    receive(server::parse_library_page(0, std::unexpected("no route")));
    EXPECT_TRUE(studio.library.failed);
    receive(reply::LibraryPage{});
    EXPECT_FALSE(studio.library.failed);
    studio.library.refused = studio.reviews.refused = true; // the player wants other lists by now
    receive(server::parse_library_page(0, std::unexpected("timeout")));
    receive(server::parse_reviews("abcd", std::unexpected("timeout")));
    EXPECT_EQ(studio.notice, "no route");

    studio.server_request.start(make_channel<ServerReply>().second);
    studio::poll_server(studio, synth);
    EXPECT_EQ(studio.notice, "share request stopped");
    EXPECT_EQ(synth.tones.size(), 3U);
    studio.notice.clear();
    studio::poll_server(studio, synth);
    EXPECT_EQ(studio.notice, "");
}

} // namespace
