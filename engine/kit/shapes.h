// Shapes that the prefab kit, the scenes and the houses of a cart share.
#pragma once

#include <cstdint>

enum class RoofShape : uint8_t { flat, gable, hip, vault, dome, cone };
