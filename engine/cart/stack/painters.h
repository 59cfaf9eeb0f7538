// The sprite-stack engine's own models: what carts show that bring no model of their own. All are finalized.
#pragma once

#include "engine/cart/stack/stack_cart.h"
#include "engine/record/custom_model.h"
#include "engine/stack_engine/model.h"

struct SkinTexture;

namespace stack_cart {

// --- Things (painters.cpp) ---
// The model of a step that is neither a person, an entity nor one of the cart's own models.
StackModel build_thing_model(const CartRecord& record, const BuildStep& step);
StackModel build_flag_model(uint32_t cloth);

// --- Structures (structures.cpp) ---
StackModel build_tower_model(uint32_t wall, uint32_t roof);
StackModel build_wall_model(uint32_t variant); // 4 is a castle's, the others are things to hide behind
StackModel build_roof_model(uint32_t variant); // a block with a flat roof, in four variants
StackModel build_stairs_model();

// --- Houses (houses.cpp): seven variants, in two colours of the cart ---
StackModel build_house_model(uint32_t variant, uint32_t colour1, uint32_t colour2);

// --- People (figures.cpp) ---
StackModel build_figure_model(uint32_t outfit, uint32_t legs, uint32_t hair, uint32_t skin, uint32_t trim);
// Paints a skin over the voxels of one colour, around an upright axis or a centre.
void apply_skin(StackModel& model, const SkinTexture& skin, uint32_t key, bool cylinder);
StackModel make_stride_frame(const StackModel& model);

// --- The cart's own models, and wheels (custom.cpp) ---
// `surface` is what lies on top: the numbers of ModelCap.
StackModel build_custom_model(const CustomModel& model, uint8_t surface);
// One of the four positions of a turning wheel.
StackModel build_wheel_model(uint32_t frame);

} // namespace stack_cart
