// Weathered walls, and the vaulted bridge that is made of them.
#include "engine/render/ball_chain.h"
#include "engine/render/colour.h"
#include "engine/render/math.h"
#include "engine/render/sample.h"

#include <algorithm>
#include <cmath>

namespace {

// math::detail_level() from which surfaces show wear, and much of it.
constexpr int WORN = 1;
constexpr int AGED = 2;

// --- Walls ---

struct Panel {
    Vec2 start;
    float length;
    float bottom;
    float top;
    int detail;
    bool stained;
    bool dark_edge; // along the top
};

// How many shades the age of the wall makes a sample lighter or darker.
class PanelWear {
public:
    PanelWear(const Panel& panel, float along)
        : panel_(panel), along_(along), corner_(along < 0.11F || panel.length - along < 0.11F),
          grime_height_(0.32F * math::value_noise(panel.start.x + 1.8F * along, 2.3F) + 0.32F),
          stains_(panel.start.y + 2.6F * along) {}

    int at(float z) {
        if (panel_.detail < WORN) return 0;
        int wear = 0;
        if (is_grimy(z)) --wear;
        if (panel_.dark_edge && panel_.top - z < 0.22F) --wear;
        if (panel_.stained && stains_.at(0.28F * z) > 0.79F) --wear;
        if (panel_.detail == AGED && corner_ && z - panel_.bottom > 0.35F) ++wear;
        return wear;
    }

private:
    // Grime climbs from the foot of the wall to a wavy line.
    bool is_grimy(float z) const {
        float above_foot = z - panel_.bottom;
        if (!(above_foot < grime_height_)) return false;
        return above_foot < 0.18F || math::hash2(std::floor(7 * along_), std::floor(7 * z)) > 0.38F;
    }

    const Panel& panel_;
    float along_;
    bool corner_;
    float grime_height_;
    math::NoiseLine stains_;
};

// --- Vaulted block ---

constexpr float COLUMN_STEP = 0.056F;
constexpr float OPENING = 0.66F; // share of the width

struct Block {
    RenderContext& context;
    const MaterialBlock& record;
    uint32_t colour;
    Ramp own;
    Ramp accent;
    Ramp dirt;
    int base; // shade of the walls
    int detail;

