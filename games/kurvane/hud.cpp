// What every screen of the racing game is made of, and the instruments of a running race.
#include "games/kurvane/screens.h"

#include "engine/render/render_context.h"
#include "engine/stack_engine/plot.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"
#include "games/kurvane/game.h"
#include "games/kurvane/view.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <ranges>
#include <span>
#include <vector>

using namespace kurvane_drift;
using stack_engine::ScreenPoint;
using stack_engine::set_pixel;

void KurvaneDriftGame::render(RenderContext& context) {
    render_world(context);
    Canvas& canvas = context.frame_colour;
    switch (screen) {
    case RaceScreen::Showroom: return draw_showroom(*this, canvas);
    case RaceScreen::Garage: return draw_garage(*this, canvas);
    case RaceScreen::Racing: return draw_race_hud(*this, canvas);
    case RaceScreen::PitWall: return draw_pit_wall(*this, canvas);
    case RaceScreen::Results: return draw_results(*this, canvas);
    }
}

void KurvaneDriftGame::render_world(RenderContext& context) {
    const bool on_the_road = screen != RaceScreen::Showroom && screen != RaceScreen::Garage;
    draw_race_world(*this, context.frame_colour, on_the_road);
}

// --- Panels and texts ---

constexpr int BANNER_HEIGHT = 16;

void kurvane_drift::draw_hud_panel(Canvas& canvas, int x, int y, int w, int h, uint32_t border, uint32_t alpha) {
    constexpr uint32_t GLASS = colour::pixel(14, 18, 34);
    constexpr uint32_t STUD = hex(0xFFE076);
    const int right = x + w - 1;
    const int bottom = y + h - 1;
    for (int row = std::max(y, 0); row <= std::min(bottom, FRAME_HEIGHT - 1); ++row) {
        for (int column = std::max(x, 0); column <= std::min(right, FRAME_WIDTH - 1); ++column) {
            uint32_t& pixel = canvas.at(column, row);
            pixel = colour::blend(pixel, GLASS, alpha);
        }
    }
    for (int column = x; column <= right; ++column) {
        set_pixel(canvas, column, y, border);
        set_pixel(canvas, column, bottom, border);
    }
    for (int row = y; row <= bottom; ++row) {
        set_pixel(canvas, x, row, border);
        set_pixel(canvas, right, row, border);
    }
    for (const int row : {y + 2, bottom - 2}) {
        set_pixel(canvas, x + 2, row, STUD);
        set_pixel(canvas, right - 2, row, STUD);
    }
}

void kurvane_drift::draw_text_around(Canvas& canvas, int column, int y, std::string_view text, uint32_t colour) {
    font::draw_text(canvas, column - font::text_width(text) / 2, y, text, colour);
}

void kurvane_drift::draw_banner(Canvas& canvas, int y, std::string_view text, int margin, uint32_t border,
                                uint32_t alpha, uint32_t colour) {
    const int width = font::text_width(text) + 2 * margin;
    const int x = (FRAME_WIDTH - width) / 2;
    draw_hud_panel(canvas, x, y, width, BANNER_HEIGHT, border, alpha);
    font::draw_text(canvas, x + margin, y + 4, text, colour);
}

std::string kurvane_drift::time_text(float seconds) {
    return time_text_of_tenths(num::to_u32(std::round(std::fmax(seconds, 0.0F) * 10)));
}

std::string kurvane_drift::time_text_of_tenths(uint32_t tenths) {
    return text::format("{:02}:{:02}.{}", tenths / 600, tenths / 10 % 60, tenths % 10);
}

uint32_t kurvane_drift::sprint_percent(const Race& race) {
    return std::min(num::to_u32(static_cast<float>(race.player.sample) / SPRINT_FINISH * 100), 100U);
}

// --- The race ---

