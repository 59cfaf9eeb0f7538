#include "engine/stack_engine/draw.h"

#include "engine/base/number.h"
#include "engine/render/math.h"
#include "engine/stack_engine/bake.h"
#include "engine/stack_engine/plot.h"
#include "engine/stack_engine/tint.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

using namespace stack_engine;

constexpr uint32_t OUTLINE = colour::pixel(22, 20, 32);

bool is_opaque(uint32_t pixel) { return pixel >= colour::OPAQUE; }

void fill(Canvas& canvas, Span columns, Span rows, uint32_t colour) {
    for (int32_t y = rows.first; y <= rows.last; ++y) {
        for (int32_t x = columns.first; x <= columns.last; ++x) canvas.at(x, y) = colour;
    }
}

// Calls draw(indices), with the list that the sprite uses.
template <class Draw>
void with_indices(const BakedSprite& sprite, Draw draw) {
    if (sprite.indices16.empty()) {
        draw(sprite.indices8.data());
    } else {
        draw(sprite.indices16.data());
    }
}

} // namespace

void BakedSprite::draw(Canvas& canvas, int32_t x, int32_t y, uint32_t shade) const {
    const int64_t left = int64_t{x} - origin_x;
    const int64_t top = int64_t{y} - origin_y;
    const int64_t right = std::min<int64_t>(left + width, FRAME_WIDTH);
    const int64_t bottom = std::min<int64_t>(top + height, FRAME_HEIGHT);
    const int64_t first_row = std::max<int64_t>(top, 0);
    const int64_t first_column = std::max<int64_t>(left, 0);
    if (first_column >= right || first_row >= bottom) return;
    const auto count = static_cast<size_t>(right - first_column);

    with_indices(*this, [&](const auto* indices) {
        for (int64_t row = first_row; row < bottom; ++row) {
            const auto* index = indices + static_cast<size_t>(row - top) * width + (first_column - left);
            uint32_t* pixel = canvas.data() + row * FRAME_WIDTH + first_column;
            for (size_t i = 0; i < count; ++i) {
                if (index[i] == 0) continue;
                const uint32_t colour = palette[index[i]];
                pixel[i] = is_opaque(colour) ? colour : tint::multiplied(pixel[i], shade, shade, shade);
            }
        }
    });
}

void BakedSprite::draw_reflection(Canvas& canvas, int32_t x, float time, int32_t y, uint32_t strength) const {
    const int32_t above = static_cast<int32_t>(std::min<int64_t>(std::max(origin_y, 0), height));
    if (above <= 1) return;
    const int32_t rows = std::min(above, 24);
    with_indices(*this, [&](const auto* indices) {
        for (int32_t k = 1; k <= rows; ++k) {
            const int32_t source_row = std::max(origin_y - k, 0);
            const int64_t row = int64_t{y} + k;
            const uint32_t part = strength * static_cast<uint32_t>(rows - (k - 1)) / static_cast<uint32_t>(rows);
            if (source_row >= static_cast<int64_t>(height) || row < 0 || row >= FRAME_HEIGHT || part < 8) continue;

            const float wobble = 1.4F * std::sin(4.5F * time + 0.45F * static_cast<float>(k - 1));
            const int64_t left = int64_t{x} - origin_x + num::round_to_i32(wobble);
            const auto* index = indices + static_cast<size_t>(source_row) * width;
            const int64_t end = std::min<int64_t>(width, FRAME_WIDTH - left);
            for (int64_t column = std::max<int64_t>(-left, 0); column < end; ++column) {
                const uint32_t colour = palette[index[column]];
                uint32_t& pixel = canvas.data()[row * FRAME_WIDTH + left + column];
                if (is_opaque(colour)) pixel = colour::blend(pixel, colour, part);
            }
        }
    });
}

void stack_engine::add_glow_ellipse(Canvas& canvas, int32_t cx, int32_t cy, float strength, int32_t rx, int32_t ry,
                                    uint32_t colour) {
    if (!(rx >= 1 && ry >= 1 && strength > 0.02F)) return;
    const Span columns = visible(cx, rx, FRAME_WIDTH);
    const Span rows = visible(cy, ry, FRAME_HEIGHT);
    const auto square_of = [](int32_t at, int32_t centre, int32_t r) {
        const float part = (static_cast<float>(at) - static_cast<float>(centre)) / static_cast<float>(r);
        return part * part;
    };
    std::array<float, FRAME_WIDTH> across;
    for (int32_t x = columns.first; x <= columns.last; ++x) across[static_cast<size_t>(x)] = square_of(x, cx, rx);

    for (int32_t y = rows.first; y <= rows.last; ++y) {
        const float down = square_of(y, cy, ry);
        for (int32_t x = columns.first; x <= columns.last; ++x) {
            const float d = down + across[static_cast<size_t>(x)];
            if (d >= 1.0F) continue;
            const float f = strength * ((1.0F - d) * (1.0F - d));
            canvas.at(x, y) = tint::added(canvas.at(x, y), colour::scaled(colour, f));
        }
    }
}

