#include "engine/arch/decor_tables.h"

namespace decor {

namespace {

using arch::SOLID;
using enum PropKind;

constexpr DecorItem SHOP[] = {
    {{crates, 0.85F, 0.85F, 0.9F, {164, 118, 76}, SOLID}, 0.52F, 0.6F, -1.25F},
    {{sack, 0.6F, 0.6F, 0.75F, {202, 180, 140}}, 0.38F, 0.6F, -2.0F},
};
constexpr DecorItem INN[] = {
    {{hanging_sign, 0.5F, 0.5F, 2.2F, 11}, 0.35F, 0.55F, -1.35F},
    {{barrel, 0.65F, 0.65F, 0.95F, 9, SOLID}, 0.42F, 0.72F, 1.85F},
    {{table, 0.9F, 0.9F, 0.8F, 8, SOLID}, 0.65F, 1.35F, -1.65F},
};
constexpr DecorItem TEAHOUSE[] = {
    {{hanging_sign, 0.5F, 0.5F, 2.3F, {196, 52, 64}}, 0.35F, 0.55F, -1.35F},
    {{table, 0.9F, 0.9F, 0.8F, {188, 72, 74}, SOLID}, 0.62F, 1.25F, 1.65F},
    {{pot, 0.55F, 0.55F, 0.7F, {198, 86, 86}}, 0.36F, 0.5F, -1.15F},
};
constexpr DecorItem MANOR[] = {
    {{banner, 0.9F, 0.2F, 2.8F, 10}, 0.36F, 0.55F, -1.65F},
    {{banner, 0.9F, 0.2F, 2.8F, 10}, 0.36F, 0.55F, 1.65F},
};
constexpr DecorItem TEMPLE[] = {
    {{pot, 0.55F, 0.55F, 0.7F, {186, 102, 74}}, 0.38F, 0.55F, -1.35F},
    {{pot, 0.55F, 0.55F, 0.7F, {186, 102, 74}}, 0.38F, 0.55F, 1.35F},
};
constexpr DecorItem FORGE[] = {
    {{firewood, 0.9F, 0.85F, 0.8F, {122, 82, 50}, SOLID}, 0.5F, 0.65F, -1.3F},
    {{crates, 0.85F, 0.85F, 0.9F, {146, 110, 74}, SOLID}, 0.48F, 0.65F, -2.25F},
    {{barrel, 0.65F, 0.65F, 0.95F, 9, SOLID}, 0.42F, 0.7F, 1.7F},
};
constexpr DecorItem MILL[] = {
    {{cart, 1.1F, 0.85F, 0.95F, 9, SOLID}, 0.62F, 0.9F, -1.5F},
    {{sack, 0.65F, 0.65F, 0.78F, {212, 190, 146}}, 0.38F, 0.65F, 1.3F},
    {{barrel, 0.65F, 0.65F, 0.9F, {70, 66, 74}, SOLID}, 0.42F, 0.65F, 2.0F},
};
constexpr DecorItem BOATHOUSE[] = {
    {{barrel, 0.65F, 0.65F, 0.92F, 9, SOLID}, 0.42F, 0.6F, -1.2F},
    {{rope, 0.65F, 0.65F, 0.55F, {186, 158, 114}}, 0.38F, 0.65F, 1.4F},
    {{crates, 0.85F, 0.85F, 0.85F, {154, 116, 78}, SOLID}, 0.48F, 0.75F, -2.0F},
};
constexpr DecorItem BATHHOUSE[] = {
    {{bench, 1.5F, 0.55F, 0.7F, 7}, 0.52F, 0.75F, -1.45F},
    {{pot, 0.58F, 0.58F, 0.75F, {118, 148, 152}}, 0.38F, 0.55F, 1.45F},
};
constexpr DecorItem LODGE[] = {
    {{firewood, 1.2F, 0.55F, 0.45F, {118, 84, 54}}, 0.5F, 0.9F, -1.35F},
    {{crates, 0.85F, 0.85F, 0.85F, {148, 112, 74}, SOLID}, 0.48F, 0.8F, 1.45F},
};

constexpr DecorItem TOWER_ITEMS[] = {
    {{barrel, 0.65F, 0.65F, 0.95F, 9, SOLID}, 0.42F, 0.65F, 0.45F},
    {{crates, 0.8F, 0.8F, 0.85F, {158, 114, 72}, SOLID}, 0.48F, 0.65F, 1.17F},
};

constexpr DecorItem STALL_ITEMS[] = {
    {{sack, 0.55F, 0.55F, 0.7F, {202, 180, 140}}, 0.28F, 1.15F, 0.35F},
    {{barrel, 0.55F, 0.55F, 0.85F, 9, SOLID}, 0.32F, -1.15F, 0.32F},
};
constexpr DecorItem CRATES_ITEMS[] = {
    {{pot, 0.5F, 0.5F, 0.65F, {186, 102, 74}}, 0.28F, 0.78F, 0.3F},
};
constexpr DecorItem FREIGHT_ITEMS[] = {
    {{barrel, 0.65F, 0.65F, 0.75F, 9}, 0.36F, 0.85F, 0.35F},
    {{rope, 0.65F, 0.65F, 0.75F, 9}, 0.36F, -0.75F, 0.45F},
    {{sack, 0.65F, 0.65F, 0.75F, 9}, 0.36F, 0.25F, -0.78F},
};
constexpr DecorItem BROKEN_PILLAR_ITEMS[] = {
    {{rubble, 0.9F, 0.9F, 0.4F, 7}, 0.42F, 0.85F, 0.35F},
    {{fern, 0.7F, 0.7F, 0.4F, 15}, 0.34F, -0.7F, 0.5F},
};
constexpr DecorItem YARD_ITEMS[] = {
    {{crates, 0.85F, 0.85F, 0.85F, {160, 116, 76}, SOLID}, 0.48F, 0.82F, 0.2F},
    {{sack, 0.55F, 0.55F, 0.7F, {202, 180, 140}}, 0.35F, -0.68F, 0.42F},
};

} // namespace

constinit const std::span<const DecorItem> TOWER_BASE = TOWER_ITEMS;
constinit const std::span<const DecorItem> BESIDE_STALL = STALL_ITEMS;
constinit const std::span<const DecorItem> BESIDE_CRATES = CRATES_ITEMS;
constinit const std::span<const DecorItem> BESIDE_FREIGHT = FREIGHT_ITEMS;
constinit const std::span<const DecorItem> BESIDE_BROKEN_PILLAR = BROKEN_PILLAR_ITEMS;
constinit const std::span<const DecorItem> BESIDE_YARD_WOOD = YARD_ITEMS;

EntranceDecor entrance_decor(BuildingPurpose purpose) {
    switch (purpose) {
    case BuildingPurpose::shop:
    case BuildingPurpose::workshop: return {SHOP};
    case BuildingPurpose::inn: return {INN};
    case BuildingPurpose::teahouse: return {TEAHOUSE};
    case BuildingPurpose::manor: return {MANOR, true};
    case BuildingPurpose::temple:
    case BuildingPurpose::library: return {TEMPLE, true};
    case BuildingPurpose::forge:
    case BuildingPurpose::mine: return {FORGE};
    case BuildingPurpose::mill:
    case BuildingPurpose::windmill: return {MILL};
    case BuildingPurpose::boathouse: return {BOATHOUSE};
    case BuildingPurpose::bathhouse: return {BATHHOUSE};
    case BuildingPurpose::lodge: return {LODGE};
    default: return {};
    }
}

} // namespace decor
