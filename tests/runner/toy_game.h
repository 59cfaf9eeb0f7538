// A game that records which buttons it sees.
#pragma once

#include "engine/game/game.h"
#include "engine/render/render_context.h"

#include <string>
#include <vector>

// Its picture of 64 colours moves on while a button is held.
struct ToyGame final : Game {
    std::string name = "toy";
    std::string none;
    std::vector<std::string> lines;
    bool frozen = false;
    bool talks = true;
    bool own_menu = false;
    bool has_items = true;
    MusicMood mood = MusicMood::battle;

    std::vector<Buttons> seen;
    uint32_t moves = 0;
    bool menu_open = false;

    const std::string& id() const override { return name; }
    const std::string& title() const override { return name; }
    const std::string& author() const override { return none; }
    const std::string& subtitle() const override { return none; }
    const std::vector<std::string>& tags() const override { return lines; }
    RenderEngine render_engine() const override { return RenderEngine::voxel; }
    MusicMood music_mood() const override { return mood; }
    const std::vector<std::string>& help_lines() const override { return lines; }
    CameraParams camera_params() const override { return {}; }

    void reset(RenderContext&) override {}
    void update(RenderContext&, const Buttons& buttons, Synth&, float) override {
        seen.push_back(buttons);
        if (frozen) return;
        const HeldButtons& held = buttons.held;
        moves += held.up || held.down || held.left || held.right || held.a || held.b;
        if (own_menu && buttons.pressed(&HeldButtons::select)) menu_open = true;
        if (buttons.pressed(&HeldButtons::b)) menu_open = false;
    }
    void render(RenderContext& context) override {
        uint32_t pixel = menu_open ? 1 : 0;
        for (uint32_t& colour : context.frame_colour) colour = 0xFF000000 | (pixel++ + moves) / 16 % 64 * 0x040301;
    }

    StatusLine status_line() const override {
        StatusLine status;
        status.chips.emplace_back().text = text::format("{}", moves);
        return status;
    }
    std::optional<std::string> debug_state() const override {
        if (!talks) return std::nullopt;
        return text::format("moves={}", moves);
    }
    Outcome outcome() const override { return Outcome::Playing; }
    SelectOwner select_owner() const override { return own_menu ? SelectOwner::Game : SelectOwner::Shell; }
    bool uses_y_button() const override { return true; }
    PauseMenu pause_items() const override {
        PauseMenu menu;
        if (has_items) menu.items.emplace_back().label = "Resume";
        return menu;
    }
    PauseReply pause_action(std::string_view, PauseInput, RenderContext&, Synth&) override { return {}; }
    std::string save_label() const override { return {}; }
    std::string slot_label() const override { return {}; }
};