void stack_engine::draw_headlight(Canvas& canvas, float x, float y, float dx, float dy, float strength) {
    constexpr float REACH = 68.0F;
    constexpr float SPREAD = 22.0F; // half the width that it gains on its way
    if (strength <= 0.02F) return;
    const float size = std::fmax(length(Vec2{dx, dy}), 0.001F);
    const Vec2 u{dx / size, dy / size};
    const Vec2 tip{x + REACH * u.x, y + REACH * u.y};
    const Span columns = visible(std::fmin(x, tip.x) - SPREAD, std::fmax(x, tip.x) + SPREAD, FRAME_WIDTH);
    const Span rows = visible(std::fmin(y, tip.y) - SPREAD, std::fmax(y, tip.y) + SPREAD, FRAME_HEIGHT);
    for (int32_t py = rows.first; py <= rows.last; ++py) {
        const float down = static_cast<float>(py) - y;
        // Most of the box lies before, behind or beside the beam.
        const float start = u.x * x - u.y * down;
        const float middle = u.y * x + u.x * down;
        Span beam = narrowed(columns, u.x, start, start + REACH);
        beam = narrowed(beam, u.y, middle - SPREAD - 3.0F, middle + SPREAD + 3.0F);
        for (int32_t px = beam.first; px <= beam.last; ++px) {
            const float right = static_cast<float>(px) - x;
            const float along = u.x * right + u.y * down;
            if (!(along >= 2.0F && along <= REACH)) continue;
            const float half_width = along / REACH * SPREAD + 3.0F;
            const float across = std::fabs(u.x * down - u.y * right);
            if (across > half_width) continue;
            const float f = std::fmin(strength * (1.0F - along / REACH) * (1.0F - across / half_width), 1.0F);
            canvas.at(px, py) = tint::added(canvas.at(px, py), colour::scaled(colour::rgb(255, 240, 176), f));
        }
    }
}

void stack_engine::draw_particle(const StackParticle& particle, Canvas& canvas, const StackCamera& camera) {
    const float left = num::clamp(particle.life / std::fmax(particle.life_max, 0.01F), 0.0F, 1.0F);
    const int32_t half = std::max(num::round_to_i32(static_cast<float>(particle.size) * (0.45F + 0.55F * left)), 1);
    const ScreenPoint at = rounded(camera.project(particle.x, particle.z, particle.height));
    Span columns = visible(at.x, half, FRAME_WIDTH);
    Span rows = visible(at.y, half, FRAME_HEIGHT);
    if (particle.outlined) {
        fill(canvas, columns, rows, colour::pixel(20, 18, 28));
        columns = {columns.first + 1, columns.last - 1};
        rows = {rows.first + 1, rows.last - 1};
    }
    fill(canvas, columns, rows, particle.colour | colour::OPAQUE);
}

namespace {

// A cloud of three circles with its light from above.
class PuffMask {
public:
    PuffMask(float r, uint32_t seed) : middle_(num::to_i32(std::ceil(r)) + 2) {
        const auto shift = [r](uint32_t bits) { return 0.45F * r * 0.32F * (static_cast<float>(bits & 7) - 3.5F); };
        const float a = shift(seed);
        const float b = -shift(seed >> 3);
        const auto in_circle = [](float x, float y, float radius) { return x * x + y * y <= radius * radius; };
        for (int32_t y = -middle_; y <= middle_; ++y) {
            for (int32_t x = -middle_; x <= middle_; ++x) {
                const auto u = static_cast<float>(x);
                const auto v = static_cast<float>(y);
                const bool shape = in_circle(u, v, r) || in_circle(u - a, v + 0.28F * r, 0.72F * r) ||
                                   in_circle(u - b, v - 0.16F * r, 0.64F * r);
                const bool light = v < -0.12F * r || in_circle(u, v, 0.52F * r);
                cells_[cell(x, y)] = !shape ? Cell::Outside : light ? Cell::Light : Cell::Body;
            }
        }
    }

