// A small sprite-stack world with something of everything: houses, trees, cars and creatures beside a river.
#pragma once

#include "engine/stack_engine/bake.h"
#include "engine/stack_engine/ground.h"

#include <vector>

StackLight sample_daylight();
StackLight sample_night();

struct SampleStack {
    struct Thing {
        size_t model = 0;
        float x = 0;
        float z = 0;
        float yaw = 0;
    };

    StackLight light;
    GroundMap ground{256, 0xFF4A8A5C, 2.0F};
    std::vector<RotationSet> models;
    std::vector<Thing> things;

    explicit SampleStack(const StackLight& light);
    void draw(Canvas& canvas, float yaw, float time) const;
};
