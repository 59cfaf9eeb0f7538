// Puts the models of a cart's art into the pictures of the three world engines.
#pragma once

#include "engine/base/result.h"
#include "engine/scene/layered.h"
#include "engine/scene/scene.h"

#include <cstdint>
#include <string_view>

struct ModelStamp {
    int32_t x = 0;
    int32_t y = 0;
    float yaw = 0;
    float scale = 1; // counts as 0.25 to 4
    uint8_t layer = 0;
};

namespace scene {

// Where it may have drawn; z is the layer. The verb charges it.
Result<SceneBox> stamp_model(WorldTarget& target, std::string_view model, const ModelStamp& stamp);

} // namespace scene
