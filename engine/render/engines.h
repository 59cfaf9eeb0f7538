// The four ways in which a game can be drawn.
#pragma once

#include "engine/base/table.h"

#include <array>
#include <cstdint>
#include <string_view>

enum class RenderEngine : uint8_t { context = 0, stack = 1, core = 2, voxel = 3 };

// As players know them.
inline constexpr auto ENGINE_NAMES = table_by_kind<RenderEngine::voxel, std::string_view>({
    {RenderEngine::context, "Dovrel"}, {RenderEngine::stack, "Brolund"}, {RenderEngine::core, "Galdrin"},
    {RenderEngine::voxel, "Hesker"},
});
