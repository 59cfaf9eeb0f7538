#include "engine/cart/core/frame.h"

#include "engine/base/table.h"
#include "engine/cart/cart_game.h"
#include "engine/cart/core/weather.h"
#include "engine/cart/modes/modes.h"
#include "engine/cart/stage/marks.h"
#include "engine/cart/stage/stage.h"
#include "engine/pixel_core/stages.h"
#include "engine/ui/font.h"

#include <array>
#include <string_view>

namespace core_cart {
namespace {

void draw_style_line(Canvas& canvas, TimeOfDay style) {
    constexpr auto LINES = table_by_kind<TimeOfDay::day, std::string_view>(
        {{TimeOfDay::night, "L1/R1 Night"}, {TimeOfDay::sunset, "L1/R1 Sunset"}, {TimeOfDay::day, "L1/R1 Day"}});
    const std::string_view line = LINES[static_cast<size_t>(style)];
    font::draw_text(canvas, 354 - font::text_width(line), 6, line, 0xFFD0E4EC, 0xFF120E0C);
}

void draw_words(const CoreFrame& frame, const CartGame& game, Canvas& canvas) {
    cart::WorldWords words(canvas, game.status_line());
    for (const Popup& word : modes::words_over(game)) {
        const float height = word.height - cart::ground_height(frame.record, word.at);
        const int x = frame.column_of(word.at.x) - frame.core.scroll_x;
        words.write(word, {static_cast<float>(x), frame.ground() - 16 * height});
    }
}

float steady_wind(WeatherKind weather) {
    constexpr auto WIND = table_by_kind<WeatherKind::mist, float>({
        {WeatherKind::clear, 0.35F}, {WeatherKind::rain, 0.85F}, {WeatherKind::storm, 1.55F},
        {WeatherKind::snow, 0.42F}, {WeatherKind::petals, 0.65F}, {WeatherKind::leaves, 0.65F},
        {WeatherKind::fireflies, 0.28F}, {WeatherKind::embers, 0.28F}, {WeatherKind::mist, 0.28F},
    });
    return WIND[static_cast<size_t>(weather)];
}

} // namespace

float CoreFrame::gust(float x) const {
    const float wind = steady_wind(record.weather);
    const float sway = 0.35F * std::sin(0.95F * time + 0.008F * x) + 0.18F * std::cos(2.15F * time - 0.014F * x);
    return wind + sway * std::fmax(wind, 0.3F);
}

float CoreFrame::wind_run(float x) const {
    const float wind = steady_wind(record.weather);
    const auto swayed = [x](float t) { // the integral of a gust's sway
        return 0.18F / 2.15F * std::sin(2.15F * t - 0.014F * x) - 0.35F / 0.95F * std::cos(0.95F * t + 0.008F * x);
    };
    return wind * time + (swayed(time) - swayed(0)) * std::fmax(wind, 0.3F);
}

void CoreFrame::add_light(PointLight light, uint32_t colour) {
    constexpr size_t MOST_LIGHTS = 16;
    if (core.lights.size() >= MOST_LIGHTS) return;
    const LightColour linear = pixel_core::linear_albedo(core, colour);
    light.r = linear.r;
    light.g = linear.g;
    light.b = linear.b;
    core.lights.push_back(light);
}

void CoreFrame::add_lantern_light(float x, float y, uint32_t colour, float radius, float intensity) {
    add_light({.x = x,
               .y = y,
               .radius = radius,
               .intensity = intensity,
               .flicker = 0.04F,
               .phase = 0.13F * x + 0.07F * y,
               .min_layer = 26,
               .max_layer = 255,
               .shadows = 1},
              colour);
}

} // namespace core_cart

void CoreCart::draw(const CartGame& game, Canvas& canvas) {
    core.begin_frame(camera_x, game.clock);
    pixel_core::light_scenery(core); // whatever moves would leave its shadow and its glow behind
    core_cart::CoreFrame frame{.cart = *this, .record = game.record, .time = game.clock};
    core_cart::draw_scenery(frame);
    core_cart::draw_actors(frame, game);
    if (!game.record.loop) core_cart::draw_player(frame, game);
    core_cart::draw_bolts(frame, game);
    core_cart::draw_weather(frame);
    core.render(canvas);
    core_cart::draw_words(frame, game, canvas);
    if (!game.record.loop && game.shows_words) core_cart::draw_style_line(canvas, style);
}
