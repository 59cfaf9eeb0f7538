#include "app/menus/library.h"
#include "app/net/previews.h"
#include "app/studio/actions.h"
#include "app/studio/editor/editor.h"
#include "app/studio/screens.h"
#include "app/studio/update.h"
#include "engine/synth/synth.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"
#include "tests/app/studio/linked_studio.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

namespace {

constexpr Button UP = &HeldButtons::up, DOWN = &HeldButtons::down, LEFT = &HeldButtons::left,
                 RIGHT = &HeldButtons::right, A = &HeldButtons::a, B = &HeldButtons::b, X = &HeldButtons::x,
                 Y = &HeldButtons::y, L1 = &HeldButtons::l1, R1 = &HeldButtons::r1, START = &HeldButtons::start,
                 SELECT = &HeldButtons::select, NONE = &HeldButtons::l2;

struct StudioLibrary : testing::Test {
    ui::ThemeScope theme;
    LinkedStudio studio;
    Synth synth;

    StudioLibrary() {
        fake_server().reset(HttpResponse{.status = 200, .body = "{}"});
        studio.screen = StudioScreen::OnlineLibrary;
        studio.device_profile.device_class = "miyoo-mini";
        studio.library.answered = true;
    }

    // Their ids are too short to have a picture on the server.
    void fill(size_t count) {
        studio.library.entries.assign(count, {});
        for (size_t i = 0; i < count; ++i) {
            studio.library.entries[i].id = text::format("g{}", i);
            studio.library.entries[i].title = text::format("Game {}", i);
        }
    }
    StudioExit press(Button button, bool hastily = false) {
        Buttons buttons;
        buttons.held.*button = true;
        buttons.hasty = hastily;
        const studio::StudioInput input{buttons, synth, 0.03F};
        return studio.screen == StudioScreen::GameReviews ? studio::input_reviews(studio, input)
                                                          : studio::input_library(studio, input);
    }
    // The path and the body of the call that the button made; empty when it made none.
    std::string call_of(Button button) {
        studio.server_request.clear();
        fake_server().reset(HttpResponse{.status = 200, .body = "{}"});
        press(button);
        if (!studio.wait_for_reply()) return "";
        const HttpRequest request = fake_server().requests().at(0);
        return request.url.substr(studio.identity.server.size()) + request.body.value_or("");
    }

