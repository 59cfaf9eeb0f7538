// Small pieces of work to be measured. tests/bench/count says how many instructions one pass of each takes.
//
//     keplow-bench               lists them
//     keplow-bench NAME PASSES   does one of them so many times

#include "engine/render/render_settings.h"
#include "engine/render/screen_passes.h"
#include "engine/script/interpreter.h"
#include "engine/script/parser.h"
#include "engine/skin/texture.h"
#include "engine/synth/synth.h"
#include "tests/pixel_core/sample_scene.h"
#include "tests/render/sample_world.h"
#include "tests/stack_engine/sample_stack.h"
#include "tests/voxel_engine/sample_voxels.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <cstdlib>
#include <string_view>

namespace {

struct NoHost : ScriptHost {
    Result<ScriptValue> call(uint16_t, std::span<const ScriptValue>) override { return {}; }
};

void run_script(const char* source, int passes) {
    NoHost host;
    ScriptProgram program = script::compile(source, {}).value();
    program.step_limit = INT32_MAX;
    script::run_main(program, host).value();
    script::call_function(program, "bench", {{passes}}, host).value();
}

void compile_script(const char* source, int passes) {
    for (int i = 0; i < passes; ++i) script::compile(source, {}).value();
}

// One step of a frame, over and over, in a world where everything has just moved.
template <void (*STEP)(RenderContext&)>
void run_frame_step(const char*, int passes) {
    RenderContext world(12, 1.05F, -0.32F);
    bake_sample_world(world);
    draw_sample_frame(world, 0.7F);
    for (int i = 0; i < passes; ++i) STEP(world);
}

void draw_frame(RenderContext& world) { draw_sample_frame(world, 0.7F); }
void draw_grass(RenderContext& world) { world.draw_glints(0.7F); }
void draw_leaves(RenderContext& world) {
    world.frame_depth = world.static_depth;
    world.draw_animated_sprites(0.7F);
}
void shade_limbs(RenderContext& world) { world.flush_capsule_shadows(); }
void shade_static(RenderContext& world) {
    world.shadow_mask = world.baked_shadow_mask;
    world.apply_static_shadows();
}
void light_rims(RenderContext& world) {
    RENDER_SETTINGS.classic_rim = 1;
    RENDER_SETTINGS.ink_pct = 0;
    world.apply_rim_and_ink();
}
void ink_moving(RenderContext& world) { world.apply_ink_outlines(1); }
void ink_all(RenderContext& world) { world.apply_ink_outlines(0); }
void occlude(RenderContext& world) { world.apply_ambient_occlusion(); }
void grade(RenderContext& world) { kit::apply_light_preset(1, world); }
void scatter(RenderContext& world) { world.scatter_glints(); }

// Whole frames of the lit 2-D engine at a lighting level, with a camera that moves by so many pixels a frame.
template <int LEVEL, int SPEED>
void run_lit_frame(const char*, int passes) {
    RENDER_SETTINGS.lighting = LEVEL;
    const std::unique_ptr<PixelCore> core = make_sample_scene();
    Canvas canvas;
    for (int i = 0; i <= passes; ++i) { // the first one fills what a standing camera keeps
        draw_sample_scene(*core, static_cast<float>(i * SPEED), 1.3F);
        core->render(canvas);
    }
}

void draw_stack_frame(const char*, int passes) {
    const SampleStack world(sample_night());
    Canvas canvas;
    for (int i = 0; i < passes; ++i) world.draw(canvas, 0.6F, 3.3F);
}

void bake_stack_world(const char*, int passes) {
    for (int i = 0; i < passes; ++i) SampleStack{sample_night()};
}

// A few people and lamps, as in a lively game.
void draw_voxel_frame(const char*, int passes) {
    VoxelWorld world = sample_voxel_world();
    bake_views(world);
    const VoxelView& view = world.views[0];
    const int scroll_x = static_cast<int>(view.cache->width) / 2 - FRAME_WIDTH / 2;
    const int scroll_y = static_cast<int>(view.cache->height) / 2 - FRAME_HEIGHT / 2;
    std::vector<VoxelObject> people;
    std::vector<VoxelLight> lamps;
    for (int i = 0; i < 12; ++i) people.push_back({20 + 7 * i, 1, 64, world.player_model, 0});
    for (int i = 0; i < 6; ++i) lamps.push_back({static_cast<float>(20 + 15 * i), 8, 50, {1, 0.72F, 0.42F}, 46});
    VoxelRenderStats stats;
    Canvas picture;
    for (int i = 0; i < passes; ++i) {
        voxel::render_frame(stats, world.frame, world.volume, view, 1.3F, scroll_x, scroll_y, people, lamps,
                            world.style, nullptr, picture);
    }
}

void bake_voxel_views(const char*, int passes) {
    const VoxelWorld world = sample_voxel_world();
    for (int i = 0; i < passes; ++i) {
        VoxelWorld baked = world; // which gives its cells away
        bake_views(baked);
    }
}

// One pass is a stereo frame. `voices`: "" for music alone, "some" for a lively game, "all" for every voice there is.
void render_sound(const char* voices, int frames) {
    const std::string_view which = voices;
    const int tones = which == "all" ? 24 : which == "some" ? 4 : 0;
    const int bursts = which == "all" ? 32 : which == "some" ? 2 : 0;
    Synth synth;
    synth::switch_mood(synth.music, MusicMood::battle);
    for (int i = 0; i < tones; ++i) synth.push_tone(ToneWave{static_cast<uint8_t>(i % 4)}, 300, 500, 20, 0.01f);
    for (int i = 0; i < bursts; ++i) synth.push_noise_burst(NoiseFilter::BandPass, 900, 1, 0.01f, 20);
    if (which == "all") {
        for (int i = 0; i < 3; ++i) synth.pluck(220, 0.05f, 0.99f);
        synth.bed_low.target = synth.bed_high.target = 0.05f;
    }
    std::array<int16_t, 512> block;
    for (int done = 0; done < frames; done += 256) {
        synth.render(block.data(), 2 * static_cast<uint32_t>(std::min(frames - done, 256)));
    }
}

void build_skin(const char* name, int passes) {
    for (int i = 0; i < passes; ++i) {
        SkinList skins;
        skin::build_skins(skins, name, {}, {}, {});
    }
}

constexpr struct {
    std::string_view name;
    void (*run)(const char* input, int passes);
    const char* input;
} CASES[] = {
    {"script-compile-nothing", compile_script, ""},
    {"script-compile-function", compile_script,
     "function step(b, dt)\n"
     "  b.x, b.y = b.x + b.vx * dt, b.y + b.vy * dt\n"
     "  if b.x > 100 or b.x < 0 then b.vx = -b.vx elseif hits(b, {x = 1, y = 2}) then play('bounce') end\n"
     "end\n"},
    {"script-loop", run_script, "function bench(n) local s = 0 for i = 1, n do s = s + i end end"},
    {"script-loop-global", run_script, "s = 0 function bench(n) for i = 1, n do s = s + i end end"},
    {"script-empty-loop", run_script, "function bench(n) for i = 1, n do end end"},
    {"script-call", run_script,
     "function add(a, b) return a + b end function bench(n) local s = 0 for i = 1, n do s = add(s, i) end end"},
    {"script-field", run_script,
     "function bench(n) local t = {x = 1, y = 2} local s = 0 for i = 1, n do s = t.y end end"},
    {"script-item", run_script,
     "function bench(n) local t = {7, 8, 9} local s = 0 for i = 1, n do s = t[3] end end"},
    {"script-store", run_script, "function bench(n) local t = {x = 1, y = 2} for i = 1, n do t.y = i end end"},
    {"script-store-item", run_script, "function bench(n) local t = {1, 2, 3} for i = 1, n do t[3] = i end end"},
    {"script-field-deep", run_script,
     "function bench(n) local t = {at = {x = 1}} local s = 0 for i = 1, n do s = t.at.x end end"},
    {"script-store-deep", run_script, "function bench(n) local t = {at = {x = 1}} for i = 1, n do t.at.x = i end end"},
    {"script-compare-text", run_script,
     "function bench(n) local t = {kind = 'coin'} for i = 1, n do if t.kind == 'coin' then end end end"},
    {"script-new-table", run_script, "function bench(n) local t for i = 1, n do t = {x = i, y = 2} end end"},
    {"script-join", run_script, "function bench(n) local s for i = 1, n do s = 'score ' .. i end end"},
    {"script-builtin", run_script,
     "function bench(n) local s = 0 for i = 1, n do s = math.floor(i) end end"},
    {"script-bodies", run_script,
     "local bodies = {} for i = 1, 20 do bodies[i] = {x = i, y = 0, vx = 1, vy = -1, alive = true} end\n"
     "function step(b, dt)\n"
     "  b.x = b.x + b.vx * dt b.y = b.y + b.vy * dt\n"
     "  if b.x > 100 or b.x < 0 then b.vx = -b.vx end\n"
     "  if b.y > 100 or b.y < 0 then b.vy = -b.vy end\n"
     "end\n"
     "function bench(n) for i = 1, n do for k, b in ipairs(bodies) do if b.alive then step(b, 0.03) end end end end"},
    {"frame", run_frame_step<draw_frame>, nullptr},
    {"frame-grass", run_frame_step<draw_grass>, nullptr},
    {"frame-leaves", run_frame_step<draw_leaves>, nullptr},
    {"frame-limb-shadows", run_frame_step<shade_limbs>, nullptr},
    {"frame-static-shadows", run_frame_step<shade_static>, nullptr},
    {"frame-rim", run_frame_step<light_rims>, nullptr},
    {"frame-ink", run_frame_step<ink_moving>, nullptr},
    {"bake-ink", run_frame_step<ink_all>, nullptr},
    {"bake-occlusion", run_frame_step<occlude>, nullptr},
    {"bake-light-preset", run_frame_step<grade>, nullptr},
    {"bake-grass", run_frame_step<scatter>, nullptr},
    {"skin-dots", build_skin, "football"},
    {"skin-spots", build_skin, "camo"},
    {"skin-cells", build_skin, "giraffe"},
    {"frame-lit-full", run_lit_frame<0, 1>, nullptr},
    {"frame-lit-normal", run_lit_frame<1, 1>, nullptr},
    {"frame-lit-simple", run_lit_frame<2, 1>, nullptr},
    {"frame-lit-off", run_lit_frame<3, 1>, nullptr},
    {"frame-lit-normal-standing", run_lit_frame<1, 0>, nullptr},
    {"frame-stack", draw_stack_frame, nullptr},
    {"bake-stack", bake_stack_world, nullptr},
    {"frame-voxel", draw_voxel_frame, nullptr},
    {"bake-voxel", bake_voxel_views, nullptr},
    {"synth-music", render_sound, ""},
    {"synth-game", render_sound, "some"},
    {"synth-everything", render_sound, "all"},
};

} // namespace

int main(int argc, char** argv) {
    for (const auto& row : CASES) {
        if (argc < 3) {
            std::puts(row.name.data());
        } else if (row.name == argv[1]) {
            row.run(row.input, std::atoi(argv[2]));
        }
    }
}
