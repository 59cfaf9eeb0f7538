// Models that carts define, and the wheels of a vehicle.
#include "engine/cart/stack/brush.h"
#include "engine/cart/stack/painters.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace stack_cart {
namespace {

// --- Carving: a voxel stays where it is seen from all four sides ---

// The cells of the pictures that show a voxel.
struct FaceCells {
    const ModelFaces& faces;
    uint32_t width = 0;
    uint32_t depth = 0;
    uint32_t height = 0;

    uint32_t top(uint32_t x, uint32_t y) const { return faces.top[y * width + x]; }
    uint32_t side(uint32_t y, uint32_t z) const { return faces.side[(height - 1 - z) * depth + y]; }
    uint32_t front(uint32_t x, uint32_t z) const { return faces.front[(height - 1 - z) * width + x]; }
    // Seen from behind, left is right.
    uint32_t back(uint32_t x, uint32_t z) const { return faces.back[(height - 1 - z) * width + width - 1 - x]; }

    bool are_complete() const {
        const auto cells = [](uint32_t columns, uint32_t rows) { return uint64_t{columns} * rows; };
        return faces.top.size() >= cells(width, depth) && faces.side.size() >= cells(depth, height) &&
               faces.front.size() >= cells(width, height) && faces.back.size() >= cells(width, height);
    }
};

// 0 where the voxel is empty.
uint32_t carved_colour(const FaceCells& cells, uint32_t x, uint32_t y, uint32_t z) {
    const uint32_t top = cells.top(x, y);
    const uint32_t side = cells.side(y, z);
    const uint32_t front = cells.front(x, z);
    const uint32_t back = cells.back(x, z);
    if (top == 0 || side == 0 || front == 0 || back == 0) return 0;
    if (z + 1 == cells.height || cells.side(y, z + 1) == 0) return top;
    return y < cells.depth / 4 ? front : y > 3 * cells.depth / 4 ? back : side;
}

void carve(StackModel& model, const ModelFaces& faces) {
    const FaceCells cells{faces, model.width, model.depth, model.height};
    if (!cells.are_complete()) return;
    std::vector<uint32_t> glowing = faces.emissive; // thousands, where a cart repeats colours
    std::ranges::sort(glowing);
    for (uint32_t z = 0; z < model.height; ++z) {
        for (uint32_t y = 0; y < model.depth; ++y) {
            for (uint32_t x = 0; x < model.width; ++x) {
                const uint32_t colour = carved_colour(cells, x, y, z);
                if (colour == 0) continue;
                model.set_voxel(x, y, z, colour, std::ranges::binary_search(glowing, colour));
            }
        }
    }
}

// --- Operations ---

struct OpPainter {
    StackModel& model;

