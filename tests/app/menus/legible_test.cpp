// Plays small carts of all kinds and looks at each text on the screen as a player does: whole, and apart from what is
// under it.
#include "app/export/cart_run.h"
#include "app/menus/rules.h"
#include "engine/cart/stage/stage.h"
#include "engine/render/colour.h"
#include "engine/ui/font.h"
#include "tests/ui/drawn_texts.h"

#include <gtest/gtest.h>

#include <cmath>
#include <set>

namespace {

// Calls visit(x, y) for each pixel of the letters, also those outside the frame.
template <class Visit>
void for_each_ink(const DrawnText& text, Visit visit) {
    int left = text.x;
    for (size_t at = 0; at < text.text.size(); left += 6 * text.scale) {
        const uint64_t glyph = font::glyph_bits(text::next_char(text.text, at));
        for (int bit = 0; bit < 64; ++bit) {
            if (glyph >> bit & 1) visit(left + (4 - bit % 8) * text.scale, text.y + bit / 8 * text.scale);
        }
    }
}

float luminance(uint32_t pixel) {
    const auto linear = [](uint32_t channel) { return std::pow(static_cast<float>(channel) / 255, 2.2F); };
    return 0.2126F * linear(colour::red(pixel)) + 0.7152F * linear(colour::green(pixel)) +
           0.0722F * linear(colour::blue(pixel));
}

// From 1 to 21.
float contrast(uint32_t a, uint32_t b) {
    const auto [low, high] = std::minmax({luminance(a), luminance(b)});
    return (high + 0.05F) / (low + 0.05F);
}

class Screen {
public:
    void look(const Canvas& canvas, std::set<std::string>& faults) {
        const std::vector<DrawnText> texts = take();
        Layer<uint8_t> inked;
        for (const DrawnText& text : texts) {
            for_each_ink(text, [&](int x, int y) {
                if (inside_frame(x, y)) inked.at(x, y) = 1;
            });
        }
        for (size_t i = 0; i < texts.size(); ++i) {
            if (i + 1 < texts.size() && is_shadow(texts[i], texts[i + 1])) continue;
            const std::string_view fault = fault_of(texts[i], canvas, inked);
            if (!fault.empty()) faults.insert(text::format("{}: {}", texts[i].text, fault));
        }
    }
    std::vector<DrawnText> take() { return std::exchange(watch_.texts, {}); }

private:
    // The same words a pixel beside themselves.
    static bool is_shadow(const DrawnText& below, const DrawnText& text) {
        return below.text == text.text && std::abs(below.x - text.x) <= 1 && std::abs(below.y - text.y) <= 1;
    }

    static std::string_view fault_of(const DrawnText& text, const Canvas& canvas, const Layer<uint8_t>& inked) {
        constexpr float READABLE = 3;
        int all = 0, outside = 0, seen = 0, around = 0, apart = 0;
        for_each_ink(text, [&](int x, int y) {
            ++all;
            outside += !inside_frame(x, y);
            if (!inside_frame(x, y) || canvas.at(x, y) != text.colour) return;
            ++seen;
            for (const auto& [dx, dy] : {std::pair{-1, 0}, {1, 0}, {0, -1}, {0, 1}}) {
                if (!inside_frame(x + dx, y + dy) || inked.at(x + dx, y + dy) != 0) continue;
                ++around;
                apart += contrast(text.colour, canvas.at(x + dx, y + dy)) >= READABLE;
            }
        });
        if (seen == 0) return ""; // behind a panel
        if (outside > 0) return "leaves the picture";
        if (10 * seen < 9 * all) return "is covered";
        return 4 * apart < 3 * around ? "is faint" : "";
    }

    TextWatch watch_;
};

// ENGINE and TIME stand for each of them.
constexpr std::string_view TOWN = R"({"engine": "ENGINE", "time_of_day": "TIME", "auto_scene": false,
    "title": "The Long Way to Saint Margaret by the Sea", "arena": {"half_w": 8, "half_h": 6},
    "player": {"x": 0, "y": 3, "lives": 9}, "props": [{"kind": "doorway", "x": 0, "y": 0, "room": 0}],
    "interiors": [{"title": "The Hearthside Inn of Grandmother Olga and her Sisters",
                   "arena": {"half_w": 6, "half_h": 4}, "props": [{"kind": "doorway", "x": 1, "y": -3}]}],
    "script": "n=0 function update(dt) n=n+1 if n%30==4 then popup(0.3,0,'BELL RUNG') popup(-1.2,1.2,'PLUMS +15')
        popup(px(),py(),'-3') popup(-7,-5,'A LETTER FOR THE MAYOR') popup(7,5,'TWENTY FOUR LETTERS HERE') end
        if n==60 then say('Mind the step, it is a long way down to the harbour.') end
        hud('Count the bells of all seven towers, then ring the largest') end"})";
constexpr std::string_view BATTLE = R"({"engine": "ENGINE", "auto_scene": false,
    "tactics": {"cols": 8, "rows": 4, "high_ground": [[1, 1], [4, 1]]}, "entities": [
        {"name": "Mara", "role": "unit", "hp": 9,
         "at": [[0, 0], [0, 1], [0, 2], [0, 3], [1, 0], [1, 1], [1, 2], [1, 3]]},
        {"name": "Wolf", "role": "foe", "hp": 9,
         "at": [[3, 0], [3, 1], [3, 2], [3, 3], [4, 0], [4, 1], [4, 2], [4, 3]]}]})";
