// How a sprite-stack world is lit: its models when they are baked, its ground in every frame.
#pragma once

#include <cstdint>

// Colours are in canvas order; multipliers in 1/256, so that 256 leaves a channel as it is.
struct StackLight {
    // Toward the light: x across the screen, y toward the viewer, z up.
    float light_x = 0;
    float light_y = 0;
    float light_z = 1;
    // How far a cast shadow leans for each pixel of height.
    float shadow_x = 0;
    float shadow_y = 0;

    // Multipliers of faces toward the light, turned slightly away and turned away.
    uint32_t lit_r = 256;
    uint32_t lit_g = 256;
    uint32_t lit_b = 256;
    uint32_t half_r = 256;
    uint32_t half_g = 256;
    uint32_t half_b = 256;
    uint32_t dark_r = 256;
    uint32_t dark_g = 256;
    uint32_t dark_b = 256;

    float glow = 0;              // of lamps: 0 by day to 1 by night
    uint32_t shadow_shade = 256; // multiplier for the ground under a sprite's shadow, for BakedSprite::draw

    uint32_t outline_color = 0xFF000000;
    uint32_t edge_ink = 0xFF000000; // where a model steps down
    // Added to well-lit tops.
    uint32_t top_add_r = 0;
    uint32_t top_add_g = 0;
    uint32_t top_add_b = 0;
    // Added to walls that the light misses.
    uint32_t bounce_add_r = 0;
    uint32_t bounce_add_g = 0;
    uint32_t bounce_add_b = 0;

    // The ground: what the distance fades into, its multipliers, and whether clouds drift over it.
    uint32_t fog = 0xFF000000;
    uint32_t tint_r = 256;
    uint32_t tint_g = 256;
    uint32_t tint_b = 256;
    uint32_t owner_color = 0xFF000000; // for the owner's own use
    bool cloud_shadows = false;
};