    void draw(Canvas& canvas, ScreenPoint at, uint32_t body, uint32_t light) const {
        for (int32_t y = -middle_; y <= middle_; ++y) {
            for (int32_t x = -middle_; x <= middle_; ++x) {
                const Cell here = cells_[cell(x, y)];
                if (here == Cell::Outside && !beside_shape(x, y)) continue;
                const uint32_t colour = here == Cell::Outside ? OUTLINE : here == Cell::Light ? light : body;
                set_pixel(canvas, at.x + x, at.y + y, colour);
            }
        }
    }

private:
    enum class Cell : uint8_t { Outside, Body, Light };
    static constexpr int32_t SIDE = 23; // for the largest puff

    static size_t cell(int32_t x, int32_t y) { return static_cast<size_t>((y + SIDE / 2) * SIDE + x + SIDE / 2); }
    bool in_shape(int32_t x, int32_t y) const {
        return std::abs(x) <= middle_ && std::abs(y) <= middle_ && cells_[cell(x, y)] != Cell::Outside;
    }
    bool beside_shape(int32_t x, int32_t y) const {
        return in_shape(x - 1, y) || in_shape(x + 1, y) || in_shape(x, y - 1) || in_shape(x, y + 1);
    }

    int32_t middle_; // from it to the edge of what is used
    std::array<Cell, SIDE * SIDE> cells_;
};

void draw_puff(const StackEffect& effect, Canvas& canvas, ScreenPoint at, float progress) {
    const float shrinking = std::fmax(1.03F - 0.95F * (progress - 0.35F), 0.25F);
    const float scale = progress < 0.35F ? 1.1F * progress + 0.65F : shrinking;
    const float r = std::fmin(std::fmax(scale * effect.size, 1.6F), 8.5F);
    const bool fiery = effect.kind == 4;
    const uint32_t body = tint::dimmed(effect.colour, fiery ? 186 : 198);
    const uint32_t light = !fiery             ? tint::added(effect.colour, colour::rgb(26, 26, 22))
                           : progress < 0.45F ? colour::pixel(255, 246, 178)
                                              : effect.colour | colour::OPAQUE;
    PuffMask(r, effect.seed).draw(canvas, at, body, light);
}

void draw_sparkle(const StackEffect& effect, Canvas& canvas, ScreenPoint at, float progress) {
    const uint32_t plain = effect.colour | colour::OPAQUE;
    const uint32_t bright = tint::added(effect.colour, colour::rgb(65, 65, 45));
    const int32_t wanted = num::round_to_i32((1.15F - 0.75F * progress) * effect.size);
    const int32_t arm = std::clamp(wanted, 2, FRAME_WIDTH + FRAME_HEIGHT);
    const Span columns = visible(at.x, arm, FRAME_WIDTH);
    const Span rows = visible(at.y, arm, FRAME_HEIGHT);
    for (const int32_t side : {-1, 1}) {
        fill(canvas, columns, visible(at.y + side, 0, FRAME_HEIGHT), OUTLINE);
        fill(canvas, visible(at.x + side, 0, FRAME_WIDTH), rows, OUTLINE);
    }
    for (int32_t k = -arm; k <= arm; ++k) {
        const uint32_t colour = std::abs(k) <= arm / 2 ? bright : plain;
        set_pixel(canvas, at.x + k, at.y, colour);
        set_pixel(canvas, at.x, at.y + k, colour);
    }
    const int32_t diagonal = effect.kind == 5 && wanted > 2 ? 2 * arm / 3 : -1;
    for (int32_t k = -diagonal; k <= diagonal; ++k) {
        set_pixel(canvas, at.x + k, at.y + k, plain);
        set_pixel(canvas, at.x + k, at.y - k, plain);
    }
    set_pixel(canvas, at.x, at.y, colour::pixel(255, 255, 244));
}

void draw_ring(const StackEffect& effect, Canvas& canvas, ScreenPoint at, float progress, float squash) {
    const int32_t wanted = num::round_to_i32((0.85F * progress + 0.45F) * effect.size);
    const int32_t a = std::clamp(wanted, 2, 4 * FRAME_WIDTH);
    const int32_t b = std::max(num::round_to_i32(squash * static_cast<float>(a)), 1);
    const uint32_t part = num::to_u32((1.0F - progress) * 195.0F);
    const int32_t points = std::max(4 * a, 12);
    for (int32_t i = 0; i < points; ++i) {
        const float angle = 2.0F * math::PI * static_cast<float>(i) / static_cast<float>(points);
        blend_pixel(canvas, at.x + num::round_to_i32(static_cast<float>(a) * std::cos(angle)),
                    at.y + num::round_to_i32(static_cast<float>(b) * std::sin(angle)), effect.colour, part);
    }
}

int32_t wrapped(float value, int32_t size) {
    const int32_t rest = num::to_i32(value) % size;
    return rest < 0 ? rest + size : rest;
}

void draw_rain(Canvas& canvas, float time) {
    for (int i = 0; i < 48; ++i) {
        const int32_t x = wrapped(115.0F * time + 73.1F * static_cast<float>(i), 400);
        const int32_t y = wrapped(310.0F * time + 47.7F * static_cast<float>(i), 300);
        constexpr ScreenPoint STREAK[] = {{-20, -10}, {-20, -9}, {-21, -8}, {-21, -7}, {-22, -6}};
        for (const ScreenPoint at : STREAK) blend_pixel(canvas, x + at.x, y + at.y, colour::rgb(138, 178, 232), 118);
    }
    for (int j = 0; j < 14; ++j) {
        const float clock = 1.6F * time + 0.37F * static_cast<float>(j);
        const float phase = clock - std::trunc(clock);
        const int32_t d = num::to_i32(7.0F * phase);
        const uint32_t part = std::min(num::to_u32(110.0F * (1.0F - phase)), 256U);
        const int32_t x = (89 * j + 41) % 320 + 20;
        const int32_t y = (53 * j + 37) % 230 + 30;
        const ScreenPoint ripple[] = {{x - d, y}, {x + d, y}, {x, y - d / 2}, {x, y + d / 2}};
        for (const ScreenPoint at : ripple) blend_pixel(canvas, at.x, at.y, colour::rgb(156, 204, 248), part);
    }
}

void draw_petals(Canvas& canvas, float time) {
    for (int j = 0; j < 26; ++j) {
        const auto petal = static_cast<float>(j);
        const float sway = 10.0F * std::sin(2.2F * time + petal);
        const int32_t x = wrapped(sway + 61.3F * petal - time * static_cast<float>(28 + 7 * (j % 4)), FRAME_WIDTH);
        const int32_t y = wrapped(43.9F * petal + time * static_cast<float>(22 + 6 * (j % 3)), FRAME_HEIGHT);
        const uint32_t colour = j % 2 != 0 ? colour::pixel(255, 224, 232) : colour::pixel(255, 184, 206);
        set_pixel(canvas, x, y, colour);
        set_pixel(canvas, x + 1, y, colour);
    }
}

} // namespace

