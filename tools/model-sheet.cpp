// Draws models as they stand in a baked world, many beside each other and enlarged, to look at.
//   scripts/build release model-sheet && build/release/model-sheet FOLDER [SHEET...]
// To see models of your own, add a painter and a row to SHEETS.
#include "engine/base/file.h"
#include "engine/base/text.h"
#include "engine/codec/png_enc.h"
#include "engine/figure/held_item.h"
#include "engine/figure/outfit.h"
#include "engine/figure/pose.h"
#include "engine/kit/caption.h"
#include "engine/kit/creatures.h"
#include "engine/kit/greenery.h"
#include "engine/kit/hangings.h"
#include "engine/kit/hats.h"
#include "engine/kit/prefab.h"
#include "engine/kit/solids.h"
#include "engine/kit/street_parts.h"
#include "engine/kit/tabby.h"
#include "engine/kit/vehicles.h"
#include "engine/render/colour.h"
#include "engine/render/math.h"
#include "engine/render/render_context.h"
#include "engine/render/render_settings.h"
#include "engine/skin/spec.h"
#include "engine/skin/texture.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <memory>

namespace {

// --- The sheets ---

struct Sheet {
    const char* name;
    // Draws model number `cell` at the world's origin, on the ground.
    void (*paint)(RenderContext& context, int cell);
    int cells;
    int columns;
    int width = 64; // of a cell, in pixels of the frame
    int height = 64;
    float zoom = 10; // pixels for a unit of the world
};

void paint_prefab(RenderContext& context, int cell) {
    kit::draw_prefab(context, static_cast<PropKind>(cell), {}, 1, {}, 12);
}

constexpr int SEEDS = 4;

void paint_seeded_prefab(RenderContext& context, int cell) {
    const auto seed = static_cast<uint32_t>(cell % SEEDS);
    kit::draw_prefab(context, static_cast<PropKind>(cell / SEEDS), {}, 1, {}, 11 * seed + 1);
}

constexpr FigureColours CLOTHES = {colour::rgb(62, 108, 168), colour::rgb(226, 206, 170), colour::rgb(74, 76, 92),
                                   colour::rgb(56, 42, 34), colour::rgb(226, 176, 136)};
constexpr float PERSON_SCALE = 0.85F; // a player's

FigureJoints paint_person(RenderContext& context, PoseKind kind, float t, const Outfit& outfit, float facing) {
    const FigurePose pose = figure::compute_pose(kind, t, PERSON_SCALE);
    return figure::draw_figure(context, pose, CLOTHES, outfit, 0, 0, facing, 0);
}

// Plain, then every garment, hair style and hat, each from the front and from behind.
constexpr int GARMENTS = 5, HAIR_STYLES = 5, HATS = 7;

void paint_outfit(RenderContext& context, int cell) {
    const int piece = cell / 2;
    Outfit outfit = {.accent = {214, 76, 70}};
    if (piece <= GARMENTS) {
        outfit.garment = static_cast<Garment>(piece);
    } else if (piece <= GARMENTS + HAIR_STYLES) {
        outfit.hair = static_cast<HairStyle>(piece - GARMENTS);
    } else {
        outfit.hat = static_cast<HatKind>(piece - GARMENTS - HAIR_STYLES);
    }
    paint_person(context, PoseKind::Idle, 0, outfit, cell % 2 == 0 ? 0.3F : 3.6F);
}

constexpr float HELD_MOMENTS[] = {0.05F, 0.28F, 0.36F, 0.45F, 0.58F, 0.66F};
constexpr int MOMENTS = std::size(HELD_MOMENTS);

void paint_held_item(RenderContext& context, int cell) {
    constexpr PoseKind KINDS[] = {PoseKind::Slash, PoseKind::DrawBow, PoseKind::Charge};
    const PoseKind kind = KINDS[cell / MOMENTS];
    const float t = HELD_MOMENTS[cell % MOMENTS], facing = 0.3F;
    const FigureJoints joints = paint_person(context, kind, t, {}, facing);
    figure::draw_held_item(context, kind, joints, t, 0, 0, facing, PERSON_SCALE);
}

constexpr PoseKind POSES[] = {PoseKind::Idle, PoseKind::Walk, PoseKind::Run, PoseKind::Sneak, PoseKind::Sit,
                              PoseKind::Carry, PoseKind::Jump, PoseKind::Cheer, PoseKind::Swing, PoseKind::Bowl,
                              PoseKind::Slash, PoseKind::DrawBow, PoseKind::Charge, PoseKind::Roll};
constexpr int PHASES = 4;

void paint_pose(RenderContext& context, int cell) {
    paint_person(context, POSES[cell / PHASES], 0.25F * static_cast<float>(cell % PHASES) + 0.05F, {}, 0.3F);
}

// Every built-in skin: its picture, and a ball and a box that wear it.
constexpr int SKINS = 53;

void paint_skin(RenderContext& context, int cell) {
    constexpr RGB WOOL = {190, 160, 120};
    const uint32_t key = colour::rgb(WOOL);
    SkinList skins;
    skin::build_skins(skins, skin::builtin_skin_names()[static_cast<size_t>(cell)], {}, {}, WOOL);
    const std::shared_ptr<const SkinTexture> texture = skins.at(0);
    const Vec3 ball = {0.3F, -0.3F, 1};
    context.bind_skin(texture, key, ball, 1, 0, SkinWrap::Sphere);
    context.draw_ball(key, BallFinish::Matte, ball.x, ball.y, ball.z, 1);
    context.bind_skin(texture, key, {}, 1);
    context.draw_skinned_box(key, 1.2F, -2.5F, 0, 2.5F, -1.2F, 1.6F);
    context.unbind_skin();
    for (int i = 0; i < 32 * 32; ++i) {
        const auto texel = static_cast<size_t>(i);
        const int x = FRAME_WIDTH / 2 - 52 + i % 32, y = FRAME_HEIGHT / 2 - 27 + i / 32;
        context.frame_colour.at(x, y) = texture->palette[texture->texels[texel]][3];
    }
}

// Every creature standing and then walking, the tabby without and with a hat, and the bird far away.
constexpr RGB FURS[] = {{176, 124, 78}, {96, 96, 108}, {124, 84, 66},  {206, 84, 62},   {70, 104, 92},
                        {92, 132, 176}, {98, 78, 118}, {110, 146, 76}, {226, 228, 238}};
constexpr int CREATURES = std::size(FURS);

void paint_creature(RenderContext& context, int cell) {
    const int kind = cell / 2;
    const bool second = cell % 2 == 1;
    SampleCount samples;
    if (kind < CREATURES) {
        kit::draw_creature(context, static_cast<CreatureKind>(kind), colour::rgb(FURS[kind]),
                           {.facing = 0.3F, .phase = second ? 0.14F : 0.0F, .moving = second});
    } else if (kind == CREATURES) {
        const std::optional<TabbyHat> hat = TabbyHat{{86, 62, 128}, {226, 184, 84}};
        kit::draw_tabby(context, samples, {{236, 142, 56}, {176, 82, 30}, {252, 244, 228}}, second ? hat : std::nullopt,
                        {.facing = 0.3F, .stride = 0.12F, .amp = second ? 1.0F : 0.0F, .turn = second ? 0.5F : 0.0F,
                         .phase = second ? 0.25F : 0.0F});
    } else {
        kit::draw_small_bird(context, samples, colour::rgb(74, 78, 86), {0, 0, 1}, second ? 0.25F : 0.75F);
    }
}

void paint_vehicle(RenderContext& context, int cell) {
    constexpr float YAWS[] = {0, math::PI / 2, math::PI, -math::PI / 2};
    SampleCount samples;
    PartOptions options;
    options.phase = cell % 2 == 0 ? 0.0F : 0.05F;
    kit::draw_vehicle(context, samples, cell < 4 ? "car" : "broom", {}, YAWS[cell % 4], options);
}

// On people, from the front and from behind.
void paint_scene_hat(RenderContext& context, int cell) {
    constexpr const char* NAMES[] = {"witch", "pointed", "cap", "beanie", "straw"};
    const float facing = cell % 2 == 0 ? 0.3F : 3.6F;
    const FigureJoints joints = paint_person(context, PoseKind::Idle, 0, {}, facing);
    SampleCount samples;
    kit::draw_hat(context, samples, NAMES[cell / 2], {joints[joint::HEAD], facing, 1}, colour::rgb(86, 62, 128),
                  colour::rgb(226, 184, 84));
}

// --- What scenes build their streets with ---

constexpr int PARTS = std::size(kit::STREET_PARTS);

void paint_street_part(RenderContext& context, int cell) {
    SampleCount samples;
    PartOptions options;
    options.axis_x = cell < PARTS;
    options.trim = !options.axis_x;
    options.yaw = options.axis_x ? 0.0F : 2.4F;
    const std::string_view name = kit::STREET_PARTS[cell % PARTS];
    const Vec3 at = name == "awning" ? Vec3{0, 0, 2.5F} : name == "stairs" ? Vec3{2, 0, 0} : Vec3{};
    kit::draw_street_part(context, samples, name, at, options);
}

constexpr RGB CLOTHS[] = {{208, 92, 80}, {232, 188, 84}, {102, 158, 136}, {104, 148, 182}};
constexpr kit::HangingLine CLOTHES_LINE = {{-2.4F, 2.4F, 2.4F}, {2.4F, -2.4F, 2.4F}, 0.3F};

void paint_cloth(RenderContext& context, ClothShape shape) {
    kit::draw_hanging_cloth(context,
                            {.z = 2.5F, .width = 1.6F, .height = 1.8F, .wind = 0.5F, .colour = CLOTHS[0],
                             .colour2 = {244, 238, 224}, .shape = shape, .along_x = true, .striped = true}, 0.4F);
}

constexpr void (*SCENERY[])(RenderContext& context) = {
    [](RenderContext& context) { kit::draw_cable(context, CLOTHES_LINE, colour::rgb(40, 40, 46)); },
    [](RenderContext& context) { kit::draw_bunting(context, CLOTHES_LINE, CLOTHS, 0.4F); },
    [](RenderContext& context) { kit::draw_laundry_line(context, CLOTHES_LINE, CLOTHS, 0.4F, 0.5F); },
    [](RenderContext& context) { paint_cloth(context, ClothShape::Flag); },
    [](RenderContext& context) { paint_cloth(context, ClothShape::PointedHem); },
    [](RenderContext& context) {
        SampleCount samples;
        kit::draw_marquee_bulbs(context, samples,
                                {.from = -2, .to = 2, .bottom = 0.5F, .top = 2.5F, .lit = colour::rgb(255, 248, 210),
                                 .dim = colour::rgb(236, 178, 84)}, 4, 0);
    },
    [](RenderContext& context) {
        SampleCount samples;
        context.draw_box(colour::rgb(120, 100, 80), -2.2F, -0.2F, 0.8F, 2.2F, 0, 2.2F, 1);
        kit::draw_caption_3d(context, samples, {false, 0, -2, 2, 1, 2}, "Cafe", colour::rgb(250, 244, 220),
                             colour::rgb(50, 40, 30));
    },
    [](RenderContext& context) {
        SampleCount samples;
        kit::draw_gable_roof(context, samples,
                             {-1.5F, -1.5F, 1.5F, 1.5F, 0, 1, 1, colour::rgb(150, 190, 200), colour::rgb(120, 160, 176),
                              colour::rgb(236, 236, 228)});
    },
    [](RenderContext& context) {
        SampleCount samples;
        constexpr float RADII[] = {0.5F, 0.9F, 0.4F, 0.3F, 0.6F};
        kit::draw_lathe(context, samples, {colour::rgb(190, 104, 74), {}, 0.72F}, RADII, {}, 2);
    },
    [](RenderContext& context) {
        SampleCount samples;
        kit::draw_foliage(context, samples, {{}, 1, 1.2F, colour::rgb(100, 126, 78), colour::rgb(222, 128, 136)});
    },
    [](RenderContext& context) {
        SampleCount samples;
        kit::draw_vines(context, samples,
                        {false, 0, -1.5F, 1.5F, 2.6F, 2, colour::rgb(100, 126, 78), colour::rgb(58, 84, 62),
                         {{colour::rgb(150, 110, 190), colour::rgb(190, 150, 220)}}});
    },
};

void paint_scenery(RenderContext& context, int cell) { SCENERY[cell](context); }

constexpr Sheet SHEETS[] = {
    {"street-parts", paint_street_part, 2 * PARTS, 7, 76, 80, 14},
    {"scenery", paint_scenery, static_cast<int>(std::size(SCENERY)), 6, 88, 84, 12},
    {"creatures", paint_creature, 2 * (CREATURES + 2), 6, 64, 60, 15},
    {"vehicles", paint_vehicle, 6, 6, 64, 64, 16},
    {"hats", paint_scene_hat, 10, 10, 34, 64, 16},
    {"prefabs", paint_seeded_prefab, KIT_KINDS * SEEDS, 2 * SEEDS, 48, 48},
    {"prefabs-near", paint_prefab, KIT_KINDS, 6, 80, 80, 22},
    {"outfits", paint_outfit, 2 * (1 + GARMENTS + HAIR_STYLES + HATS), 12, 34, 64, 16},
    {"held-items", paint_held_item, 3 * MOMENTS, MOMENTS, 84, 80, 16},
    {"skins", paint_skin, SKINS, 5, 112, 44, 14},
    {"poses", paint_pose, static_cast<int>(std::size(POSES)) * PHASES, 2 * PHASES, 48, 46, 12},
};

// --- A model in its world ---

constexpr uint32_t LAWN = colour::pixel(150, 168, 118);

// The whole frame is ground at height 0, as deep as it is in the middle of each pixel.
void paint_ground(RenderContext& context) {
    for (int y = 0; y < FRAME_HEIGHT; ++y) {
        const float along = (static_cast<float>(y) + 0.5F - context.centre_y) / (context.zoom * context.elev_sin);
        for (int x = 0; x < FRAME_WIDTH; ++x) {
            context.frame_colour.at(x, y) = LAWN;
            context.frame_depth.at(x, y) = context.elev_cos * along;
            context.receiver_mask.at(x, y) = 1;
        }
    }
    context.ground_depth = context.frame_depth;
}

void bake(RenderContext& context) {
    context.apply_ambient_occlusion();
    context.flush_capsule_shadows();
    context.apply_ground_shadows();
    context.apply_ink_outlines(0);
}

// --- The picture of a sheet ---

constexpr int ENLARGED = 3;
constexpr int MAX_HEIGHT = 1000; // a taller sheet becomes several pictures, so that viewers show every pixel

struct Picture {
    int width = 0;
    int height = 0;
    std::vector<uint32_t> pixels;
};

// The part of the frame around the model, which stands in the lower middle.
void copy_cell(const Sheet& sheet, int place, const RenderContext& context, Picture& picture) {
    const int left = FRAME_WIDTH / 2 - sheet.width / 2;
    const int top = FRAME_HEIGHT / 2 - sheet.height * 3 / 4;
    const int cell_x = place % sheet.columns * sheet.width * ENLARGED;
    const int cell_y = place / sheet.columns * sheet.height * ENLARGED;
    for (int y = 0; y < sheet.height * ENLARGED - 1; ++y) { // a line between the cells stays free
        for (int x = 0; x < sheet.width * ENLARGED - 1; ++x) {
            picture.pixels[static_cast<size_t>((cell_y + y) * picture.width + cell_x + x)] =
                context.frame_colour.at(left + x / ENLARGED, top + y / ENLARGED);
        }
    }
}

Picture draw(const Sheet& sheet, int first_cell, int end_cell) {
    const int rows = (end_cell - first_cell + sheet.columns - 1) / sheet.columns;
    Picture picture = {sheet.columns * sheet.width * ENLARGED, rows * sheet.height * ENLARGED, {}};
    picture.pixels.resize(static_cast<size_t>(picture.width * picture.height), colour::OPAQUE);
    const auto context = std::make_unique<RenderContext>(0.0F, 1.05F, -0.32F);
    context->zoom = sheet.zoom;
    for (int cell = first_cell; cell < end_cell; ++cell) {
        context->clear();
        paint_ground(*context);
        sheet.paint(*context, cell);
        bake(*context);
        copy_cell(sheet, cell - first_cell, *context, picture);
    }
    return picture;
}

void write(const Sheet& sheet, const file::fs::path& folder) {
    const int rows = std::max(MAX_HEIGHT / (sheet.height * ENLARGED), 1);
    const int cells = rows * sheet.columns;
    for (int first = 0; first < sheet.cells; first += cells) {
        const Picture picture = draw(sheet, first, std::min(first + cells, sheet.cells));
        const file::fs::path path = folder / text::format("{}-{}.png", sheet.name, first / cells + 1);
        const auto written = file::write(path, png::encode(static_cast<uint32_t>(picture.width),
                                                           static_cast<uint32_t>(picture.height), picture.pixels));
        if (!written) {
            std::fprintf(stderr, "%s\n", written.error().c_str());
            std::exit(1);
        }
        std::puts(path.c_str());
    }
}

} // namespace

int main(int argc, char** argv) {
    if (argc < 2) {
        std::fputs("usage: model-sheet FOLDER [SHEET...]\n", stderr);
        return 2;
    }
    const file::fs::path folder = argv[1];
    std::error_code ignored;
    file::fs::create_directories(folder, ignored);
    RENDER_SETTINGS.ink_pct = 50; // as the console starts
    for (const Sheet& sheet : SHEETS) {
        const auto is_this = [&](const char* name) { return std::strcmp(name, sheet.name) == 0; };
        if (argc > 2 && std::none_of(argv + 2, argv + argc, is_this)) continue;
        write(sheet, folder);
    }
}
