// Rain, snow, petals and other small things in the air, drawn over the finished picture of a world. Nothing is
// remembered from frame to frame: where a particle is follows from its index and the time.
#pragma once

#include <cstdint>

struct RenderContext;

enum class WeatherKind : uint8_t { clear, rain, storm, snow, petals, leaves, fireflies, embers, mist };
enum class TimeOfDay : uint8_t { night, sunset, day };

namespace kit {

// A density of 0 to 1 sets how many particles there are; the time is in seconds. Weather falls only where something is
// drawn, never over the empty background.
void draw_weather_particles(RenderContext& context, WeatherKind kind, float density, float time);

// A particle lives again and again, each time at another spot.
struct WeatherParticle {
    float x = 0; // where this life ends, on the screen; embers start there
    float y = 0;
    float phase = 0; // of this life, from 0 to 1
    float seed = 0;  // 0 to 1, another one for each life
};
// `rate` is in lives per second, roughly.
WeatherParticle weather_particle(int index, float rate, float time, float view_width, float view_height);

} // namespace kit
