// The software render target: a 360x280 picture kept as layers (colour, depth, ink tags, masks) with the isometric
// camera that projects world points onto it. Painters sample surfaces in world units, project each sample and keep
// it when it is nearer than what the depth layer holds; screen passes then shade, outline and grade the layers.
//
// A world is painted once into the frame layers and baked into the static layers. Every later frame copies the
// static layers back and draws what moves over them.
//
// The class stands here whole; its functions are written in the files named in the group comments.
#pragma once

#include "engine/base/function_ref.h"
#include "engine/base/vec.h"
#include "engine/render/canvas.h"
#include "engine/render/figure_pose.h"
#include "engine/render/ramps.h"
#include "engine/render/skin_texture.h"

#include <array>
#include <bit>
#include <cstdint>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

// Depth grows toward the viewer; anything below EMPTY_BELOW is empty.
inline constexpr float EMPTY_DEPTH = -1e9F;
inline constexpr float EMPTY_BELOW = -1e8F;

// Depths are copied from layer to layer, so equal ones have equal bits. The handheld compares integers sooner than
// floats, and many at once.
constexpr uint32_t depth_bits(float depth) { return std::bit_cast<uint32_t>(depth); }
constexpr bool same_depth(float a, float b) { return depth_bits(a) == depth_bits(b); }

// An ink tag is an outline colour in the low 24 bits with its strength in the top byte; these two are special.
inline constexpr uint32_t INK_FROM_PIXEL = 0;
inline constexpr uint32_t INK_NEVER = 0x01000000;

inline constexpr Ramp BLADE_RAMP_LIT = {0xFF323E22, 0xFF345834, 0xFF367652, 0xFF3E927C, 0xFF4CACA8};
inline constexpr Ramp BLADE_RAMP_SHADED = {0xFF242012, 0xFF252D1C, 0xFF263D2C, 0xFF2C4B42, 0xFF36595A};

// Material code of ground on which grass blades grow.
inline constexpr uint8_t MATERIAL_GRASS = 3;

// One captured sample of a painted thing.
struct Fragment {
    float depth = 0;
    uint32_t colour = 0;
    int16_t x = 0;
    int16_t y = 0;
};

// One grass blade, drawn anew every frame.
struct Glint {
    int32_t x = 0; // root on the screen
    int32_t y = 0;
    int32_t pixel = 0;  // index of the root
    int32_t length = 0; // 1 to 3 pixels
    int32_t shade = 0;
    float phase = 0;
    uint32_t tip_colour = 0; // 0: none
};

// What one core draws of a frame.
struct FrameRows {
    int first = 0;
    int end = FRAME_HEIGHT;
};

// Captured fragments that sway in the wind.
struct AnimatedSprite {
    std::vector<Fragment> fragments;
    float x = 0; // world anchor
    float y = 0;
    float z = 0;
    int32_t seed = 0; // odd: casts no shadow
    float shadow_radius = 0;
};

struct CapsuleShadow {
    Vec3 start;
    float start_radius = 0;
    Vec3 end;
    float end_radius = 0;
    float ground = 0; // height of what it falls on
};

enum class SkinWrap : uint8_t { Sphere = 0, Flat = 1 };

struct SkinBinding {
    float x = 0; // projected anchor
    float y = 0;
    float inverse_scale = 1;
    float u_offset = 0;
    std::shared_ptr<const SkinTexture> texture;
    uint32_t key_colour = 0; // 24 bits: only things of this colour wear the skin
    SkinWrap wrap = SkinWrap::Flat;
};

struct Projected {
    float x = 0; // on the screen
    float y = 0;
    float depth = 0;
};

// The isometric camera. Painters project every sample through it; a copy in a local variable keeps its values in
// registers.
//
//            z
//            |        x and y run toward the viewer. At zoom 10 a unit of x goes 7 pixels right and 3.5 down, one of y
//            |        7 left and 3.5 down, one of z 8.7 up. East is +x, south is +y.
//          /   \      Seen from above, angles turn clockwise, from +x to +y: (-sin yaw, cos yaw) is on the right of
//        y       x    whoever looks along yaw.
struct Camera {
    float centre_x = 180; // screen position of the world's origin
    float centre_y = 140;
    float zoom = 10;       // pixels per world unit
    float perspective = 0; // distance; 0 or less is orthographic
    float yaw_cos = 0.70710677F;
    float yaw_sin = 0.70710677F;
    float elev_sin = 0.5F;
    float elev_cos = 0.8660254F;

