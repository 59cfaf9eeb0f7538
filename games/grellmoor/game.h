// Grellmoor: a ruler on a horse, a purse, and a keep to hold against what crawls out at night.
//
// The kingdom is plain data (state.h). Every frame the rules move it on (sim/sim.h), and the painter draws it with the
// lit 2-D engine (view/view.h).
#pragma once

#include "engine/game/game.h"
#include "engine/pixel_core/pixel_core.h"
#include "games/grellmoor/sim/state.h"
#include "games/grellmoor/snapshot.h"
#include "games/grellmoor/view/art.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace grellmoor {

class GrellmoorGame final : public Game {
public:
    // Begins a reign; the backdrop comes with the first reset.
    GrellmoorGame();

    const std::string& id() const override;
    const std::string& title() const override;
    const std::string& author() const override;
    const std::string& subtitle() const override;
    const std::vector<std::string>& tags() const override;
    const std::vector<std::string>& help_lines() const override;
    RenderEngine render_engine() const override { return RenderEngine::core; }
    MusicMood music_mood() const override { return MusicMood::chant; }
    CameraParams camera_params() const override { return {0, 1.3F, -0.12F}; }

    void reset(RenderContext& context) override;
    void drop_world() override { core.layers = {}; }
    void update(RenderContext& context, const Buttons& buttons, Synth& synth, float dt) override;
    void render(RenderContext& context) override;
    void render_world(RenderContext& context) override;

    StatusLine status_line() const override { return {}; }
    std::optional<std::string> debug_state() const override;
    Outcome outcome() const override { return Outcome::Playing; } // a lost crown only begins the next reign
    SelectOwner select_owner() const override { return SelectOwner::Shell; }
    bool uses_y_button() const override { return false; }
    PauseMenu pause_items() const override;
    PauseReply pause_action(std::string_view id, PauseInput input, RenderContext& context, Synth& synth) override;

    bool has_save_game() const override { return true; }
    bool restarts_save() const override { return true; }
    uint32_t save_schema() const override { return SAVE_SCHEMA; }
    std::string save_label() const override;
    std::string slot_label() const override { return title(); }
    void write_save(std::string& out) const override { write_snapshot(kingdom, out); }
    SaveResult<> read_save(LoadedSave& save, RenderContext&) override { return read_snapshot(kingdom, save); }

    Kingdom kingdom;
    const ArtSet art;
    PixelCore core;
};

} // namespace grellmoor
