// An App with games that only count what is done to them, and a player who presses one button at a time.
#pragma once

#include "app/shell/screens.h"
#include "engine/base/text.h"
#include "engine/render/load_progress.h"

#include <gtest/gtest.h>

#include <initializer_list>
#include <unistd.h>

struct FakeGame : Game {
    explicit FakeGame(std::string_view id) : id_(id) {}

    int resets = 0;
    int restarts = 0; // resets in the world that stands in the context
    int drops = 0;    // of its world
    int updates = 0;
    int displays = 0; // pictures with its own words and panels
    bool saves = false;
    bool keeps_records = true; // the card takes them
    bool long_run = false;
    SelectOwner owner = SelectOwner::Shell;
    MusicMood mood = MusicMood::quest;
    PauseMenu menu;
    PauseReply reply;
    std::string chosen; // the ids of the rows that were chosen

    const std::string& id() const override { return id_; }
    const std::string& title() const override { return id_; }
    const std::string& author() const override { return none_; }
    const std::string& subtitle() const override { return none_; }
    const std::vector<std::string>& tags() const override { return nothing_; }
    RenderEngine render_engine() const override { return {}; }
    MusicMood music_mood() const override { return mood; }
    const std::vector<std::string>& help_lines() const override { return nothing_; }
    CameraParams camera_params() const override { return {}; }
    void reset(RenderContext&) override {
        ++resets;
        report_load_progress(0.5F);
    }
    void start_over(RenderContext& context) override {
        ++restarts;
        reset(context);
    }
    void drop_world() override { ++drops; }
    void update(RenderContext&, const Buttons&, Synth&, float) override { ++updates; }
    bool write_records() override { return keeps_records; }
    void render(RenderContext& context) override {
        ++displays;
        render_world(context);
    }
    void render_world(RenderContext& context) override { context.frame_colour = context.static_colour; }
    StatusLine status_line() const override { return {}; }
    std::optional<std::string> debug_state() const override { return std::nullopt; }
    Outcome outcome() const override { return Outcome::Playing; }
    SelectOwner select_owner() const override { return owner; }
    bool uses_y_button() const override { return false; }
    PauseMenu pause_items() const override { return menu; }
    PauseReply pause_action(std::string_view id, PauseInput, RenderContext&, Synth&) override {
        chosen += id;
        return reply;
    }
    std::string save_label() const override { return ""; }
    std::string slot_label() const override { return ""; }
    bool has_save_game() const override { return saves; }
    bool restarts_save() const override { return id_ == "grellmoor"; }
    bool has_state_slots() const override { return saves; }
    bool has_unsaved_run() const override { return long_run; }

private:
    std::string id_, none_;
    std::vector<std::string> nothing_;
};

struct AppFixture : testing::Test {
    const file::fs::path folder = file::fs::temp_directory_path() / text::format("keplow-app-{}", ::getpid());
    App app{fake_games({"first", "second"})};

    AppFixture() { app.data = folder; }
    ~AppFixture() override { file::fs::remove_all(folder); }

    static catalogue::Games fake_games(std::initializer_list<std::string_view> ids) {
        catalogue::Games games;
        for (const std::string_view id : ids) games.push_back(std::make_unique<FakeGame>(id));
        return games;
    }
    FakeGame& game(size_t place) { return static_cast<FakeGame&>(*app.games[place]); }

    AppStepResult press(Button button, float dt = 0.016F) {
        Buttons buttons;
        buttons.held.*button = true;
        return app.step(buttons, dt);
    }
    AppStepResult press_again_at_once(Button button) {
        Buttons buttons;
        buttons.held.*button = buttons.hasty = true;
        return app.step(buttons, 0.016F);
    }
    AppStepResult wait(float dt = 0.016F) { return app.step({}, dt); }
};
