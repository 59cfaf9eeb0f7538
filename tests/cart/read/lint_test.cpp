#include "engine/cart/read/lint.h"

#include "tests/cart/read/read_blocks.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

// Without the scene that dresses every arena, so that a check meets what the case gives it.
LintMessages lint(const std::string& json, std::string_view idea = "") {
    const CartRecord cart =
        read_blocks(json, cart::read_arena, cart::read_props, cart::read_entities, cart::read_engine);
    return cart::lint_cart(cart, json::parse(json).value(), idea);
}

std::string repeat(size_t count, const std::string& item) {
    std::string list = "[";
    for (size_t i = 0; i < count; ++i) list += (i == 0 ? "" : ",") + item;
    return list + "]";
}

// Nothing to complain about, whatever is put before it: of two equal keys the first counts.
constexpr const char* GOOD_PROPS = R"("props": [
    {"kind": "house", "roof": "gable"}, {"kind": "tower", "roof": "cone", "x": 6}, {"kind": "Lantern Post"},
    {"kind": "flag"}, {"kind": "smoke"}, {"kind": "laundry"}, {"kind": "barrel"}, {"kind": "crates"}, {"kind": "well"},
    {"kind": "oak"}, {"kind": "bench"}, {"kind": "cart"}, {"kind": "pot"}, {"kind": "sign"}])";

std::string good_cart(const std::string& more) { return "{" + more + (more.empty() ? "" : ", ") + GOOD_PROPS + "}"; }

TEST(CartLint, HasNothingToSayAboutAGoodCart) { EXPECT_EQ(lint(good_cart("")), LintMessages{}); }

TEST(CartLint, AdvisesOnEverythingThatAGoodCartMaySpoil) {
    struct Case {
        std::string more;
        const char* idea;
        const char* message; // empty: none
    };
    const Case cases[] = {
        {"", "Turn-based battle", R"(This is a turn-based idea: add "tactics" with ally and enemy units.)"},
        {"", "a tactic", ""},
        {R"("entities": [{"role": "unit"}])", "chess", ""},
        {"", "beach VOLLEYBALL!",
         R"(This is a hitting sport: use player action "swing" and an entity with role "ball" delivered from the bowler or server.)"},
        {R"("entities": [{"role": "ball"}])", "tennis", ""},
        {"", "the neighbours cheer", "The idea mentions people watching: add them as npc figures."},
        {R"("entities": [{"role": "npc", "look": "figure", "outfit": {}}])", "a crowd", ""},
        {"", "on the rooftops",
         "The idea mentions upper floors or roofs: use multi-storey houses and put people there with z."},
        {R"("entities": [{"at": [[0, 0, 2]]}])", "on the rooftops", ""},
        {R"("entities": [{"look": "Wizard"}, {}, {"look": "gem"}, {"look": "wizard"}, {"look": "cat"}])", "",
         "These looks do not exist: wizard, wizard."},
        {R"("entities": [{"look": "figure"}, {"look": "figure"}])", "",
         "Give every person an outfit with hat, hair, garment and accent."},
        {R"("entities": [{"name": "Gem"}], "logic": [{"what": "GEM", "of": "Cat"}])", "",
         R"(logic refers to "cat", which is not an entity name.)"},
        {"", "a quiet lake-side inn", "The idea has water: add a large pond prop, with a bridge or boats."},
        {R"("engine": "voxel_world", "arena": {"half_w": 25, "half_h": 10})", "",
         "Arena is too large for Vudav Orizo (25x10): keep half_w <= 24 and half_h <= 18 so it fits handheld RAM."},
        {R"("entities": [{"count": " 30.9"}, {"at": [1, 2, 3], "count": 2}, {"count": "x"}, {"count": -9}, {}, 7, 8, 9])",
         "", ""},
        {R"("entities": [{"count": 38}, {"at": [1, 2, 3]}])", "",
         "Too many active entities (41 total): keep total entity count <= 40 for smooth handheld frame rates."},
        // 22 x 21 is just large enough for everything to be allowed more.
        {R"("entities": [{"count": 38}, {"at": [1, 2, 3]}], "arena": {"half_w": 22, "half_h": 21})", "", ""},
        {R"("engine": "stack", "voxels": {"a":0,"b":0,"c":0,"d":0,"e":0,"f":0,"g":0,"h":0,"i":0,"j":0,"k":0,"l":0,"m":0})",
         "", "Too many custom voxel models (13): keep at most 12 so the game loads fast on handhelds."},
    };
    for (const Case& c : cases) {
        const LintMessages expected = *c.message == 0 ? LintMessages{} : LintMessages{c.message};
        EXPECT_EQ(lint(good_cart(c.more), c.idea), expected) << c.more << c.idea;
    }
}

