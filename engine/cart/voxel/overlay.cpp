// What is written over the finished picture of a voxel cart: the cues of its script, shots, particles and words.
#include "engine/cart/voxel/voxel_cart.h"

#include "engine/base/number.h"
#include "engine/cart/modes/modes.h"
#include "engine/cart/scales.h"
#include "engine/cart/stage/marks.h"
#include "engine/cart/stage/stage.h"
#include "engine/render/colour.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <string_view>

namespace voxel_cart {

namespace {

constexpr uint32_t FRAME = colour::pixel(25, 18, 39);
constexpr uint32_t EMBER = colour::pixel(255, 86, 37);
constexpr uint32_t FLAME = colour::pixel(255, 196, 55);
constexpr uint32_t PALE = colour::pixel(255, 252, 198);
constexpr uint32_t STEEL = colour::pixel(174, 244, 255);
constexpr uint32_t LEAF = colour::pixel(105, 240, 139);

struct Overlay {
    const CartGame& game;
    const VoxelWorld& world;
    ScreenPoint scroll;
    Canvas& canvas;
    cart::WorldWords& words;

    // Points far off the screen stay there, at numbers that can be reckoned with.
    ScreenPoint project(float x, float y) const {
        constexpr int FAR = 1 << 20;
        const ScreenPoint at = project_to_screen(world, game, scroll, x, y);
        return {std::clamp(at.x, -FAR, FAR), std::clamp(at.y, -FAR, FAR)};
    }
    void fill(int x, int y, int w, int h, uint32_t colour) const { ui::fill_rect(canvas, x, y, w, h, colour); }
    void write(int x, int y, std::string_view text, uint32_t colour) const {
        font::draw_text(canvas, x, y, text, colour);
    }
};

// `at` is where the cue stands on the screen.
using CueOverlay = void (*)(const Overlay& over, const VoxelCue& cue, ScreenPoint at);

void draw_bar(const Overlay& over, const VoxelCue& cue, ScreenPoint corner, int width, uint32_t colour) {
    const float part = num::clamp(cue.z / std::fmax(cue.w, 1.0F), 0.0F, 1.0F);
    over.fill(corner.x, corner.y, width, 5, FRAME);
    over.fill(corner.x + 1, corner.y + 1, num::round_to_i32(static_cast<float>(width - 2) * part), 3, colour);
}

void draw_hp(const Overlay& over, const VoxelCue& cue, ScreenPoint at) {
    draw_bar(over, cue, {at.x - 9, at.y - 22}, 19, EMBER);
}

void draw_life(const Overlay& over, const VoxelCue& cue, ScreenPoint at) {
    draw_bar(over, cue, {at.x - 10, at.y - 22}, 21, LEAF);
}

// The tail points to where the bolt comes from.
void draw_bolt(const Overlay& over, const VoxelCue& cue, ScreenPoint at) {
    const ScreenPoint from = over.project(cue.z, cue.w);
    const float angle = std::atan2(static_cast<float>(at.y - from.y), static_cast<float>(at.x - from.x));
    const float cosine = std::cos(angle);
    const float sine = std::sin(angle);
    for (int d = 13; d >= 0; --d) {
        const auto distance = static_cast<float>(d);
        over.fill(at.x - num::to_i32(distance * cosine) - 1, at.y - 10 - num::to_i32(distance * sine) - 1, 3, 3,
                  d >= 8 ? EMBER : d >= 3 ? FLAME : PALE);
    }
    over.fill(at.x - 2, at.y - 12, 5, 5, PALE);
}

// A sword; a value of 0 or more is how far it has swung.
void draw_blade(const Overlay& over, const VoxelCue& cue, ScreenPoint at) {
    const ScreenPoint pivot{at.x + 5, at.y - 7};
    const bool swings = cue.z >= 0;
    const float angle = swings ? 3.9F * cue.z - 2.8F : -1.1F;
    const float cosine = std::cos(angle);
    const float sine = std::sin(angle);
    const auto square = [&](float x, float y, int grow, uint32_t colour) {
        over.fill(pivot.x + num::to_i32(x) - grow, pivot.y + num::to_i32(y) - grow, 2 + 2 * grow, 2 + 2 * grow, colour);
    };
    for (int i = 1; i <= 20; ++i) square(static_cast<float>(i) * cosine, static_cast<float>(i) * sine, 1, FRAME);
    for (int i = 1; i <= 20; ++i) {
        square(static_cast<float>(i) * cosine, static_cast<float>(i) * sine, 0, i <= 5 ? FLAME : STEEL);
    }
    for (int j = -4; j <= 4; ++j) {
        const auto side = static_cast<float>(j);
        square(5 * cosine + side * sine, 5 * sine - side * cosine, 0, FLAME);
    }
    for (int k = 0; swings && k < 30; ++k) {
        const float trail = angle - 0.045F * static_cast<float>(k);
        square(22 * std::cos(trail), 22 * std::sin(trail), 0, k < 14 ? PALE : STEEL);
    }
}

void draw_hearth(const Overlay& over, const VoxelCue& cue, ScreenPoint at) {
    const int foot = at.y - 6;
    for (int c = -7; c <= 7; ++c) {
        const float flicker = 3 * std::sin(9 * over.game.clock + static_cast<float>(c));
        const int height = num::to_i32(flicker) + 17 - 2 * std::abs(c);
        over.fill(at.x + c, foot - height, 2, height, EMBER);
        over.fill(at.x + c, foot - 2 * height / 3, 2, 2 * height / 3, FLAME);
    }
    draw_bar(over, cue, {at.x - 17, at.y - 32}, 34, FLAME);
}

void draw_label(const Overlay& over, const std::string& label, int x, int y, uint32_t colour) {
    const auto corner = over.words.take_place(label, {static_cast<float>(x), static_cast<float>(y)});
    if (!corner) return;
    over.fill(corner->left - 3, corner->row - 2, font::text_width(label) + 6, 12, FRAME);
    over.write(corner->left, corner->row, label, colour);
}

void draw_mark(const Overlay& over, const VoxelCue& cue, ScreenPoint at) {
    draw_label(over, cue.label, at.x, at.y - 26, PALE);
}

void draw_alert(const Overlay& over, const VoxelCue& cue, ScreenPoint at) {
    draw_label(over, cue.label, at.x, std::max(at.y - 28, 48), FLAME);
}

void draw_banner(const Overlay& over, const VoxelCue& cue, ScreenPoint) {
    draw_label(over, cue.label, 180, 32, PALE);
}

constexpr struct {
    std::string_view kind;
    CueOverlay draw;
    bool is_label = false;
} CUES[] = {
    {"hp", draw_hp},         {"life", draw_life},       {"bolt", draw_bolt},         {"blade", draw_blade},
    {"hearth", draw_hearth}, {"mark", draw_mark, true}, {"alert", draw_alert, true}, {"banner", draw_banner, true},
};

void draw_cues(const Overlay& over) {
    for (const VoxelCue& cue : over.game.voxel_cues) {
        const auto* entry = std::ranges::find(CUES, cue.kind, [](const auto& row) { return row.kind; });
        if (entry == std::end(CUES) || (entry->is_label && !over.game.shows_words)) continue;
        entry->draw(over, cue, over.project(cue.x, cue.y));
    }
}

// The game's own shots look like those of a script.
void draw_shots(const Overlay& over) {
    for (const Bolt& bolt : over.game.projectiles) {
        const VoxelCue cue{"bolt", {}, bolt.at.x, bolt.at.y, bolt.at.x - bolt.velocity.x, bolt.at.y - bolt.velocity.y};
        draw_bolt(over, cue, over.project(cue.x, cue.y));
    }
}

bool is_over(const CartGame& game) { return game.outcome() != Outcome::Playing && game.shows_words; }

// Grows with high scores.
ScreenBox end_banner(std::string_view result) {
    const int half = font::text_width(result) / 2 + 8;
    return {std::min(38, 180 - half), 120, std::max(318, 180 + half), 148};
}

void draw_end_banner(const Overlay& over, std::string_view result) {
    const ScreenBox box = end_banner(result);
    over.fill(box.left, box.top, box.right - box.left, box.bottom - box.top, FRAME);
    over.write(180 - font::text_width(result) / 2, 130, result, FLAME);
}

void draw_words(const Overlay& over) {
    for (const Popup& word : modes::words_over(over.game)) {
        const ScreenPoint at = over.project(word.at.x, word.at.y);
        const float above = word.height - cart::ground_height(over.game, word.at);
        over.words.write(word, {static_cast<float>(at.x), static_cast<float>(at.y - 10) - above * cart::VOXEL_SCALE});
    }
}

void draw_particles(const Overlay& over) {
    for (const Particle& particle : over.game.particles) {
        const ScreenPoint at = over.project(particle.at.x, particle.at.y);
        const float above = particle.height - cart::ground_height(over.game, particle.at);
        const float rise = above * cart::VOXEL_SCALE;
        over.fill(at.x, at.y - num::to_i32(num::clamp(rise, -1e6F, 1e6F)), 2, 2, particle.colour);
    }
}

bool tells_turns(const CartGame& game) { return !game.record.loop && game.shows_words; }

constexpr int HINT_RIGHT = 354, HINT_ROW = 246; // the two lines below are the shell's

void draw_turn_hint(const Overlay& over) {
    if (!tells_turns(over.game)) return;
    constexpr std::string_view VIEWS[] = {"VIEW 0°", "VIEW 90°", "VIEW 180°", "VIEW 270°"};
    const std::string_view text = over.world.turn_timer > 0 ? VIEWS[over.world.rotation & 3] : "L1/R1 TURN";
    font::draw_text(over.canvas, HINT_RIGHT - font::text_width(text), HINT_ROW, text, colour::pixel(236, 228, 208),
                    colour::pixel(12, 14, 18));
}

} // namespace

void draw_overlay(const CartGame& game, const VoxelWorld& world, ScreenPoint scroll, Canvas& canvas) {
    const StatusLine status = game.status_line();
    cart::WorldWords words(canvas, status);
    if (is_over(game)) words.keep_clear(end_banner(status.footer));
    if (tells_turns(game)) words.keep_clear({HINT_RIGHT - 60, HINT_ROW, HINT_RIGHT, HINT_ROW + 8});
    const Overlay over{game, world, scroll, canvas, words};
    draw_cues(over);
    draw_shots(over);
    if (is_over(game)) draw_end_banner(over, status.footer);
    draw_words(over);
    draw_particles(over);
    draw_turn_hint(over);
}

} // namespace voxel_cart
