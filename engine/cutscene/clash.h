// The clash cut-in: a short split-screen scene of one attack and the answer to it, the attacker on the left and the
// defender on the right. Its owner fills a ClashCutin and then, for every frame until it ends, calls both functions.
#pragma once

#include "engine/render/colour.h"
#include "engine/render/render_context.h"
#include "engine/synth/synth.h"

#include <cstdint>
#include <string>

struct ClashCutin {
    std::string title;
    std::string left_name;
    std::string right_name;
    int32_t left_hp_before = 0;
    int32_t left_hp_after = 0; // the counter-attack's doing
    int32_t right_hp_before = 0;
    int32_t right_hp_after = 0;
    int32_t max_hp = 0; // of a full row of pips
    RGB left_color{};
    RGB right_color{};
    uint8_t left_kind = 0; // cutscene::UnitKind
    uint8_t right_kind = 0;
    uint8_t left_scene = 0; // backdrop, 0 to 3
    uint8_t right_scene = 0;
    uint8_t counter = 0; // bit 0: the defender strikes back if it survives; 2: the cut-in is off
    float clock = 0;     // seconds since the start
    float duration = 0;
    uint8_t sound_step = 0; // the next of the five sound beats
    uint8_t playing = 1;    // 1 while the sounds run
};

namespace ui {

// Moves the clock on and queues the sounds that became due.
void clash_cutin_sounds(ClashCutin& cutin, Synth& synth, float dt);
// Draws the current moment. It takes the whole context: a world that was baked into it is gone afterwards.
void draw_clash_cutin(const ClashCutin& cutin, RenderContext& context);

} // namespace ui