constexpr std::string_view OTHERS[] = {
    R"({"auto_scene": false, "arena": {"half_w": 8, "half_h": 6, "edge": [180, 204, 210]}, "high_score": true,
        "levels": [{}]})",
    R"({"mode": "courier", "auto_scene": false, "arena": {"half_w": 12, "half_h": 8},
        "props": [{"kind": "pond", "x": 0, "y": 0, "w": 20, "d": 5}], "entities": [
            {"name": "Grandmother Olga of the Hill", "role": "npc", "move": "still", "at": [[10, -3.6]]},
            {"name": "Al", "role": "npc", "move": "still", "at": [[-9, 4]]}]})",
    R"({"mode": "heist", "auto_scene": false, "arena": {"half_w": 8, "half_h": 6}, "player": {"x": 0, "y": 1},
        "props": [{"kind": "lamp", "x": 1, "y": 1}],
        "entities": [{"name": "Silver", "points": 40, "count": 6}, {"name": "Guard", "role": "foe"}]})",
    R"({"id": "querlin-championship", "mode": "cricket", "auto_scene": false})",
    R"({"wave_mode": "arcade", "wave_size": 2, "auto_scene": false, "arena": {"half_w": 8, "half_h": 6},
        "player": {"action": "shoot", "lives": 12}, "entities": [{"name": "Slime", "role": "foe", "count": 8}]})",
    R"({"wave_mode": "survivor", "wave_size": 2, "auto_scene": false, "arena": {"half_w": 8, "half_h": 6},
        "player": {"lives": 12}, "entities": [{"name": "Slime", "role": "foe", "count": 8}]})"};

std::vector<std::string> carts() {
    std::vector<std::string> carts(std::begin(OTHERS), std::end(OTHERS));
    for (const std::string_view engine : {"context", "stack", "core", "voxel_world"}) {
        const std::string town = text::replace_all(TOWN, "ENGINE", engine);
        for (const std::string_view time : {"day", "night"}) carts.push_back(text::replace_all(town, "TIME", time));
    }
    for (const std::string_view engine : {"context", "stack"}) {
        carts.push_back(text::replace_all(BATTLE, "ENGINE", engine));
    }
    return carts;
}

// A robot that walks about and tries the buttons.
HeldButtons pressed_at(uint32_t step) {
    if (step < PLAY_STEP) return intro_buttons(step);
    const uint32_t way = (step - PLAY_STEP) / 40 % 5;
    return {.up = way == 0, .down = way == 2, .left = way == 3, .right = way == 1, .a = step % 25 == 0,
            .b = step % 70 == 0, .x = step % 190 == 0, .y = step % 90 == 0};
}

} // namespace

TEST(Screens, OfCartsShowEachWordWholeAndApartFromItsGround) {
    Screen screen;
    for (const std::string& cart : carts()) {
        CartRun run(cart::game_from_json(cart).value());
        run.context.freeze_motion = true; // nothing shakes
        std::set<std::string> faults;
        const auto look = [&] {
            run.draw();
            ui::draw_rules_overlay(run.context, *run.game);
            screen.look(run.context.frame_colour, faults);
        };
        for (uint32_t step = 0; step < 420; ++step) {
            run.step(pressed_at(step));
            if (step % 20 == 0) look();
        }
        for (const CartPhase phase : {CartPhase::Draft, CartPhase::Won, CartPhase::Lost}) {
            if (phase == CartPhase::Draft && run.game->record.wave_mode == WaveMode::none) continue;
            run.game->phase = phase;
            cart::push_popup(*run.game, "LAST HIT +120", 0xFFFFFFFF, run.game->player.at, 2);
            look();
        }
        run.game->render_world(run.context);
        for (const DrawnText& text : screen.take()) faults.insert(text.text + ": stands among the words of a menu");
        EXPECT_EQ(faults, std::set<std::string>()) << cart.substr(0, 60);
    }
}
