#include "engine/kit/weather.h"

#include "engine/render/colour.h"
#include "engine/render/render_context.h"

#include <gtest/gtest.h>

#include <limits>
#include <memory>

namespace {

constexpr uint32_t GROUND = colour::pixel(60, 80, 40);
constexpr WeatherKind KINDS[] = {WeatherKind::rain,      WeatherKind::storm,  WeatherKind::snow, WeatherKind::petals,
                                 WeatherKind::leaves,    WeatherKind::embers, WeatherKind::mist,
                                 WeatherKind::fireflies};
constexpr float CALM = 2.15F, FLASH = 12.92F; // moments of a storm

Canvas weather(WeatherKind kind, float density, float time, bool over_ground = true) {
    const auto context = std::make_unique<RenderContext>(0.0F, 0.0F, 0.0F);
    context->frame_colour.fill(GROUND);
    if (over_ground) context->frame_depth.fill(0);
    const Layer<float> depth = context->frame_depth;
    kit::draw_weather_particles(*context, kind, density, time);
    EXPECT_EQ(context->frame_depth, depth);
    return context->frame_colour;
}

const Canvas& untouched() {
    static const Canvas canvas(GROUND);
    return canvas;
}

} // namespace

TEST(Weather, FallsOnlyOnWhatIsDrawn) {
    for (const WeatherKind kind : KINDS) {
        SCOPED_TRACE(static_cast<int>(kind));
        EXPECT_NE(weather(kind, 1, CALM), untouched());
        EXPECT_EQ(weather(kind, 1, CALM, false), untouched());
    }
    EXPECT_EQ(weather(WeatherKind::clear, 1, CALM), untouched());
}

TEST(Weather, DensityIsClamped) {
    for (const WeatherKind kind : KINDS) {
        SCOPED_TRACE(static_cast<int>(kind));
        for (const float none : {0.0F, -1.0F, std::numeric_limits<float>::quiet_NaN()}) {
            EXPECT_EQ(weather(kind, none, CALM), untouched());
        }
        EXPECT_EQ(weather(kind, 7, CALM), weather(kind, 1, CALM));
    }
}

TEST(Weather, LightningTintsTheWholeFrame) {
    // 42% of the way to (238, 240, 255).
    EXPECT_EQ(weather(WeatherKind::storm, 0, FLASH, false), Canvas(colour::pixel(134, 147, 130)));
    EXPECT_EQ(weather(WeatherKind::storm, 0, FLASH + 0.11F, false), untouched()); // between the two flashes
    EXPECT_EQ(weather(WeatherKind::rain, 0, FLASH, false), untouched());
}

TEST(Weather, ParticlesKeepTheirSpotForALife) {
    int lives = 0;
    kit::WeatherParticle before = kit::weather_particle(5, 1.5F, 0, 360, 280);
    for (int step = 1; step < 100; ++step) {
        const kit::WeatherParticle now = kit::weather_particle(5, 1.5F, 0.1F * static_cast<float>(step), 360, 280);
        const bool reborn = now.phase < before.phase;
        EXPECT_EQ(reborn, now.x != before.x && now.y != before.y && now.seed != before.seed);
        lives += reborn;
        before = now;
    }
    EXPECT_NEAR(lives, 15, 4);
}
