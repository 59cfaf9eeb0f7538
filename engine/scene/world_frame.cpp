#include "engine/scene/world_frame.h"

#include "engine/base/number.h"
#include "engine/base/table.h"
#include "engine/pixel_core/pixel_core.h"
#include "engine/render/math.h"
#include "engine/stack_engine/bake.h"
#include "engine/stack_engine/draw.h"
#include "engine/stack_engine/light.h"
#include "engine/stack_engine/model.h"
#include "engine/voxel_engine/render.h"

#include <algorithm>
#include <cmath>

namespace scene {

namespace {

// --- Engines ---

void set_up_stack(WorldTarget& target, const SceneSpec& spec) {
    target.canvas = std::make_shared<Canvas>(colour::pixel(spec.paper_bottom.value_or(spec.paper)));
    target.stack_sprite = std::make_shared<BakeTarget>(1, 1);
    target.stack_light = std::make_shared<StackLight>(StackLight{.light_x = 0.58F,
                                                                 .light_y = -0.44F,
                                                                 .light_z = 0.68F,
                                                                 .shadow_x = 0.78F,
                                                                 .shadow_y = 0.32F,
                                                                 .half_r = 228,
                                                                 .half_g = 228,
                                                                 .half_b = 234,
                                                                 .dark_r = 184,
                                                                 .dark_g = 184,
                                                                 .dark_b = 202});
}

uint32_t rgb_word(RGB c) { return colour::swap_red_blue(colour::rgb(c)); }

// Those of the sprites, and the tops and sides of the models, as long as there is room beside the colour cube.
void add_own_colours(std::vector<uint32_t>& colours, const SceneSpec& spec) {
    constexpr size_t ROOM = 256 - 6 * 6 * 5;
    const auto add = [&](uint32_t colour) {
        if (colours.size() < ROOM && std::ranges::find(colours, colour) == colours.end()) colours.push_back(colour);
    };
    for (const SpriteSpec& sprite : spec.sprites) {
        for (const SpriteCell& cell : sprite.cells) {
            if (cell.opaque) add(rgb_word(cell.color));
        }
    }
    // As they are baked in even light: tops, sides, and both where less is hidden or more.
    constexpr std::array<std::array<uint8_t, 3>, 4> LIGHTS = {
        {{224, 226, 229}, {117, 122, 136}, {161, 166, 178}, {127, 131, 142}}};
    for (const auto& [r, g, b] : LIGHTS) {
        for (const ModelSpec& model : spec.models) {
            for (const ModelPart& part : model.parts) {
                const auto lit = [](uint8_t channel, uint8_t light) {
                    return static_cast<uint8_t>(channel * light / 256);
                };
                add(rgb_word({lit(part.color.r, r), lit(part.color.g, g), lit(part.color.b, b)}));
            }
        }
    }
}

std::vector<uint32_t> core_colours(const SceneSpec& spec) {
    std::vector<uint32_t> colours = {rgb_word(spec.paper), rgb_word(spec.paper_bottom.value_or(spec.paper))};
    for (const auto& [name, color] : spec.palette) colours.push_back(rgb_word(color));
    add_own_colours(colours, spec);
    for (uint32_t r = 0; r < 256; r += 51) {
        for (uint32_t g = 0; g < 256; g += 51) {
            for (uint32_t b = 0; b < 256; b += 63) colours.push_back(r << 16 | g << 8 | b);
        }
    }
    return colours;
}

void set_up_core(WorldTarget& target, const SceneSpec& spec) {
    const RGB ground = spec.paper_bottom.value_or(spec.paper);
    const auto average = [](uint8_t a, uint8_t b) { return static_cast<uint8_t>((a + b) / 2); };
    target.core = std::make_shared<PixelCore>(core_colours(spec));
    PixelCore& core = *target.core;
    core.sky_top = rgb_word(spec.paper);
    core.sky_mid = rgb_word(
        {average(spec.paper.r, ground.r), average(spec.paper.g, ground.g), average(spec.paper.b, ground.b)});
    core.sky_bottom = rgb_word(ground);
    const std::array<float, 3> ambient = spec.ambient.value_or(std::array{0.78F, 0.74F, 0.74F});
    // A scene shows its own colours: no sun, no haze, nothing thrown back or lifted, and the usual light is a full one.
    core.ambient_near = LightColour{ambient[0], ambient[1], ambient[2]} * 1.3F;
    core.ambient_far = core.ambient_near;
    core.sun_light = {};
    core.fog_density = 0;
    core.bounce_strength = 0;
    core.exposure = 1;
    core.black_lift = {};
    core.unlit_max_layer = 0; // nor are near things silhouettes
    core.layers.emplace_back(uint32_t{FRAME_WIDTH}, uint8_t{0}, 1.0F, 1.0F);
}

void set_up_voxels(WorldTarget& target, const Canvas& paper) {
    target.view.cache.emplace(uint32_t{FRAME_WIDTH}, uint32_t{FRAME_HEIGHT});
    target.volume = std::make_shared<VoxelVolume>(1, 1, 1);
    target.voxel_frame = std::make_shared<VoxelFrame>();
    target.voxel_frame->background = paper;
}

// --- Models ---

// As the models' gloss.
constexpr auto FINISHES = table_by_kind<PartFinish::glass, uint8_t>(
    {{PartFinish::matte, 0}, {PartFinish::satin, 1}, {PartFinish::metal, 2}, {PartFinish::glass, 3}});

// Rounded ends, cut to the model and never in the wrong order.
std::array<uint32_t, 2> cell_range(float from, float size, uint32_t limit) {
    const auto most = static_cast<float>(limit);
    const float start = num::clamp(std::round(from), 0.0F, most);
    return {num::to_u32(start), num::to_u32(num::clamp(std::round(from + size), start, most))};
}

bool part_holds(const ModelPart& part, uint32_t i, uint32_t j, uint32_t k) {
    const auto& v = part.values;
    const auto square = [](float a) { return a * a; };
    const Vec3 centre{static_cast<float>(i) + 0.5F, static_cast<float>(j) + 0.5F, static_cast<float>(k) + 0.5F};
    if (part.shape == PartShape::oval) {
        return square((centre.x - v[0]) / std::fmax(v[3], 0.5F)) + square((centre.y - v[1]) / std::fmax(v[4], 0.5F)) +
                   square((centre.z - v[2]) / std::fmax(v[5], 0.5F)) <=
               1;
    }
    return square(centre.x - v[0]) + square(centre.y - v[1]) <= square(std::fmax(v[3], 0.5F));
}

void fill_part(StackModel& model, const ModelPart& part) {
    const auto& v = part.values;
    std::array<uint32_t, 2> xs = {0, model.width};
    std::array<uint32_t, 2> ys = {0, model.depth};
    std::array<uint32_t, 2> zs = {0, model.height};
    if (part.shape == PartShape::box) {
        xs = cell_range(v[0], v[3], model.width);
        ys = cell_range(v[1], v[4], model.depth);
        zs = cell_range(v[2], v[5], model.height);
    } else if (part.shape == PartShape::cyl) {
        zs = cell_range(v[2], v[4], model.height);
    }
    model.current_gloss = FINISHES[static_cast<size_t>(part.finish) % FINISHES.size()];
    for (uint32_t k = zs[0]; k < zs[1]; ++k) {
        for (uint32_t j = ys[0]; j < ys[1]; ++j) {
            for (uint32_t i = xs[0]; i < xs[1]; ++i) {
                if (part.shape == PartShape::box || part_holds(part, i, j, k)) {
                    model.set_voxel(i, j, k, colour::pixel(part.color));
                }
            }
        }
    }
}

bool has_voxel(const StackModel& model, uint32_t x, uint32_t y, uint32_t z) {
    return x < model.width && y < model.depth && z < model.height && model.solid[model.index(x, y, z)] != 0;
}

std::vector<SceneModelCell> visible_cells(const StackModel& model) {
    std::vector<SceneModelCell> cells;
    for (uint32_t z = 0; z < model.height; ++z) {
        for (uint32_t y = 0; y < model.depth; ++y) {
            for (uint32_t x = 0; x < model.width; ++x) {
                if (!has_voxel(model, x, y, z)) continue;
                const bool open_above = !has_voxel(model, x, y, z + 1);
                const bool open_beside = !has_voxel(model, x - 1, y, z) || !has_voxel(model, x + 1, y, z) ||
                                         !has_voxel(model, x, y - 1, z) || !has_voxel(model, x, y + 1, z);
                if (!open_above && !open_beside) continue;
                cells.push_back({static_cast<int16_t>(static_cast<int>(x) - static_cast<int>(model.width / 2)),
                                 static_cast<int16_t>(static_cast<int>(y) - static_cast<int>(model.depth / 2)),
                                 static_cast<int16_t>(z), model.color[model.index(x, y, z)] & 0xFFFFFF,
                                 static_cast<uint8_t>(6 + (open_above ? 1 : 0))});
            }
        }
    }
    return cells;
}

SceneModel make_model(const ModelSpec& spec) {
    auto model = std::make_shared<StackModel>(spec.size[0], spec.size[1], spec.size[2]);
    for (const ModelPart& part : spec.parts) fill_part(*model, part);
    if (spec.bevel) model->round_corners(1);
    model->finalize();
    return {visible_cells(*model), model->width, model->depth, model->height, model};
}

// --- Frames ---

float to_linear(uint8_t byte) { return pixel_core::srgb_to_linear(static_cast<float>(byte) / 255); }

void render_core(WorldTarget& target, RenderContext& context) {
    PixelCore& core = *target.core;
    for (const EffectLight& light : target.lights) {
        if (core.lights.size() >= MAX_EFFECT_LIGHTS) break;
        const auto x = static_cast<float>(light.x);
        const auto y = static_cast<float>(light.y);
        PointLight point;
        point.x = x;
        point.y = y;
        point.r = to_linear(light.color.r);
        point.g = to_linear(light.color.g);
        point.b = to_linear(light.color.b);
        point.radius = static_cast<float>(light.radius);
        point.intensity = light.power;
        point.phase = 0.13F * x + 0.07F * y;
        core.lights.push_back(point);
    }
    core.render(context.frame_colour);
}

void render_stack(const WorldTarget& target, RenderContext& context) {
    std::ranges::copy(*target.canvas, context.frame_colour.begin());
    for (const EffectLight& light : target.lights) {
        stack_engine::add_glow_ellipse(context.frame_colour, light.x, light.y, light.power, light.radius, light.radius,
                                       colour::pixel(light.color));
    }
}

void render_voxels(WorldTarget& target, RenderContext& context, float time) {
    std::vector<VoxelLight> lights;
    for (const EffectLight& light : target.lights) {
        const float depth = 3 * static_cast<float>(light.layer) + 1024;
        const float a = 2 * (depth + static_cast<float>(light.y)) / 3;
        const auto x = static_cast<float>(light.x);
        const float power = light.power / 255;
        lights.push_back({(a + x) / 2,
                          depth - a,
                          (a - x) / 2,
                          {power * static_cast<float>(light.color.r), power * static_cast<float>(light.color.g),
                           power * static_cast<float>(light.color.b)},
                          static_cast<float>(light.radius)});
    }
    static constexpr VoxelStyle EVEN{{0.55F, 0.55F, 0.55F}, {0.5F, 0.5F, 0.5F}, 0.5F, {}, {}};
    VoxelRenderStats stats;
    target.volume->palette = target.palette;
    voxel::render_frame(stats, *target.voxel_frame, *target.volume, target.view, time, 0, 0, {}, lights, EVEN, nullptr,
                        context.frame_colour);
}

// --- Effects ---

void blend_pixel(uint32_t& pixel, RGB toward, float amount) {
    const auto channel = [&](uint32_t from, uint8_t to) {
        const auto c = static_cast<float>(from);
        return uint32_t{num::to_u8(c + amount * (static_cast<float>(to) - c))};
    };
    pixel = colour::pixel(channel(colour::red(pixel), toward.r), channel(colour::green(pixel), toward.g),
                          channel(colour::blue(pixel), toward.b));
}

uint64_t draw_twinkle(const SceneEffect& effect, RenderContext& context) {
    const Projected centre = context.project(effect.at.x, effect.at.y, effect.at.z);
    if (!(std::abs(centre.x) < 4096 && std::abs(centre.y) < 4096)) return 0; // its arms don't reach the frame
    const int sx = num::to_i32(centre.x);
    const int sy = num::to_i32(centre.y);
    const float beat = 0.5F + 0.5F * std::sin(2 * math::PI * effect.phase);
    const float arm = effect.size * (0.55F * beat + 0.45F);
    const int reach = std::min(num::to_i32(arm), FRAME_WIDTH);
    uint64_t changed = 0;
    for (int u = -reach; u <= reach; ++u) {
        const float f = 1 - static_cast<float>(std::abs(u)) / (arm + 0.5F);
        if (!(f > 0.15F)) continue;
        for (const auto& [x, y] : {std::pair(sx + u, sy), std::pair(sx, sy + u)}) {
            if (!inside_frame(x, y)) continue;
            blend_pixel(context.frame_colour.at(x, y), {255, 246, 214}, f * (0.22F * beat + 0.42F));
            ++changed;
        }
    }
    return changed;
}

uint64_t draw_puff(const SceneEffect& effect, RenderContext& context, Vec3 at, float w, float brightness) {
    const Projected centre = context.project(at.x, at.y, at.z);
    const float radius = effect.size * (0.85F * w + 0.45F);
    const float height = 0.85F * radius;
    const auto first = [](float v) { return std::max(num::to_i32(std::floor(v)), 0); };
    const auto last = [](float v, int size) { return std::min(num::to_i32(std::ceil(v)), size - 1); };
    uint64_t changed = 0;
    for (int y = first(centre.y - radius); y <= last(centre.y + radius, FRAME_HEIGHT); ++y) {
        for (int x = first(centre.x - radius); x <= last(centre.x + radius, FRAME_WIDTH); ++x) {
            const float dx = (static_cast<float>(x) - centre.x) / radius;
            const float dy = (static_cast<float>(y) - centre.y) / height;
            const float q = dx * dx + dy * dy;
            if (!(q < 1) || context.frame_depth.at(x, y) > centre.depth + 0.35F) continue;
            blend_pixel(context.frame_colour.at(x, y), effect.color, brightness * (1 - q) * (1 - q));
            ++changed;
        }
    }
    return changed;
}

uint64_t draw_puffs(const SceneEffect& effect, RenderContext& context) {
    uint64_t changed = 0;
    for (uint32_t i = 0; i < effect.count; ++i) {
        float w = std::fmod(effect.phase + static_cast<float>(i) / static_cast<float>(effect.count), 1.0F);
        if (w < 0) w += 1;
        const float a = 2 * math::PI * w;
        const float brightness = 0.52F * std::sin(math::PI * w) * (1 - 0.35F * w);
        if (!(brightness > 0.04F)) continue;
        const Vec3 drift{0.15F * std::sin(a) - 0.42F * w, 0.14F * std::cos(a + 1.1F) - 0.58F * w, effect.rise * w};
        const Vec3 at = effect.at + drift;
        changed += draw_puff(effect, context, at, w, brightness);
    }
    return changed;
}

} // namespace

std::unique_ptr<WorldTarget> make_world_target(const SceneSpec& spec, const Canvas& paper) {
    const RenderEngine engine = spec.engine;
    if (engine == RenderEngine::context) return nullptr; // which draws into the render context
    auto target = std::make_unique<WorldTarget>();
    target->engine = engine;
    if (engine == RenderEngine::stack) set_up_stack(*target, spec);
    if (engine == RenderEngine::core) set_up_core(*target, spec);
    if (engine == RenderEngine::voxel) set_up_voxels(*target, paper);
    for (const ModelSpec& model : spec.models) target->models.insert_or_assign(model.name, make_model(model));
    return target;
}

void render_world_frame(WorldTarget& target, RenderContext& context, float time) {
    switch (target.engine) {
    case RenderEngine::stack: render_stack(target, context); break;
    case RenderEngine::core: render_core(target, context); break;
    case RenderEngine::voxel: render_voxels(target, context, time); break;
    case RenderEngine::context: break;
    }
}

void apply_camera_zoom(const SceneCamera& camera, Canvas& frame, std::vector<DrawRect>& rects) {
    if (camera.zoom == 1) return;
    const Canvas source = frame;
    const auto place = [&](int target, float pan, float middle, int size) {
        const float from = pan + (static_cast<float>(target) - middle) / camera.zoom + middle;
        return std::clamp(num::to_i32(std::round(from)), 0, size - 1);
    };
    std::array<int, FRAME_WIDTH> columns;
    for (int x = 0; x < FRAME_WIDTH; ++x) columns[static_cast<size_t>(x)] = place(x, camera.pan_x, 179.5F, FRAME_WIDTH);
    for (int y = 0; y < FRAME_HEIGHT; ++y) {
        const int row = place(y, camera.pan_y, 139.5F, FRAME_HEIGHT);
        for (int x = 0; x < FRAME_WIDTH; ++x) frame.at(x, y) = source.at(columns[static_cast<size_t>(x)], row);
    }
    for (DrawRect& rect : rects) {
        const auto moved = [&](float v, float pan, float middle) { return camera.zoom * (v - middle - pan) + middle; };
        rect.x0 = moved(rect.x0, camera.pan_x, 179.5F);
        rect.x1 = moved(rect.x1, camera.pan_x, 179.5F);
        rect.y0 = moved(rect.y0, camera.pan_y, 139.5F);
        rect.y1 = moved(rect.y1, camera.pan_y, 139.5F);
    }
}

uint64_t draw_effects(const std::vector<SceneEffect>& effects, RenderContext& context) {
    uint64_t changed = 0;
    for (const SceneEffect& effect : effects) {
        const bool puffs = effect.kind == SceneEffect::Kind::Puffs;
        changed += puffs ? draw_puffs(effect, context) : draw_twinkle(effect, context);
    }
    return changed;
}

} // namespace scene
