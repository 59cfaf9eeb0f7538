// A cart on the sprite-stack engine.
#pragma once

#include "engine/kit/weather.h"
#include "engine/render/canvas.h"
#include "engine/stack_engine/bake.h"
#include "engine/stack_engine/draw.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <vector>

class CartGame;
struct Buttons;
struct CartRecord;
struct Synth;

// One kind of thing whose model is built and baked from all sides.
struct BuildStep {
    uint8_t tag = 0;    // what is built
    uint8_t stride = 0; // of an entity: 0 standing, 1 in mid-stride
    uint32_t arg = 0;   // variant or index
};

struct CustomSprites {
    std::string name;
    RotationSet sprites;
};

struct StackCart {
    // --- The world; 16 of its units are one of the arena's ---
    GroundMap ground;
    StackCamera camera;
    StackLight light; // of the palette style
    TimeOfDay palette_style = TimeOfDay::day;
    bool vehicle = false; // the player drives
    std::vector<StackParticle> particles;
    std::vector<StackEffect> effects;

    // --- Sprites; lists by variant or by entity ---
    RotationSet player_sprites;
    RotationSet player_stride_sprites;
    RotationSet tower_sprites;
    RotationSet tree_sprites;
    RotationSet crate_sprites;
    RotationSet rock_sprites;
    RotationSet mountain_sprites;
    RotationSet lamp_sprites;
    RotationSet pickup_sprites;
    RotationSet enemy_sprites;
    RotationSet hazard_sprites;
    RotationSet goal_sprites;
    RotationSet npc_sprites;
    std::vector<RotationSet> house_sprites;
    std::vector<RotationSet> boat_sprites;
    std::vector<RotationSet> wall_sprites;
    std::vector<RotationSet> roof_sprites;
    RotationSet stairs_sprites;
    RotationSet barrel_sprites;
    RotationSet ally_flag_sprites;
    RotationSet enemy_flag_sprites;
    std::vector<std::array<RotationSet, 2>> entity_sprites; // standing, in mid-stride
    std::vector<bool> entity_builtin;                       // whether an entity has a model of the engine's own
    std::vector<bool> entity_own;                           // or one of the cart's, by its name
    std::vector<CustomSprites> custom_sprites;
    std::optional<std::array<RotationSet, 4>> wheel_sprites; // the turning wheels of a vehicle

    // --- What is still to be built, the next step last ---
    std::vector<BuildStep> pending_steps;
    std::optional<StackModel> building; // the model of the step under way
    BuildStep building_step;
    uint32_t building_frames = 0; // how many it needs
    std::vector<BakedSprite> building_sprites;
    BakeTarget bake_target{220, 220};

    // --- What the updates remember ---
    float target_yaw = 0; // which the camera turns toward
    uint32_t seen_score = 0;
    uint32_t seen_progress = 0;
    float last_heading = 0;
    float lean = 0;
    float roll_phase = 0;
    float dust_timer = 0;
    uint8_t fixed_view = 0;

    explicit StackCart(GroundMap map) : ground(std::move(map)) {}

    // Sets the light of the palette style and plans to build everything anew under it (build.cpp).
    void apply_palette_style(const CartRecord& record);
    void bake_wheels(); // under the present light
    bool is_building() const { return building || !pending_steps.empty(); }
    // The next part of what is planned: a model, or as many of its sprites as the budget allows. Small ones cost 1.
    void run_build_steps(const CartRecord& record, uint32_t budget);

    // The view circles the focus of a battle, or follows the player (update.cpp).
    void update_orbit(const CartGame& game, Vec2 focus, const Buttons& buttons, Synth& synth, float dt);
    void update_follow(const CartGame& game, const Buttons& buttons, Synth& synth, float dt);

    // A battle's frame (battle_frame.cpp).
    void draw(const CartGame& game, Canvas& canvas) const;
};

namespace stack_cart {

// Whether an entity is shown as one of the engine's own models (build.cpp).
bool uses_builtin_model(const CartRecord& record, uint32_t entity);
// Whether the cart has a model of the entity's name.
bool has_own_model(const CartRecord& record, uint32_t entity);

// The frame of every other cart (arcade_frame.cpp).
void draw_arcade_frame(const CartGame& game, const StackCart& cart, Canvas& canvas);

} // namespace stack_cart
