// What a sprite-stack frame draws over its ground besides sprites (BakedSprite::draw): light, particles, short-lived
// effects and weather. Times are in seconds, colours in canvas order; everything is cut to the canvas.
#pragma once

#include "engine/kit/weather.h"
#include "engine/render/canvas.h"
#include "engine/stack_engine/ground.h"

#include <cstdint>
#include <vector>

// A square that shrinks with its life.
struct StackParticle {
    float x = 0;
    float z = 0;
    float height = 0; // screen pixels above the ground
    float vx = 0;     // per second
    float vz = 0;
    float vy = 0;
    float life = 0; // seconds left
    float life_max = 0;
    int32_t size = 0; // half the side at full life, in pixels
    uint32_t colour = 0;
    float gravity = 0; // taken from vy every second
    bool outlined = false;
};

struct StackEffect {
    float x = 0;
    float z = 0;
    float height = 0;
    float vx = 0;
    float vz = 0;
    float vy = 0;
    float life = 0;
    float life_max = 0;
    float size = 0;
    uint32_t colour = 0;
    uint32_t seed = 0; // of a puff's shape
    uint8_t kind = 0;  // 0 and 1 a puff, 2 a sparkle, 3 a ring, 4 a fiery puff, 5 a star
};

namespace stack_engine {

void add_glow_ellipse(Canvas& canvas, int32_t cx, int32_t cy, float strength, int32_t rx, int32_t ry, uint32_t colour);
// A wedge of light from a screen point along a screen direction of any length.
void draw_headlight(Canvas& canvas, float x, float y, float dx, float dy, float strength);

void draw_particle(const StackParticle& particle, Canvas& canvas, const StackCamera& camera);
void draw_effect(const StackEffect& effect, Canvas& canvas, const StackCamera& camera);

// Move what flies and take away what has ended.
void age_particles(std::vector<StackParticle>& particles, float dt);
void age_effects(std::vector<StackEffect>& effects, float dt);

// Rain by night, petals at sunset.
void draw_weather(Canvas& canvas, TimeOfDay sky, float time);

} // namespace stack_engine
