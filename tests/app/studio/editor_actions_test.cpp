#include "app/studio/actions.h"
#include "app/studio/editor/editor.h"
#include "engine/synth/synth.h"
#include "tests/app/studio/creator_fixture.h"

namespace {

using Action = EditorAction::Kind;

struct EditorActions : CreatorFixture {
    EditorActions() {
        studio.screen = StudioScreen::Editor;
        open(R"({"title":"Roofs","music":"waltz"})");
    }

    void open(std::string_view json) {
        studio.editor = std::make_unique<EditorState>();
        studio.editor->cart = json::parse(json).value();
        studio.editor->id = "my-roofs";
    }
    StudioExit run(EditorAction action) { return studio::run_editor_action(studio, std::move(action), synth); }
};

} // namespace

TEST_F(EditorActions, PlayAndLeaveHandOverTheGame) {
    studio.editor->unsynced = true;
    synth.muted = true;
    const StudioExit play = run({.kind = Action::Play});
    EXPECT_EQ(play.kind, StudioExit::Kind::TestPlay);
    ASSERT_TRUE(play.cart);
    EXPECT_EQ(play.cart->id, "my-roofs");
    EXPECT_TRUE(studio.drafts.upload); // without the usual wait
    EXPECT_TRUE(studio.editor);

    EXPECT_EQ(run({.kind = Action::Leave}).kind, StudioExit::Kind::AddCart);
    EXPECT_FALSE(studio.editor);
    EXPECT_EQ(studio.screen, StudioScreen::Creations);
}

TEST_F(EditorActions, WhatDoesNotLoadIsNotPlayed) {
    open(R"({"type":"song"})");
    EXPECT_EQ(run({.kind = Action::Play}).kind, StudioExit::Kind::Stay);
    EXPECT_TRUE(studio.editor);
    EXPECT_EQ(run({.kind = Action::Leave}).kind, StudioExit::Kind::Stay);
    EXPECT_FALSE(studio.editor);
}

TEST_F(EditorActions, MusicThatPlaysAlreadyGoesOn) {
    run({.kind = Action::MusicChanged, .text = "waltz"});
    EXPECT_EQ(synth.music.mood, MusicMood::waltz);
    synth.music.step = 77;
    synth.music.hub_music = true;
    run({.kind = Action::MusicChanged, .text = "waltz"});
    EXPECT_EQ(synth.music.step, 77U);
    EXPECT_FALSE(synth.music.hub_music);
    EXPECT_EQ(studio.editor->editor_revision, 2U); // saved both times
}

TEST_F(EditorActions, OneVersionOpensAtATime) {
    run({.kind = Action::OpenVersion, .version = 3});
    EXPECT_FALSE(studio.editor->version_request.pending()); // the creation has no draft

    open(R"({"Cloud_Id":"d1"})");
    run({.kind = Action::OpenVersion, .version = 3});
    EXPECT_TRUE(studio.editor->version_request.pending());
    EXPECT_EQ(studio.editor->editor_notice, "Opening version 3..");
    run({.kind = Action::OpenVersion, .version = 4});
    EXPECT_EQ(studio.editor->editor_notice, "Opening version 3..");
    EXPECT_TRUE(sent(1).at(0).url.ends_with("/3"));
}

TEST_F(EditorActions, TextsGoToTheKeyboard) {
    studio.notice = "Old";
    run({.kind = Action::TypeText, .text = "Hi"});
    EXPECT_EQ(studio.screen, keyboard_screen(TextField::EditorText));
    EXPECT_EQ(studio.keyboard.edit_text, "Hi");
    EXPECT_EQ(studio.notice, "");

    studio.ai_config.credits = 100;
    const struct {
        EditorAction action;
        const char* idea;
    } cases[] = {
        {{.kind = Action::AskChange}, ""},
        {{.kind = Action::AskChange, .text = "roof"}, "Only change roof: "},
        {{.kind = Action::SendChanges, .text = "Paint it"}, "Paint it"},
    };
    for (const auto& [action, idea] : cases) {
        run(action);
        EXPECT_EQ(studio.screen, keyboard_screen(TextField::Idea));
        EXPECT_EQ(studio.idea.text, idea);
        ASSERT_TRUE(studio.idea.change_target);
        EXPECT_EQ(studio.idea.change_target->title, "Roofs");
        EXPECT_EQ(studio.idea.change_target->id, "my-roofs");
    }
}
