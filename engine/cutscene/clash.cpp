#include "engine/cutscene/clash.h"

#include "engine/base/number.h"
#include "engine/base/vec.h"
#include "engine/cutscene/backdrop.h"
#include "engine/cutscene/models.h"
#include "engine/render/math.h"
#include "engine/ui/buttons.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"

#include <algorithm>
#include <cmath>
#include <string_view>

namespace {

constexpr uint8_t OFF = 2;

bool answers(const ClashCutin& cutin) { return (cutin.counter & 1) != 0; }
bool is_destroyed(const ClashCutin& cutin) { return cutin.right_hp_after < 1; }
bool has_counter_attack(const ClashCutin& cutin) { return answers(cutin) && !is_destroyed(cutin); }

// --- Timeline ---

// A stretch of the scene, in seconds.
struct Beat {
    float from;
    float to;
    float length;

    consteval Beat(double start, double end)
        : from(num::to_f32(start)), to(num::to_f32(end)), length(num::to_f32(end - start)) {}

    bool holds(float t) const { return t > from && t < to; }
    float progress(float t) const { return (t - from) / length; }
    // How far along it the scene is, 0 before it and 1 after it.
    float share(float t) const { return num::clamp(progress(t), 0.0F, 1.0F); }
    // Rises from 0 to 1 and falls back.
    float swing(float t) const { return holds(t) ? std::sin(math::PI * progress(t)) : 0; }
    int shake(float t, float pixels, float speed) const {
        return holds(t) ? num::round_to_i32(pixels * std::sin(speed * t) * (1 - progress(t))) : 0;
    }
};

constexpr Beat LUNGE = {0.34, 0.72};
constexpr Beat SHOT = {0.44, 0.76};
constexpr Beat HIT_SHAKE = {0.7, 0.96};
constexpr Beat HIT_RECOIL = {0.7, 0.98};
constexpr Beat HIT_BURST = {0.7, 1.12};
constexpr Beat HIT_DRAIN = {0.72, 1.05};
constexpr Beat COUNTER_LUNGE = {1.16, 1.54};
constexpr Beat COUNTER_SHOT = {1.24, 1.52};
constexpr Beat COUNTER_SHAKE = {1.48, 1.72};
constexpr Beat COUNTER_RECOIL = {1.48, 1.76};
constexpr Beat COUNTER_BURST = {1.48, 1.84};
constexpr Beat COUNTER_DRAIN = {1.48, 1.75};
constexpr Beat DESTRUCTION = {1.55, 2.15};
constexpr float ATTACKER_FALLS = 1.65F;

// Both come in from their sides.
float slide(float t) {
    const float p = num::clamp(t / 0.28F, 0.0F, 1.0F);
    return 6 * (1 - smoothstep(p));
}

int32_t drained(int32_t before, int32_t after, const Beat& beat, float t) {
    return num::round_to_i32(mix(static_cast<float>(before), static_cast<float>(after), beat.share(t)));
}

int left_shake(const ClashCutin& cutin) {
    return has_counter_attack(cutin) ? COUNTER_SHAKE.shake(cutin.clock, 2.5F, 90) : 0;
}
int right_shake(const ClashCutin& cutin) { return HIT_SHAKE.shake(cutin.clock, 3, 95); }

std::string_view banner(const ClashCutin& cutin) {
    if (cutin.clock < 0.32F) return "ENGAGING...";
    if (cutin.clock < 1.05F) return "FIRST STRIKE!";
    if (cutin.clock < 1.72F && has_counter_attack(cutin)) return "COUNTER-ATTACK!";
    return is_destroyed(cutin) ? "TARGET DESTROYED!" : "CLASH COMPLETE";
}

// --- Scene ---

// Looks straight at the fighters, so that a unit of x is 10 pixels to the right.
void look_at(RenderContext& context, int x) {
    static_cast<Camera&>(context) = {.centre_x = static_cast<float>(x), .centre_y = 178, .yaw_cos = 1, .yaw_sin = 0};
}

void draw_attacker(const ClashCutin& cutin, RenderContext& context) {
    const float t = cutin.clock;
    const float recoil = answers(cutin) ? -1.1F * COUNTER_RECOIL.swing(t) : 0;
    look_at(context, 90 + left_shake(cutin));
    cutscene::draw_unit(context, cutin.left_kind,
                        {.x = 2.4F * LUNGE.swing(t) - slide(t) + recoil,
                         .facing = 1,
                         .time = t,
                         .firing = LUNGE.holds(t),
                         .defeated = t > ATTACKER_FALLS && cutin.left_hp_after < 1,
                         .colour = cutin.left_color});
}

void draw_defender(const ClashCutin& cutin, RenderContext& context) {
    const float t = cutin.clock;
    const bool strikes = has_counter_attack(cutin);
    const float lunge = strikes ? -2 * COUNTER_LUNGE.swing(t) : 0;
    look_at(context, 270 + right_shake(cutin));
    cutscene::draw_unit(context, cutin.right_kind,
                        {.x = slide(t) + 1.4F * HIT_RECOIL.swing(t) + lunge,
                         .facing = -1,
                         .time = t,
                         .firing = strikes && COUNTER_LUNGE.holds(t),
                         .defeated = t > DESTRUCTION.from && is_destroyed(cutin),
                         .colour = cutin.right_color});
}

// --- Shots and bursts ---

constexpr float SHOT_START = -8.5F; // x at the attacker; the defender is as far on the other side

void draw_shot(const ClashCutin& cutin, RenderContext& context) {
    if (!SHOT.holds(cutin.clock)) return;
    constexpr uint32_t COLOURS[] = {colour::rgb(118, 242, 255), colour::rgb(246, 178, 72), colour::rgb(246, 178, 72),
                                    colour::rgb(255, 236, 118), colour::rgb(255, 212, 82)};
    const float x = mix(SHOT_START, -SHOT_START, SHOT.progress(cutin.clock));
    const float height = 1.4F + 0.9F * SHOT.swing(cutin.clock);
    const uint32_t colour = COLOURS[cutin.left_kind < std::size(COLOURS) ? cutin.left_kind : 0];
    context.draw_ball(colour, BallFinish::Solid, x, 0, height, 0.42F);
    context.draw_ball(colour::rgb(255, 250, 226), BallFinish::Solid, x - 0.7F, 0, height, 0.24F);
}

void draw_return_shot(const ClashCutin& cutin, RenderContext& context) {
    if (!has_counter_attack(cutin) || !COUNTER_SHOT.holds(cutin.clock)) return;
    const float x = mix(-SHOT_START, SHOT_START, COUNTER_SHOT.progress(cutin.clock));
    const float height = 1.3F + 0.7F * COUNTER_SHOT.swing(cutin.clock);
    context.draw_ball(colour::rgb(255, 116, 78), BallFinish::Solid, x, 0, height, 0.38F);
}

constexpr uint32_t BRIGHT = colour::rgb(255, 240, 118);
constexpr uint32_t ORANGE = colour::rgb(242, 118, 52);
constexpr uint32_t SMOKE = colour::rgb(96, 92, 108);

struct Burst {
    float x = 0;
    float height = 0;
    float progress = 0;
    float scale = 1;
};

// The fire goes out colour by colour, and smoke remains.
uint32_t burst_colour(float progress, uint32_t puff) {
    constexpr uint32_t YOUNG[] = {BRIGHT, ORANGE, SMOKE};
    if (progress < 0.45F) return YOUNG[puff % 3];
    return progress < 0.72F && puff % 2 == 0 ? ORANGE : SMOKE;
}

void draw_burst(RenderContext& context, const Burst& burst) {
    struct Puff {
        float aside;
        float up;
        float radius;
    };
    constexpr Puff PUFFS[] = {{0, 0, 1.1F},          {-0.9F, 0.2F, 0.8F}, {0.85F, -0.1F, 0.85F}, {-0.45F, 0.95F, 0.75F},
                              {0.5F, 0.85F, 0.7F},   {0.05F, 1.5F, 0.6F}, {-1.4F, -0.35F, 0.5F}, {1.4F, 0.45F, 0.5F},
                              {-0.35F, -0.7F, 0.6F}};
    const auto& [x, height, progress, scale] = burst;
    const float swelling = 0.28F + 0.72F * num::clamp(1 - std::abs(1.4F * progress - 0.35F), 0.25F, 1.0F);
    const float aside = scale * (1.3F * progress + 0.4F);
    const float up = scale * (1.1F * progress + 0.4F);
    for (uint32_t i = 0; i < std::size(PUFFS); ++i) {
        context.draw_ball(burst_colour(progress, i), BallFinish::Grain, x + aside * PUFFS[i].aside, 0.4F,
                          height + 0.8F * progress + up * PUFFS[i].up, scale * swelling * PUFFS[i].radius);
    }
    for (const float angle : {0.45F, 1.123F, 2.02F, 2.693F}) {
        const float distance = 3.4F * scale * progress;
        context.draw_ball(BRIGHT, BallFinish::Gloss, x + distance * std::cos(angle), 0.6F,
                          height + 0.5F + distance * std::sin(angle), 0.18F * scale);
    }
}

// `rise` is how much higher the burst ends than it begins.
void draw_burst(RenderContext& context, const Beat& beat, float t, float x, float height, float rise, float scale) {
    const float progress = beat.progress(t);
    if (beat.holds(t)) draw_burst(context, {x, height + rise * progress, progress, scale});
}

void draw_scene(const ClashCutin& cutin, RenderContext& context) {
    const float t = cutin.clock;
    const Camera camera = context;
    draw_attacker(cutin, context);
    draw_defender(cutin, context);

    look_at(context, 180);
    draw_shot(cutin, context);
    draw_return_shot(cutin, context);
    draw_burst(context, HIT_BURST, t, 9, 1.5F, 1.2F, 1);
    if (has_counter_attack(cutin)) draw_burst(context, COUNTER_BURST, t, -9, 1.5F, 1.1F, 0.9F);
    if (is_destroyed(cutin)) draw_burst(context, DESTRUCTION, t, 8.5F, 1.8F, 2, 1.65F);

    context.apply_rim_and_ink();
    context.capsule_shadows.clear(); // there is no ground for them to fall on
    static_cast<Camera&>(context) = camera;
}

// --- Frame ---

void draw_frame(Canvas& canvas) {
    ui::fill_rect(canvas, 0, 0, FRAME_WIDTH, cutscene::BACKDROP_TOP, ui::INK);
    ui::fill_rect(canvas, 0, 32, FRAME_WIDTH, 1, ui::YELLOW);
    ui::fill_rect(canvas, 0, 255, FRAME_WIDTH, FRAME_HEIGHT - 255, ui::INK);
    ui::fill_rect(canvas, 179, cutscene::BACKDROP_TOP, 2, cutscene::BACKDROP_END - cutscene::BACKDROP_TOP, ui::PANEL);
}

void draw_title(Canvas& canvas, std::string_view title) {
    const int width = font::text_width(title);
    const int x = (348 - width) / 2;
    ui::fill_rect(canvas, x, 6, width + 12, 13, colour::pixel(48, 48, 56));
    ui::draw_rect_outline(canvas, x, 6, width + 12, 13, ui::YELLOW);
    font::draw_text(canvas, x + 6, 9, title, ui::YELLOW);
}

void draw_pips(Canvas& canvas, int x, int count, int32_t health, RGB side) {
    const uint32_t fill = health < 4 ? ui::RED : colour::pixel(side);
    for (int i = 0; i < count; ++i, x += 9) {
        const bool full = i < health;
        ui::fill_rect(canvas, x, 19, 7, 8, full ? fill : colour::pixel(54, 56, 66));
        ui::draw_rect_outline(canvas, x, 19, 7, 8, full ? ui::PANEL : ui::BLUE);
    }
}

void draw_health(const ClashCutin& cutin, Canvas& canvas) {
    const float t = cutin.clock;
    const int32_t left = answers(cutin) ? drained(cutin.left_hp_before, cutin.left_hp_after, COUNTER_DRAIN, t)
                                        : cutin.left_hp_before;
    const int32_t right = drained(cutin.right_hp_before, cutin.right_hp_after, HIT_DRAIN, t);
    const int pips = std::clamp(cutin.max_hp, 1, 10);
    draw_pips(canvas, 8, pips, left, cutin.left_color);
    draw_pips(canvas, 352 - 9 * pips, pips, right, cutin.right_color);
}

void draw_words(const ClashCutin& cutin, Canvas& canvas) {
    draw_title(canvas, cutin.title);
    font::draw_text(canvas, 18, 6, cutin.left_name, ui::PANEL);
    font::draw_text(canvas, 342 - font::text_width(cutin.right_name), 6, cutin.right_name, ui::PANEL);
    font::draw_text(canvas, 10, 265, banner(cutin), ui::PANEL);
    ui::draw_button_glyph(canvas, 302, 264, 'A');
    font::draw_text(canvas, 316, 265, "Skip", colour::pixel(200, 196, 188));
}

// --- Sounds ---

void play_volley(Synth& synth, int shots, float freq, float volume) {
    for (int i = 0; i < shots; ++i) {
        synth.push_noise_burst(NoiseFilter::BandPass, freq, 2, volume, 0.06F, 0.08F * static_cast<float>(i));
    }
}

void play_start(const ClashCutin&, Synth& synth) { synth.push_tone(ToneWave::Square, 240, 480, 0.1F, 0.09F); }

void play_strike(const ClashCutin& cutin, Synth& synth) {
    switch (static_cast<cutscene::UnitKind>(cutin.left_kind)) {
    case cutscene::UnitKind::Tank:
        synth.push_noise_burst(NoiseFilter::LowPass, 520, 1.4F, 0.22F, 0.24F);
        return synth.push_tone(ToneWave::Saw, 140, 55, 0.2F, 0.14F);
    case cutscene::UnitKind::RifleSquad: return play_volley(synth, 4, 1800, 0.12F);
    default:
        synth.push_noise_burst(NoiseFilter::BandPass, 1550, 2.2F, 0.14F, 0.14F);
        synth.push_tone(ToneWave::Triangle, 640, 260, 0.12F, 0.1F);
    }
}

void play_hit(const ClashCutin&, Synth& synth) {
    synth.push_noise_burst(NoiseFilter::LowPass, 680, 1.2F, 0.2F, 0.22F);
    synth.push_tone(ToneWave::Square, 220, 90, 0.16F, 0.12F);
}

void play_counter(const ClashCutin& cutin, Synth& synth) {
    if (!has_counter_attack(cutin)) return;
    switch (static_cast<cutscene::UnitKind>(cutin.right_kind)) {
    case cutscene::UnitKind::Tank: return synth.push_noise_burst(NoiseFilter::LowPass, 500, 1.4F, 0.2F, 0.22F);
    case cutscene::UnitKind::RifleSquad: return play_volley(synth, 3, 1750, 0.11F);
    default: synth.push_tone(ToneWave::Saw, 320, 150, 0.14F, 0.1F);
    }
}

void play_end(const ClashCutin& cutin, Synth& synth) {
    if (is_destroyed(cutin)) {
        synth.push_noise_burst(NoiseFilter::LowPass, 420, 1, 0.26F, 0.34F);
        synth.push_tone_at(ToneWave::Triangle, 523.25F, 784, 0.16F, 0.09F, 0.16F);
    } else if (has_counter_attack(cutin) && cutin.left_hp_after < cutin.left_hp_before) {
        synth.push_noise_burst(NoiseFilter::LowPass, 720, 1.3F, 0.16F, 0.16F);
    }
}

struct SoundBeat {
    float time;
    void (*play)(const ClashCutin&, Synth&);
};
constexpr SoundBeat SOUND_BEATS[] = {
    {0, play_start}, {0.36F, play_strike}, {0.72F, play_hit}, {1.18F, play_counter}, {1.52F, play_end},
};

} // namespace

void ui::clash_cutin_sounds(ClashCutin& cutin, Synth& synth, float dt) {
    if (cutin.playing != 1) return;
    cutin.clock += dt;
    while (cutin.counter != OFF && cutin.sound_step < std::size(SOUND_BEATS) &&
           cutin.clock >= SOUND_BEATS[cutin.sound_step].time) {
        SOUND_BEATS[cutin.sound_step++].play(cutin, synth);
    }
    if (cutin.clock >= cutin.duration) cutin.playing = 0;
}

void ui::draw_clash_cutin(const ClashCutin& cutin, RenderContext& context) {
    if (cutin.counter == OFF) return;
    context.clear();
    Canvas& canvas = context.frame_colour;
    cutscene::paint_backdrop(canvas, 0, 178, cutin.left_scene, left_shake(cutin), cutin.clock);
    cutscene::paint_backdrop(canvas, 182, FRAME_WIDTH, cutin.right_scene, right_shake(cutin), cutin.clock);
    draw_scene(cutin, context);
    draw_frame(canvas);
    draw_words(cutin, canvas);
    draw_health(cutin, canvas);
}