    Projected project(float x, float y, float z) const { return project_as<true>(x, y, z); }
    // The same for loops that know whether the perspective can be on.
    template <bool PERSPECTIVE>
    [[gnu::always_inline]] Projected project_as(float x, float y, float z) const;
    float perspective_factor(float depth) const;
};

// What the finish byte of a ball means; other values count as Matte.
enum class BallFinish : uint8_t { Matte = 0, Grain = 1, Solid = 2, Gloss = 3 };

inline constexpr uint8_t NO_MATERIAL = 0xFF;

// Which faces of a box to draw: painters leave out what other things cover.
enum class BoxFaces : uint8_t { All, Top, Sides };

enum class TreeKind : uint8_t { oak, willow, bare, pine, banyan, palm };

struct TreeRecord {
    TreeKind kind = TreeKind::oak;
    uint8_t b1 = 0; // oak: foliage red, green, blue; bare and pine: b1 other than 0 is snow
    uint8_t b2 = 0;
    uint8_t b3 = 0;
    float lean_x = 0; // palms: how far the crown leans, in units of scale
    float lean_y = 0;
};

// A vaulted block of one material: an arched bridge, walked from end to end of its width.
struct MaterialBlock {
    float x = 0;
    float y = 0;
    float half_width = 0; // across the vault, half the length of a bridge; negative: only posts, low panels and poles
    float half_depth = 0; // along the vault
    float height = 0;     // roof rise above the eaves
    uint8_t red = 0;
    uint8_t green = 0;
    uint8_t blue = 0;
    uint8_t material = 0;
    uint8_t orientation = 0; // 0: the vault runs along x, a bridge along y; else the other way round
    uint8_t canopy = 0;      // poles at both ends carry a tiled canopy
};

struct RenderContext : Camera {
    // --- Layers ---
    Canvas frame_colour{0xFFFFFFFF};
    Layer<float> frame_depth{EMPTY_DEPTH};
    Canvas static_colour{0xFFFFFFFF}; // the world after the bake
    Layer<float> static_depth{EMPTY_DEPTH};
    Canvas uninked_colour{0xFFFFFFFF}; // baked colour before the ink outlines
    Layer<uint32_t> frame_tags;        // ink tags
    Layer<uint32_t> static_tags;
    Layer<uint8_t> receiver_mask;     // where the ground takes shadows, ambient occlusion and glow pools
    Layer<uint8_t> shadow_mask;       // this pass: 0 none, 1 soft cast shadow, 2 contact shadow
    Layer<uint8_t> baked_shadow_mask; // as it was at the bake
    Layer<float> ground_depth{EMPTY_DEPTH};
    Layer<float> cover_depth{EMPTY_DEPTH}; // of this frame before its figures were drawn: what may hide them
    Layer<uint8_t> material_ids;

    // --- Drawn anew every frame ---
    std::vector<Glint> glints;
    std::vector<AnimatedSprite> sprites;
    std::vector<CapsuleShadow> capsule_shadows;

    // While present, balls append their samples here instead of writing layers.
    std::optional<std::vector<Fragment>> capture;
    std::optional<SkinBinding> skin;

    // --- Painters' state ---
    float shadow_dx = 0; // ground offset of a shadow per unit of height
    float shadow_dy = 0;
    float ground_height = 0; // under what is being drawn: its shadow falls there
    float wind = 1;
    uint32_t clear_colour = 0xFFFFFFFF;
    uint32_t ink_tag = INK_FROM_PIXEL; // written with every sample
    Ramp blade_ramp_lit = BLADE_RAMP_LIT;
    Ramp blade_ramp_shaded = BLADE_RAMP_SHADED;
    bool freeze_motion = false; // markers do not bob

    RenderContext(float centre_y_offset, float shadow_dx, float shadow_dy);

    // --- Layers and skin (render_context.cpp) ---
    void clear();
    void set_clear_colour(uint32_t colour);
    void bind_skin(std::shared_ptr<const SkinTexture> texture, uint32_t key_colour, Vec3 anchor, float scale,
                   float u_offset = 0, SkinWrap wrap = SkinWrap::Flat);
    void unbind_skin();
    // Ends every bake: outlines the picture as the ink settings say, and keeps it for show_baked_world.
    void keep_baked_world(int ink_sweeps = 1);
    // Starts every frame.
    void show_baked_world();