    // A world point from offsets along the vault and across it.
    Vec3 point(float along, float across, float z) const {
        if (record.orientation == 0) return {record.x + along, record.y + across, z};
        return {record.x + across, record.y + along, z};
    }
    float roof(float across) const {
        float reach = std::fmin(std::fabs(across) / record.half_width, 1.0F);
        return record.height * (1 - reach * reach) + 0.06F;
    }
    bool is_open(float across) const { return std::fabs(across) < OPENING * record.half_width; }
    float crown(float across) const {
        if (!is_open(across)) return 0;
        float reach = across / (OPENING * record.half_width);
        return 0.72F * record.height * std::sqrt(1 - reach * reach);
    }
    uint32_t pattern(const Ramp& ramp, int shade, float u, float v) const {
        return math::material_pattern(MaterialKind{record.material}, ramp, accent, shade, u, v);
    }
    Projected project(float along, float across, float z) const {
        Vec3 p = point(along, across, z);
        return context.project(p.x, p.y, p.z);
    }
};

Block block_of(RenderContext& context, const MaterialBlock& record) {
    uint32_t colour = colour::rgb(record.red, record.green, record.blue);
    auto darker = [](uint8_t channel, float factor) { return uint32_t{num::to_u8(factor * channel)}; };
    uint32_t dirt =
        colour::rgb(darker(record.red, 0.58F), darker(record.green, 0.66F), darker(record.blue, 0.62F));
    return {context, record, colour, cached_shade_ramp(colour), material_shade_ramp(record.material, colour),
            cached_shade_ramp(dirt), record.orientation == 0 ? 2 : 3, math::detail_level()};
}

// The ring of wedge stones around the opening: a pale keystone, dark joints, a light outer and a dark inner rim.
uint32_t arch_stone(const Block& block, float across, float z, float above_crown) {
    constexpr float JOINT = 0.13F;
    float opening = OPENING * block.record.half_width;
    float stones = num::clamp(opening * 3.8F, 9.0F, 21.0F);
    float angle = std::atan2(z / std::fmax(0.72F * block.record.height, 0.1F), across / std::fmax(opening, 0.1F));
    float place = stones * angle / math::PI;
    float stone = std::floor(place);
    if (place - stone < JOINT) return block.own[0];
    if (std::fabs(across) < 0.24F || above_crown > 0.36F) return block.own[4];
    if (above_crown < 0.06F) return block.own[1];
    bool odd_stone = block.detail >= WORN && math::hash2(stone, 13) >= 0.5F;
    return (odd_stone ? block.accent : block.own)[math::hash2(stone, 7) >= 0.65F ? 4 : 3];
}

uint32_t end_wall_shade(const Block& block, float across, float z, float dirt_height) {
    float above_crown = z - block.crown(across);
    if (block.is_open(across) && above_crown < 0.44F) return arch_stone(block, across, z, above_crown);
    if (block.detail >= WORN && z < dirt_height) return block.pattern(block.dirt, block.base - 1, across, z);
    bool lit_edge = block.detail >= WORN && block.roof(across) - z < 0.16F;
    return block.pattern(block.own, block.base + (lit_edge ? 1 : 0), across, z);
}

void paint_end_wall(const Block& block, float across) {
    float roof = block.roof(across);
    float dirt_height = 0.52F + 0.25F * math::value_noise(2.1F * across, 1.5F);
    auto column = sample_row<float>(
        block.context, [&](float z, int, int) { return end_wall_shade(block, across, z, dirt_height); });
    for (float z = block.crown(across); z <= roof; z += COLUMN_STEP)
        column.add(block.project(block.record.half_depth, across, z), z);
}

void paint_roof_and_ceiling(const Block& block, float across) {
    float depth = block.record.half_depth;
    float roof = block.roof(across);
    float crown = block.crown(across);
    bool rib = num::fraction(std::fabs(3.5F * across)) < 0.12F;
    uint32_t ceiling = block.own[(across > 0 ? 2U : 1U) - (rib ? 1U : 0U)];
    for (float along = -depth; along <= depth; along += 0.08F) {
        splat(block.context, block.project(along, across, roof), [&] {
            bool trodden = block.detail == AGED && std::fabs(along) < 0.35F * depth;
            return block.pattern(block.own, trodden ? 4 : 3, 1.4F * along, 1.6F * across);
        });
        if (block.is_open(across)) splat(block.context, block.project(along, across, crown), [&] { return ceiling; });
    }
}

// Shades of the two faces of a parapet.
struct RimShades {
    int outer;
    int inner;
};

// A parapet at one end: a face toward either side under a coping.
void paint_rim(const Block& block, float across, float end, float inward, RimShades shades) {
    constexpr float LAYERS[] = {0, 0.06F, 0.12F, 0.18F};
    constexpr float HEIGHT = 0.5F, COPING = 0.38F;
    float roof = block.roof(across);
    bool seam = num::fraction(std::fabs(1.65F * across)) < 0.09F;
    for (float layer : LAYERS) {
        bool outermost = layer == LAYERS[0];
        bool is_face = outermost || layer == LAYERS[3];
        auto column = sample_row<float>(block.context, [&](float z, int, int) {
            if (z > roof + COPING) return block.own[seam ? 1 : outermost ? 4 : 3];
            return block.pattern(block.own, outermost ? shades.outer : shades.inner, across, z);
        });
        for (float z = roof; z <= roof + HEIGHT; z += COLUMN_STEP) {
            if (is_face || z > roof + COPING) column.add(block.project(end + inward * layer, across, z), z);
        }
    }
}

void paint_corner_posts(const Block& block) {
    struct Corner { float along, across, seed; };
    constexpr Corner CORNERS[] = {{-1, -1, 7}, {1, -1, 9}, {-1, 1, 9}, {1, 1, 11}};
    auto brighter = [](uint8_t channel) { return uint32_t{num::to_u8(1.08F * channel)}; };
    const MaterialBlock& record = block.record;
    uint32_t cap = colour::rgb(brighter(record.red), brighter(record.green), brighter(record.blue));
    auto post = [&](uint32_t colour, Vec3 centre, float half, float bottom, float top, float seed) {
        block.context.draw_box(colour, centre.x - half, centre.y - half, bottom, centre.x + half, centre.y + half, top,
                               seed);
    };
    for (const Corner& corner : CORNERS) {
        Vec3 centre = block.point(corner.along * (record.half_depth - 0.1F), corner.across * record.half_width, 0);
        post(block.colour, centre, 0.2F, 0, 0.7F, corner.seed);
        post(cap, centre, 0.24F, 0.66F, 0.78F, 4);
    }
}

void paint_low_panels(const Block& block) {
    float depth = block.record.half_depth;
    for (float side : {-OPENING, OPENING}) {
        Vec3 start = block.point(-depth, side * block.record.half_width, 0);
        Vec3 end = block.point(depth, side * block.record.half_width, 0);
        block.context.draw_material_box(block.record.material, block.colour, 1, start.x, start.y, end.x, end.y, 0,
                                        0.25F);
    }
}

constexpr float CANOPY = 0.56F; // share of the width

void paint_canopy_poles(const Block& block) {
    constexpr float HEIGHT = 1.55F;
    float depth = block.record.half_depth;
    for (float along : {-depth + 0.18F, depth - 0.18F}) {
        for (int i = -2; i <= 2; ++i) {
            float across = static_cast<float>(i) * 0.48F * CANOPY * block.record.half_width;
            Vec3 foot = block.point(along, across, block.roof(across));
            draw_ball_chain(block.context, colour::rgb(238, 232, 220), BallFinish::Solid, foot,
                            foot + Vec3{0, 0, HEIGHT}, 0.1F, 0.08F);
        }
    }
}

void paint_canopy(const Block& block) {
    constexpr float STEP = 0.09F;
    Ramp tiles = cached_shade_ramp(colour::rgb(174, 86, 66));
    float width = CANOPY * block.record.half_width;
    float depth = block.record.half_depth + 0.15F;
    for (float across = -width; across <= width; across += STEP) {
        float eaves = std::fmax(block.roof(across) + 1.52F, block.record.height + 1.13F);
        for (float along = -depth; along <= depth; along += STEP) {
            float z = eaves + 0.65F * (1 - std::fmin(std::fabs(along) / depth, 1.0F));
            splat(block.context, block.project(along, across, z), [&] {
                int step = math::brick_cell(across, along, block.detail, 3, 2.2F, 0.24F, 0.1F).step;
                return shade_of(tiles, step + (along > 0 ? 3 : 2));
            });
        }
    }
}

} // namespace

