#include "app/studio/update.h"

#include "app/studio/library.h"
#include "engine/synth/synth.h"
#include "tests/app/net/fake_server.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

struct StudioUpdate : testing::Test {
    StudioState studio{"/nowhere", "/nowhere", "/nowhere"};
    Synth synth;
    Sender<ServerReply> pending_call;

    StudioUpdate() {
        fake_server();
        studio.identity.server = "https://share.example";
        studio.identity.email = "me@mail.example";
    }

    void update(float dt = 0.05F) { studio.update({}, synth, dt); }
    StudioExit press(Button button) {
        Buttons buttons;
        buttons.held.*button = true;
        return studio.update(buttons, synth, 0.05F);
    }
    // Another call that gets no answer for now.
    void make_busy() {
        auto [sender, receiver] = make_channel<ServerReply>();
        pending_call = std::move(sender);
        studio.server_request.start(std::move(receiver));
    }
    // Whether the action calls the server. The answer may come while it still runs.
    template <class Action>
    bool asks_in(Action action) {
        studio.server_request.clear();
        fake_server().reset({});
        action();
        const bool asked = studio.server_request.pending() || !fake_server().requests().empty();
        while (asked && fake_server().requests().empty()) std::this_thread::yield();
        return asked;
    }
    bool asks(float dt = 0.05F) {
        return asks_in([&] { update(dt); });
    }
};

TEST_F(StudioUpdate, HandheldOpensTheLibraryInPlaceOfCreationScreens) {
    for (const StudioScreen screen : {StudioScreen::Home, StudioScreen::Editor, keyboard_screen(TextField::Idea)}) {
        studio.screen = screen;
        studio.selection = 3;
        EXPECT_TRUE(asks());
        EXPECT_EQ(studio.screen, StudioScreen::OnlineLibrary);
        EXPECT_EQ(studio.selection, 0);
    }
    studio.screen = keyboard_screen(TextField::Search);
    update();
    EXPECT_EQ(studio.screen, keyboard_screen(TextField::Search));
}

TEST_F(StudioUpdate, EntersOnTheScreenThatThePlatformHas) {
    const auto enter = [&] { studio::enter(studio); };
    EXPECT_TRUE(asks_in(enter));
    EXPECT_EQ(studio.screen, StudioScreen::OnlineLibrary);
    studio.platform = PlatformKind::Desktop;
    EXPECT_FALSE(asks_in(enter));
    EXPECT_EQ(studio.screen, StudioScreen::Home);
}

TEST_F(StudioUpdate, PairCodeRunsOutOnce) {
    studio.screen = StudioScreen::PairHandheld;
    studio.pairing.code = "123456";
    studio.pairing.code_left = 10;
    studio.pairing.poll_in = 1000;
    for (int frame = 0; frame < 198; ++frame) update();
    EXPECT_EQ(studio.pairing.code, "123456");
    for (int frame = 0; frame < 4; ++frame) update();
    EXPECT_EQ(studio.pairing.code, "");
    EXPECT_EQ(studio.notice, "The code ran out · A for a new one");
    studio.notice.clear();
    update();
    EXPECT_EQ(studio.notice, "");
}

TEST_F(StudioUpdate, LooksForPairedDevicesWhileTheirScreenIsShown) {
    studio.screen = StudioScreen::PairHandheld;
    EXPECT_TRUE(asks());
    EXPECT_EQ(studio.pairing.poll_in, 30);
    EXPECT_FALSE(asks());

    studio.pairing.code = "123456";
    studio.pairing.code_left = 600;
    EXPECT_TRUE(asks(30));
    EXPECT_EQ(studio.pairing.poll_in, 4);

    // It waits for a pending call without a word.
    make_busy();
    studio.notice.clear();
    update(5);
    EXPECT_EQ(studio.notice, "");
    EXPECT_TRUE(asks());

    studio.identity.server.clear();
    EXPECT_FALSE(asks(60));
}

TEST_F(StudioUpdate, MakesUpForARefusedLibraryPage) {
    studio.screen = StudioScreen::OnlineLibrary;
    studio.library.answered = true;
    EXPECT_FALSE(asks());

    make_busy();
    studio::open_online_library(studio);
    EXPECT_EQ(studio.notice, server::BUSY);
    EXPECT_TRUE(studio.library.refused);
    EXPECT_TRUE(asks());
    EXPECT_EQ(studio.notice, "");
    EXPECT_FALSE(asks());
}

TEST_F(StudioUpdate, SendsAPairingCodeThatHadToWait) {
    studio.library.answered = true; // and isn't asked for
    for (const Button then : {Button{}, &HeldButtons::up, &HeldButtons::b}) { // the code is another, or given up
        studio.screen = StudioScreen::PairThisHandheld;
        studio.code_entry.claimed.reset();
        make_busy();
        press(&HeldButtons::start);
        EXPECT_EQ(studio.notice, server::BUSY);
        if (then) press(then);
        EXPECT_EQ(asks(), !then);
        EXPECT_EQ(studio.notice, "");
    }
}

