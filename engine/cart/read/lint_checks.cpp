#include "engine/cart/read/lint.h"

#include "engine/cart/read/blocks.h"
#include "engine/cart/read/entities.h"
#include "engine/cart/read/prop_kinds.h"
#include "engine/cart/woods.h"
#include "engine/record/fields.h"
#include "engine/record/record.h"

#include <algorithm>
#include <set>

namespace cart {

namespace {

// --- What the checks look at ---

// A cart as it plays and as it was written.
struct Lint {
    const CartRecord& record;
    std::string idea; // lower case
    bool has_world = false;
    bool has_scene = false;
    std::span<const JsonValue> props;
    std::span<const JsonValue> entities;
    std::span<const JsonValue> rules;
    size_t voxel_models = 0;
    std::vector<std::string> kinds; // of the written props, one by one
    std::set<std::string> distinct_kinds;
    LintMessages messages;

    template <class... Args>
    void add(text::Pattern<std::type_identity_t<Args>...> pattern, const Args&... args) {
        messages.push_back(text::format(pattern, args...));
    }
};

Lint look_at(const CartRecord& record, const JsonValue& json, std::string_view idea) {
    Lint lint{.record = record,
              .idea = text::lower(idea),
              .has_world = json::get(json, "world").is_object(),
              .has_scene = !json::get(json, "scene").is_null(),
              .props = json::get(json, "props").items(),
              .entities = json::get(json, "entities").items(),
              .rules = json::get(json, "logic").items(),
              .voxel_models = json::get(json, "voxels").entries().size(),
              .kinds = {},
              .distinct_kinds = {},
              .messages = {}};
    for (const JsonValue& prop : lint.props) lint.kinds.push_back(keyword(json::get(prop, "kind")));
    lint.distinct_kinds.insert(lint.kinds.begin(), lint.kinds.end());
    return lint;
}

// --- Words ---

// What the advice recommends, beside the kinds' own names. Carts may use more words than these.
constexpr std::string_view MORE_KINDS = "wire oak hut shop gate cabin steps column boulder lantern building";
constexpr std::string_view MOVING_KINDS =
    "boat flag smoke banner bunting laundry windmill fountain waterwheel hanging_lantern";
constexpr std::string_view LIGHT_KINDS = "lamp lantern lantern_post hanging_lantern";

constexpr std::string_view TURN_WORDS = "turn chess tactics wargame tactical strategy";
constexpr std::string_view SPORT_WORDS =
    "tennis squash racket takraw soccer cricket batting baseball pingpong football badminton volleyball";
constexpr std::string_view CROWD_WORDS =
    "cheer watch crowd mothers cheering watching audience neighbors spectators neighbours";
constexpr std::string_view HEIGHT_WORDS =
    "roof roofs floor tower floors storey rooftop balcony rooftops balconies";
constexpr std::string_view WATER_PARTS = "canal river lake harbor harbour pond";

// Whether one of the words stands in the idea as a word of its own.
bool idea_has(const Lint& lint, std::string_view words) {
    std::string letters = lint.idea;
    std::ranges::replace_if(letters, [](char c) { return !text::is_letter(c); }, ' ');
    return std::ranges::any_of(text::words(letters), [words](std::string_view word) { return is_one_of(word, words); });
}

template <class Kinds>
size_t count_kinds(const Kinds& kinds, std::string_view words) {
    const auto is_listed = [words](const std::string& kind) { return is_one_of(kind, words); };
    return static_cast<size_t>(std::ranges::count_if(kinds, is_listed));
}

// --- The scene and its idea ---

bool gives_height(const CartProp& prop) {
    switch (prop.kind) {
    case PropKind::tree:
    case PropKind::pillar:
    case PropKind::house:
    case PropKind::tower:
    case PropKind::bridge:
    case PropKind::arch: return true;
    default: return prop.z > 0.5F;
    }
}

void check_height(Lint& lint) {
    // Trees and houses that were added to an empty cart are none of its own.
    const bool has_own = !lint.props.empty() || lint.has_world || lint.has_scene;
    if (lint.record.is_sky_orchard() || (has_own && std::ranges::any_of(lint.record.props, gives_height))) return;
    lint.add("The scene is flat: add buildings, a tower, a bridge or trees for height.");
}

void check_turns(Lint& lint) {
    if (!idea_has(lint, TURN_WORDS) || lint.record.tactics) return;
    lint.add("This is a turn-based idea: add \"tactics\" with ally and enemy units.");
}

void check_ball(Lint& lint) {
    const auto is_ball = [](const CartEntity& entity) { return entity.role == EntityRole::ball; };
    if (!idea_has(lint, SPORT_WORDS) || std::ranges::any_of(lint.record.entities, is_ball)) return;
    lint.add("This is a hitting sport: use player action \"swing\" and an entity with role \"ball\" delivered from the "
             "bowler or server.");
}

void check_crowd(Lint& lint) {
    const auto is_onlooker = [](const CartEntity& entity) {
        return entity.role == EntityRole::npc && entity.look == EntityLook::figure;
    };
    if (!idea_has(lint, CROWD_WORDS) || std::ranges::any_of(lint.record.entities, is_onlooker)) return;
    lint.add("The idea mentions people watching: add them as npc figures.");
}

void check_upper_floors(Lint& lint) {
    const auto is_raised = [](const CartEntity& entity) {
        return std::ranges::any_of(entity.positions, [](const Vec3& place) { return place.z > 1.5F; });
    };
    const auto has_storeys = [](const CartProp& prop) { return prop.kind == PropKind::house && prop.floors >= 2; };
    if (!idea_has(lint, HEIGHT_WORDS) || std::ranges::any_of(lint.record.entities, is_raised) ||
        std::ranges::any_of(lint.record.props, has_storeys)) {
        return;
    }
    lint.add("The idea mentions upper floors or roofs: use multi-storey houses and put people there with z.");
}

// --- Names and variety ---

void check_kinds(Lint& lint) {
    std::vector<std::string> unlisted;
    std::ranges::copy_if(lint.distinct_kinds, std::back_inserter(unlisted),
                         [](const std::string& kind) { return !is_kind_name(kind) && !is_one_of(kind, MORE_KINDS); });
    if (unlisted.empty()) return;
    lint.add("These prop kinds do not exist: {}. Use listed kinds such as crates, table, barrel or house.",
             text::join(unlisted, ", "));
}

void check_looks(Lint& lint) {
    std::vector<std::string> unlisted;
    for (const JsonValue& entity : lint.entities) {
        std::string look = keyword(json::get(entity, "look"));
        if (!look.empty() && !is_look(look)) unlisted.push_back(std::move(look));
    }
    if (!unlisted.empty()) lint.add("These looks do not exist: {}.", text::join(unlisted, ", "));
}

void check_variety(Lint& lint) {
    if (lint.record.is_sky_orchard()) return; // the island comes furnished
    const size_t kinds = lint.distinct_kinds.size();
    if (lint.has_world) {
        if (lint.record.props.size() > 13) return;
        lint.add("Procedural world resolved only {} props: add buildings, walls, paths or districts.",
                 lint.record.props.size());
    } else if (lint.props.size() < 14 || kinds < 10) {
        lint.add("Only {} props of {} kinds: use at least 18 props of 12 different kinds.", lint.props.size(), kinds);
    }
}

void check_movement(Lint& lint) {
    if (lint.record.is_sky_orchard()) return;
    const auto moves = [](const CartProp& prop) { return is_moving(prop.kind); };
    const bool enough = lint.has_world ? std::ranges::count_if(lint.record.props, moves) >= 2
                                       : count_kinds(lint.distinct_kinds, MOVING_KINDS) > 2;
    if (enough) return;
    lint.add("Add at least 3 different moving objects, such as smoke, flag, laundry, boat, windmill or "
             "hanging_lantern.");
}

void check_roofs(Lint& lint) {
    if (lint.has_world || count_kinds(lint.kinds, "house tower") < 2) return;
    std::set<std::string> roofs;
    for (const JsonValue& prop : lint.props) roofs.insert(keyword(json::get(prop, "roof")));
    roofs.erase("");
    if (roofs.size() < 2) lint.add("Give the buildings different roof types.");
}

void check_outfits(Lint& lint) {
    const auto is_undressed = [](const JsonValue& entity) {
        return keyword(json::get(entity, "look")) == "figure" && json::get(entity, "outfit").is_null();
    };
    if (!std::ranges::any_of(lint.entities, is_undressed)) return;
    lint.add("Give every person an outfit with hat, hair, garment and accent.");
}

void check_rules(Lint& lint) {
    std::set<std::string> names;
    for (const JsonValue& entity : lint.entities) names.insert(text::lower(json::get(entity, "name").text()));
    for (const JsonValue& rule : lint.rules) {
        for (const std::string_view key : {"what", "of"}) {
            const std::string name = text::lower(json::get(rule, key).text());
            if (name.empty() || names.contains(name)) continue;
            lint.add("logic refers to \"{}\", which is not an entity name.", name);
        }
    }
}

// --- Places ---

bool carries(const CartProp& below, const CartProp& prop) {
    if (std::fabs(prop.x - below.x) > below.w / 2 + 0.8F || std::fabs(prop.y - below.y) > below.d / 2 + 0.8F) {
        return false;
    }
    switch (below.kind) {
    case PropKind::house:
    case PropKind::tower: return prop.z <= static_cast<float>(below.floors) * 3.3F + 0.4F;
    case PropKind::hill: return prop.z <= below.h + 0.4F;
    default: return false;
    }
}

bool may_float(const CartProp& prop) {
    switch (prop.kind) {
    case PropKind::banner:
    case PropKind::flag:
    case PropKind::bunting:
    case PropKind::hanging_lantern:
    case PropKind::smoke: return true;
    default: return prop.z <= 0.5F || prop.supports;
    }
}

void check_floating(Lint& lint) {
    const std::vector<CartProp>& props = lint.record.props;
    const auto floats = [&props](const CartProp& prop) {
        return !may_float(prop) &&
               std::ranges::none_of(props, [&prop](const CartProp& below) { return carries(below, prop); });
    };
    const auto count = std::ranges::count_if(props, floats);
    if (count > 0) lint.add("{} props float in the air: put z only on things standing on a building.", count);
}

void check_water(Lint& lint) {
    if (!contains_any(lint.idea, WATER_PARTS) || lint.distinct_kinds.contains("pond") || has_water(lint.record)) return;
    lint.add("The idea has water: add a large pond prop, with a bridge or boats.");
}

// --- Budgets of the handheld ---

void check_voxel_arena(Lint& lint) {
    const CartArena& arena = lint.record.arena;
    if (lint.record.engine != RenderEngine::voxel || (arena.half_w <= 24 && arena.half_h <= 18)) return;
    lint.add("Arena is too large for Vudav Orizo ({:.0}x{:.0}): keep half_w <= 24 and half_h <= 18 so it fits handheld "
             "RAM.",
             arena.half_w, arena.half_h);
}

void check_prop_count(Lint& lint) {
    const CartArena& arena = lint.record.arena;
    const size_t limit = arena.is_vast() ? 240 : arena.is_large() ? 96 : 56;
    if (lint.props.size() <= limit) return;
    lint.add("Too many props ({}): keep at most {} so scenes bake quickly on handhelds.", lint.props.size(), limit);
}

void check_moving_count(Lint& lint) {
    const size_t count = count_kinds(lint.kinds, MOVING_KINDS);
    const size_t limit = lint.record.arena.is_vast() ? 40 : 12;
    if (count <= limit) return;
    lint.add("Too many animated props ({}): keep at most {} moving props for smooth handheld frame rates.", count,
             limit);
}

void check_woods(Lint& lint) {
    const std::vector<CartProp>& props = lint.record.props;
    if (lint.record.engine != RenderEngine::context || lint.record.scene) return;
    const auto first_still = props.begin() + static_cast<ptrdiff_t>(first_still_tree(lint.record));
    const auto still = std::count_if(first_still, props.end(), has_swaying_leaves);
    if (still == 0) return;
    lint.add("Too many oaks: the leaves of {} stand still to fit handheld RAM. Plant fewer or smaller ones, or pines.",
             still);
}

void check_entity_count(Lint& lint) {
    uint64_t total = 0;
    for (const JsonValue& entity : lint.entities) {
        const double count = std::fmax(json::lenient_f64(json::get(entity, "count")).value_or(1), 1);
        const uint64_t places = json::get(entity, "at").items().size();
        total = num::add_saturating(total, std::max(places, num::to_u64(count)));
    }
    const uint64_t limit = lint.record.arena.is_vast() ? 90 : 40;
    if (total <= limit) return;
    lint.add("Too many active entities ({} total): keep total entity count <= {} for smooth handheld frame rates.",
             total, limit);
}

void check_light_count(Lint& lint) {
    const size_t count = count_kinds(lint.kinds, LIGHT_KINDS);
    const size_t limit = lint.record.arena.is_vast() ? 24 : 8;
    if (lint.record.engine != RenderEngine::core || count <= limit) return;
    lint.add("Too many lights ({}): keep at most {} lamps/lanterns in Zoroz Odoz so lighting stays fast.", count,
             limit);
}

void check_model_count(Lint& lint) {
    if (lint.record.engine != RenderEngine::stack || lint.voxel_models <= 12) return;
    lint.add("Too many custom voxel models ({}): keep at most 12 so the game loads fast on handhelds.",
             lint.voxel_models);
}

// The most important advice comes first.
constexpr void (*CHECKS[])(Lint&) = {
    check_height,     check_turns,        check_ball,         check_crowd,       check_upper_floors,
    check_kinds,      check_looks,        check_variety,      check_movement,    check_roofs,
    check_outfits,    check_rules,        check_floating,     check_water,       check_voxel_arena,
    check_prop_count, check_moving_count, check_woods,        check_entity_count, check_light_count,
    check_model_count,
};

} // namespace

LintMessages lint_cart(const CartRecord& record, const JsonValue& json, std::string_view idea) {
    constexpr size_t MAX_MESSAGES = 8;
    Lint lint = look_at(record, json, idea);
    for (const auto check : CHECKS) check(lint);
    if (lint.messages.size() > MAX_MESSAGES) lint.messages.resize(MAX_MESSAGES);
    return std::move(lint.messages);
}

} // namespace cart