void RenderContext::draw_material_box(uint8_t material, uint32_t colour, int base, float x0, float y0, float x1,
                                      float y1, float z0, float z1) {
    Ramp ramp = cached_shade_ramp(colour);
    Ramp accent = material_shade_ramp(material, colour);
    int detail = math::detail_level();
    Vec2 run = {x1 - x0, y1 - y0};
    Panel panel = {{x0, y0}, std::fmax(length(run), 0.01F), z0, z1, detail, detail == AGED && z1 - z0 > 1.4F,
                   detail == AGED && z1 - z0 > 0.9F};
    float step = sample_step(*this, 0.08F);
    Steps lengths(0, panel.length, step);
    Steps heights(z0, z1, step);
    with_projection(*this, [&](auto project) {
        for (float along = lengths.start; along <= lengths.end; along += step) {
            PanelWear wear(panel, along);
            auto column = sample_row<float>(*this, [&](float z, int, int) {
                return math::material_pattern(MaterialKind{material}, ramp, accent, base + wear.at(z), x0 + y0 + along,
                                              z);
            });
            float x = x0 + run.x * along / panel.length;
            float y = y0 + run.y * along / panel.length;
            for (float z = heights.start; z <= heights.end; z += step) column.add(project(x, y, z), z);
        }
    });
}

void RenderContext::draw_material_block(const MaterialBlock& record) {
    Block block = block_of(*this, record);
    for (float across = -record.half_width; across <= record.half_width; across += COLUMN_STEP) {
        paint_end_wall(block, across);
        paint_roof_and_ceiling(block, across);
        paint_rim(block, across, -record.half_depth, 1, {2, 3});
        paint_rim(block, across, record.half_depth, -1, {3, 1});
    }
    paint_corner_posts(block);
    paint_low_panels(block);
    if (record.canopy == 0) return;
    paint_canopy_poles(block);
    paint_canopy(block);
}
