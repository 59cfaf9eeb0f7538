// What is built for a sprite-stack cart, in which order, and where it goes.
#pragma once

#include "engine/cart/stack/stack_cart.h"
#include "engine/stack_engine/model.h"

#include <utility>
#include <vector>

namespace stack_cart {

std::vector<BuildStep> plan_build_steps(const CartRecord& record, bool vehicle);
// The model, and from how many sides it is baked.
std::pair<StackModel, uint32_t> build_step_model(bool vehicle, const CartRecord& record, const BuildStep& step);
void apply_build_step(StackCart& cart, const CartRecord& record, const BuildStep& step, RotationSet sprites);
// The cart's own models that replace none of the engine's.
std::vector<uint32_t> extra_custom_models(const CartRecord& record);

} // namespace stack_cart
