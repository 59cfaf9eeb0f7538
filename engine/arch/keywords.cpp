#include "engine/arch/keywords.h"

#include "engine/record/fields.h"

namespace arch {

namespace {

using cart::Words;

constexpr Words<ArchStyle> STYLES[] = {
    {ArchStyle::harbor, "canal harbor coastal harbour venetian mediterranean"},
    {ArchStyle::alpine, "abbey alpine cloister monastery himalayan"},
    {ArchStyle::sandstone, "fort jaipur sandstone rajasthani"},
    {ArchStyle::mohalla, "querlin indian mohalla"},
    {ArchStyle::timber, "wood timber nordic cottage"},
    {ArchStyle::urban, "city urban cyber modern contemporary"},
    {ArchStyle::kyoto, "kyoto shrine machiya japanese"},
};

constexpr Words<Condition> CONDITIONS[] = {
    {Condition::mended, "mended patched repaired"},
    {Condition::ruined, "ruin ruined broken crumbled"},
    {Condition::overgrown, "ivy wild mossy overgrown"},
};

constexpr Words<DistrictKind> DISTRICTS[] = {
    {DistrictKind::market, "market bazaar square plaza"},
    {DistrictKind::harbor, "dock quay port harbor harbour waterfront"},
    {DistrictKind::garden, "park grove garden orchard"},
    {DistrictKind::castle, "fort keep bailey castle citadel"},
    {DistrictKind::monastery, "abbey shrine cloister monastery"},
    {DistrictKind::ruins, "ruin ruins overgrown"},
};

constexpr Words<BuildingPurpose> PURPOSES[] = {
    {BuildingPurpose::cottage, "hut shack hovel cottage"},
    {BuildingPurpose::shop, "shop store bakery market stall_house"},
    {BuildingPurpose::inn, "inn pub tavern"},
    {BuildingPurpose::teahouse, "salon parlor parlour teahouse velvet_inn lantern_house"},
    {BuildingPurpose::manor, "keep hall manor castle palace citadel"},
    {BuildingPurpose::tower, "tower turret belltower watchtower lighthouse"},
    {BuildingPurpose::temple, "chapel shrine temple sanctuary monastery"},
    {BuildingPurpose::library, "study library scriptorium"},
    {BuildingPurpose::workshop, "craft workshop carpenter"},
    {BuildingPurpose::forge, "forge smithy blacksmith"},
    {BuildingPurpose::mine, "mine quarry mine_portal"},
    {BuildingPurpose::mill, "mill watermill"},
    {BuildingPurpose::windmill, "windmill"},
    {BuildingPurpose::boathouse, "pier wharf fishery boathouse"},
    {BuildingPurpose::bathhouse, "spa bath onsen bathhouse"},
    {BuildingPurpose::lodge, "camp lodge outpost hunter_camp"},
    {BuildingPurpose::storehouse, "barn storage granary warehouse"},
    {BuildingPurpose::gatehouse, "gatehouse"},
};

constexpr Words<PathSurface> SURFACES[] = {
    {1, "stone paving flagstone"},
    {2, "dirt earth trail"},
    {3, "gravel pebble"},
    {4, "wood plank timber boardwalk"},
};

constexpr Words<RoofShape> ROOFS[] = {
    {RoofShape::flat, "flat"},          {RoofShape::gable, "gable"}, {RoofShape::hip, "hip"},
    {RoofShape::vault, "vault barrel"}, {RoofShape::dome, "dome"},   {RoofShape::cone, "spire cone"},
};

constexpr Words<MaterialKind> MATERIALS[] = {
    {MaterialKind::plaster, "plaster stucco"},     {MaterialKind::brick, "brick"},
    {MaterialKind::stone, "stone cobble"},         {MaterialKind::planks, "wood planks timber"},
    {MaterialKind::tile, "tile"},                  {MaterialKind::metal, "metal"},
    {MaterialKind::thatch, "thatch straw"},        {MaterialKind::marble, "marble"},
};

constexpr Words<RoomKind> ROOMS[] = {
    {RoomKind::inn, "inn hall tavern"},
    {RoomKind::parlour, "salon parlor lounge parlour"},
    {RoomKind::bedroom, "dorm cell loft bedroom quarters"},
    {RoomKind::kitchen, "hearth bakery kitchen"},
    {RoomKind::workshop, "forge craft smithy workshop"},
    {RoomKind::shop, "shop store merchant"},
    {RoomKind::study, "study library archive scriptorium"},
    {RoomKind::chapel, "chapel shrine throne sanctuary"},
    {RoomKind::storage, "vault cellar storage warehouse"},
};

} // namespace

ArchStyle style_from_keyword(std::string_view word) {
    return cart::find_word(word, STYLES).value_or(ArchStyle::plain);
}
Condition condition_from_keyword(std::string_view word) {
    return cart::find_word(word, CONDITIONS).value_or(Condition::intact);
}
DistrictKind district_kind_from_keyword(std::string_view word) {
    return cart::find_word(word, DISTRICTS).value_or(DistrictKind::residential);
}
BuildingPurpose purpose_from_keyword(std::string_view word) {
    return cart::find_word(word, PURPOSES).value_or(BuildingPurpose::house);
}
PathSurface surface_from_keyword(std::string_view word) {
    return cart::find_word(word, SURFACES).value_or(PathSurface{0});
}

std::optional<RoofShape> roof_from_keyword(std::string_view word) { return cart::find_word(word, ROOFS); }
std::optional<MaterialKind> material_from_keyword(std::string_view word) { return cart::find_word(word, MATERIALS); }
std::optional<RoomKind> room_from_keyword(std::string_view word) { return cart::find_word(word, ROOMS); }

std::optional<RGB> read_plan_color(const JsonValue& value) {
    const std::span<const JsonValue> channels = value.items();
    if (channels.size() < 3) return std::nullopt;
    const auto read = [&](size_t i) { return cart::lenient_byte(channels[i]).value_or(uint8_t{160}); };
    return RGB{read(0), read(1), read(2)};
}

} // namespace arch
