#include "app/studio/keyboard.h"

#include "app/studio/editor/editor.h"
#include "app/studio/update.h"
#include "engine/base/text.h"
#include "engine/ui/colours.h"
#include "tests/app/studio/linked_studio.h"
#include "tests/ui/shown.h"

#include <gtest/gtest.h>

namespace {

constexpr Button UP = &HeldButtons::up, DOWN = &HeldButtons::down, A = &HeldButtons::a, B = &HeldButtons::b,
                 X = &HeldButtons::x, L2 = &HeldButtons::l2, R2 = &HeldButtons::r2, START = &HeldButtons::start,
                 SELECT = &HeldButtons::select;

struct Keyboard : testing::Test {
    ui::ThemeScope theme;
    LinkedStudio studio;
    Synth synth;

    Keyboard() { fake_server().reset(HttpResponse{.status = 200, .body = "{}"}); }

    void press(Button button) {
        Buttons buttons;
        buttons.held.*button = true;
        studio::input_keyboard(studio, {buttons, synth, 0.05F});
    }
    void hold(Button button, float seconds) {
        Buttons buttons;
        buttons.held.*button = buttons.previous.*button = true;
        studio::input_keyboard(studio, {buttons, synth, seconds});
    }
    void open(TextField field, std::string_view text = "") {
        studio::open_keyboard(studio, field);
        studio::field_text(studio, field) = text;
    }
    void type(std::u32string_view text) {
        for (const char32_t character : text) studio::keyboard_type(studio, character);
    }
    Canvas drawn(TextField field, std::string_view text) {
        open(field, text);
        Canvas canvas;
        studio.draw(canvas);
        return canvas;
    }
};

// --- Keys ---

TEST_F(Keyboard, WideKeysStandBelowHalfOfTheOthers) {
    open(TextField::Search);
    const struct {
        Button button;
        uint32_t row, column;
    } steps[] = {{DOWN, 4, 1}, {UP, 3, 7}, {DOWN, 4, 1}, {&HeldButtons::right, 4, 0}, {DOWN, 0, 2}, {UP, 4, 0}};
    studio.keyboard.row = 3;
    studio.keyboard.col = 8;
    for (const auto& [button, row, column] : steps) {
        press(button);
        EXPECT_EQ(studio.keyboard.row, row);
        EXPECT_EQ(studio.keyboard.col, column);
    }
}

TEST_F(Keyboard, TypesTheKeyUnderTheCursor) {
    open(TextField::Search);
    press(A);
    press(X);
    press(&HeldButtons::l1);
    press(A);
    press(UP);
    press(A);
    EXPECT_EQ(studio.library.search, "q Q1");
}

TEST_F(Keyboard, LeftWideKeyClearsOrGivesAnIdea) {
    for (const TextField field : {TextField::Email, TextField::Idea}) {
        open(field, "typed");
        studio.keyboard.row = 4;
        press(A);
    }
    EXPECT_EQ(studio.form.email, "");
    EXPECT_TRUE(studio.idea.text.starts_with("A cozy night market")) << studio.idea.text;
}

TEST_F(Keyboard, HeldBErasesAndOnlyANewPressLeaves) {
    open(TextField::Search, "12345678901234567890");
    press(B);
    for (int i = 0; i < 20; ++i) hold(B, 0.05F);
    EXPECT_EQ(studio.library.search, "12345678"); // at once, then 11 times behind the delay
    hold(B, 2);
    hold(B, 2);
    EXPECT_EQ(studio.library.search, "");
    EXPECT_EQ(studio.screen, keyboard_screen(TextField::Search));
    press(&HeldButtons::r1);
    EXPECT_EQ(studio.screen, keyboard_screen(TextField::Search));
    press(B);
    EXPECT_EQ(studio.screen, StudioScreen::OnlineLibrary);
}

TEST_F(Keyboard, LeavesTheKeysAloneWhereThereAreRealOnes) {
    studio.platform = PlatformKind::Desktop;
    open(TextField::InspiredBy, "typed");
    press(A);
    press(X);
    EXPECT_EQ(studio.wizard.inspired_by, "typed");
    press(SELECT);
    EXPECT_EQ(studio.wizard.inspired_by, "Vampire Survivors, Hades");
    press(B);
    EXPECT_EQ(studio.screen, StudioScreen::NewCreation);
    EXPECT_EQ(studio.selection, 2);
}

// --- Fields ---

TEST_F(Keyboard, FieldsRefuseCharacters) {
    const struct {
        TextField field;
        std::string before;
        std::u32string_view typed;
        std::string after;
    } cases[] = {
        {TextField::Nickname, "", U"a é.!-_Z9", "a_-_Z9"},
        {TextField::RegisterNickname, "123456789012345", U"ab", "123456789012345a"},
        {TextField::Email, "", U"a \t\u00A0b", "ab"},
        {TextField::Email, std::string(96, 'a'), U"b", std::string(96, 'a')},
        {TextField::Search, text::replace_all(std::string(39, 'e'), "e", "é"), U"éé",
         text::replace_all(std::string(40, 'e'), "e", "é")},
        {TextField::Password, "", U" é ", " é "},
        {TextField::EditorText, std::string(256, 'a'), U"b", std::string(256, 'a')},
    };
    for (const auto& [field, before, typed, after] : cases) {
        open(field, before);
        type(typed);
        EXPECT_EQ(studio::field_text(studio, field), after);
    }
    studio.editor = std::make_unique<EditorState>();
    studio.editor->note_target = "the map";
    open(TextField::EditorText, std::string(256, 'a'));
    type(U"b");
    EXPECT_EQ(studio.keyboard.edit_text.size(), 257U);
}

TEST_F(Keyboard, IdeaIsEditedAtItsCursor) {
    open(TextField::Idea, "é★b");
    press(R2); // already at the end
    press(L2);
    press(L2);
    type(U"ü-");
    EXPECT_EQ(studio.idea.text, "éü-★b");
    studio::keyboard_backspace(studio);
    studio::keyboard_backspace(studio);
    studio::keyboard_backspace(studio);
    studio::keyboard_backspace(studio); // nothing is left before it
    press(L2);
    EXPECT_EQ(studio.idea.text, "★b");
    EXPECT_EQ(studio.keyboard.caret, 0);
}

TEST_F(Keyboard, ExamplesShareACounter) {
    open(TextField::Nickname);
    press(SELECT);
    EXPECT_EQ(studio.form.nickname, "mossfox");
    open(TextField::Search, "typed");
    press(SELECT);
    EXPECT_EQ(studio.library.search, "typed");
    studio.idea.kind = CreationKind::Theme;
    open(TextField::Idea);
    press(SELECT);
    EXPECT_TRUE(studio.idea.text.starts_with("Autumn mountain")) << studio.idea.text;
    EXPECT_EQ(studio::idea_cursor(studio), studio.idea.text.size());
}

// --- Leaving ---

TEST_F(Keyboard, DroppedNicknameDropsTheShare) {
    open(TextField::RegisterNickname);
    studio.sharing.unnamed_cart = "{}";
    press(B);
    EXPECT_FALSE(studio.sharing.unnamed_cart);
    EXPECT_EQ(studio.screen, StudioScreen::Creations);
}

TEST_F(Keyboard, ErasedSearchBringsTheWholeLibraryBack) {
    studio.library.asked_search = "castle";
    for (const bool asks : {true, false}) {
        open(TextField::Search);
        press(B);
        EXPECT_EQ(studio.screen, StudioScreen::OnlineLibrary);
        EXPECT_EQ(studio.wait_for_reply().has_value(), asks);
    }
}

TEST_F(Keyboard, SearchForgetsAnErrorOfTheListBefore) {
    for (const Button button : {START, B}) {
        studio.library.asked_search = "castle";
        studio.notice = "No connection. Is Wi-Fi on?"; // it came while the player typed
        open(TextField::Search);
        press(button);
        EXPECT_EQ(studio.notice, "");
        EXPECT_TRUE(studio.wait_for_reply());
    }
}

TEST_F(Keyboard, DroppedChangeLeadsBackToTheEditor) {
    studio.idea.change_target = CreationEntry{};
    open(TextField::Idea);
    press(B);
    EXPECT_EQ(studio.screen, StudioScreen::Creations);
    studio.editor = std::make_unique<EditorState>();
    open(TextField::Idea);
    press(B);
    EXPECT_EQ(studio.screen, StudioScreen::Editor);
}

TEST_F(Keyboard, BlankIdeaStays) {
    open(TextField::Idea, " \n ");
    press(START);
    EXPECT_EQ(studio.screen, keyboard_screen(TextField::Idea));
    EXPECT_EQ(studio.notice, "Type an idea, or press SELECT for one");
    studio.idea.change_target = CreationEntry{};
    press(START);
    EXPECT_EQ(studio.notice, "Describe the change, or press SELECT for one");
}

TEST_F(Keyboard, FormFieldsLeadToTheNextRow) {
    open(TextField::Email, " a@b.c ");
    press(START);
    EXPECT_EQ(studio.form.email, "a@b.c");
    EXPECT_EQ(studio.selection, 2);
    open(TextField::Password, " 2345678 ");
    studio.keyboard.row = 4;
    studio.keyboard.col = 1;
    press(A);
    EXPECT_EQ(studio.form.password, " 2345678 ");
    EXPECT_EQ(studio.selection, 3);
    EXPECT_EQ(studio.screen, StudioScreen::SignIn);
}

TEST_F(Keyboard, ReviewIsPosted) {
    studio.reviews.game.emplace().id = "g1";
    studio.reviews.rating = 4;
    open(TextField::Review, " Fun ");
    studio.keep_busy();
    press(START);
    EXPECT_EQ(studio.notice, server::BUSY);
    EXPECT_EQ(studio.screen, StudioScreen::GameReviews);

    studio.server_request.clear();
    open(TextField::Review, " Fun ");
    press(START);
    EXPECT_EQ(studio.status, "Posting review..");
    EXPECT_EQ(studio.notice, "");
    EXPECT_EQ(studio.reviews.text, " Fun ");
    EXPECT_TRUE(studio.wait_for_reply());
    const HttpRequest request = fake_server().requests().at(0);
    EXPECT_TRUE(request.url.contains("/g1/")) << request.url;
    EXPECT_TRUE(request.body.value_or("").contains(R"("Fun")")) << request.body.value_or("");
}

TEST_F(Keyboard, NicknameWaitsForTheServer) {
    open(TextField::RegisterNickname, "m");
    press(START);
    EXPECT_EQ(studio.notice, "Pick 2 to 16 letters or numbers");
    EXPECT_FALSE(studio.server_request.pending());
    type(U"o");
    press(START);
    EXPECT_EQ(studio.status, "Saving your nickname..");
    EXPECT_TRUE(studio.server_request.pending());
    EXPECT_EQ(studio.screen, keyboard_screen(TextField::RegisterNickname));
    studio.wait_for_reply();
}

TEST_F(Keyboard, EditorTextGoesIntoTheCart) {
    studio.editor = std::make_unique<EditorState>();
    EditorState& editor = *studio.editor;
    editor.cart = json::parse(R"({"title":"Old"})").value();
    editor.keyboard_path = FieldPath{"title"};
    open(TextField::EditorText, "Dropped");
    studio::cancel_keyboard(studio, TextField::EditorText);
    EXPECT_FALSE(editor.keyboard_path);
    EXPECT_EQ(studio.keyboard.edit_text, "");

    editor.keyboard_path = FieldPath{"title"};
    open(TextField::EditorText, "New");
    press(START);
    EXPECT_EQ(json::write(editor.cart), R"({"title":"New"})");
    EXPECT_EQ(studio.screen, StudioScreen::Editor);
    EXPECT_EQ(studio.keyboard.edit_text, "");
}

TEST_F(Keyboard, ReworkedPartIsCheckedWhenItChanged) {
    const struct {
        size_t parts;
        std::string_view typed;
        bool checked;
    } cases[] = {{1, " ask ", false}, {1, "", false}, {2, "", true}, {1, "more", true}, {0, "more", false}};
    for (const auto& [parts, typed, checked] : cases) {
        BigIdea& idea = studio.big_idea.offer.emplace();
        idea.plan.parts.assign(parts, PlanPart{.title = "", .ask = "ask"});
        studio.big_idea.parts.clear();
        for (uint32_t i = 1; i <= parts; ++i) studio.big_idea.parts.push_back({i, false});
        studio.big_idea.check_request.clear();
        open(TextField::ReworkPart, typed);
        press(START);
        EXPECT_EQ(studio.big_idea.check_request.pending(), checked) << typed;
        EXPECT_EQ(studio.screen, StudioScreen::BigIdea);
    }
}

// --- Picture ---

TEST_F(Keyboard, ShowsTheCursorsLine) {
    std::string lines;
    for (const char letter : {'a', 'b', 'c', 'd', 'e', 'f'}) lines += std::string(50, letter);
    EXPECT_TRUE(drawn(TextField::Review, lines) == drawn(TextField::Review, lines.substr(50)));
    EXPECT_FALSE(drawn(TextField::Review, lines.substr(50)) == drawn(TextField::Review, lines.substr(100)));
}

TEST_F(Keyboard, OffersACursorOnlyWhereItMoves) {
    const auto hints = [&](TextField field, std::string_view text) {
        return shows(drawn(field, ""), 24, 244, text, ui::INK);
    };
    EXPECT_TRUE(hints(TextField::Search, "L1 Shift   R1 Del   START Send"));
    EXPECT_TRUE(hints(TextField::Idea, "L1 Shift   R1 Del   L2/R2 Move cursor   START Send"));
}

TEST_F(Keyboard, HidesThePassword) {
    const auto password = [&](size_t length) { return drawn(TextField::Password, std::string(length, 'a')); };
    EXPECT_TRUE(password(8) == drawn(TextField::Password, "ABCDéFGH"));
    EXPECT_TRUE(password(40) == password(36));
    EXPECT_FALSE(password(36) == password(35));
}

} // namespace