    Canvas drawn() const {
        Canvas canvas(ui::PANEL);
        (studio.screen == StudioScreen::GameReviews ? studio::draw_reviews : studio::draw_library)(studio, canvas);
        return canvas;
    }
    // Drawing the text once more changes nothing where it stands already.
    bool shows(int x, int y, std::string_view text, uint32_t colour) const {
        const Canvas canvas = drawn();
        Canvas again = canvas;
        font::draw_text(again, x, y, text, colour);
        return again == canvas;
    }
};

// --- The window of a view ---

TEST_F(StudioLibrary, WindowFollowsTheCursor) {
    struct Case {
        LibraryView view;
        size_t count;
        uint32_t scroll, cursor, expected;
    };
    constexpr LibraryView GRID = LibraryView::Grid, LIST = LibraryView::List, BIG = LibraryView::Enlarged;
    for (const Case& test : {Case{GRID, 40, 0, 7, 3}, Case{GRID, 40, 3, 39, 36}, Case{GRID, 40, 36, 5, 3},
                             Case{GRID, 4, 3, 3, 0}, Case{LIST, 12, 0, 5, 1}, Case{LIST, 12, 1, 11, 7},
                             Case{LIST, 12, 7, 3, 3}, Case{LIST, 3, 9, 2, 0}, Case{BIG, 4, 0, 9, 3},
                             Case{GRID, 0, 6, 5, 0}, Case{LIST, 0, 6, 5, 0}}) {
        fill(test.count);
        studio.library.view = test.view;
        studio.library.scroll = test.scroll;
        studio.library.cursor = test.cursor;
        studio::follow_library_selection(studio.library);
        EXPECT_EQ(studio.library.scroll, test.expected)
            << test.count << " entries, from " << test.scroll << " to " << test.cursor;
    }
}

// --- Moving ---

TEST_F(StudioLibrary, MovesInEveryView) {
    struct Case {
        LibraryView view;
        uint32_t from;
        Button button;
        uint32_t to;
    };
    constexpr LibraryView GRID = LibraryView::Grid, LIST = LibraryView::List, BIG = LibraryView::Enlarged;
    fill(7);
    for (const Case& test : {Case{GRID, 5, DOWN, 6}, Case{GRID, 6, DOWN, 6}, Case{GRID, 2, UP, 0}, Case{GRID, 4, UP, 1},
                             Case{GRID, 0, LEFT, 6}, Case{GRID, 6, RIGHT, 0}, Case{LIST, 0, UP, 6},
                             Case{LIST, 6, DOWN, 0}, Case{BIG, 0, LEFT, 6}, Case{BIG, 3, DOWN, 4}}) {
        studio.library.view = test.view;
        studio.library.cursor = test.from;
        studio.report_target = "g1";
        press(test.button);
        EXPECT_EQ(studio.library.cursor, test.to) << "from " << test.from;
        EXPECT_FALSE(studio.report_target);
    }
}

TEST_F(StudioLibrary, ListAndEmptyLibraryChangeTheOrder) {
    EXPECT_EQ(call_of(DOWN), "");
    EXPECT_EQ(call_of(A), "");
    EXPECT_TRUE(call_of(LEFT).starts_with("/v1/carts?sort=stars&offset=0&"));
    fill(7);
    studio.library.view = LibraryView::List;
    EXPECT_TRUE(call_of(RIGHT).starts_with("/v1/carts?sort=new&offset=0&"));
}

TEST_F(StudioLibrary, LoadsTheNextPageNearTheEnd) {
    fill(20);
    studio.library.next = 20;
    studio.library.cursor = 10;
    EXPECT_EQ(call_of(DOWN), "");
    EXPECT_TRUE(call_of(RIGHT).starts_with("/v1/carts?sort=new&offset=20&"));
    studio.keep_busy();
    studio.notice.clear();
    press(RIGHT);
    EXPECT_EQ(studio.notice, "");
    studio.library.next.reset();
    EXPECT_EQ(call_of(DOWN), "");

    studio.library.next = 20;
    studio.library.view = LibraryView::Enlarged;
    EXPECT_TRUE(call_of(RIGHT).starts_with("/v1/carts?sort=new&offset=20&"));
}

TEST_F(StudioLibrary, ForgetsAnOldErrorWhenItLoads) {
    for (const Button button : {Y, LEFT}) {
        studio.notice = "Network error: curl failed";
        EXPECT_NE(call_of(button), "");
        EXPECT_EQ(studio.notice, "");
    }
}

TEST_F(StudioLibrary, ShowsNoGamesOfAnotherSearchWhenItsOwnFails) {
    fake_server().reset(HttpResponse{.status = 502, .body = ""});
    const auto games_after_reload = [&] {
        press(Y);
        studio::handle_reply(studio, studio.wait_for_reply().value(), synth);
        return studio.library.entries.size();
    };
    fill(3);
    EXPECT_EQ(games_after_reload(), 3U); // they are still what was asked for
    studio.library.search = "castle";
    EXPECT_EQ(games_after_reload(), 0U);
    studio::handle_reply(studio, reply::LibraryPage{{{}, {}}, std::nullopt, false}, synth);
    EXPECT_EQ(games_after_reload(), 2U);
    studio.library.sort = LibrarySort::Rated;
    EXPECT_EQ(games_after_reload(), 0U);
}

// --- One game ---

TEST_F(StudioLibrary, PlaysAndRemixesTheEntry) {
    fill(2);
    studio.library.entries[1].builtin = "orchard";
    EXPECT_EQ(call_of(A), "/v1/carts/g0");
    EXPECT_EQ(studio.status, "Downloading..");
    press(X); // changes the view where games are only played
    EXPECT_EQ(studio.library.view, LibraryView::List);

    studio.library.cursor = 1;
    const StudioExit exit = press(A);
    EXPECT_EQ(exit.kind, StudioExit::Kind::PlayById);
    EXPECT_EQ(exit.id, "orchard");
    studio.platform = PlatformKind::Desktop;
    studio.report_target = "g1"; // asked about a moment ago
    EXPECT_EQ(call_of(X), "");
    EXPECT_EQ(studio.notice, "Built-in game · play only");
    EXPECT_FALSE(studio.report_target);
}

TEST_F(StudioLibrary, ReportsOnTheSecondPress) {
    fill(2);
    const ShareIdentity known = studio.identity;
    studio.identity.handle = studio.identity.email = studio.identity.user_id = "";
    EXPECT_EQ(call_of(SELECT), "");
    EXPECT_EQ(studio.notice, "Pair this handheld first: Settings, Pair Handheld");
    studio.platform = PlatformKind::Desktop;
    EXPECT_EQ(call_of(SELECT), "");
    EXPECT_EQ(studio.notice, "Sign in or share a game first before reporting");
    studio.platform = PlatformKind::Handheld;
    studio.identity = known;
    studio.identity.handle.clear(); // the server named nobody, but there is an account

    studio.keep_busy(); // "Loading.." stands where the question would
    press(SELECT);
    EXPECT_FALSE(studio.report_target);
    EXPECT_EQ(call_of(SELECT), "");
    studio.library.cursor = 1;
    EXPECT_EQ(call_of(SELECT), "");
    press(SELECT, true);
    EXPECT_EQ(studio.notice, "Report \"Game 1\"? Press SELECT again");
    studio.keep_busy();
    press(SELECT);
    EXPECT_EQ(studio.notice, server::BUSY);
    EXPECT_EQ(call_of(SELECT), R"(/v1/carts/g1/report{"reason":"reported on device"})");
    // Arming another game does not change which one was reported.
    studio.library.cursor = 0;
    press(SELECT);
    EXPECT_EQ(studio.library.reported_id, "g1");

    for (const Button away : {A, Y, START}) { // take the question out of sight
        EXPECT_TRUE(studio.report_target);
        press(away);
        EXPECT_FALSE(studio.report_target);
        studio.server_request.clear();
        press(SELECT);
    }
}

TEST_F(StudioLibrary, LeadsToOtherScreens) {
    EXPECT_EQ(press(B).kind, StudioExit::Kind::Leave);
    press(START);
    EXPECT_EQ(studio.notice, "Paired as Mo · unpair on the web");
    studio.identity.handle = std::string(30, 'M');
    press(START);
    EXPECT_TRUE(shows(24, 244, "Paired as MMMMMMMMMMMMM.. · unpair on the web", ui::BLUE));
    press(L1);
    EXPECT_EQ(studio.screen, keyboard_screen(TextField::Search));
    EXPECT_EQ(studio.notice, "");

    studio.screen = StudioScreen::OnlineLibrary;
    studio.identity.email.clear();
    studio.identity.user_id.clear();
    press(START);
    EXPECT_EQ(studio.screen, StudioScreen::PairThisHandheld);
}

// --- Previews ---

TEST_F(StudioLibrary, FetchesPreviewsOfWhatIsShown) {
    fill(40);
    studio.library.preview_request.clear(); // it may fetch now: these ids lead to no server
    for (size_t i = 0; i < 31; ++i) studio.library.previews[studio.library.entries[i].id];
    studio.library.view = LibraryView::List;
    studio.library.scroll = 33;
    press(NONE);
    EXPECT_FALSE(studio.library.preview_request.pending());
    EXPECT_EQ(studio.library.previews.size(), 31U);

    studio.library.view = LibraryView::Grid;
    studio.library.scroll = studio.library.cursor = 27;
    for (int i = 0; i < 2000 && !studio.library.previews.contains("g32"); ++i) { // one after the other
        press(NONE);
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    EXPECT_EQ(studio.library.previews.size(), 6U);
    EXPECT_TRUE(studio.library.previews.contains("g27"));
    EXPECT_TRUE(studio.library.previews.contains("g32"));
}

// --- Reviews ---

TEST_F(StudioLibrary, RatesAndStars) {
    fill(1);
    EXPECT_EQ(call_of(R1), "/v1/carts/g0/reviews?limit=25");
    ASSERT_EQ(studio.screen, StudioScreen::GameReviews);
    press(RIGHT);
    EXPECT_EQ(studio.reviews.rating, 1);
    press(LEFT);
    press(LEFT);
    studio.notice = "Rating & review saved!"; // an earlier one
    EXPECT_EQ(call_of(R1), R"(/v1/carts/g0/reviews{"rating":4,"comment":""})");
    EXPECT_EQ(studio.notice, "");
    EXPECT_EQ(call_of(Y), "/v1/carts/g0/star{}");

    studio.reviews.list.resize(2);
    for (int i = 0; i < 3; ++i) press(DOWN);
    EXPECT_EQ(studio.reviews.scroll, 1U); // the last review stays in view

    studio.identity.email.clear();
    studio.identity.user_id.clear();
    EXPECT_EQ(call_of(X), "");
    EXPECT_EQ(studio.notice, "Pair this handheld to write reviews");
    EXPECT_TRUE(studio.code_entry.to_reviews);
}

TEST_F(StudioLibrary, DoesNotCallAGameUnreviewedWhenItsReviewsFailToLoad) {
    fill(1);
    for (const auto& [status, text] : {std::pair{502U, "Couldn't load the reviews"},
                                       {200U, "No reviews yet. Be the first!"}}) {
        studio.screen = StudioScreen::OnlineLibrary;
        fake_server().reset(HttpResponse{.status = status, .body = "{}"});
        press(R1);
        studio::handle_reply(studio, studio.wait_for_reply().value(), synth);
        EXPECT_TRUE(shows(26, 109, text, ui::GREY)) << text;
    }
}

TEST_F(StudioLibrary, SharesTheLinkOfAReviewedGame) {
    studio.platform = PlatformKind::Desktop;
    studio.screen = StudioScreen::GameReviews;
    CartSummary& game = studio.reviews.game.emplace();
    game.id = "g0";
    game.title = "Fox";
    game.builtin = "fox";
    press(L1);
    ASSERT_EQ(studio.outbox.links.size(), 1U);
    EXPECT_EQ(studio.outbox.links[0].text, "Play Fox: " + studio.outbox.links[0].link);
    EXPECT_EQ(studio.notice, "Sharing " + studio.outbox.links[0].link);
}

// --- Drawing ---

TEST_F(StudioLibrary, ALongReviewStaysInItsBox) {
    studio.screen = StudioScreen::GameReviews;
    studio.reviews.game.emplace();
    Review& review = studio.reviews.list.emplace_back();
    const auto beside_the_box = [&] {
        const Canvas canvas = drawn();
        std::vector<uint32_t> pixels;
        for (int y = 0; y < FRAME_HEIGHT; ++y) {
            for (int x = 338; x < FRAME_WIDTH; ++x) pixels.push_back(canvas.at(x, y));
        }
        return pixels;
    };
    const std::vector<uint32_t> before = beside_the_box();
    review.comment = std::string(80, 'H');
    EXPECT_EQ(beside_the_box(), before);
}

TEST_F(StudioLibrary, SaysWhyItIsEmpty) {
    const auto says = [&](std::string_view text) { return shows(28, 74, text, ui::GREY); };
    studio.library.search = "castle";
    EXPECT_TRUE(says("No games matched \"castle\"."));
    studio.library.search.clear();
    EXPECT_TRUE(says("No shared games yet."));
    studio.library.failed = true;
    EXPECT_TRUE(says("Couldn't load the library"));
    studio.library.answered = false;
    EXPECT_TRUE(says("Loading.."));
    studio.identity.server.clear();
    EXPECT_TRUE(says("Sharing isn't connected in this build yet."));
}

TEST_F(StudioLibrary, TellsWhatIsKnownOfAnEntry) {
    fill(6);
    CartSummary& game = studio.library.entries[0];
    game.downloads = 12;
    game.author = "Ann";
    EXPECT_TRUE(shows(27, 137, "12 plays", ui::YELLOW));
    game.rating_avg = 4;
    game.rating_count = 5;
    EXPECT_TRUE(shows(27, 137, "★4.0 · 12", ui::YELLOW));
    game.is_loop = true;
    EXPECT_TRUE(shows(27, 137, "Zumlet · 12", ui::YELLOW));
    EXPECT_TRUE(shows(40, 118, "LOOP", ui::WHITE));

    studio.library.view = LibraryView::List;
    studio.library.cursor = 1;
    game.remix_of = "Fox";
    game.genre = "Racing";
    game.verdict = "ok";
    EXPECT_TRUE(shows(332 - 83, 69, "★4.0 (5) · Ann", ui::BLUE));
    EXPECT_TRUE(shows(40, 80, "Zumlet / 12 plays · remix of Fox", ui::GREY));
    EXPECT_TRUE(shows(333 - 42, 80, "Runs OK", studio::ORANGE));
    const Canvas list = drawn(); // a thumb of 113 pixels
    EXPECT_EQ(list.at(339, 68 + 112), ui::INK);
    EXPECT_EQ(list.at(339, 68 + 113), ui::LIGHT_GREY);

    studio.library.view = LibraryView::Enlarged;
    studio.library.cursor = 9;
    EXPECT_TRUE(shows(222, 179, "6/6", ui::GREY));
}

TEST_F(StudioLibrary, TellsHowAReviewedGameDoes) {
    studio.screen = StudioScreen::GameReviews;
    EXPECT_TRUE(shows(28, 46, "No game selected.", ui::GREY));
    CartSummary& game = studio.reviews.game.emplace();
    game.downloads = 120;
    EXPECT_TRUE(shows(26, 46, "No ratings yet · 120 plays", ui::GREY));
    EXPECT_TRUE(shows(26, 56, "Not measured on Miyoo Mini yet", ui::GREY));
    game.rating_avg = 4.5F;
    game.rating_count = 2;
    game.verdict = "smooth";
    game.p95_ms = 18.4F;
    game.devices = 3;
    game.engine = "pixel_stack";
    EXPECT_TRUE(shows(26, 46, "Rating: 4.5/5 (2 reviews) · 120 plays", ui::GREY));
    EXPECT_TRUE(shows(26, 56, "Runs smooth on Miyoo Mini · 18 ms · 3 devices", studio::LEAF_GREEN));
    EXPECT_TRUE(shows(335 - 6 * 13, 36, "Brolund · by ", ui::BLUE));

    game.title = "The Lantern Keepers of Marsh";
    game.author = "pixelknight_99";
    EXPECT_TRUE(shows(26, 36, "The Lantern Keepers o..", ui::INK));

    studio.reviews.list = {{"Ann", "", 4}, {"Bo", "Nice", 1}};
    EXPECT_TRUE(shows(27, 119, "(Rated without comment)", ui::INK));
    studio.reviews.scroll = 1;
    EXPECT_TRUE(shows(27, 119, "Nice", ui::INK));
    studio.platform = PlatformKind::Desktop;
    EXPECT_TRUE(shows(27, 134, "Nice", ui::INK));
}

// --- Into the editor ---

TEST_F(StudioLibrary, OpensCreationsWhereTheyAreMade) {
    CreationEntry entry{"Fox", "", R"({"title": "Fox", "unsynced": true})", "fox"};
    studio::open_creation_in_editor(studio, entry);
    EXPECT_FALSE(studio.editor);

    studio.platform = PlatformKind::Desktop;
    studio::open_creation_in_editor(studio, entry);
    ASSERT_TRUE(studio.editor);
    EXPECT_EQ(studio.screen, StudioScreen::Editor);
    EXPECT_EQ(studio.editor->id, "fox");
    EXPECT_TRUE(studio.editor->unsynced);

    // A broken file is left as it is.
    studio.screen = StudioScreen::Creations;
    entry.json = "{";
    studio::open_creation_in_editor(studio, entry);
    EXPECT_EQ(studio.screen, StudioScreen::Creations);
    EXPECT_EQ(studio.editor->id, "fox");
}

} // namespace
