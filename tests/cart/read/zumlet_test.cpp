#include "engine/cart/read/load.h"

#include <gtest/gtest.h>

namespace {

TEST(LoadZumlet, RefusesWhatIsNoScene) {
    constexpr const char* NOTHING = "Zumlet must define a real scene (arena, world, or props)";
    for (const auto& [json, error] : std::vector<std::pair<std::string, std::string>>{
             {"[1, 2]", "Zumlet must be a JSON object"},
             {"{}", NOTHING},
             {R"({"arena": null})", NOTHING},
             {R"({"props": []})", ""},
             {R"({"type": " Game ", "scene": {}})", "expected a Zumlet, got type 'game'"},
             {R"({"type": "zumlet", "arena": {}})", ""},
             {R"({"scene": {"script": " "}})", "scene: scene: \"script\" is empty"},
             {R"({"scene": {"script": "function draw() end"}})", ""},
         }) {
        const Result<CartRecord> loop = cart::load_zumlet(json);
        EXPECT_EQ(loop ? "" : loop.error(), error) << json;
    }
}

TEST(LoadZumlet, TakesTheGameOut) {
    const Result<CartRecord> loop = cart::load_zumlet(R"({
        "title": "Harbour", "type": "loop", "loop_secs": 30, "arena": {}, "script": "x=1", "script_mode": "custom",
        "persistent": true, "high_score": true, "endless": true, "wave_mode": "survivor", "mode": "heist",
        "scene": {"script": "function draw() end"}, "intro": {"lines": ["Hello"]}, "goal": {"time_limit": 90},
        "entities": [{"role": "foe", "move": "chase"}, {"role": "pickup", "move": "bounce"}, {"role": "hero"}]})");
    ASSERT_TRUE(loop);
    EXPECT_TRUE(loop->loop);
    EXPECT_EQ(loop->loop_secs, 8);
    EXPECT_FALSE(loop->custom || loop->persistent || loop->high_score || loop->endless);
    EXPECT_EQ(loop->mode, CartMode::plain);
    EXPECT_EQ(loop->wave_mode, WaveMode::none);
    EXPECT_EQ(loop->goal_kind, GoalKind::survive);
    EXPECT_EQ(loop->time_limit, 0);
    EXPECT_FALSE(loop->tactics || loop->intro);
    EXPECT_EQ(loop->script, "");
    ASSERT_TRUE(loop->scene);
    EXPECT_EQ(loop->scene->script, "function draw() end") << "the picture stays, whatever the script mode";
    const Result<CartRecord> lane = cart::load_zumlet(R"({"props": [{"kind": "house"}], "script_mode": "custom"})");
    EXPECT_TRUE(lane && !lane->scene && lane->auto_scene) << "others have scenery of the console's own, too";

    EXPECT_EQ(loop->entities[0].role, EntityRole::npc);
    EXPECT_EQ(loop->entities[0].move, MoveKind::wander);
    EXPECT_EQ(loop->entities[1].role, EntityRole::pickup);
    EXPECT_EQ(loop->entities[1].move, MoveKind::bounce);
}

TEST(LoadZumlet, NamesTheLoop) {
    struct Case {
        const char* json;
        const char* title;
        const char* id;
    };
    for (const Case& c : {
             Case{R"({"arena": {}, "name": "Harbor at dusk"})", "Harbor at dusk", "loop-harbor-at-dusk"},
             Case{R"({"arena": {}, "name": "A name that is much longer than the card"})", "A name that is much long",
                  "loop-a-name-that-is-much-long"},
             Case{R"({"arena": {}, "name": " "})", "AI Zumlet", "loop-ai-zumlet"},
             Case{R"({"arena": {}, "name": "Dusk", "id": "My Dusk"})", "Dusk", "my-dusk"},
             Case{R"({"arena": {}, "title": "Dawn", "name": "Dusk"})", "Dawn", "ai-dawn"},
         }) {
        const Result<CartRecord> loop = cart::load_zumlet(c.json);
        ASSERT_TRUE(loop);
        EXPECT_EQ(loop->title, c.title);
        EXPECT_EQ(loop->id, c.id);
    }
}

} // namespace
