#include "games/kurvane/game.h"

#include "engine/render/load_progress.h"
#include "engine/save/files.h"
#include "engine/stack_engine/sky_lights.h"
#include "games/kurvane/models.h"

#include <array>
#include <span>
#include <utility>

namespace {

using enum TrackPropKind;

constexpr uint32_t CAR_FRAMES = 40;
constexpr uint32_t BAKES_A_FRAME = 12; // more would be felt as a stutter

// What looks much the same from all sides needs few.
constexpr uint32_t scenery_frames(TrackPropKind kind) {
    return kind == NitroCan || kind == ItemBox || kind == Coin ? 12 : 32;
}

// A model by its place in the bake: first the cars, then the scenery.
struct BakeJob {
    const StackModel& model;
    RotationSet& sprites;
    uint32_t frames = 0;
};

BakeJob bake_job(KurvaneDriftGame& game, uint32_t index) {
    const size_t cars = game.car_models.size();
    if (index < cars) return {game.car_models[index], game.car_sprites[index], CAR_FRAMES};
    const size_t kind = index - cars;
    return {game.scenery_models[kind], game.scenery_sprites[kind], scenery_frames(static_cast<TrackPropKind>(kind))};
}

uint32_t model_count(const KurvaneDriftGame& game) {
    return static_cast<uint32_t>(game.car_models.size() + game.scenery_models.size());
}

void bake_some(KurvaneDriftGame& game) {
    for (uint32_t budget = BAKES_A_FRAME; game.bake_active && budget > 0;) {
        const BakeJob job = bake_job(game, game.bake_cursor);
        std::vector<BakedSprite>& frames = game.frames_in_progress;
        const uint32_t count = std::min(job.frames - static_cast<uint32_t>(frames.size()), budget);
        stack_engine::bake_frames(frames, count, job.frames, job.model, game.light, game.camera.squash, true, true,
                                  game.bake_target);
        budget -= count;
        if (frames.size() < job.frames) return;
        job.sprites = {std::exchange(frames, {}), job.frames};
        ++game.bake_cursor;
        game.bake_active = game.bake_cursor < model_count(game);
    }
}

void build_models(KurvaneDriftGame& game) {
    if (game.car_models.empty()) {
        for (uint32_t car = 0; car < kurvane_drift::CAR_TABLE.size(); ++car) {
            game.car_models.push_back(kurvane_models::build_car_model(car));
        }
    }
    if (game.scenery_models.empty()) game.scenery_models = kurvane_models::build_scenery_models();
    game.car_sprites.resize(game.car_models.size());
    game.scenery_sprites.resize(game.scenery_models.size());
}

} // namespace

KurvaneDriftGame::KurvaneDriftGame() : career(save::load_race_career(save::save_dir())) {}

// --- What it is ---

const std::string& KurvaneDriftGame::id() const {
    static const std::string text = "kurvane-drift";
    return text;
}

const std::string& KurvaneDriftGame::title() const {
    static const std::string text = "Kurvane Drift '89";
    return text;
}

const std::string& KurvaneDriftGame::author() const {
    static const std::string text = "Keplow";
    return text;
}

const std::string& KurvaneDriftGame::subtitle() const {
    static const std::string text = "Sprite-Stack 360° GP";
    return text;
}

const std::vector<std::string>& KurvaneDriftGame::tags() const {
    static const std::vector<std::string> tags = {"racing", "cars", "drift", "mountain"};
    return tags;
}

const std::vector<std::string>& KurvaneDriftGame::help_lines() const {
    static const std::vector<std::string> lines = {
        "6-Stage Career (Circuits & Sprints), 6 Vehicles w/ Unique Upgrade Caps!",
        "[A] Gas · [B] Drift (Mini-Turbo) · [X] Nitro (grab cyan cans!)",
        "[Y] Items: Forward Lock-On Rocket, Oil Mine, EMP, Shield, Star",
        "Drive Bridges, Circular Flyover Loops & unlock higher-cap rides!",
        "[L1] 360/Iso Cam · [R1] Night/Sunset/Day · [SELECT] Pit-Wall",
    };
    return lines;
}

StatusLine KurvaneDriftGame::status_line() const {
    const auto footer = [this]() -> std::string_view {
        switch (screen) {
        case RaceScreen::Showroom: return "3D Showroom · [A] Race · [X] Garage · [L1/R1] Sky";
        case RaceScreen::Garage: return "[L/R] Part · [L1/R1] Vehicle · [A] Buy";
        case RaceScreen::Racing: return "[A] Gas [B] Drift [X] Nitro [Y] Item [SEL] Pit";
        case RaceScreen::PitWall: return "Pit-Wall Telemetry · [B/SEL] Resume Race";
        case RaceScreen::Results: return "[L/R] Choose · [A] Confirm · [X] Garage";
        }
        return {};
    };
    return {.chips = {}, .footer = std::string(footer()), .dialog = std::nullopt};
}