    void operator()(const model_op::Box& op) const {
        const auto [x0, y0, z0] = op.from;
        const auto [x1, y1, z1] = op.to;
        model.fill_box(x0, y0, z0, x1, y1, z1, op.color | colour::OPAQUE, op.emissive);
    }
    void operator()(const model_op::Cut& op) const {
        const auto [x0, y0, z0] = op.from;
        const auto [x1, y1, z1] = op.to;
        model.clear_box(x0, y0, z0, x1, y1, z1);
    }
    void operator()(const model_op::Cylinder& op) const {
        model.fill_cylinder(op.z0, op.z1, op.color | colour::OPAQUE, op.cx, op.cy, op.r, op.emissive);
    }
    void operator()(const model_op::Cone& op) const {
        model.fill_cone(op.z0, op.z1, op.color | colour::OPAQUE, op.cx, op.cy, op.r, op.r_top, op.emissive);
    }
    void operator()(const model_op::Dome& op) const {
        model.fill_dome(op.z0, op.h, op.color | colour::OPAQUE, op.cx, op.cy, op.r, op.emissive);
    }
    void operator()(const model_op::Ellipsoid& op) const {
        model.fill_ellipsoid(op.color | colour::OPAQUE, op.emissive, op.cx, op.cy, op.cz, op.rx, op.ry, op.rz);
    }
    void operator()(const model_op::Material& op) const { model.current_gloss = static_cast<uint8_t>(op.material); }
    void operator()(const model_op::RoundedRect& op) const {
        model.fill_rounded_prism(op.z0, op.z1, op.color | colour::OPAQUE, op.x0, op.y0, op.x1, op.y1, op.r,
                                 op.emissive);
    }
    void operator()(const model_op::Loft& op) const {
        model.fill_loft(op.z0, op.z1, op.color | colour::OPAQUE, {op.c0x, op.c0y, op.r0x, op.r0y},
                        {op.c1x, op.c1y, op.r1x, op.r1y}, op.roundness, op.emissive);
    }
    void operator()(const model_op::Limb& op) const {
        model.fill_capsule({op.p0x, op.p0y, op.p0z}, {op.p1x, op.p1y, op.p1z}, op.color | colour::OPAQUE, op.r0, op.r1,
                           op.emissive);
    }
    void operator()(const model_op::Foliage& op) const {
        paint_foliage(model, op.color, {op.cx, op.cy, op.cz}, {op.rx, op.ry, op.rz}, op.seed);
    }
    void operator()(const model_op::Panel& op) const {
        const auto [x0, y0, z0] = op.from;
        const auto [x1, y1, z1] = op.to;
        model.darken_grid_lines(x0, y0, z0, x1, y1, z1, op.step[0], op.step[1], op.step[2], op.darken);
    }
};

// Small models would lose their shape.
uint32_t default_bevel(const StackModel& model) {
    return model.width > 9 && model.depth > 9 && model.height >= 8 ? 1 : 0;
}

} // namespace

StackModel build_custom_model(const CustomModel& definition, uint8_t surface) {
    const auto [width, depth, height] = definition.size;
    StackModel model(width, depth, height);
    if (definition.faces) carve(model, *definition.faces);
    for (const ModelOp& op : definition.ops) std::visit(OpPainter{model}, op);
    model.current_gloss = 0;
    if (definition.mirror_x) model.mirror_x();
    model.round_corners(definition.bevel.value_or(default_bevel(model)));
    model.finalize();
    model.weather(height > 17, definition.wear.value_or(0.32F));
    model.dust_tops(definition.cap == ModelCap::not_given ? surface : static_cast<uint8_t>(definition.cap));
    return model;
}

// A disc of three layers whose axle runs across the model.
StackModel build_wheel_model(uint32_t frame) {
    constexpr uint32_t SPOKE = 0xFFDACCC4, HUB = 0xFF776F6B, TREAD = 0xFF201A18, TYRE = 0xFF2A2220;
    constexpr uint8_t GLOSSY = 2;
    constexpr float EIGHTH_TURN = std::numbers::pi_v<float> / 4;
    StackModel wheel(5, 8, 8);
    for (uint32_t z = 0; z < 8; ++z) {
        for (uint32_t y = 0; y < 8; ++y) {
            const float dz = static_cast<float>(z) + 0.5F - 4.0F;
            const float dy = static_cast<float>(y) + 0.5F - 4.0F;
            const float r = std::sqrt(dy * dy + dz * dz);
            if (r > 3.0F) continue;
            const float angle = std::atan2(dz, dy) + static_cast<float>(frame) * EIGHTH_TURN;
            const bool on_spoke =
                std::fabs(std::sin(2.0F * angle)) < 0.34F || std::fabs(std::cos(2.0F * angle)) < 0.34F;
            const uint32_t hub = on_spoke || r < 0.756F ? SPOKE : HUB;
            const uint32_t tyre = r > 2.1F && std::sin(6.0F * angle) > 0.25F ? TREAD : TYRE;
            for (const uint32_t x : {1U, 2U, 3U}) {
                const bool shows_hub = x != 2 && r <= 1.68F;
                wheel.current_gloss = shows_hub ? GLOSSY : 0;
                wheel.set_voxel(x, y, z, shows_hub ? hub : tyre);
            }
        }
    }
    wheel.current_gloss = 0;
    wheel.finalize();
    return wheel;
}

} // namespace stack_cart
