// Puts the masses of buildings up, with all that belongs to them.
#include "engine/arch/grammar.h"

#include <cmath>

namespace arch {

namespace {

BuildingStyle building_style(ArchStyle style) {
    switch (style) {
    case ArchStyle::alpine: return BuildingStyle::temple;
    case ArchStyle::sandstone: return BuildingStyle::fort;
    case ArchStyle::mohalla: return BuildingStyle::querlin;
    case ArchStyle::urban: return BuildingStyle::city;
    case ArchStyle::kyoto: return BuildingStyle::kyoto;
    default: return BuildingStyle::plain;
    }
}

Vec2 front_direction(const BuildingMass& mass) { return mass.facing_east ? Vec2{1, 0} : Vec2{0, 1}; }

// The point at a fraction of the front.
Vec2 on_front(const BuildingMass& mass, float fraction) {
    if (mass.facing_east) return {mass.x + mass.w / 2, mass.y - mass.d / 2 + fraction * mass.d};
    return {mass.x - mass.w / 2 + fraction * mass.w, mass.y + mass.d / 2};
}

void add_anchor(Site& site, const BuildingMass& mass, std::string_view ending, Vec2 at, Vec2 direction,
                AnchorKind kind) {
    site.anchors.push_back({mass.name + std::string(ending), at, direction, mass.condition, kind, mass.purpose});
}

CartProp mass_prop(const Site& site, const BuildingMass& mass) {
    const float h = static_cast<float>(mass.floors) * STOREY;
    CartProp prop = solid_prop(mass.tower ? PropKind::tower : PropKind::house, mass.x, mass.y, {mass.w, mass.d, h},
                               mass.wall_color);
    prop.z = mass.z;
    prop.floors = mass.floors;
    prop.roof = mass.roof;
    prop.roof_color = mass.roof_color;
    prop.material = mass.material;
    prop.style = building_style(site.plan.style);
    prop.condition = prop_condition(mass.condition);
    prop.facing = mass.facing_east;
    prop.balcony = mass.balcony;
    prop.ivy = mass.ivy;
    prop.gable_along_y = mass.gable_along_y;
    prop.supports = mass.supports;
    prop.awning = mass.awning;
    prop.door_offset = mass.door;
    prop.suppress_front = mass.south_blocked;
    prop.suppress_side = mass.east_blocked;
    prop.corner_quoins = true;
    return prop;
}

void add_stairs(Site& site, const BuildingMass& mass) {
    const Vec2 at = mass.facing_east ? Vec2{mass.x + mass.w / 2 + 0.7F, mass.y}
                                     : Vec2{mass.x, mass.y + mass.d / 2 + 0.7F};
    site.props.push_back(town_prop(PropKind::stairs, at.x, at.y, {1.8F, 1.4F, mass.z}, site.palette[7]));
}

void add_roof_things(Site& site, const BuildingMass& mass) {
    if (mass.condition == Condition::ruined) return;
    const BuildingPurpose purpose = mass.purpose;
    const float top = mass.z + static_cast<float>(mass.floors) * STOREY;
    if (mass.tower || mass.landmark || purpose == BuildingPurpose::manor) {
        CartProp flag = town_prop(PropKind::flag, mass.x, mass.y, {1.2F, 0.2F, 1.8F}, site.palette[10]);
        flag.z = top + 1.4F;
        site.props.push_back(flag);
    }
    const bool forge = purpose == BuildingPurpose::forge;
    if (forge || purpose == BuildingPurpose::inn || purpose == BuildingPurpose::workshop ||
        purpose == BuildingPurpose::bathhouse) {
        CartProp smoke = town_prop(PropKind::smoke, mass.x - 0.18F * mass.w, mass.y - 0.15F * mass.d,
                                   {0.65F, 0.65F, 1.1F}, hex(forge ? 0xA8A29E : 0xE4E0DA));
        smoke.z = top + 1.5F;
        site.props.push_back(smoke);
    }
}

// --- Things of a purpose ---

void add_banners(Site& site, const BuildingMass& mass) {
    for (const float side : {-0.42F, 0.42F}) {
        const float x = mass.x + side * mass.w;
        const float y = mass.y + mass.d / 2 + 0.45F;
        if (site.obstacles.blocks_disc(x, y, 0.4F)) continue;
        site.props.push_back(town_prop(PropKind::banner, x, y, {0.85F, 0.2F, 2.5F}, hex(0xC43440)));
    }
}

void add_boat(Site& site, const BuildingMass& mass) {
    const float x = mass.x - mass.w / 2 - 2.2F;
    const float y = mass.y + 0.6F;
    if (site.obstacles.blocks_box(x, y, 1.3F, 0.8F)) return;
    site.props.push_back(town_prop(PropKind::boat, x, y, {2.7F, 1, 0.75F}, hex(0xBC5C40)));
}

void add_bath(Site& site, const BuildingMass& mass) {
    constexpr float GAP = 0.4F;
    const std::array<Vec2, 3> spots{{
        {mass.x, mass.y - mass.d / 2 - 1.3F - GAP},
        {mass.x - mass.w / 2 - 1.7F - GAP, mass.y},
        {mass.x + mass.w / 2 + 1.7F + GAP, mass.y},
    }};
    for (const Vec2 at : spots) {
        if (site.obstacles.blocks_box(at.x, at.y, 1.7F, 1.3F) || site.index.overlaps(at.x, at.y, 1.7F, 1.3F)) continue;
        site.index.insert(at.x, at.y, 1.7F, 1.3F, BoxTag::Thing);
        site.props.push_back(town_prop(PropKind::bath_pool, at.x, at.y, {3.4F, 2.6F, 0.45F}, hex(0x5CA8AE)));
        CartProp steam = town_prop(PropKind::smoke, at.x, at.y, {0.7F, 0.7F, 0.9F}, hex(0xEEF2F4));
        steam.z = 0.6F;
        site.props.push_back(steam);
        return;
    }
}

void add_purpose_things(Site& site, const BuildingMass& mass) {
    switch (mass.purpose) {
    case BuildingPurpose::teahouse: return add_banners(site, mass);
    case BuildingPurpose::boathouse: return add_boat(site, mass);
    case BuildingPurpose::bathhouse: return add_bath(site, mass);
    case BuildingPurpose::mill:
        site.props.push_back(town_prop(PropKind::waterwheel, mass.x - mass.w / 2 - 0.35F, mass.y + 0.15F,
                                       {0.7F, 2.2F, 2.2F}, site.palette[9]));
        return;
    default: return;
    }
}

} // namespace

RoomKind usual_room(BuildingPurpose purpose) {
    switch (purpose) {
    case BuildingPurpose::shop:
    case BuildingPurpose::boathouse: return RoomKind::shop;
    case BuildingPurpose::inn: return RoomKind::inn;
    case BuildingPurpose::teahouse: return RoomKind::parlour;
    case BuildingPurpose::manor:
    case BuildingPurpose::temple:
    case BuildingPurpose::bathhouse: return RoomKind::chapel;
    case BuildingPurpose::library: return RoomKind::study;
    case BuildingPurpose::workshop:
    case BuildingPurpose::forge:
    case BuildingPurpose::mill:
    case BuildingPurpose::windmill: return RoomKind::workshop;
    case BuildingPurpose::mine:
    case BuildingPurpose::storehouse: return RoomKind::storage;
    default: return RoomKind::bedroom;
    }
}

Vec2 doorway_at(const BuildingMass& mass, float fraction) {
    return on_front(mass, fraction) + front_direction(mass) * 0.65F;
}

void add_doorway(Site& site, const Entrance& entrance) {
    constexpr std::array<uint8_t, 4> ACCENTS{10, 11, 12, 10}; // one for each building that can be entered
    const size_t number = site.records.size();
    if (number == ACCENTS.size()) return;
    const Vec2 at = entrance.at;
    site.index.insert(at.x, at.y, 1.1F, 1.1F, BoxTag::Doorway);
    CartProp door = town_prop(PropKind::doorway, at.x, at.y, {1.5F, 0.5F, 2.1F}, hex(0xEEC056));
    door.room = static_cast<uint32_t>(number);
    site.props.push_back(door);
    site.records.push_back(entrance.building);
    site.records.back().accent = entrance.accent.value_or(site.palette[ACCENTS[number]]);
}

void emit_mass(Site& site, const BuildingMass& mass) {
    site.index.insert(mass.x, mass.y, mass.w / 2, mass.d / 2, BoxTag::Building);
    site.props.push_back(mass_prop(site, mass));
    if (mass.supports) add_stairs(site, mass);
    if (mass.tower) {
        add_anchor(site, mass, "_tower_base", {mass.x, mass.y + mass.d / 2}, {0, 1}, AnchorKind::TowerBase);
    }
    add_roof_things(site, mass);
    add_purpose_things(site, mass);
    if (!mass.tower) {
        const float door = mass.door.value_or(0.5F);
        const Vec2 front = front_direction(mass);
        add_anchor(site, mass, "_ent", on_front(mass, door), front, AnchorKind::Entrance);
        add_anchor(site, mass, "_win", on_front(mass, door > 0.5F ? 0.24F : 0.76F), front, AnchorKind::Window);
    }
    if (mass.doorway) {
        add_doorway(site, {*mass.doorway,
                           {mass.name, mass.w, mass.d, mass.condition, mass.room, mass.floors, mass.wall_color, {}},
                           mass.awning});
    }
    if (mass.condition == Condition::ruined) {
        add_anchor(site, mass, "_ruin", {mass.x + 0.35F * mass.w, mass.y + mass.d / 2}, {0, 1}, AnchorKind::Ruin);
    }
}

} // namespace arch