// --- The pause menu ---

PauseMenu KurvaneDriftGame::pause_items() const {
    constexpr uint32_t INK = colour::pixel(28, 27, 25);
    constexpr uint32_t BLUE = colour::pixel(39, 73, 109);
    constexpr uint32_t RED = colour::pixel(181, 57, 43);
    const auto row = [](std::string label, std::string_view action, uint32_t colour) {
        return PauseItem{.label = std::move(label), .value = {}, .description = {}, .id = action, .colour = colour};
    };
    PauseMenu menu{.title = text::format("{} · PAUSE", title()), .subtitle = {}, .items = {}};
    menu.items = {row("Resume Game", "resume", INK), row("Restart Game", "restart", INK),
                  row("How to Play (Rules)", "rules", INK), row("Settings", "settings", BLUE),
                  row("Main Menu", "main_menu", RED)};
    menu.live = 2;
    return menu;
}

PauseReply KurvaneDriftGame::pause_action(std::string_view action, PauseInput input, RenderContext&, Synth&) {
    if (input != PauseInput::A) return {};
    if (action == "resume") return {PauseReply::Resume};
    if (action == "restart") return {PauseReply::Restart};
    if (action == "settings") return {PauseReply::Settings};
    if (action == "rules") return {PauseReply::Rules};
    if (action == "main_menu") return {PauseReply::SaveAndExit};
    return {};
}

// --- Running ---

void KurvaneDriftGame::reset(RenderContext&) {
    if (!career_unsaved) career = save::load_race_career(save::save_dir());
    build_models(*this);
    if (track.road.empty()) {
        load_track(stage);
        prepare_sprite_bakes();
    }
    showroom_row = 0;
    screen = RaceScreen::Showroom;
}

void KurvaneDriftGame::drop_world() {
    track = {};
    car_models.clear();
    scenery_models.clear();
    car_sprites.clear();
    scenery_sprites.clear();
    frames_in_progress.clear();
    bake_active = false; // there is no model left
}

void KurvaneDriftGame::update(RenderContext&, const Buttons& buttons, Synth& synth, float dt) {
    dt = num::clamp(dt, 0.001F, 0.05F);
    clock += dt;
    bake_some(*this);
    toast_time = std::fmax(toast_time - dt, 0.0F);

    switch (screen) {
    case RaceScreen::Showroom: return kurvane_drift::update_showroom(*this, buttons, synth);
    case RaceScreen::Garage: return kurvane_drift::update_garage(*this, buttons, synth);
    case RaceScreen::Racing: return step_race(buttons, synth, dt);
    case RaceScreen::PitWall: return kurvane_drift::update_pit_wall(*this, buttons, synth);
    case RaceScreen::Results: return kurvane_drift::update_results(*this, buttons, synth, dt);
    }
}

bool KurvaneDriftGame::write_records() {
    if (career_unsaved) save_career();
    return !career_unsaved;
}

void KurvaneDriftGame::save_career() { career_unsaved = !save::save_race_career(save::save_dir(), career); }

void KurvaneDriftGame::show_toast(std::string text, float seconds) {
    toast = std::move(text);
    toast_time = seconds;
}

void KurvaneDriftGame::switch_camera() {
    camera_mode = camera_mode == CameraMode::Chase ? CameraMode::Isometric : CameraMode::Chase;
}

void KurvaneDriftGame::change_sky(int step) {
    constexpr int COUNT = kurvane_drift::SKY_NAMES.size();
    sky = static_cast<SkyPreset>((static_cast<int>(sky) + COUNT + step) % COUNT);
    apply_sky_preset();
}

void KurvaneDriftGame::apply_sky_preset() {
    light = stack_engine::SKY_LIGHTS[static_cast<size_t>(sky)];
    bake_active = model_count(*this) > 0;
    bake_cursor = 0;
    frames_in_progress.clear();
}

void KurvaneDriftGame::prepare_sprite_bakes() {
    apply_sky_preset();
    const uint32_t count = model_count(*this);
    for (uint32_t i = 0; i < count; ++i) {
        report_load_progress(static_cast<float>(i) / static_cast<float>(count));
        const BakeJob job = bake_job(*this, i);
        job.sprites =
            stack_engine::bake_rotations(job.model, job.frames, light, camera.squash, true, true, bake_target);
    }
    report_load_progress(1);
    bake_active = false;
}
