// The painter. A frame is the backdrop, which scrolls by itself, the world from back to front, its lights, and what is
// written over the finished picture.
#pragma once

#include "engine/base/table.h"
#include "engine/base/vec.h"
#include "engine/pixel_core/pixel_core.h"
#include "engine/render/canvas.h"
#include "games/grellmoor/sim/state.h"
#include "games/grellmoor/view/art.h"

#include <array>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace grellmoor::render {

// --- The frame: frame.cpp ---

void draw_frame(const Kingdom& kingdom, const ArtSet& art, PixelCore& core, Canvas& canvas);

// --- The backdrop: backdrop.cpp ---

// Mountains, hills, hedges and the ground. They are the same in every reign.
std::vector<CoreLayer> build_backdrop();

// --- What the painters of a frame share ---

struct Scene {
    const Kingdom& kingdom;
    const ArtSet& art;
    PixelCore& core;
    int32_t camera_x = 0;           // a whole pixel, with the shake
    std::vector<PointLight> lights; // all of them; the frame keeps the nearest

    float from_centre(float x) const { return std::fabs(x - static_cast<float>(camera_x) - 180); }
};

inline constexpr uint8_t METAL = 3; // the game's own material, where others have water

enum class Lamp : uint8_t { Rift, CampFire, HearthFire, Brazier, WallTorch, RulerTorch, LargeMurk, SmallMurk };

struct LampLight {
    LightColour colour; // linear
    float radius = 0;   // pixels
    float intensity = 0;
    bool fire = false; // flickers and casts shadows
};

inline constexpr auto LAMPS = table_by_kind<Lamp::SmallMurk, LampLight>({
    {Lamp::Rift, {{0.4341537F, 0.0684782F, 0.3231432F}, 70, 0.9F, false}},
    {Lamp::CampFire, {{0.8713673F, 0.2541522F, 0.0512695F}, 56, 1.3F, true}},
    {Lamp::HearthFire, {{0.8713673F, 0.3231432F, 0.0648033F}, 88, 1.6F, true}},
    {Lamp::Brazier, {{0.8713673F, 0.3231432F, 0.0648033F}, 60, 1.2F, true}},
    {Lamp::WallTorch, {{0.8713673F, 0.3231432F, 0.0648033F}, 54, 1.1F, true}},
    {Lamp::RulerTorch, {{1.0F, 0.4341537F, 0.1169707F}, 80, 1.5F, true}},
    {Lamp::LargeMurk, {{1.0F, 0.1022F, 0.1946F}, 34, 0.6F, false}},
    {Lamp::SmallMurk, {{1.0F, 0.1022F, 0.1946F}, 22, 0.6F, false}},
});

// `strength` scales its reach and its light. (frame.cpp)
void add_light(Scene& scene, Lamp lamp, float x, float y, float strength = 1);

// When hands hold torches and the Murk glow: earlier than the fires of the town.
constexpr bool is_dusky(float clock) { return clock > 20.0F || clock < 5.0F; }

inline void draw_stroke(Scene& scene, uint32_t colour, uint8_t layer, Vec2 from, Vec2 to, float width = 0.5F) {
    scene.core.draw_line(colour, layer, 0, from.x, from.y, to.x, to.y, width, 0);
}
// (x, y) is the middle of the sprite's lower edge.
inline void draw_sprite(Scene& scene, const CoreSprite& sprite, float x, float y, const BlitOptions& options) {
    scene.core.blit_sprite(sprite, ART_PALETTE, EMISSIONS, x, y, options);
}
inline void draw_turned(Scene& scene, const CoreSprite& sprite, float x, float y, float angle,
                        const BlitOptions& options) {
    scene.core.blit_sprite_rotated(sprite, EMISSIONS, x, y, angle, options);
}

// --- Buildings and scenery: world.cpp ---

// Rifts, camps, trees, the keep, walls, towers, the farm, stalls, the chest and animals.
void draw_world(Scene& scene);
// A fire of single pixels; 1 is a camp fire.
void draw_embers(Scene& scene, float x, float y, float intensity, uint8_t layer);

// --- Whoever moves: figures.cpp, and monarch.cpp for the ruler ---

void draw_subjects(Scene& scene);
void draw_murk(Scene& scene);
void draw_monarch(Scene& scene);
// Coins, tools, arrows, the coin ring and particles.
void draw_items(Scene& scene);

// The joint of a limb of two equal segments, of which the end comes as near to `to` as its reach allows. Hanging down,
// it bends to the right for a `bend` of 1 and to the left for -1. (figures.cpp)
struct Limb {
    Vec2 joint;
    Vec2 end;
};
Limb solve_limb(Vec2 from, Vec2 to, float segment, float reach, float bend);

// --- Over the picture: hud.cpp ---

void draw_hud(const Kingdom& kingdom, const ArtSet& art, Canvas& canvas);
// Unlit; `scale` is 1 or 2.
void blit_to_canvas(Canvas& canvas, const CoreSprite& sprite, int32_t x, int32_t y, int32_t scale);

} // namespace grellmoor::render