namespace {

constexpr uint32_t FRAME_BLUE = hex(0x54D6F8);
constexpr uint32_t PALE_YELLOW = hex(0xFFE060);

// Changes so many times a second.
bool blinks(const KurvaneDriftGame& game, float rate) { return num::to_u32(game.clock * rate) % 2 != 0; }

void draw_flash(float time_left, Canvas& canvas) {
    constexpr float FADING = 0.14F; // the last seconds
    if (!(time_left > 0)) return;
    const uint32_t part = num::to_u32(190 * std::fmin(time_left / FADING, 1.0F));
    for (uint32_t& pixel : canvas) pixel = colour::blend(pixel, colour::pixel(92, 244, 255), part);
}

// --- Lock-on ---

struct Reticle {
    uint32_t rival = 0;
    float closed = 0; // 0 wide to 1 tight
    bool locked = false;
};

std::optional<Reticle> reticle_of(const Race& race) {
    if (race.lock_marker.time > 0) return Reticle{race.lock_marker.target, 1, true};
    if (race.held_item != RaceItem::Rocket || race.roulette > 0 || !race.lock.target) return std::nullopt;
    const float time = race.lock.lock_time;
    return Reticle{*race.lock.target, num::clamp(4 * time, 0.0F, 1.0F), time >= LOCK_TIME};
}

void draw_brackets(Canvas& canvas, ScreenPoint at, int32_t reach, uint32_t colour, uint32_t shadow) {
    for (const int32_t down : {-1, 1}) {
        for (const int32_t right : {-1, 1}) {
            const ScreenPoint corner{at.x + right * reach, at.y + down * reach};
            for (int32_t i = 0; i < 6; ++i) {
                set_pixel(canvas, corner.x - right * i, corner.y + 1, shadow);
                set_pixel(canvas, corner.x + 1, corner.y - down * i, shadow);
            }
            for (int32_t i = 0; i < 6; ++i) {
                set_pixel(canvas, corner.x - right * i, corner.y, colour);
                set_pixel(canvas, corner.x, corner.y - down * i, colour);
            }
        }
    }
}

void draw_reticle(const KurvaneDriftGame& game, Canvas& canvas) {
    constexpr uint32_t SHADOW = hex(0x100E18);
    const std::optional<Reticle> reticle = reticle_of(game.race);
    if (!reticle || reticle->rival >= game.race.rivals.size()) return;
    const RaceCar& rival = game.race.rivals[reticle->rival];
    const ScreenPoint at = stack_engine::rounded(game.camera.project(rival.x, rival.y, rival.z + 10));
    if (at.x < 10 || at.x >= 350 || at.y < 22 || at.y >= 260) return;

    const int32_t reach = num::round_to_i32(22 - 9 * reticle->closed);
    const uint32_t colour = !reticle->locked ? hex(0xFFD64E) : blinks(game, 18) ? hex(0xFFE456) : hex(0xFF4448);
    draw_brackets(canvas, at, reach, colour, SHADOW);
    for (int32_t i = 2; i <= 4; ++i) {
        set_pixel(canvas, at.x - i, at.y, colour);
        set_pixel(canvas, at.x + i, at.y, colour);
        set_pixel(canvas, at.x, at.y - i, colour);
        set_pixel(canvas, at.x, at.y + i, colour);
    }
    const std::string_view label = reticle->locked ? "LOCK" : "AIM";
    draw_text_around(canvas, at.x + 1, at.y - reach - 9, label, SHADOW);
    draw_text_around(canvas, at.x, at.y - reach - 10, label, colour);
}

// --- Texts ---

constexpr int TEXT_STEP = 10; // rows from one to the next
constexpr int MESSAGE_TOP = 30;

struct TextPlace {
    int x = 0;
    int y = 0;
    int width = 0;

