#include "games/grellmoor/game.h"

#include "engine/base/text.h"
#include "engine/render/render_context.h"
#include "games/grellmoor/sim/sim.h"
#include "games/grellmoor/view/view.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

namespace grellmoor {
namespace {

constexpr std::array<std::string_view, 5> GAIT_NAMES = {"Walk", "Gallop", "Stand", "Eat", "Rear"};
constexpr std::array<std::string_view, 4> PHASE_NAMES = {"Idle", "Pressed", "Paying", "Completing"};

int64_t standing_walls(const Kingdom& kingdom) {
    return std::ranges::count_if(kingdom.walls, [](const Wall& wall) { return wall.level != 0; });
}

int64_t people_of(const Kingdom& kingdom, SubjectRole role) {
    return std::ranges::count_if(kingdom.subjects,
                                 [role](const Subject& subject) { return subject.present && subject.role == role; });
}

// Everybody who is no vagrant.
int64_t followers(const Kingdom& kingdom) {
    return std::ranges::count(kingdom.subjects, true, &Subject::present) - people_of(kingdom, SubjectRole::Vagrant);
}

} // namespace

GrellmoorGame::GrellmoorGame() : art(make_art()), core(frame_palette()) { start_new_reign(kingdom); }

// --- What the shell shows of it ---

const std::string& GrellmoorGame::id() const {
    static const std::string ID = "grellmoor";
    return ID;
}

const std::string& GrellmoorGame::title() const {
    static const std::string TITLE = "Grellmoor";
    return TITLE;
}

const std::string& GrellmoorGame::author() const {
    static const std::string AUTHOR = "Keplow";
    return AUTHOR;
}

const std::string& GrellmoorGame::subtitle() const {
    static const std::string SUBTITLE = "Monarch Defense";
    return SUBTITLE;
}

const std::vector<std::string>& GrellmoorGame::tags() const {
    static const std::vector<std::string> TAGS = {"strategy", "kingdom", "defense", "night", "builder"};
    return TAGS;
}

const std::vector<std::string>& GrellmoorGame::help_lines() const {
    static const std::vector<std::string> HELP_LINES = {
        "Left/Right ride. Double-tap a direction (or hold B) to gallop; your mount tires.",
        "Hold Down or A at a coin ring to pay coin by coin. Let go to take the coins back.",
        "Tap A to toss a coin: vagrants who catch one join you.",
        "Buy bows, hammers and scythes at the stalls; villagers pick them up.",
        "Mark edge trees (1 coin) for builders to fell. Walls, towers and the keep go up as builders hammer.",
        "At night the Murk crawl out of the rifts. If they take your last coin, they take the crown.",
    };
    return HELP_LINES;
}

std::string GrellmoorGame::save_label() const {
    return text::format("Day {}   {} coins   Keep {}", kingdom.day, kingdom.monarch.coins, kingdom.keep_level);
}

std::optional<std::string> GrellmoorGame::debug_state() const {
    const Monarch& monarch = kingdom.monarch;
    return text::format(
        "day={} clock={:.1} x={:.0} coins={} keep={} walls={} units={} archers={} builders={} imps={} trees={} "
        "built={} kills={} state={} pay={} crown={}",
        kingdom.day, kingdom.clock, monarch.x, monarch.coins, kingdom.keep_level, standing_walls(kingdom),
        followers(kingdom), people_of(kingdom, SubjectRole::Archer), people_of(kingdom, SubjectRole::Builder),
        std::ranges::count(kingdom.murk, true, &Murk::present), std::ranges::count(kingdom.trees, true, &Tree::present),
        kingdom.built, kingdom.kills, GAIT_NAMES[std::to_underlying(monarch.gait)],
        PHASE_NAMES[std::to_underlying(kingdom.ring.phase)], monarch.crown);
}

// --- Playing ---

void GrellmoorGame::reset(RenderContext&) {
    start_new_reign(kingdom);
    core.materials[2] = {.diffuse = 1, .shine = 0, .backlight = 0.5F};      // leaves
    core.materials[3] = {.diffuse = 1, .shine = 0.6F};                      // metal
    core.materials[5] = {.diffuse = 0.85F, .shine = 0.3F, .reflect = 0.6F}; // water
    if (core.layers.empty()) core.layers = render::build_backdrop(); // it is always the same
    core.sun_shadow_scroll.reset();
    core.bounce_scroll.reset();
}

void GrellmoorGame::update(RenderContext&, const Buttons& buttons, Synth& synth, float dt) {
    sim::step(kingdom, buttons, synth, std::fmin(dt, 0.05F)); // also for a NaN
}

void GrellmoorGame::render(RenderContext& context) {
    render_world(context);
    render::draw_hud(kingdom, art, context.frame_colour);
}

void GrellmoorGame::render_world(RenderContext& context) {
    render::draw_frame(kingdom, art, core, context.frame_colour);
}

// --- The pause menu ---

PauseMenu GrellmoorGame::pause_items() const {
    const auto row = [](std::string label, std::string value, std::string description, std::string_view id) {
        return PauseItem{std::move(label), std::move(value), std::move(description), id, 0xFF191B1C, true};
    };
    const std::string people = text::format("{} / {}", people_of(kingdom, SubjectRole::Archer),
                                            people_of(kingdom, SubjectRole::Builder));
    return {
        .title = "Grellmoor   Kingdom",
        .subtitle = save_label(),
        .items = {
            row("Return to the saddle", is_dark(kingdom.clock) ? "Night" : "Day", "", "resume"),
            row("Save kingdom", "", "Also autosaves every 30s and on exit", "save"),
            row("Walls standing", text::format("{}", standing_walls(kingdom)), "", "walls"),
            row("Archers / Builders", people, "", "people"),
            row("Royal handbook", "", "", "rules"),
            row("Settings", "", "", "settings"),
            row("Save and return home", "", "", "main_menu"),
        },
    };
}

PauseReply GrellmoorGame::pause_action(std::string_view id, PauseInput input, RenderContext&, Synth&) {
    constexpr std::array<std::pair<std::string_view, PauseReply::Code>, 5> REPLIES = {{
        {"resume", PauseReply::Resume},
        {"save", PauseReply::SaveGame},
        {"rules", PauseReply::Rules},
        {"settings", PauseReply::Settings},
        {"main_menu", PauseReply::SaveAndExit},
    }};
    const auto* const reply = std::ranges::find(REPLIES, id, &std::pair<std::string_view, PauseReply::Code>::first);
    if (input != PauseInput::A || reply == REPLIES.end()) return {};
    return {reply->second};
}

} // namespace grellmoor
