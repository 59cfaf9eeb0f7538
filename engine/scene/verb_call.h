// What the drawing verbs have in common: how they read their arguments, and the charge at the end.
//
//     const VerbCall call(host, args, "ball");
//     const auto [x, y, z, r] = TRY(call.numbers<4>());
//     ...
//     return call.charge(box);
#pragma once

#include "engine/base/number.h"
#include "engine/render/math.h"
#include "engine/scene/host.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <string_view>

struct VerbCall {
    SceneHost& host;
    scene::ScriptArgs args;
    std::string_view verb;
    uint64_t samples_before;

    VerbCall(SceneHost& host, scene::ScriptArgs args, std::string_view verb)
        : host(host), args(args), verb(verb), samples_before(host.samples.total()) {}

    // Required ones that follow each other.
    template <size_t Count>
    Result<std::array<float, Count>> numbers(size_t first = 0) const {
        std::array<float, Count> numbers{};
        for (size_t i = 0; i < Count; ++i) numbers[i] = TRY(scene::arg_number(args, first + i, verb));
        return numbers;
    }
    // Null when the argument is no table.
    const ScriptTable* options(size_t index) const { return scene::arg(args, index).table(); }
    Result<RGB> colour(size_t index) const {
        return scene::material_colour(host.scene, scene::arg(args, index), verb);
    }
    Result<std::optional<RGB>> colour_option(size_t index, std::string_view key) const {
        return scene::opt_colour(options(index), key, host.scene, verb);
    }
    Result<RGB> colour_option_or(size_t index, std::string_view key, RGB other) const {
        return scene::opt_colour_or(options(index), key, host.scene, other, verb);
    }

    // The last thing a verb does.
    Result<ScriptValue> charge(const SceneBox& box, bool carries_nothing = false) const {
        TRY(scene::charge_verb_call(host, verb, box, samples_before, carries_nothing));
        return ScriptValue();
    }
};

namespace scene {

// A piece of a wall, or a line on it: the verb's arguments axis, plane, from, to and two heights, placed.
struct WallArea {
    bool along_y = false; // it lies on a plane of constant x; else it runs along x on one of constant y
    float plane = 0;
    float from = 0;
    float to = 0;
    float bottom = 0;
    float top = 0;

    SceneBox box(float margin) const {
        const float low = std::fmin(from, to);
        const float high = std::fmax(from, to);
        const Vec3 corner = along_y ? Vec3{plane, low, bottom} : Vec3{low, plane, bottom};
        const Vec3 opposite = along_y ? Vec3{plane, high, top} : Vec3{high, plane, top};
        const Vec3 around{margin, margin, margin};
        return {corner - around, opposite + around};
    }
};

// A wall of a placement that is turned by a quarter runs the other way. The axes know no turns between.
inline WallArea place_wall_area(const SceneHost& host, const WallArea& area) {
    const auto point = [&](float along, float z) {
        return place_point(host, area.along_y ? Vec3{area.plane, along, z} : Vec3{along, area.plane, z});
    };
    const Vec3 start = point(area.from, area.bottom);
    const Vec3 end = point(area.to, area.top);
    const float across_x = std::abs(end.x - start.x);
    const float across_y = std::abs(end.y - start.y);
    const bool along_y = across_x == across_y ? area.along_y : across_y > across_x;
    return {.along_y = along_y,
            .plane = along_y ? mix(start.x, end.x, 0.5F) : mix(start.y, end.y, 0.5F),
            .from = along_y ? start.y : start.x,
            .to = along_y ? end.y : end.x,
            .bottom = std::fmin(start.z, end.z),
            .top = std::fmax(start.z, end.z)};
}

inline Result<WallArea> read_wall_area(const VerbCall& call, size_t first) {
    const auto [plane, from, to, bottom, top] = TRY(call.numbers<5>(first + 1));
    const bool along_y = arg_text(call.args, first) != "y"; // the axis is that of the plane
    return place_wall_area(call.host, {along_y, plane, from, to, bottom, top});
}

// Around something that stands at a point.
inline SceneBox standing_box(Vec3 foot, float reach, float height) {
    return {{foot.x - reach, foot.y - reach, foot.z}, {foot.x + reach, foot.y + reach, foot.z + height}};
}

inline uint64_t ball_samples(const SceneHost& host, float radius) {
    const float pixels = radius * host.target.zoom;
    return std::max<uint64_t>(num::to_u64(math::PI * pixels * pixels), 1);
}

} // namespace scene