void stack_engine::draw_effect(const StackEffect& effect, Canvas& canvas, const StackCamera& camera) {
    const Vec2 centre = camera.project(effect.x, effect.z, effect.height);
    // Far outside the frame nothing is seen, and sums of screen points would run over.
    if (!(std::fabs(centre.x) < 1e6F && std::fabs(centre.y) < 1e6F)) return;
    const ScreenPoint at = rounded(centre);
    // An effect that never had a life is over.
    const float progress = std::fmax(std::fmin(1.0F - effect.life / effect.life_max, 1.0F), 0.0F);
    switch (effect.kind) {
    case 0:
    case 1:
    case 4: return draw_puff(effect, canvas, at, progress);
    case 2:
    case 5: return draw_sparkle(effect, canvas, at, progress);
    default: return draw_ring(effect, canvas, at, progress, camera.squash);
    }
}

void stack_engine::age_particles(std::vector<StackParticle>& particles, float dt) {
    for (StackParticle& particle : particles) {
        particle.life -= dt;
        particle.x += particle.vx * dt;
        particle.z += particle.vz * dt;
        particle.height += particle.vy * dt;
        particle.vy -= particle.gravity * dt;
        if (particle.height >= 0) continue;
        particle.height = 0;
        particle.vy *= -0.42F;
        particle.vx *= 0.72F;
        particle.vz *= 0.72F;
    }
    std::erase_if(particles, [](const StackParticle& particle) { return particle.life <= 0; });
}

void stack_engine::age_effects(std::vector<StackEffect>& effects, float dt) {
    const float kept = std::fmax(1 - 2.2F * dt, 0.0F);
    for (StackEffect& effect : effects) {
        effect.life -= dt;
        effect.x += effect.vx * dt;
        effect.z += effect.vz * dt;
        effect.vx *= kept;
        effect.vz *= kept;
        effect.height = std::fmax(effect.height + effect.vy * dt, 0.0F);
    }
    std::erase_if(effects, [](const StackEffect& effect) { return effect.life <= 0; });
}

void stack_engine::draw_weather(Canvas& canvas, TimeOfDay sky, float time) {
    if (sky == TimeOfDay::night) {
        draw_rain(canvas, time);
    } else if (sky != TimeOfDay::day) {
        draw_petals(canvas, time);
    }
}
