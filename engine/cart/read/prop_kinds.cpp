#include "engine/cart/read/prop_kinds.h"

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

// In the order of PropKind. Two kinds without a name come only from the console itself.
constexpr NamedKind KINDS[] = {
    {"barrel", "", LARGE},
    {"crates", "", LARGE},
    {"sack", "", SMALL},
    {"pot", "planter", SMALL},
    {"bucket", "", SMALL},
    {"bench", "", LARGE},
    {"stool", "", SMALL},
    {"table", "cafe_table", LARGE},
    {"", "", SMALL},
    {"sign", "signpost", SMALL},
    {"well", "", LARGE},
    {"cart", "handcart wagon", LARGE},
    {"bollard", "", SMALL},
    {"firewood", "logs", SMALL},
    {"pebbles", "", SMALL},
    {"weeds", "", SMALL},
    {"", "", SMALL},
    {"fern", "", SMALL},
    {"reeds", "", SMALL},
    {"mushrooms", "", SMALL},
    {"litter", "", SMALL},
    {"puddle", "", SMALL},
    {"rope", "", SMALL},
    {"bed", "", LARGE},
    {"bookshelf", "bookcase shelf", LARGE},
    {"counter", "bar", LARGE},
    {"hearth", "fireplace", LARGE},
    {"workbench", "anvil", LARGE},
    {"cask_rack", "casks", LARGE},
    {"altar", "shrine_table", LARGE},
    {"rug", "carpet", SMALL},
    {"market_stall", "", LARGE},
    {"rubble", "debris", SMALL},
    {"hanging_sign", "tavern_sign", SMALL},
    {"tree", "oak", {{100, 126, 78}, 1, 1, 1, true}},
    {"pine", "cedar conifer deodar", {{100, 126, 78}, 1, 1, 1, true}},
    {"willow", "", {{100, 126, 78}, 1, 1, 1, true}},
    {"banyan", "", {{100, 126, 78}, 1, 1, 1, true}},
    {"palm", "coconut", {{100, 126, 78}, 1, 1, 1, true}},
    {"bush", "hedge shrub", {{58, 84, 62}, 1.2F, 1.2F, 0.8F, true}},
    {"rock", "boulder stone", {{150, 146, 140}, 1, 1, 0.7F, true}},
    {"box", "", {{190, 160, 120}, 1.2F, 1.2F, 1.2F, true}},
    {"crate", "", {{170, 124, 76}, 1, 1, 1, true}},
    {"pillar", "column post statue", {{196, 188, 172}, 0.9F, 0.9F, 2.6F, true}},
    {"wall", "", {{184, 172, 154}, 4, 0.4F, 1, true}},
    {"house", "building cabin hut shop", {{222, 206, 178}, 4, 3.2F, 2.6F, true}},
    {"lamp", "streetlight torch", {{72, 68, 76}, 0.3F, 0.3F, 2.6F, true}},
    {"lantern_post", "braziers light_post", {{72, 68, 76}, 0.3F, 0.3F, 2.6F, true}},
    {"fence", "", {{176, 140, 98}, 3, 0.2F, 0.7F, true}},
    {"pond", "lake pool water", {{110, 170, 196}, 3, 2, 0.05F, false}},
    {"flower", "flowerbed flowers", {{232, 140, 150}, 1, 1, 0.3F, false}},
    {"tower", "minaret silo turret", {{206, 196, 178}, 2.4F, 2.4F, 5.4F, true}},
    {"bridge", "", {{206, 194, 172}, 8, 2.4F, 1, false}},
    {"stairs", "steps", {{186, 178, 164}, 2, 2, 1.2F, true}},
    {"arch", "gate gateway", {{196, 184, 164}, 3, 0.6F, 2.4F, false}},
    {"chhatri", "cenotaph pavilion", {{206, 134, 96}, 2.2F, 2.2F, 1, true}},
    {"power_line", "electricity wire wires", {{148, 144, 138}, 0.2F, 0.2F, 5.4F, false}},
    {"wickets", "stumps", {{212, 174, 110}, 0.6F, 0.2F, 0.95F, false}},
    {"doorway", "entrance interior_door", {{236, 186, 78}, 1.6F, 0.5F, 2.2F, false}},
    {"spawn_gap", "breach gap", {{172, 128, 92}, 1.8F, 1.8F, 0.4F, false}},
    {"banner", "curtain tapestry", {{186, 72, 66}, 1, 0.1F, 3, false}},
    {"flag", "pennant", {{196, 74, 66}, 1.4F, 0.1F, 3.8F, false}},
    {"bunting", "", {{226, 188, 92}, 6, 0.1F, 3.4F, false}},
    {"laundry", "clothesline washing_line", {{120, 150, 186}, 5, 0.1F, 2.7F, false}},
    {"boat", "canoe gondola", {{150, 86, 62}, 2.4F, 0.9F, 0.4F, false}},
    {"waterwheel", "water_wheel", {{122, 88, 62}, 0.5F, 2.4F, 2.2F, true}},
    {"windmill", "", {{216, 204, 182}, 2.2F, 2.2F, 4.4F, true}},
    {"hanging_lantern", "paper_lantern", {{244, 150, 76}, 0.3F, 0.3F, 3, false}},
    {"smoke", "campfire_smoke chimney_smoke", {{220, 220, 224}, 0.2F, 0.2F, 0.2F, false}},
    {"fountain", "", {{200, 196, 188}, 2.2F, 2.2F, 0.8F, true}},
    {"wheat", "crops field wheat_field", {{224, 188, 86}, 6, 4.5F, 0.8F, false}},
    {"mountain", "cliff crag peak", {{132, 128, 122}, 10, 7, 6.2F, true}},
    {"hill", "knoll mound", {{104, 148, 74}, 7, 5.5F, 1.4F, false}},
    {"mine", "cave mine_portal", {{122, 118, 112}, 4, 3, 2.6F, true}},
    {"tent", "camp camp_tent", {{212, 192, 152}, 2.8F, 2.4F, 1.7F, true}},
    {"bath_pool", "hot_spring pool_bath", {{186, 180, 170}, 4, 3, 0.6F, true}},
};
static_assert(std::size(KINDS) == static_cast<size_t>(PropKind::bath_pool) + 1);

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
        if (is_one_of(word, row.*words)) return static_cast<PropKind>(&row - KINDS);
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
