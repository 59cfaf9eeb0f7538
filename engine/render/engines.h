// The four ways in which a game can be drawn.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

enum class RenderEngine : uint8_t { context = 0, stack = 1, core = 2, voxel = 3 };

// As players know them, by RenderEngine.
inline constexpr std::array<std::string_view, 4> ENGINE_NAMES{"Dovrel", "Brolund", "Galdrin", "Hesker"};
