// The words with which a cart describes its town. Each look-up takes a word as cart::keyword gives it and knows whole
// words only. Props and arenas have word lists of their own.
#pragma once

#include "engine/record/world_plan.h"

#include <string_view>

class JsonValue;

namespace arch {

ArchStyle style_from_keyword(std::string_view word);
Condition condition_from_keyword(std::string_view word);
DistrictKind district_kind_from_keyword(std::string_view word);
BuildingPurpose purpose_from_keyword(std::string_view word);
PathSurface surface_from_keyword(std::string_view word);

// Nothing when the cart leaves the choice to the generator.
std::optional<RoofShape> roof_from_keyword(std::string_view word);
std::optional<MaterialKind> material_from_keyword(std::string_view word);
std::optional<RoomKind> room_from_keyword(std::string_view word);

// [r, g, b]; nothing for any other value.
std::optional<RGB> read_plan_color(const JsonValue& value);

} // namespace arch
