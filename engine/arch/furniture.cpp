#include "engine/arch/furniture.h"

#include "engine/base/table.h"

namespace arch {

namespace {

using enum PropKind;

constexpr Thing SERVED_TABLE{table, 0.95F, 0.95F, 0.8F, {236, 226, 208}, SOLID};
constexpr Furniture INN[] = {
    {{hearth, 1.8F, 0.95F, 2.2F, 7, SOLID}, -2.6F, back(1.25F)},
    {{smoke, 0.5F, 0.5F, 0.8F, {232, 214, 186}}, -2.6F, back(1.25F), 2.1F},
    {{counter, 2.3F, 0.85F, 0.95F, 9, SOLID}, left(2.2F), -0.4F},
    {{cask_rack, 1.7F, 0.7F, 0.9F, {138, 88, 56}, SOLID}, left(2), back(1.6F)},
    {{rug, 2.8F, 2, 0.05F, ACCENT}, -1.8F, 0.5F},
    {SERVED_TABLE, -0.6F, -0.8F},
    {{bench, 1.8F, 0.5F, 0.7F, 9}, -2.6F, back(2.9F)},
    {{firewood, 0.9F, 0.6F, 0.5F, {132, 92, 60}}, -0.8F, back(1.4F)},
    {SERVED_TABLE, right(2.6F), 1.6F},
    {{banner, 1, 0.2F, 2.5F, ACCENT}, -5.0F, back(0.9F)},
};

constexpr Thing RED_BANNER{banner, 0.95F, 0.2F, 2.5F, {196, 48, 62}};
constexpr Thing RED_LANTERN{hanging_lantern, 0.35F, 0.35F, 2.8F, {248, 128, 92}};
constexpr Thing PINK_TABLE{table, 0.95F, 0.95F, 0.8F, {218, 168, 152}, SOLID};
constexpr Furniture PARLOUR[] = {
    {{rug, 3.4F, 2.4F, 0.05F, {178, 44, 58}}, -2.2F, 0.2F},
    {{rug, 2.4F, 1.8F, 0.05F, {196, 62, 72}}, right(3), 1.6F},
    {RED_BANNER, -5.2F, back(0.92F)},
    {RED_BANNER, -1.8F, back(0.92F)},
    {RED_BANNER, 0.2F, back(0.92F)},
    {RED_LANTERN, -2.4F, -0.4F},
    {RED_LANTERN, right(3), 1.0F},
    {{counter, 2.2F, 0.8F, 0.95F, {126, 62, 54}, SOLID}, left(2.2F), -0.6F},
    {PINK_TABLE, -1.8F, -1.2F},
    {PINK_TABLE, -2.8F, 2.0F},
    {{bench, 1.8F, 0.5F, 0.7F, {132, 66, 56}}, right(2.8F), 2.6F},
    {{pot, 0.6F, 0.6F, 0.8F, {198, 76, 84}}, left(1.9F), 2.2F},
};

constexpr Furniture BEDROOM[] = {
    {{bed, 1.6F, 1.15F, 0.9F, ACCENT, SOLID}, left(2.3F), back(2.1F)},
    {{bookshelf, 1.5F, 0.6F, 1.8F, 9, SOLID}, left(2.2F), 1.2F},
    {{rug, 2.6F, 1.9F, 0.05F, 11}, 1.6F, 0.8F},
    {{table, 0.95F, 0.95F, 0.8F, 8, SOLID}, 1.8F, 0.8F},
    {{pot, 0.6F, 0.6F, 0.8F, {186, 102, 74}}, right(1.6F), 2.2F},
};

constexpr Furniture KITCHEN[] = {
    {{hearth, 1.8F, 0.95F, 2.2F, 7, SOLID}, -1.0F, back(1.25F)},
    {{counter, 2.2F, 0.8F, 0.95F, 9, SOLID}, left(2.2F), -0.6F},
    {{sack, 0.7F, 0.7F, 0.8F, {204, 182, 142}}, right(1.8F), back(1.8F)},
    {{barrel, 0.7F, 0.7F, 1, 9, SOLID}, right(1.8F), -0.4F},
    {{table, 0.9F, 0.9F, 0.8F, {230, 218, 198}, SOLID}, 1.6F, 1.0F},
    {{bucket, 0.5F, 0.5F, 0.5F, {132, 140, 150}}, -2.8F, back(1.8F)},
};

constexpr Furniture WORKSHOP[] = {
    {{hearth, 1.9F, 1, 2.3F, {116, 110, 108}, SOLID}, -3.2F, back(1.25F)},
    {{smoke, 0.6F, 0.6F, 0.9F, {196, 188, 180}}, -3.2F, back(1.25F), 2.2F},
    {{workbench, 2, 0.9F, 1, 9, SOLID}, -0.4F, back(1.5F)},
    {{workbench, 1.8F, 0.9F, 1, 9, SOLID}, left(2.2F), 0.8F},
    {{firewood, 0.95F, 0.65F, 0.55F, {122, 86, 56}}, -1.6F, back(1.5F)},
    {{bucket, 0.55F, 0.55F, 0.55F, {112, 128, 146}}, -3.0F, back(2.8F)},
    {{crates, 1.1F, 1.1F, 1, {154, 112, 72}, SOLID}, right(2.2F), back(2)},
    {{barrel, 0.75F, 0.75F, 1, 9, SOLID}, right(2.1F), 0.2F},
};

constexpr Furniture SHOP[] = {
    {{counter, 2.5F, 0.85F, 0.95F, 9, SOLID}, -1.8F, back(2)},
    {{bookshelf, 1.6F, 0.6F, 1.85F, 9, SOLID}, left(2), back(1.35F)},
    {{rug, 2.6F, 1.8F, 0.05F, ACCENT}, -1.6F, 0.8F},
    {{pot, 0.6F, 0.6F, 0.8F, {188, 106, 76}}, left(1.8F), 1.8F},
    {{crates, 1.1F, 1.1F, 1, {166, 122, 78}, SOLID}, right(2.2F), 1.4F},
    {{sack, 0.7F, 0.7F, 0.8F, {206, 186, 146}}, right(2), 2.8F},
};

constexpr Thing BOOKSHELF{bookshelf, 1.6F, 0.6F, 2, {104, 72, 48}, SOLID};
constexpr Furniture STUDY[] = {
    {BOOKSHELF, -5.8F, back(1.25F)},
    {BOOKSHELF, -0.4F, back(1.25F)},
    {BOOKSHELF, 2.2F, back(1.25F)},
    {{bookshelf, 1.4F, 0.6F, 2, {104, 72, 48}, SOLID}, left(1.6F), 0.6F},
    {{rug, 3, 2, 0.05F, {146, 56, 54}}, 0.6F, 0.5F},
    {{table, 0.95F, 0.95F, 0.8F, {224, 212, 188}, SOLID}, 1.4F, 0.4F},
    {{bench, 1.7F, 0.5F, 0.7F, 9}, -0.8F, 0.2F},
};

constexpr Thing PILLAR{pillar, 0.9F, 0.9F, 3.2F, 7, SOLID};
constexpr Thing CHAPEL_BANNER{banner, 0.95F, 0.2F, 2.6F, {182, 52, 54}};
constexpr Thing PEW{bench, 1.8F, 0.5F, 0.7F, 9};
constexpr uint32_t CHAPEL_FRONT_PIECES = 9; // put up before the partition
constexpr Furniture CHAPEL[] = {
    {{stairs, 2.8F, 1.2F, 0.65F, 7}, 0.0F, back(3.1F)},
    {{altar, 2.2F, 1, 1.35F, 8, SOLID}, 0.0F, back(1.65F)},
    {{rug, 2.8F, 3, 0.05F, {164, 48, 52}}, 0.0F, 0.6F},
    {PILLAR, -4.2F, -1.8F},
    {PILLAR, -4.2F, 1.8F},
    {PILLAR, 3.2F, -1.8F},
    {PILLAR, 3.2F, 1.8F},
    {CHAPEL_BANNER, -4.2F, back(0.95F)},
    {CHAPEL_BANNER, 3.2F, back(0.95F)},
    {{bookshelf, 1.5F, 0.6F, 1.9F, {112, 78, 52}, SOLID}, left(1.8F), back(1.5F)},
    {PEW, -2.4F, 1.6F},
    {PEW, 2.4F, 1.6F},
    {{rubble, 0.9F, 0.9F, 0.4F, 7}, right(2), 2.2F},
    {{fern, 0.75F, 0.75F, 0.45F, 15}, left(1.6F), 2.0F},
};

constexpr Furniture STORAGE[] = {
    {{pillar, 0.9F, 0.9F, 2.8F, 7, SOLID}, 0.0F, -0.8F},
    {{cask_rack, 1.8F, 0.7F, 0.9F, 9, SOLID}, -2.8F, back(1.5F)},
    {{crates, 1.1F, 1.1F, 1, {164, 118, 76}, SOLID}, 1.6F, back(1.5F)},
    {{sack, 0.7F, 0.7F, 0.8F, {202, 180, 138}}, left(1.8F), 0.4F},
    {{barrel, 0.7F, 0.7F, 1, 9, SOLID}, right(1.9F), 0.8F},
    {{rope, 0.6F, 0.6F, 0.3F, {186, 156, 112}}, 2.0F, 1.8F},
};

constexpr RoomExtent fixed(float half) { return {0, half, half}; }

constexpr auto ROOM_STYLES = table_by_kind<RoomKind::storage, RoomStyle>({
    {RoomKind::inn,
     {.title = "Hearthside Inn", .upper_title = "Hearthside Inn",
      .depth = {1.2F, 6, 7.2F}, .width = {1.2F, 8.6F, 10},
      .wall_color = {218, 200, 172}, .wall = MaterialKind::plaster,
      .ground = GroundKind::wood, .ground_base = {118, 82, 52}, .ground_accent = {156, 112, 72},
      .backdrop = {38, 30, 26}, .air = WeatherKind::embers, .air_amount = 0.18F,
      .partition = Partition{2.1F, 1.6F, 1.4F, 2.5F, {154, 114, 78}, MaterialKind::planks}, .furniture = INN}},
    {RoomKind::parlour,
     {.title = "Rosewood Parlour", .upper_title = "Lantern Mezzanine",
      .depth = {1.2F, 6, 7.2F}, .width = {1.2F, 8.6F, 10},
      .wall_color = {214, 178, 168}, .wall = MaterialKind::plaster,
      .ground = GroundKind::wood, .ground_base = {92, 50, 42}, .ground_accent = {126, 74, 58},
      .backdrop = {42, 22, 32}, .air = WeatherKind::fireflies, .air_amount = 0.35F,
      .partition = Partition{1.9F, 1.5F, 1.2F, 2.5F, {196, 134, 134}, MaterialKind::plaster}, .furniture = PARLOUR}},
    {RoomKind::bedroom,
     {.title = "Upper Guest Loft", .upper_title = "Upper Guest Loft",
      .depth = fixed(5.4F), .width = fixed(7.4F),
      .wall_color = {214, 198, 176}, .wall = MaterialKind::planks,
      .ground = GroundKind::wood, .ground_base = {128, 94, 62}, .ground_accent = {164, 124, 84},
      .backdrop = {32, 30, 42},
      .partition = Partition{-1.2F, 1.5F, 1.4F, 2.35F, {158, 122, 84}, MaterialKind::planks}, .furniture = BEDROOM}},
    {RoomKind::kitchen,
     {.title = "Warm Kitchen", .upper_title = "Warm Kitchen",
      .depth = fixed(5.8F), .width = fixed(7.8F),
      .wall_color = {194, 152, 134}, .wall = MaterialKind::brick,
      .ground = GroundKind::tile, .ground_base = {154, 140, 122}, .ground_accent = {196, 182, 160},
      .backdrop = {38, 30, 28}, .air = WeatherKind::embers, .air_amount = 0.22F,
      .partition = {}, .furniture = KITCHEN}},
    {RoomKind::workshop,
     {.title = "Artisan Forge", .upper_title = "Artisan Forge",
      .depth = {1.2F, 5.6F, 6.6F}, .width = {1.2F, 7.8F, 9.2F},
      .wall_color = {138, 112, 102}, .wall = MaterialKind::brick,
      .ground = GroundKind::stone, .ground_base = {86, 82, 80}, .ground_accent = {114, 110, 108},
      .backdrop = {34, 24, 22}, .air = WeatherKind::embers, .air_amount = 0.42F,
      .partition = Partition{2.2F, 1.5F, 1.3F, 2.5F, {124, 118, 114}, MaterialKind::stone}, .furniture = WORKSHOP}},
    {RoomKind::shop,
     {.title = "Town Shop", .upper_title = "Town Shop",
      .depth = {1.15F, 5.8F, 6.8F}, .width = {1.15F, 8.2F, 9.6F},
      .wall_color = {226, 218, 202}, .wall = MaterialKind::plaster,
      .ground = GroundKind::tile, .ground_base = {158, 148, 134}, .ground_accent = {202, 192, 172},
      .backdrop = {30, 36, 44},
      .partition = Partition{2.2F, 1.5F, 1.4F, 2.45F, ROOM_WALL, MaterialKind::plaster}, .furniture = SHOP}},
    {RoomKind::study,
     {.title = "Abbey Library", .upper_title = "Citadel Upper Gallery",
      .depth = {1.15F, 5.8F, 6.8F}, .width = {1.15F, 8.2F, 9.6F}, .wall_height = 3.3F,
      .wall_color = {184, 174, 156}, .wall = MaterialKind::stone,
      .ground = GroundKind::wood, .ground_base = {98, 66, 44}, .ground_accent = {132, 92, 62},
      .backdrop = {28, 26, 36}, .air = WeatherKind::fireflies, .air_amount = 0.15F,
      .partition = Partition{-2.6F, 1.6F, 1.3F, 2.8F, ROOM_WALL, MaterialKind::stone}, .furniture = STUDY}},
    {RoomKind::chapel,
     {.title = "Great Sanctuary", .upper_title = "Great Sanctuary",
      .depth = {1.15F, 6.8F, 7.8F}, .width = {1.1F, 9.2F, 10.8F}, .wall_height = 3.3F,
      .wall_color = {168, 164, 158}, .wall = MaterialKind::stone,
      .ground = GroundKind::checker, .ground_base = {128, 126, 134}, .ground_accent = {182, 176, 166},
      .backdrop = {28, 28, 38}, .air = WeatherKind::fireflies, .air_amount = 0.22F,
      .partition = Partition{-5.6F, 1.5F, 0.2F, 2.9F, ROOM_WALL, MaterialKind::stone, CHAPEL_FRONT_PIECES},
      .furniture = CHAPEL}},
    {RoomKind::storage,
     {.title = "Stone Vault", .upper_title = "Upper Stock Loft",
      .depth = fixed(5.4F), .width = fixed(7.4F),
      .wall_color = {148, 144, 138}, .wall = MaterialKind::stone,
      .ground = GroundKind::stone, .ground_base = {106, 102, 98}, .ground_accent = {136, 132, 126},
      .backdrop = {26, 28, 32}, .air = WeatherKind::mist, .air_amount = 0.25F,
      .partition = {}, .furniture = STORAGE}},
});

constexpr Keeper INNKEEPER{"Innkeeper", "Climb the timber stairs in the back parlor to see the upper guest loft!",
                           left(3.5F), -0.3F, ACCENT};
constexpr Keeper PARLOUR_HOST{
    "Parlour Host", "Welcome to the Rosewood Parlour! Take the side stairs up to the Lantern Mezzanine.",
    left(3.6F), -0.4F, {196, 54, 68}};
constexpr Keeper VELVET_BARD{"Velvet Bard", "Music and lantern-light fill the upper mezzanine every twilight.",
                             left(3.6F), -0.4F, {196, 54, 68}};
constexpr Keeper BAKER{"Baker", "Fresh loaves right from the hearth!", left(3.4F), -0.5F, {214, 142, 76}};
constexpr Keeper MASTER_SMITH{
    "Master Smith", "Iron from the northern mountain mine is forged right here. Check the side vault!",
    -0.4F, back(3), {172, 92, 54}};
constexpr Keeper MERCHANT{"Merchant", "Browse the front counter or step through the arch into our stockroom!",
                          -1.8F, back(3.2F), ACCENT};
constexpr Keeper ARCHIVIST{
    "Archivist", "Ancient maps of the valley rest on these shelves and in the upper gallery.",
    0.4F, back(2.8F), {152, 68, 62}};
constexpr Keeper KEEPER_OF_MAPS{
    "Keeper of Maps", "From this upper citadel gallery you can chart the entire kingdom.",
    0.4F, back(2.8F), {152, 68, 62}};

constexpr auto GIFTS = table_by_kind<RoomKind::storage, Gift>({
    {RoomKind::inn, {"Spiced Mug", right(2.6F), 2.8F, EntityLook::item, 5, {186, 112, 64}}},
    {RoomKind::parlour, {"Silk Token", right(2.6F), 0.4F, EntityLook::coin, 0, {214, 84, 104}}},
    {RoomKind::bedroom, {"Guest Keepsake", left(2.6F), back(3.5F), EntityLook::heart, 0, {220, 96, 108}}},
    {RoomKind::kitchen, {"Fresh Fruit", 1.6F, 2.1F, EntityLook::item, 4, {222, 92, 62}}},
    {RoomKind::workshop, {"Tempered Ingot", right(2.3F), 2.2F, EntityLook::box, 0, {178, 186, 196}}},
    {RoomKind::shop, {"Trade Parcel", right(2.5F), 0.1F, EntityLook::box, 0, {196, 152, 96}}},
    {RoomKind::study, {"Old Scroll", left(3), back(2.8F), EntityLook::item, 3, {232, 214, 170}}},
    {RoomKind::chapel, {"Royal Relic", 0.0F, back(4.3F), EntityLook::star, 0, {238, 196, 72}}},
    {RoomKind::storage, {"Supply Cache", -1.4F, 0.8F, EntityLook::item, 2, {164, 112, 66}}},
});

} // namespace

const RoomStyle& room_style(RoomKind kind) { return ROOM_STYLES[static_cast<size_t>(kind)]; }

const Gift& room_gift(RoomKind kind) { return GIFTS[static_cast<size_t>(kind)]; }

const Keeper* room_keeper(RoomKind kind, bool upper_floor) {
    switch (kind) {
    case RoomKind::inn: return &INNKEEPER;
    case RoomKind::parlour: return upper_floor ? &VELVET_BARD : &PARLOUR_HOST;
    case RoomKind::kitchen: return &BAKER;
    case RoomKind::workshop: return &MASTER_SMITH;
    case RoomKind::shop: return &MERCHANT;
    case RoomKind::study: return upper_floor ? &KEEPER_OF_MAPS : &ARCHIVIST;
    default: return nullptr;
    }
}

} // namespace arch
