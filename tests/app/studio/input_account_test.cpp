#include "app/studio/actions.h"
#include "app/studio/screens.h"
#include "app/studio/update.h"
#include "engine/base/file.h"
#include "engine/synth/synth.h"
#include "tests/app/studio/linked_studio.h"

#include <gtest/gtest.h>

#include <unistd.h>

namespace {

struct StudioAccount : testing::Test {
    const file::fs::path folder = file::fs::temp_directory_path() / text::format("keplow-account-{}", ::getpid());
    LinkedStudio studio;
    Synth synth;

    StudioAccount() {
        file::fs::create_directories(folder);
        fake_server().reset(HttpResponse{.status = 200, .body = "{}"});
        studio.ai_dir = folder;
    }
    ~StudioAccount() override { file::fs::remove_all(folder); }

    StudioExit press(studio::InputHandler handle, Button button, bool hastily = false) {
        Buttons buttons;
        buttons.held.*button = true;
        buttons.hasty = hastily;
        return handle(studio, {buttons, synth, 0.05F});
    }
    // The one request that an action sent.
    HttpRequest sent() {
        EXPECT_TRUE(studio.wait_for_reply());
        const std::vector<HttpRequest> requests = fake_server().requests();
        EXPECT_EQ(requests.size(), 1U);
        return requests.empty() ? HttpRequest{} : requests.front();
    }
    bool same_picture(const auto& change) {
        Canvas before, after;
        studio.draw(before);
        change();
        studio.draw(after);
        return std::equal(before.begin(), before.end(), after.begin());
    }
};

constexpr Button UP = &HeldButtons::up, DOWN = &HeldButtons::down, LEFT = &HeldButtons::left,
                 RIGHT = &HeldButtons::right, A = &HeldButtons::a, B = &HeldButtons::b, X = &HeldButtons::x;

// --- Account ---

TEST_F(StudioAccount, LastRowLeadsBack) {
    studio.identity = {};
    studio.screen = StudioScreen::Account;
    studio.selection = 4; // there was one more row before signing out
    studio.back_to_app = true;
    EXPECT_EQ(press(studio::input_account, A).kind, StudioExit::Kind::Leave);
    EXPECT_EQ(studio.selection, 3);
    EXPECT_FALSE(studio.back_to_app);
    EXPECT_EQ(press(studio::input_account, A).kind, StudioExit::Kind::Stay);
    EXPECT_EQ(studio.screen, StudioScreen::Home);
}

TEST_F(StudioAccount, SignsOutThroughTheServer) {
    press(studio::input_account, A);
    EXPECT_TRUE(studio.identity.linked()); // until the answer
    EXPECT_EQ(sent().url, "https://share.example/v1/auth/signout");
}

TEST_F(StudioAccount, SignsOutHereWhileAnotherCallIsPending) {
    studio.keep_busy();
    press(studio::input_account, A);
    EXPECT_TRUE(studio.server_request.pending());
    EXPECT_FALSE(studio.identity.linked());
    EXPECT_EQ(studio.notice, "Signed out");
    EXPECT_FALSE(share::load_identity(folder / "share.txt").linked());
}

TEST_F(StudioAccount, TellsWhenTheIdentityIsNotSaved) {
    studio.ai_dir = "/dev/null";
    studio::save_identity(studio, "Signed out");
    EXPECT_TRUE(studio.notice.starts_with("Couldn't save share key: ")) << studio.notice;
}

TEST_F(StudioAccount, DeletionStartsOnCancel) {
    studio.selection = 3;
    studio.delete_games = true;
    press(studio::input_account, A);
    EXPECT_EQ(studio.screen, StudioScreen::DeleteAccount);
    EXPECT_EQ(studio.selection, 2);
    EXPECT_FALSE(studio.delete_games);

    press(studio::input_delete_account, DOWN);
    press(studio::input_delete_account, A); // the check box
    press(studio::input_delete_account, DOWN);
    press(studio::input_delete_account, A);
    EXPECT_EQ(studio.notice, "Deleting account..");
    EXPECT_EQ(sent().body, R"({"confirm":"DELETE","delete_games":true})");
}

// --- Sign-in form ---

TEST_F(StudioAccount, FormIsChecked) {
    const struct {
        std::string email, password, nickname;
        std::string_view notice; // empty: it is sent
        bool sign_up = true;
        std::string server = "https://share.example";
    } rows[] = {
        {"", "12345678", "Mo", "Enter a valid email address"},
        {"mo.post", "12345678", "Mo", "Enter a valid email address"},
        {"a@b", "12345678", "Mo", "Enter a valid email address"},
        {"a@b.", "1234567", "Mo", "Password must be at least 8 characters"},
        {"a@b.", "12345678", " M ", "Nickname must be 2 to 16 characters"},
        {"a@b.", "12345678", "Mo", "Account server isn't connected in this build yet", true, "HTTPS://share.example"},
        {"a@b.", "       8", "Mo", ""},
        {"a@b.", "12345678", "", "", false},
    };
    for (const auto& row : rows) {
        studio.notice.clear();
        studio.status.clear();
        studio.form.email = row.email;
        studio.form.password = row.password;
        studio.form.nickname = row.nickname;
        studio.form.sign_up = row.sign_up;
        studio.identity.server = row.server;
        studio::submit_auth_form(studio);
        EXPECT_EQ(studio.notice, row.notice);
        const std::string_view progress = row.sign_up ? "Creating account.." : "Signing in..";
        EXPECT_EQ(studio.status, row.notice.empty() ? progress : "");
        studio.wait_for_reply();
    }
}

// Signing in has no nickname row, so that the rows below it move up.
TEST_F(StudioAccount, FormRowsDependOnTheMode) {
    studio::open_sign_up(studio);
    for (const bool sign_up : {true, false}) {
        studio.form.sign_up = sign_up;
        studio.selection = sign_up ? 4 : 3;
        press(studio::input_sign_in, A);
        EXPECT_EQ(studio.notice, "Enter a valid email address");
        studio.notice.clear();
        press(studio::input_sign_in, DOWN);
        press(studio::input_sign_in, &HeldButtons::start);
        EXPECT_EQ(studio.screen, StudioScreen::Account);
        EXPECT_EQ(studio.selection, 0);
    }
    press(studio::input_sign_in, LEFT);
    EXPECT_TRUE(studio.form.sign_up);
}

// --- Pairing ---

TEST_F(StudioAccount, UnpairsOnTheSecondPress) {
    press(studio::input_pair_handheld, X); // no devices
    studio.pairing.devices = {{"d1", "Mini"}, {"d2", "Plus"}};
    press(studio::input_pair_handheld, X);
    EXPECT_EQ(studio.notice, "Unpair this handheld? Press X again");
    press(studio::input_pair_handheld, UP);
    EXPECT_FALSE(studio.report_target);
    press(studio::input_pair_handheld, X);
    press(studio::input_pair_handheld, X, true);
    EXPECT_EQ(studio.report_target, "d2");

    studio.keep_busy();
    press(studio::input_pair_handheld, X);
    EXPECT_EQ(studio.notice, server::BUSY);
    EXPECT_EQ(studio.report_target, "d2");
    studio.server_request.clear();
    press(studio::input_pair_handheld, X);
    EXPECT_FALSE(studio.report_target);
    EXPECT_EQ(sent().url, "https://share.example/v1/pair/devices/d2/unpair");
}

TEST_F(StudioAccount, CodeIsSentAfterItsLastDigit) {
    press(studio::input_pair_this_handheld, DOWN);
    press(studio::input_pair_this_handheld, LEFT);
    press(studio::input_pair_this_handheld, UP);
    press(studio::input_pair_this_handheld, RIGHT);
    for (int i = 0; i < 5; ++i) press(studio::input_pair_this_handheld, A);
    EXPECT_FALSE(studio.server_request.pending());
    press(studio::input_pair_this_handheld, A);
    EXPECT_TRUE(sent().body.value_or("").contains(R"("code":"900001")"));
}

TEST_F(StudioAccount, ActionsWithoutAnAccountLeadToPairing) {
    studio.screen = StudioScreen::GameReviews;
    EXPECT_FALSE(studio::require_account(studio, "rate games"));
    studio.identity = {};
    studio.code_entry.digits = {1, 2, 3};
    studio.code_entry.cursor = 2;
    EXPECT_TRUE(studio::require_account(studio, "rate games"));
    EXPECT_EQ(studio.notice, "Pair this handheld to rate games");
    EXPECT_EQ(studio.screen, StudioScreen::PairThisHandheld);
    EXPECT_EQ(studio.code_entry.digits, (std::array<uint8_t, 6>{}));
    EXPECT_EQ(studio.code_entry.cursor, 0);
    press(studio::input_pair_this_handheld, B);
    EXPECT_EQ(studio.screen, StudioScreen::GameReviews);

    studio.platform = PlatformKind::Desktop;
    EXPECT_TRUE(studio::require_account(studio, "star games"));
    EXPECT_EQ(studio.notice, "Sign in (Account) to star games");
    EXPECT_EQ(studio.screen, StudioScreen::GameReviews);
}

TEST_F(StudioAccount, CodeLivesForWholeSeconds) {
    studio.screen = StudioScreen::PairHandheld;
    studio.pairing.code = "123456";
    studio.pairing.code_left = 60;
    EXPECT_TRUE(same_picture([&] { studio.pairing.code_left = 59.2F; }));
    EXPECT_FALSE(same_picture([&] { studio.pairing.code_left = 59; }));
}

// --- Credit shop ---

TEST_F(StudioAccount, PacksStandTwoByTwo) {
    studio.shop.cursor = 3;
    press(studio::input_credit_shop, RIGHT);
    EXPECT_EQ(studio.shop.cursor, 2);
    press(studio::input_credit_shop, UP);
    EXPECT_EQ(studio.shop.cursor, 0);
    press(studio::input_credit_shop, A);
    EXPECT_EQ(sent().body, R"({"pack_id":"credits_20"})");
}

TEST_F(StudioAccount, ShopShowsPricesThatItWasGiven) {
    studio.screen = StudioScreen::CreditShop;
    studio.shop.cursor = 3;
    EXPECT_TRUE(same_picture([&] { studio.shop.cursor = 7; }));
    EXPECT_TRUE(same_picture([&] { studio.shop.prices[3] = ""; }));
    EXPECT_FALSE(same_picture([&] { studio.shop.prices[3] = "49 EUR"; }));
}

} // namespace
