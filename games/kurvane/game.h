// Kurvane Drift '89: a street race with drifting, items and rivals, and a career of six stages and six cars. The world
// is drawn by the sprite-stack engine.
#pragma once

#include "engine/base/random.h"
#include "engine/game/game.h"
#include "engine/save/career.h"
#include "engine/stack_engine/bake.h"
#include "engine/stack_engine/ground.h"
#include "games/kurvane/race.h"
#include "games/kurvane/tables.h"
#include "games/kurvane/track.h"

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

enum class RaceScreen : uint8_t { Showroom, Garage, Racing, PitWall, Results };
enum class CameraMode : uint8_t { Chase, Isometric };

struct KurvaneDriftGame final : Game {
    // --- Career ---
    RaceCareer career;
    bool career_unsaved = false; // the last write failed: a reset then keeps what is in memory

    // --- Menus ---
    RaceScreen screen = RaceScreen::Showroom;
    uint32_t stage = 0;        // chosen; the track may still be that of another one
    uint32_t showroom_row = 0; // start, vehicle, career map, garage
    uint32_t garage_part = 0;  // an UpgradePart
    uint32_t pit_row = 0;      // camera, sky, menu, resume
    uint32_t results_row = 0;  // race, garage, menu
    std::string toast;         // one text for all screens
    float toast_time = 0;      // left

    float clock = 0; // seconds since the game was made
    Random rng{0x89D41F2026};

    // --- World: empty until the first reset ---
    RaceTrack track;
    GroundMap ground{512, 0xFF30482C, 3.2F};
    Race race;

    // --- View ---
    StackCamera camera{.squash = 0.74F, .screen_x = 180, .screen_y = 151.2F};
    CameraMode camera_mode = CameraMode::Chase;
    SkyPreset sky = SkyPreset::night;
    StackLight light; // of that sky

    // --- Sprites, under the light in which they were last baked ---
    std::vector<StackModel> car_models;     // by car
    std::vector<StackModel> scenery_models; // by TrackPropKind
    std::vector<RotationSet> car_sprites;
    std::vector<RotationSet> scenery_sprites;

    // --- Baking anew after a change of sky, a few frames in each update ---
    bool bake_active = false;
    uint32_t bake_cursor = 0; // the model under way: first the cars, then the scenery
    std::vector<BakedSprite> frames_in_progress;
    BakeTarget bake_target{160, 160};

    KurvaneDriftGame(); // reads the career

    // --- Game (game.cpp) ---
    const std::string& id() const override;
    const std::string& title() const override;
    const std::string& author() const override;
    const std::string& subtitle() const override;
    const std::vector<std::string>& tags() const override;
    RenderEngine render_engine() const override { return RenderEngine::stack; }
    MusicMood music_mood() const override { return MusicMood::synthwave; }
    const std::vector<std::string>& help_lines() const override;
    CameraParams camera_params() const override { return {0, 1.3F, -0.12F}; }

    bool write_records() override;
    void reset(RenderContext& context) override;
    void drop_world() override;
    void update(RenderContext& context, const Buttons& buttons, Synth& synth, float dt) override;
    void render(RenderContext& context) override; // hud.cpp
    void render_world(RenderContext& context) override;

    StatusLine status_line() const override;
    std::optional<std::string> debug_state() const override { return std::nullopt; }
    Outcome outcome() const override { return Outcome::Playing; }
    SelectOwner select_owner() const override { return SelectOwner::Game; }
    bool uses_y_button() const override { return true; }
    PauseMenu pause_items() const override;
    PauseReply pause_action(std::string_view id, PauseInput input, RenderContext& context, Synth& synth) override;
    std::string save_label() const override { return title(); }
    std::string slot_label() const override { return title(); }

    // --- For the screens and the race (game.cpp) ---
    void save_career();
    void show_toast(std::string text, float seconds);
    void switch_camera();
    void change_sky(int step); // forth or back
    // Takes the sky's light and starts to bake everything anew; until then the old sprites are drawn.
    void apply_sky_preset();
    // The same at once, and with nothing left to be baked.
    void prepare_sprite_bakes();

    // --- The race (race.cpp) ---
    // Chooses a stage, builds its track and paints its ground; a stage beyond the last gives the last.
    void load_track(uint32_t new_stage);
    // Starts a race on the chosen stage.
    void start_stage();
    void step_race(const Buttons& buttons, Synth& synth, float dt);

    const StageSpec& stage_spec() const { return kurvane_drift::STAGE_TABLE[stage]; }
    uint32_t selected_car() const { return std::min<uint32_t>(career.selected_car, 5); }
    uint32_t upgrade_level(UpgradePart part) const {
        return kurvane_drift::upgrade_level(career, selected_car(), part);
    }
};

namespace kurvane_drift {

// --- The menus' answers to buttons (menus.cpp) ---

void update_showroom(KurvaneDriftGame& game, const Buttons& buttons, Synth& synth);
void update_garage(KurvaneDriftGame& game, const Buttons& buttons, Synth& synth);
void update_pit_wall(KurvaneDriftGame& game, const Buttons& buttons, Synth& synth);
void update_results(KurvaneDriftGame& game, const Buttons& buttons, Synth& synth, float dt);

void click(Synth& synth);

} // namespace kurvane_drift
