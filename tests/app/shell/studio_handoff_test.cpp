#include "app/studio/pairing.h"
#include "app/studio/state.h"
#include "engine/theme/catalogue.h"
#include "tests/app/net/fake_server.h"
#include "tests/app/shell/app_fixture.h"

#include <chrono>
#include <thread>

namespace {

using enum StudioExit::Kind;

std::unique_ptr<CartRecord> cart_of(std::string_view id) {
    auto record = std::make_unique<CartRecord>();
    record->id = id;
    return record;
}

} // namespace

struct StudioHandoff : AppFixture {
    StudioHandoff() {
        app.studio = std::make_unique<StudioState>(folder, folder, folder);
        app.mode = AppMode::Studio;
    }
};

TEST_F(StudioHandoff, PlaysAndKeepsCarts) {
    app.current = 1;
    app.card_images["first"] = CardImages();
    app.cart_times["first"] = {};
    const file::fs::path thumb = app::thumb_path(folder, "first");
    file::fs::create_directories(thumb.parent_path());
    ASSERT_TRUE(file::write(thumb, "old"));
    app::carry_out(app, {.kind = AddCart, .cart = cart_of("first"), .id = ""});
    EXPECT_FALSE(file::fs::exists(thumb));
    EXPECT_EQ(app.games.size(), 2U);
    EXPECT_TRUE(app.card_images.empty() && app.cart_times.empty()); // the game may look different now
    EXPECT_EQ(app.current, 1U);
    EXPECT_EQ(app.mode, AppMode::Studio);

    app::carry_out(app, {.kind = TestPlay, .cart = cart_of("third"), .id = ""});
    EXPECT_EQ(app.current, 2U);
    EXPECT_TRUE(app.play.from_editor);
    EXPECT_EQ(app.mode, AppMode::Launching);
}

TEST_F(StudioHandoff, PairingWaitsForTheEndOfALongRun) {
    app.mode = AppMode::Playing;
    game(0).long_run = true;
    app::enter_pairing(app);
    EXPECT_EQ(app.mode, AppMode::Playing);
    EXPECT_EQ(app.toast.value().text, "Finish this game first");
    game(0).long_run = false;
    game(0).saves = true;
    app.data = folder / "full"; // nothing can be written below a file
    ASSERT_TRUE(file::write_atomic(app.data, ""));
    app::enter_pairing(app);
    EXPECT_EQ(app.mode, AppMode::Playing);
    EXPECT_EQ(app.toast.value().text, "Save failed. Pair from the home menu");
    app.data = folder;
    app::enter_pairing(app);
    EXPECT_EQ(app.mode, AppMode::Studio);
}

TEST_F(StudioHandoff, APlayerWhoLeftWhilePairingIsPaired) {
    app.studio->identity.server = "https://share.example";
    app.mode = AppMode::Home;
    const auto toast_after = [&](HttpResponse answer, bool corrected = false) {
        fake_server().reset(std::move(answer));
        app.toast.reset();
        server::claim_pairing(*app.studio);
        if (corrected) { // while the first code was on its way
            app.studio->code_entry.digits = {1};
            app.studio->code_entry.refused = true;
        }
        for (int i = 0; i < 2000 && !app.toast; ++i) {
            wait();
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        return app.toast.value().text;
    };
    EXPECT_EQ(toast_after({.status = 502, .body = ""}), "Pairing failed: Share server answered HTTP 502");
    EXPECT_EQ(fake_server().requests().size(), 1U);
    EXPECT_EQ(toast_after({.status = 502, .body = ""}, true), "Pairing failed: Share server answered HTTP 502");
    EXPECT_EQ(fake_server().requests().size(), 2U);
    EXPECT_EQ(toast_after({.status = 200, .body = R"({"handle": "Mo", "user_id": "u1"})"}),
              "Paired as Mo · you can rate games now");
    EXPECT_EQ(share::load_identity(folder / "share.txt").handle, "Mo");
    EXPECT_EQ(app.mode, AppMode::Home);
}

TEST_F(StudioHandoff, BringsBackAHiddenGame) {
    catalogue::set_builtin_hidden(folder, "tarnwick", true);
    app::carry_out(app, {.kind = PlayById, .cart = nullptr, .id = "unknown"});
    EXPECT_EQ(app.mode, AppMode::Studio);
    EXPECT_TRUE(app.toast);
    app::carry_out(app, {.kind = PlayById, .cart = nullptr, .id = "tarnwick"});
    EXPECT_EQ(app.mode, AppMode::Launching);
    EXPECT_EQ(app.games[app.current]->id(), "tarnwick");
    EXPECT_TRUE(catalogue::read_hidden_builtins(folder).empty());
}

TEST_F(StudioHandoff, OpensANewThemeOrZumlet) {
    file::fs::create_directories(folder / "Reef");
    ASSERT_TRUE(file::write(folder / "Reef" / "config.json", "{}"));
    app::carry_out(app, {.kind = OpenSaved, .cart = nullptr, .id = "Reef", .open = false});
    EXPECT_EQ(app.mode, AppMode::Studio);
    app::carry_out(app, {.kind = OpenSaved, .cart = nullptr, .id = "Reef", .open = true});
    EXPECT_EQ(app.mode, AppMode::ThemePacks);
    EXPECT_EQ(app.theme_page.packs.at(app.theme_page.index).folder, "Reef");
    app::carry_out(app, {.kind = OpenSaved, .cart = nullptr, .id = "night-tram", .open = true});
    EXPECT_EQ(app.mode, AppMode::Zumlets);
    EXPECT_EQ(app.viewer.loops.at(app.viewer.selected).id, "night-tram");
}

TEST_F(StudioHandoff, TakesStoredCartsOnTheHomeMenu) {
    app.studio->outbox.carts.push_back(std::move(*cart_of("second")));
    app.studio->outbox.carts.push_back(std::move(*cart_of("tarnwick")));
    app.card_images["second"] = std::nullopt;
    const file::fs::path thumb = app::thumb_path(folder, "second");
    file::fs::create_directories(thumb.parent_path());
    ASSERT_TRUE(file::write(thumb, "old"));

    const Game* before = app.games[1].get();
    app.mode = AppMode::Home;
    wait();
    EXPECT_NE(app.games[1].get(), before);
    EXPECT_EQ(app.games.size(), 2U); // a built-in game is never replaced
    EXPECT_TRUE(app.card_images.empty());
    EXPECT_FALSE(file::fs::exists(thumb));
    EXPECT_EQ(game(0).resets, 1);
}

TEST_F(StudioHandoff, LeavesTheGameThatRunsBeforePairing) {
    app.mode = AppMode::Playing;
    app.open.pause = app.open.settings = app.play.from_editor = true;
    app.settings_row = 3;
    app.studio->code_entry.to_reviews = true;
    app.studio->code_entry.digits = {1, 2, 3, 4, 5, 6};
    press(&HeldButtons::a);
    EXPECT_EQ(app.mode, AppMode::Studio);
    EXPECT_EQ(app.studio->screen, StudioScreen::PairThisHandheld);
    EXPECT_EQ(app.studio->code_entry.digits, (std::array<uint8_t, 6>{}));
    EXPECT_TRUE(app.studio->back_to_app && !app.studio->code_entry.to_reviews);
    EXPECT_TRUE(!app.open.pause && !app.open.settings && !app.play.from_editor);
    EXPECT_TRUE(app.synth.music.hub_music);
}