TEST_F(StudioUpdate, SendsAPairingCodeOnceForTwoPressesUnlessItWasCorrected) {
    studio.library.answered = true;
    for (const auto& [corrected, leaves] : {std::pair(false, false), std::pair(true, false), std::pair(true, true)}) {
        const bool sent_again = asks_in([&] {
            studio.screen = StudioScreen::PairThisHandheld;
            press(&HeldButtons::start);
            make_busy(); // the server is slow
            if (corrected) press(&HeldButtons::up);
            press(&HeldButtons::start);
            if (leaves) press(&HeldButtons::b);
            fake_server().reset({});
            pending_call.send(reply::Failed{"No such code"});
            update();
        });
        EXPECT_EQ(sent_again, corrected);
    }
}

TEST_F(StudioUpdate, SaysWhenAnythingElseCanBeTriedAgain) {
    studio.screen = StudioScreen::GameReviews;
    studio.reviews.game.emplace();
    make_busy();
    press(&HeldButtons::y);
    EXPECT_EQ(studio.notice, server::BUSY);
    EXPECT_FALSE(asks());
    EXPECT_EQ(studio.notice, "Ready now. Please try again");
}

// Pairing ends on the library, which nobody has asked for yet.
TEST_F(StudioUpdate, FetchesALibraryThatWasNeverAskedFor) {
    studio.screen = StudioScreen::OnlineLibrary;
    studio.notice = "Paired as Mira";
    EXPECT_TRUE(asks());
    EXPECT_EQ(studio.notice, "Paired as Mira");
}

TEST_F(StudioUpdate, ShowsTheLibraryWhenASharedGameDoesNotCome) {
    studio::open_shared_link(studio, "abcd", false);
    studio.server_request.start(server::ready_reply<ServerReply>(reply::Failed{"No such game"}));
    update();
    EXPECT_EQ(studio.notice, "No such game");
    EXPECT_EQ(studio.status, "Loading..");
}

TEST_F(StudioUpdate, LeavingGivesUpADownloadAlone) {
    studio.screen = StudioScreen::OnlineLibrary;
    // Without a picture on the server, for that would run curl: the script that another test has put in its place.
    studio.library.entries.emplace_back().id = "g1";
    make_busy(); // with a call whose answer counts
    EXPECT_EQ(press(&HeldButtons::b).kind, StudioExit::Kind::Leave);
    EXPECT_TRUE(studio.server_request.pending());

    studio.server_request.clear();
    press(&HeldButtons::a);
    EXPECT_EQ(studio.status, "Downloading..");
    make_busy(); // the server is slow
    EXPECT_EQ(press(&HeldButtons::b).kind, StudioExit::Kind::Leave);
    EXPECT_FALSE(studio.server_request.pending());
    EXPECT_EQ(studio.status, "");
}

TEST_F(StudioUpdate, ForgetsAQuestionThatIsOutOfSight) {
    studio.screen = StudioScreen::OnlineLibrary;
    studio.library.answered = true;
    update();
    studio.report_target = "ab12";
    update();
    EXPECT_TRUE(studio.report_target);
    studio.screen = StudioScreen::GameReviews;
    update();
    EXPECT_FALSE(studio.report_target);
}

TEST_F(StudioUpdate, MakesUpForRefusedReviews) {
    studio.screen = StudioScreen::GameReviews;
    studio.reviews.game.emplace().id = "abcd";
    studio.reviews.rating = 2;
    studio.reviews.text = "Typed already";
    EXPECT_FALSE(asks());
    studio.reviews.refused = true;
    studio.notice = server::BUSY;
    EXPECT_TRUE(asks());
    EXPECT_EQ(studio.notice, "");
    EXPECT_EQ(studio.reviews.rating, 2);
    EXPECT_EQ(studio.reviews.text, "Typed already");
}

TEST_F(StudioUpdate, AsksForTheBalanceWhenItsScreensAreEntered) {
    studio.screen = StudioScreen::Account;
    EXPECT_TRUE(asks());
    EXPECT_FALSE(asks());
    studio.screen = StudioScreen::CreditShop;
    EXPECT_TRUE(asks());
    EXPECT_FALSE(asks());
}

TEST_F(StudioUpdate, AsksForTheBalanceAfterACheckout) {
    studio.screen = studio.previous_screen = StudioScreen::CreditShop;
    studio.shop.refreshes_left = 2;
    studio.shop.refresh_in = 5;
    EXPECT_FALSE(asks(4));
    make_busy();
    update(4); // does not count
    EXPECT_FALSE(asks(0.5F));
    EXPECT_TRUE(asks(1));
    EXPECT_FALSE(asks(4));
    EXPECT_TRUE(asks(1));
    EXPECT_FALSE(asks(60));
}

} // namespace