    bool crosses(const TextPlace& other) const {
        constexpr int GAP = 3;
        return x < other.x + other.width + GAP && other.x < x + width + GAP && std::abs(y - other.y) < TEXT_STEP;
    }
};

// The row for a text that stands clear of the others, as near above the wanted one as it can.
int free_row(std::span<const TextPlace> others, TextPlace place) {
    const auto in_the_way = [&place](const TextPlace& other) { return place.crosses(other); };
    for (;;) {
        const auto other = std::ranges::find_if(others, in_the_way);
        if (other == others.end()) return place.y;
        place.y = other->y - TEXT_STEP;
    }
}

bool tells_drift(const Race& race) { return race.drift_points >= 10; }

// Below the message that stands there, also while it blinks.
int top_of_texts(const KurvaneDriftGame& game) {
    const bool has_message = game.race.rocket_warning > 0 || tells_drift(game.race) || game.toast_time > 0;
    return has_message ? MESSAGE_TOP + BANNER_HEIGHT + 2 : FloatingText::TOP;
}

// The newest stands where it belongs, and older ones move up above it.
void draw_floating_texts(const KurvaneDriftGame& game, Canvas& canvas) {
    const int top = top_of_texts(game);
    std::vector<TextPlace> taken;
    for (const FloatingText& floating : std::views::reverse(game.race.floating_texts)) {
        const ScreenPoint at = stack_engine::truncated(game.camera.project(floating.x, floating.y, floating.rise));
        if (!inside_frame(at.x, at.y) || at.y > FloatingText::BOTTOM) continue;
        const int width = font::text_width(floating.text);
        TextPlace place{num::clamp(at.x - width / 2, 4, 356 - width), std::max(at.y, top), width};
        place.y = free_row(taken, place);
        if (place.y < top) continue;
        taken.push_back(place);
        font::draw_text(canvas, place.x + 1, place.y + 1, floating.text, hex(0x0C0C16));
        font::draw_text(canvas, place.x, place.y, floating.text, floating.colour);
    }
}

void draw_position(const KurvaneDriftGame& game, Canvas& canvas) {
    const Race& race = game.race;
    const std::string way = game.stage_spec().is_sprint ? text::format("{}%", sprint_percent(race))
                                                        : text::format("L{}/3", std::min(race.player.lap, 3U));
    const std::string line = text::format("P{}/4 · {} · {} · {}Y", current_position(race), way,
                                          time_text(race.race_clock), race.run_coins);
    draw_hud_panel(canvas, 6, 5, font::text_width(line) + 12, 18, FRAME_BLUE, 205);
    font::draw_text(canvas, 12, 10, line, hex(0xF6F8FF));
}

void draw_item_slot(const KurvaneDriftGame& game, Canvas& canvas) {
    const bool spinning = game.race.roulette > 0;
    const size_t shown = spinning ? 1 + num::to_u32(game.clock * 16) % 5 : static_cast<size_t>(game.race.held_item);
    const uint32_t colour = spinning ? PALE_YELLOW : ITEMS[shown].colour;
    draw_hud_panel(canvas, 266, 5, 88, 22, colour, 215);
    font::draw_text(canvas, 272, 9, "[Y]", hex(0xFFE878));
    font::draw_text(canvas, 292, 9, ITEMS[shown].name, colour);
    font::draw_text(canvas, 272, 18, "L1:CAM R1:SKY", hex(0xA4B8D6));
}

void draw_message(const KurvaneDriftGame& game, Canvas& canvas) {
    const Race& race = game.race;
    const auto banner = [&canvas](std::string_view text, uint32_t border, uint32_t alpha, uint32_t colour) {
        draw_banner(canvas, MESSAGE_TOP, text, 7, border, alpha, colour);
    };
    if (race.rocket_warning > 0 && !blinks(game, 10)) {
        banner("! ROCKET INCOMING !", hex(0xFF4048), 235, PALE_YELLOW);
    } else if (tells_drift(race)) {
        const MiniTurbo* turbo = mini_turbo_of(race.player.drift_charge);
        const std::string_view tier = turbo != nullptr ? turbo->name : "DRIFT";
        const uint32_t colour = turbo != nullptr ? turbo->colour : hex(0x54EEFF);
        banner(text::format("{} +{}  x{}!", tier, num::to_u32(race.drift_points), race.combo), colour, 225, colour);
    } else if (game.toast_time > 0) {
        banner(game.toast, hex(0x54ECFF), 225, hex(0xFFF6B0));
    }
}

// --- Speed and nitro ---

void draw_speedometer(const Race& race, Canvas& canvas) {
    constexpr uint32_t CYAN = hex(0x4CF2FF);
    const bool boosting = race.player.nitro_time > 0;
    const bool ready = race.nitro_bar >= NITRO_NEEDED;

    draw_hud_panel(canvas, 6, 236, 132, 26, boosting ? hex(0x48F4FF) : FRAME_BLUE, 210);
    font::draw_text(canvas, 12, 240, text::format("{:>3} KM/H", kmh_of(race.player.speed)),
                    hex(0xFFF8D2));
    font::draw_text(canvas, 70, 240, boosting ? "BOOST!" : ready ? "[X] NITRO" : "GET CANS",
                    boosting || ready ? CYAN : hex(0xA4B2CE));

    const int filled = num::to_i32(num::clamp(race.nitro_bar, 0.0F, 1.0F) * 120);
    const uint32_t colour = boosting ? hex(0xFFEC6E) : ready ? hex(0x42ECFF) : hex(0xE8924A);
    ui::fill_rect_plain(canvas, 12, 253, 120, 5, hex(0x242A3E));
    ui::fill_rect_plain(canvas, 12, 253, filled, 5, colour);
}

// --- Minimap ---

ScreenPoint on_map(float x, float y) {
    return {292 + num::to_i32(60 * num::clamp((x + 750) / 1500, 0.06F, 0.94F)),
            210 + num::to_i32(48 * num::clamp((y + 730) / 1460, 0.08F, 0.92F))};
}

void draw_minimap(const KurvaneDriftGame& game, Canvas& canvas) {
    constexpr std::array<uint32_t, 3> RIVALS = {hex(0xF84E48), hex(0x42E0FF), hex(0xFCCE4E)};
    const auto dot = [&canvas](ScreenPoint at, int before, int size, uint32_t colour) {
        ui::fill_rect_plain(canvas, at.x - before, at.y - before, size, size, colour);
    };
    draw_hud_panel(canvas, 290, 208, 64, 52, FRAME_BLUE, 192);
    for (size_t i = 0; i < game.track.road.size(); i += 3) {
        dot(on_map(game.track.road[i].x, game.track.road[i].y), 0, 2, hex(0x8694B2));
    }
    for (size_t i = 0; i < RIVALS.size(); ++i) {
        const RaceCar& rival = game.race.rivals[i];
        dot(on_map(rival.x, rival.y), 1, 3, RIVALS[i]);
    }
    const ScreenPoint player = on_map(game.race.player.x, game.race.player.y);
    dot(player, 1, 4, hex(0x10121C));
    dot(player, 0, 2, hex(0xFFFA8C));
}

} // namespace

void kurvane_drift::draw_race_hud(const KurvaneDriftGame& game, Canvas& canvas) {
    draw_flash(game.race.flash, canvas);
    draw_reticle(game, canvas);
    draw_floating_texts(game, canvas);
    draw_position(game, canvas);
    draw_item_slot(game, canvas);
    draw_message(game, canvas);
    draw_speedometer(game.race, canvas);
    draw_minimap(game, canvas);
}
