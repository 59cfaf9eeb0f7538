// Leafy canopies and hanging vines, made of balls that the seed scatters.
#pragma once

#include "engine/base/vec.h"
#include "engine/kit/sample_count.h"

#include <array>
#include <cstdint>
#include <optional>

struct RenderContext;

namespace kit {

// Where chance puts a leaf: from 0 to 1. The salt tells apart what one key decides.
float scatter(double key, double salt);

struct Foliage {
    Vec3 at{}; // the middle of its underside
    float size = 1;
    float height = 1;
    uint32_t leaf = 0;
    std::optional<uint32_t> flower{};
    uint32_t seed = 7;
};
void draw_foliage(RenderContext& context, SampleCount& samples, const Foliage& foliage);

// Strands that hang in front of a plane of constant x (`along_y`) or y.
struct Vines {
    bool along_y = false;
    float plane = 0;
    float from = 0;
    float to = 0;
    float top = 0;
    float length = 1;
    uint32_t leaf = 0;
    uint32_t leaf2 = 0;
    std::optional<std::array<uint32_t, 2>> flowers{};
    uint32_t seed = 5;
};
void draw_vines(RenderContext& context, SampleCount& samples, const Vines& vines);

} // namespace kit
