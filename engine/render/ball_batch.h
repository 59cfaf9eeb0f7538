// Crowds are made of thousands of balls, which both cores draw.
#pragma once

#include "engine/render/render_context.h"

#include <array>

// A ball on its way to the frame.
struct PlacedBall {
    Projected centre;
    float radius; // in the world
    uint32_t colour;
    uint32_t ink_tag;
    BallFinish finish;
};

// While this lives, the context's balls wait in it until there are many. What else is drawn meanwhile may hide things
// by its depth, but must not build on the picture.
class BallBatch {
public:
    explicit BallBatch(RenderContext& context);
    BallBatch(const BallBatch&) = delete;
    BallBatch& operator=(const BallBatch&) = delete;
    ~BallBatch();

    // Whether the ball waits; else it is to be drawn at once.
    bool takes(const RenderContext& context, const PlacedBall& ball);

private:
    void draw();

    RenderContext& context_;
    size_t count_ = 0;
    std::array<PlacedBall, 2048> balls_;
};