TEST(CartLint, AdvisesOnProps) {
    struct Case {
        std::string json;
        const char* message;
    };
    const std::string lamps = R"("props": )" + repeat(9, R"({"kind": "lantern"})");
    const Case cases[] = {
        {"{}", "The scene is flat: add buildings, a tower, a bridge or trees for height."},
        {"{}", "Only 0 props of 0 kinds: use at least 18 props of 12 different kinds."},
        {"{}", "Add at least 3 different moving objects, such as smoke, flag, laundry, boat, windmill or "
               "hanging_lantern."},
        {R"({"world": {}})", "Procedural world resolved only 0 props: add buildings, walls, paths or districts."},
        {R"({"props": [{"kind": "zebra"}, {"kind": "lanterns"}, {}, {"kind": "zebra"}]})",
         "These prop kinds do not exist: , lanterns, zebra. Use listed kinds such as crates, table, barrel or house."},
        {R"({"props": [{"kind": "house", "roof": "flat"}, {"kind": "tower"}]})",
         "Give the buildings different roof types."},
        // The sack stands on the house and the pot on the hill; a flag may fly.
        {R"({"props": [{"kind": "house", "h": 2}, {"kind": "sack", "z": 3.7}, {"kind": "sack", "z": 3.8},
                       {"kind": "hill", "x": 9}, {"kind": "pot", "x": 9, "z": 1.8}, {"kind": "pot", "x": 9, "z": 1.9},
                       {"kind": "flag", "z": 9}, {"kind": "rug", "z": 9, "supports": true}]})",
         "2 props float in the air: put z only on things standing on a building."},
        {R"({"props": )" + repeat(57, "{}") + "}",
         "Too many props (57): keep at most 56 so scenes bake quickly on handhelds."},
        {R"({"arena": {"half_h": 9}, "props": )" + repeat(97, "{}") + "}",
         "Too many props (97): keep at most 96 so scenes bake quickly on handhelds."},
        {R"({"props": )" + repeat(13, R"({"kind": "boat"})") + "}",
         "Too many animated props (13): keep at most 12 moving props for smooth handheld frame rates."},
        {R"({"props": )" + repeat(46, R"({"kind": "oak", "h": 2})") + "}",
         "Too many oaks: the leaves of 2 stand still to fit handheld RAM. Plant fewer or smaller ones, or pines."},
        {R"({"engine": "core", )" + lamps + "}",
         "Too many lights (9): keep at most 8 lamps/lanterns in Zoroz Odoz so lighting stays fast."},
    };
    for (const Case& c : cases) {
        const LintMessages messages = lint(c.json);
        EXPECT_NE(std::ranges::find(messages, c.message), messages.end()) << c.message;
    }
}

TEST(CartLint, StopsAtWhatDoesNotLoadOrPlaysByItsScriptAlone) {
    const LintMessages broken{"The cartridge is not valid JSON."};
    EXPECT_EQ(cart::lint_cart("{", ""), broken);
    EXPECT_EQ(cart::lint_cart("[]", ""), broken);
    EXPECT_EQ(cart::lint_cart(R"({"script_mode": "custom", "script": "x = ("})", ""), broken);
    EXPECT_EQ(cart::lint_cart(R"({"script_mode": "custom", "script": " "})", ""),
              LintMessages{"Custom script cartridge has an empty script."});
    EXPECT_EQ(cart::lint_cart(R"({"script_mode": "custom", "script": "x = 1"})", "a lake"), LintMessages{});
}

TEST(CartLint, SeesThatAnEmptyCartIsFlatThoughTreesWereAdded) {
    const auto is_flat = [](const char* json) {
        const LintMessages messages = cart::lint_cart(json, "");
        return !messages.empty() && messages.front().starts_with("The scene is flat");
    };
    EXPECT_TRUE(is_flat("{}"));
    for (const char* json : {R"({"props": [{"kind": "rock"}]})", R"({"scene": {"script": "function draw() end"}})",
                             R"({"custom_biome": "sky_orchard"})"}) {
        EXPECT_FALSE(is_flat(json)) << json;
    }
}

TEST(CartLint, KeepsTheFirstEight) {
    const LintMessages messages =
        lint(R"({"props": [{"kind": "x"}], "entities": [{"look": "y"}, {"look": "figure"}], "logic": [{"of": "z"}]})",
             "turn tennis crowd roof lake");
    ASSERT_EQ(messages.size(), 8u);
    EXPECT_TRUE(messages.front().starts_with("The scene is flat"));
    EXPECT_TRUE(messages.back().starts_with("Only 1 props"));
}

} // namespace
