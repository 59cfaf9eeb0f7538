#include "runner/capture.h"

#include "engine/codec/json.h"
#include "engine/ui/colours.h"

#include <gtest/gtest.h>

namespace {

// Writes a line of its own on each frame: "r" held, "A" held, "!" A pressed.
constexpr std::string_view DIARY = R"(
    local diary = ''
    function update(dt)
        local line = '.'
        if btn('right') then line = line .. 'r' end
        if btn('a') then line = line .. 'A' end
        if btnp('a') then line = line .. '!' end
        diary = diary .. line
        hud(diary)
    end)";

std::string diary_cart() {
    std::string cart = R"({"id": "diary", "auto_scene": false, "goal": {"kind": "script"}, "script": )";
    json::write_string(DIARY, cart);
    return cart + "}";
}

} // namespace

TEST(PlayMoves, HoldsDirectionsAndPressesA) {
    const ui::ThemeScope theme(2);
    const std::string_view moves = "shot r:2 ra:+3\tshot shot  w:1 a:0 a:1 a:1 shot";
    const std::vector<Shot> shots = runner::play_moves(diary_cart(), moves).value();
    ASSERT_EQ(shots.size(), 4U);
    EXPECT_EQ(shots[0].label, "Find a way to win");
    EXPECT_EQ(shots[1].label, ".r.r.rA!.r.r");
    EXPECT_EQ(shots[2].label, shots[1].label);
    EXPECT_EQ(shots[2].picture, shots[1].picture);
    EXPECT_EQ(shots[3].label, shots[1].label + "..A!.A");
    EXPECT_EQ(ui::theme_index(), 2U);
}

TEST(PlayMoves, BeginsLikeANewPlayer) {
    const std::string_view cart = R"({"goal": {"kind": "script"}, "script": [
        "function start() remember('visits', recall('visits') + 1) end",
        "function update(dt) hud(recall('visits')) end"]})";
    EXPECT_EQ(runner::play_moves(cart, "w:1 shot").value().at(0).label, "1");
}

TEST(PlayMoves, NamesTheBadWord) {
    const std::pair<const char*, const char*> cases[] = {
        {"r:1 shoot", "bad move 'shoot'"},
        {"r:-1", "bad frame count in 'r:-1'"},
        {"r:1:2", "bad frame count in 'r:1:2'"},
        {"r:4294967296", "bad frame count in 'r:4294967296'"},
    };
    for (const auto& [moves, error] : cases) EXPECT_EQ(runner::play_moves(diary_cart(), moves).error(), error);
}
