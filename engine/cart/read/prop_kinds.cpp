#include "engine/cart/read/prop_kinds.h"

#include "engine/base/table.h"
#include "engine/record/fields.h"

#include <iterator>

namespace cart {

namespace {

struct NamedKind {
    std::string_view name;
    std::string_view words; // others for the same
    PropDefaults defaults;
};

// What the prefab kit draws is either in the way or not.
constexpr PropDefaults LARGE{{154, 108, 70}, 1, 1, 1, true};
constexpr PropDefaults SMALL{{154, 108, 70}, 0.6F, 0.6F, 1, false};

// Two kinds without a name come only from the console itself.
constexpr auto KINDS = table_by_kind<PropKind::bath_pool, NamedKind>({
    {PropKind::barrel, {"barrel", "", LARGE}},
    {PropKind::crates, {"crates", "", LARGE}},
    {PropKind::sack, {"sack", "", SMALL}},
    {PropKind::pot, {"pot", "planter", SMALL}},
    {PropKind::bucket, {"bucket", "", SMALL}},
    {PropKind::bench, {"bench", "", LARGE}},
    {PropKind::stool, {"stool", "", SMALL}},
    {PropKind::table, {"table", "cafe_table", LARGE}},
    {PropKind::street_lamp, {"", "", SMALL}},
    {PropKind::sign, {"sign", "signpost", SMALL}},
    {PropKind::well, {"well", "", LARGE}},
    {PropKind::cart, {"cart", "handcart wagon", LARGE}},
    {PropKind::bollard, {"bollard", "", SMALL}},
    {PropKind::firewood, {"firewood", "logs", SMALL}},
    {PropKind::pebbles, {"pebbles", "", SMALL}},
    {PropKind::weeds, {"weeds", "", SMALL}},
    {PropKind::small_flowers, {"", "", SMALL}},
    {PropKind::fern, {"fern", "", SMALL}},
    {PropKind::reeds, {"reeds", "", SMALL}},
    {PropKind::mushrooms, {"mushrooms", "", SMALL}},
    {PropKind::litter, {"litter", "", SMALL}},
    {PropKind::puddle, {"puddle", "", SMALL}},
    {PropKind::rope, {"rope", "", SMALL}},
    {PropKind::bed, {"bed", "", LARGE}},
    {PropKind::bookshelf, {"bookshelf", "bookcase shelf", LARGE}},
    {PropKind::counter, {"counter", "bar", LARGE}},
    {PropKind::hearth, {"hearth", "fireplace", LARGE}},
    {PropKind::workbench, {"workbench", "anvil", LARGE}},
    {PropKind::cask_rack, {"cask_rack", "casks", LARGE}},
    {PropKind::altar, {"altar", "shrine_table", LARGE}},
    {PropKind::rug, {"rug", "carpet", SMALL}},
    {PropKind::market_stall, {"market_stall", "", LARGE}},
    {PropKind::rubble, {"rubble", "debris", SMALL}},
    {PropKind::hanging_sign, {"hanging_sign", "tavern_sign", SMALL}},
    {PropKind::tree, {"tree", "oak", {{100, 126, 78}, 1, 1, 1, true}}},
    {PropKind::pine, {"pine", "cedar conifer deodar", {{100, 126, 78}, 1, 1, 1, true}}},
    {PropKind::willow, {"willow", "", {{100, 126, 78}, 1, 1, 1, true}}},
    {PropKind::banyan, {"banyan", "", {{100, 126, 78}, 1, 1, 1, true}}},
    {PropKind::palm, {"palm", "coconut", {{100, 126, 78}, 1, 1, 1, true}}},
    {PropKind::bush, {"bush", "hedge shrub", {{58, 84, 62}, 1.2F, 1.2F, 0.8F, true}}},
    {PropKind::rock, {"rock", "boulder stone", {{150, 146, 140}, 1, 1, 0.7F, true}}},
    {PropKind::box, {"box", "", {{190, 160, 120}, 1.2F, 1.2F, 1.2F, true}}},
    {PropKind::crate, {"crate", "", {{170, 124, 76}, 1, 1, 1, true}}},
    {PropKind::pillar, {"pillar", "column post statue", {{196, 188, 172}, 0.9F, 0.9F, 2.6F, true}}},
    {PropKind::wall, {"wall", "", {{184, 172, 154}, 4, 0.4F, 1, true}}},
    {PropKind::house, {"house", "building cabin hut shop", {{222, 206, 178}, 4, 3.2F, 2.6F, true}}},
    {PropKind::lamp, {"lamp", "streetlight torch", {{72, 68, 76}, 0.3F, 0.3F, 2.6F, true}}},
    {PropKind::lantern_post, {"lantern_post", "braziers light_post", {{72, 68, 76}, 0.3F, 0.3F, 2.6F, true}}},
    {PropKind::fence, {"fence", "", {{176, 140, 98}, 3, 0.2F, 0.7F, true}}},
    {PropKind::pond, {"pond", "lake pool water", {{110, 170, 196}, 3, 2, 0.05F, false}}},
    {PropKind::flower, {"flower", "flowerbed flowers", {{232, 140, 150}, 1, 1, 0.3F, false}}},
    {PropKind::tower, {"tower", "minaret silo turret", {{206, 196, 178}, 2.4F, 2.4F, 5.4F, true}}},
    {PropKind::bridge, {"bridge", "", {{206, 194, 172}, 8, 2.4F, 1, false}}},
    {PropKind::stairs, {"stairs", "steps", {{186, 178, 164}, 2, 2, 1.2F, true}}},
    {PropKind::arch, {"arch", "gate gateway", {{196, 184, 164}, 3, 0.6F, 2.4F, false}}},
    {PropKind::chhatri, {"chhatri", "cenotaph pavilion", {{206, 134, 96}, 2.2F, 2.2F, 1, true}}},
    {PropKind::power_line, {"power_line", "electricity wire wires", {{148, 144, 138}, 0.2F, 0.2F, 5.4F, false}}},
    {PropKind::wickets, {"wickets", "stumps", {{212, 174, 110}, 0.6F, 0.2F, 0.95F, false}}},
    {PropKind::doorway, {"doorway", "entrance interior_door", {{236, 186, 78}, 1.6F, 0.5F, 2.2F, false}}},
    {PropKind::spawn_gap, {"spawn_gap", "breach gap", {{172, 128, 92}, 1.8F, 1.8F, 0.4F, false}}},
    {PropKind::banner, {"banner", "curtain tapestry", {{186, 72, 66}, 1, 0.1F, 3, false}}},
    {PropKind::flag, {"flag", "pennant", {{196, 74, 66}, 1.4F, 0.1F, 3.8F, false}}},
    {PropKind::bunting, {"bunting", "", {{226, 188, 92}, 6, 0.1F, 3.4F, false}}},
    {PropKind::laundry, {"laundry", "clothesline washing_line", {{120, 150, 186}, 5, 0.1F, 2.7F, false}}},
    {PropKind::boat, {"boat", "canoe gondola", {{150, 86, 62}, 2.4F, 0.9F, 0.4F, false}}},
    {PropKind::waterwheel, {"waterwheel", "water_wheel", {{122, 88, 62}, 0.5F, 2.4F, 2.2F, true}}},
    {PropKind::windmill, {"windmill", "", {{216, 204, 182}, 2.2F, 2.2F, 4.4F, true}}},
    {PropKind::hanging_lantern, {"hanging_lantern", "paper_lantern", {{244, 150, 76}, 0.3F, 0.3F, 3, false}}},
    {PropKind::smoke, {"smoke", "campfire_smoke chimney_smoke", {{220, 220, 224}, 0.2F, 0.2F, 0.2F, false}}},
    {PropKind::fountain, {"fountain", "", {{200, 196, 188}, 2.2F, 2.2F, 0.8F, true}}},
    {PropKind::wheat, {"wheat", "crops field wheat_field", {{224, 188, 86}, 6, 4.5F, 0.8F, false}}},
    {PropKind::mountain, {"mountain", "cliff crag peak", {{132, 128, 122}, 10, 7, 6.2F, true}}},
    {PropKind::hill, {"hill", "knoll mound", {{104, 148, 74}, 7, 5.5F, 1.4F, false}}},
    {PropKind::mine, {"mine", "cave mine_portal", {{122, 118, 112}, 4, 3, 2.6F, true}}},
    {PropKind::tent, {"tent", "camp camp_tent", {{212, 192, 152}, 2.8F, 2.4F, 1.7F, true}}},
    {PropKind::bath_pool, {"bath_pool", "hot_spring pool_bath", {{186, 180, 170}, 4, 3, 0.6F, true}}},
});

// What a longer word is about; the first that occurs in it counts.
struct Hint {
    std::string_view part;
    PropKind kind;
};
constexpr Hint HINTS[] = {
    {"crate", PropKind::crates}, {"basket", PropKind::crates}, {"barrel", PropKind::barrel}, {"keg", PropKind::barrel},
    {"lantern", PropKind::hanging_lantern}, {"lamp", PropKind::lamp}, {"stall", PropKind::table},
    {"tree", PropKind::tree}, {"palm", PropKind::tree}, {"bush", PropKind::bush}, {"rock", PropKind::rock},
    {"house", PropKind::house}, {"hut", PropKind::house}, {"shop", PropKind::house}, {"tower", PropKind::tower},
    {"bridge", PropKind::bridge}, {"boat", PropKind::boat}, {"flag", PropKind::flag}, {"sack", PropKind::sack},
    {"bag", PropKind::sack}, {"cart", PropKind::cart}, {"bench", PropKind::bench}, {"pot", PropKind::pot},
    {"flower", PropKind::flower}, {"fence", PropKind::fence}, {"wall", PropKind::wall},
};

std::optional<PropKind> find_kind(std::string_view word, std::string_view NamedKind::*words) {
    for (const NamedKind& row : KINDS) {
        if (is_one_of(word, row.*words)) return static_cast<PropKind>(&row - KINDS.data());
    }
    return std::nullopt;
}

} // namespace

const PropDefaults& defaults_of(PropKind kind) { return KINDS[static_cast<size_t>(kind)].defaults; }
std::string_view name_of(PropKind kind) { return KINDS[static_cast<size_t>(kind)].name; }
bool is_kind_name(std::string_view word) { return find_kind(word, &NamedKind::name).has_value(); }

PropKind prop_kind(std::string_view word) {
    if (word == "streetlight") return PropKind::lamp; // there is a "tree" in it
    if (const std::optional<PropKind> named = find_kind(word, &NamedKind::name)) return *named;
    for (const Hint& hint : HINTS) {
        if (word.contains(hint.part)) return hint.kind;
    }
    return find_kind(word, &NamedKind::words).value_or(PropKind::box);
}

} // namespace cart