    // --- Point-splat primitives (splat.cpp); colours are 24-bit, red lowest ---
    void plot_point(uint32_t pixel, float x, float y, float z);
    void draw_box(uint32_t colour, float x0, float y0, float z0, float x1, float y1, float z1, float grain_seed,
                  BoxFaces faces = BoxFaces::All);
    void draw_ball(uint32_t colour, BallFinish finish, float x, float y, float z, float radius);
    void draw_disc(uint32_t pixel, float x, float y, float z, float radius);
    // `radius` gives the radius at t = 0 (bottom) to 1 (top). A band has no lid.
    void draw_lathe(uint32_t colour, uint8_t material, FunctionRef<float(float)> radius, float x, float y, float z0,
                    float height);
    void draw_turned_band(uint32_t colour, uint8_t material, FunctionRef<float(float)> radius, float x, float y,
                          float z0, float height);
    void draw_tuft(const Ramp& ramp, int base, float x, float y, float z, float horizontal_radius,
                   float vertical_radius, float seed);
    // `height` is that of the thing above the ground on which its shadow falls.
    void cast_shadow_blob(uint8_t intensity, float x, float y, float height, float radius, float softness,
                          FrameRows rows = {});
    float above_ground(float z) const { return z - ground_height; }

    // --- Screen passes (screen_passes.cpp) ---
    void apply_ambient_occlusion();
    void apply_ground_shadows();
    void apply_static_shadows();
    void flush_capsule_shadows();
    void apply_rim_and_ink();
    // Mode 0 inks every drawn pixel, mode 1 skips those of the static layer.
    void apply_ink_outlines(uint8_t mode);
    void reink_static_layer();
    void colour_grade(const std::array<float, 3>& gains, const std::array<float, 3>& offsets);

    // --- Trees (tree.cpp) ---
    void draw_tree(const TreeRecord& tree, uint32_t seed, float x, float y, float z, float scale);
    void paint_tree(const TreeRecord& tree, uint32_t seed, float x, float y, float z, float scale);
    void draw_limb(Vec3 start, Vec3 end, Vec3 bend, float start_radius, float end_radius, uint32_t colour, bool snow);

    // --- Blocks and boxes (material_block.cpp, skinned_box.cpp) ---
    void draw_material_box(uint8_t material, uint32_t colour, int base, float x0, float y0, float x1, float y1,
                           float z0, float z1);
    void draw_material_block(const MaterialBlock& block);
    void draw_skinned_box(uint32_t colour, float x0, float y0, float z0, float x1, float y1, float z1);

    // --- Frame effects (frame_effects.cpp) ---
    void scatter_glints();
    void draw_glints(float time);
    void draw_animated_sprites(float time);
    void draw_tree_limbs(float x, float y, float scale);
    // Leaves that sway take memory, and time in every frame.
    void draw_foliage(int count, int32_t seed, const std::array<uint32_t, 3>& colours, float x, float y, float scale,
                      bool sways = true);
    void draw_arrow_marker(float screen_x, float screen_y, float time);
    void draw_glow_pool(float x, float y, float radius);
    void draw_overhead_bubble(float x, float y, float z, int half_width, int minimum_height, uint32_t colour);

    // --- Figures (figure_body.cpp) ---
    FigureJoints draw_figure(const FigurePose& pose, const FigureColours& colours, float x, float y, float yaw);

    // --- Worlds larger than the screen (world_canvas.cpp) ---
    // Copies the window at the scroll position into the frame; returns the origin that was used.
    std::array<int, 2> show_world_window(const struct WorldCanvas& canvas, int scroll_x, int scroll_y);
};

// What is drawn while this lives stands above ground of this height.
class GroundScope {
public:
    GroundScope(RenderContext& context, float height)
        : context_(context), before_(std::exchange(context.ground_height, height)) {}
    GroundScope(const GroundScope&) = delete;
    GroundScope& operator=(const GroundScope&) = delete;
    ~GroundScope() { context_.ground_height = before_; }

private:
    RenderContext& context_;
    float before_;
};

inline float Camera::perspective_factor(float depth) const {
    if (!(perspective > 0.0F)) return 1.0F;
    const float distance = perspective - depth;
    return perspective / (distance > 4.0F ? distance : 4.0F); // NaN counts as 4
}

template <bool PERSPECTIVE>
inline Projected Camera::project_as(float x, float y, float z) const {
    const float across = x * yaw_cos - y * yaw_sin;
    const float along = y * yaw_cos + x * yaw_sin;
    const float depth = elev_cos * along + elev_sin * z;
    const float factor = PERSPECTIVE ? perspective_factor(depth) : 1.0F;
    return {centre_x + across * zoom * factor, centre_y + (elev_sin * along - elev_cos * z) * zoom * factor, depth};
}
