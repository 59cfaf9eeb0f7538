// One cart, read from its JSON: the record that the runtime plays, the renderers draw and the tools inspect. It owns
// everything in it; only skin textures are shared. Ground coordinates are x across the arena and y along its depth;
// heights are z.
#pragma once

#include "engine/base/vec.h"
#include "engine/figure/outfit.h"
#include "engine/kit/entity_look.h"
#include "engine/kit/prefab.h"
#include "engine/kit/shapes.h"
#include "engine/kit/weather.h"
#include "engine/record/custom_model.h"
#include "engine/record/terrain.h"
#include "engine/record/world_plan.h"
#include "engine/render/colour.h"
#include "engine/render/engines.h"
#include "engine/render/math.h"
#include "engine/render/skin_texture.h"
#include "engine/scene/spec.h"
#include "engine/synth/mood.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// The built-in cricket cart.
inline constexpr std::string_view CHAMPIONSHIP_ID = "querlin-championship";

// --- Arena, board and rules ---

enum class GroundKind : uint8_t { grass, stone, sand, snow, wood, dirt, checker, tile };

// The playing field, centred on the world's origin.
struct CartArena {
    float half_w = 10;
    float half_h = 6.5F;
    bool scrollable = false; // the view follows the player
    bool round = false;      // an ellipse inside the rectangle
    GroundKind ground = GroundKind::grass;
    RGB base{82, 118, 54};
    RGB accent{214, 196, 132};
    std::optional<RGB> edge; // backdrop around the arena

    // Too large for one view.
    bool is_large() const { return half_w > 13 || half_h > 8.5F; }
    // Room for about twice as many things.
    bool is_vast() const { return half_w * half_h > 442; }
    // How many entities the cart may put there, and its rules may bring.
    uint32_t entity_limit() const { return is_vast() ? 96 : 48; }
};

struct GridCell {
    int32_t x = 0; // column
    int32_t y = 0; // row

    bool operator==(const GridCell&) const = default;
};

// Width of a tactics cell in world units.
inline constexpr float TACTICS_CELL = 2.6F;

struct TacticsSpec {
    int32_t cols = 8;
    int32_t rows = 5;
    std::vector<GridCell> walls;
    std::vector<GridCell> high_ground;
    std::vector<GridCell> stairs;
    std::vector<GridCell> barrels;
    std::optional<GridCell> enemy_flag;
    std::optional<GridCell> ally_flag;
};

// When `event` happens to `target`, do `action` with `subject`.
struct CartRule {
    std::string event;
    std::string target; // empty: any
    std::string action;
    std::string subject;
    std::string text;
    float trigger = 10; // seconds or points of "time", "every" and "score"
    float amount = 10;

    // Whether it acts when this happens to somebody, whose name stands in small letters.
    bool answers(std::string_view what, std::string_view name) const {
        return event == what && (target.empty() || target == name);
    }
    bool operator==(const CartRule&) const = default;
};

// --- Props ---

enum class BuildingStyle : uint8_t { plain, querlin, fort, temple, city, kyoto };
enum class BuildingCondition : uint8_t { intact, repaired, ruined, overgrown };

struct CartProp {
    PropKind kind = PropKind::box;
    float x = 0;
    float y = 0;
    float z = 0;
    float x2 = 0;
    float y2 = 0;
    float w = 1;
    float d = 1;
    float h = 1;
    RGB color; // black on a kit prop: its own colours
    bool solid = false;
    uint8_t skin = 0; // 0 none, k the entry k - 1 of the record's skins

    // Buildings
    uint8_t floors = 1;
    RoofShape roof = RoofShape::gable;
    RGB roof_color{168, 92, 70};
    MaterialKind material = MaterialKind::plaster;
    BuildingStyle style = BuildingStyle::plain;
    bool facing = false; // the front faces south, toward the viewer; true: east
    uint32_t room = 0;   // of a doorway: the interior it leads to
    bool covered = false;
    bool balcony = false;
    std::optional<RGB> awning;
    bool ivy = false;
    bool suppress_front = false;
    bool suppress_side = false;
    std::optional<float> door_offset;
    bool gable_along_y = false;
    BuildingCondition condition = BuildingCondition::intact;
    bool supports = false;
    bool corner_quoins = false;
    bool battlements = false;
    bool arch_styled = false;

    std::optional<RGB> ink_color;
    std::optional<float> ink_strength;

    Vec2 at() const { return {x, y}; }
};

// --- Player and entities ---

enum class PlayerAction : uint8_t { none, dash, shoot, jump, swing };
enum class EntityRole : uint8_t { pickup, foe, hazard, goal, npc, unit, ball };
enum class MoveKind : uint8_t { still, wander, chase, flee, patrol, orbit, bounce, flank, charge, hop, shoot };
enum class AnimStyle : uint8_t { normal, bounce, floating, sway };

namespace cart {

// What people who aren't the player look like unless the cart says otherwise.
inline constexpr FigurePalette PEOPLE_PALETTE{
    .shirt = {150, 112, 168}, .stripe = {236, 226, 206}, .legs = {74, 68, 80}, .hair = {226, 222, 214},
    .skin = {216, 168, 132}};

} // namespace cart

struct CartPlayer {
    PlayerAction action = PlayerAction::none;
    float x = 0;
    float y = 0;
    float speed = 4.5F;
    uint32_t lives = 3;
    float scale = 0.85F;
    FigurePalette palette;
    Outfit outfit;
    uint8_t skin = 0;

    Vec2 at() const { return {x, y}; }
};

struct CartEntity {
    std::string name;
    std::vector<Vec3> positions; // x, y and height; in a tactics cart column, row and height
    std::string say;
    float size = 0.45F;
    uint32_t count = 1;
    float speed = 0;
    uint32_t points = 0;
    uint32_t damage = 0;
    int32_t hp = 1;
    int32_t attack = 4;
    int32_t move_range = 3;
    int32_t range = 1;
    Outfit outfit;
    EntityLook look = EntityLook::gem;
    uint8_t variant = 0; // a CreatureKind or an ItemKind
    bool respawn = false;
    bool stompable = false;
    bool is_gift = false; // of a house that the console built: loot in a heist, and otherwise no part of the goal
    AnimStyle style = AnimStyle::normal;
    EntityRole role = EntityRole::pickup;
    MoveKind move = MoveKind::still;
    uint8_t skin = 0;
    RGB color;
    FigurePalette palette;

    bool is(CreatureKind kind) const { return look == EntityLook::creature && variant == static_cast<uint8_t>(kind); }
    bool is(ItemKind kind) const { return look == EntityLook::item && variant == static_cast<uint8_t>(kind); }
};

// --- Goal and intro ---

enum class GoalKind : uint8_t { collect, survive, reach, score, defeat, script };

struct CartIntro {
    std::vector<std::string> lines;
    std::string speaker = "Guide";
    uint8_t style = 1; // portrait headwear and hair
    uint8_t emotion = 0;
    FigurePalette palette;
};

// --- What the town generator lays on the ground ---

struct PathRibbon {
    std::vector<Vec2> points;
    float half_width = 0;
    bool paved = false; // surface codes 0 and 1
    uint8_t surface = 0;
    RGB color;
};

struct PavedSlab {
    float x = 0;
    float y = 0;
    float half_x = 0;
    float half_y = 0;
    RGB color;
    uint8_t kind = 0; // 0 market plaza, 1 quays, courtyards, castle and monastery squares
    uint8_t flag = 1;
};

struct WaterRibbon {
    std::vector<Vec2> points;
    float half_width = 0;
    RGB color;
};

// --- Modes ---

enum class CartMode : uint8_t { plain, boat, heist, cricket };
enum class WaveMode : uint8_t { none, arcade, survivor };
enum class SurfaceCover : uint8_t { none, snow, moss, wet };
enum class CameraMotion : uint8_t { automatic, still, orbit, pan, sway };

struct CartSprite {
    struct Entry {
        char32_t character = 0;
        uint32_t color = 0; // 24 bits, red lowest; the top byte is the glow
    };
    std::string name; // lower case
    std::vector<std::string> rows;
    std::vector<Entry> palette;
};

struct CartRecord {
    // Header
    std::string title;
    std::string id;
    std::vector<std::string> help_lines;
    std::vector<std::string> tags;
    std::string subtitle;
    std::string author;
    std::string genre;
    std::string prompt;

    // The world
    CartArena arena;
    std::optional<TacticsSpec> tactics; // present in turn-based tactics carts
    std::vector<std::shared_ptr<const SkinTexture>> skins;
    std::vector<CartProp> props;
    CartTerrain terrain;
    std::optional<WorldPlan> world;
    bool auto_scene = true;
    std::vector<PathRibbon> paths; // these three from the town generator
    std::vector<PavedSlab> slabs;
    std::vector<WaterRibbon> waters;
    WeatherKind weather = WeatherKind::clear;
    float weather_amount = 0.8F;
    std::span<const PropKind> decor_kinds; // one of the fixed lists; a repeated kind is more likely
    uint32_t decor_count = 0;
    TimeOfDay time_of_day = TimeOfDay::day;
    SurfaceCover surface_cover = SurfaceCover::none;
    std::optional<std::string> custom_biome; // lower case

    // Who is in it
    CartPlayer player;
    std::vector<CartEntity> entities;

    // How it is played
    std::vector<CartRule> rules;
    GoalKind goal_kind = GoalKind::collect;
    uint32_t goal_target = 0;
    float time_limit = 0; // seconds; 0: none
    std::string goal_text;
    std::optional<CartIntro> intro;
    CartMode mode = CartMode::plain;
    WaveMode wave_mode = WaveMode::none;
    uint32_t wave_size = 0;
    bool endless = false;
    bool high_score = false;
    bool auto_fire = false;

    // Nested carts
    std::vector<CartRecord> levels;
    std::vector<CartRecord> interiors;

    // How it looks and sounds
    RenderEngine engine = RenderEngine::context;
    std::vector<CustomModel> custom_models;
    std::vector<CartSprite> sprites;
    CameraMotion camera_motion = CameraMotion::automatic;
    float loop_secs = 4;
    bool loop = false; // a looping scene, not a game
    MusicMood music = MusicMood::hub;
    std::optional<SceneSpec> scene;
    std::string scene_error; // why the cart's own scene can't be shown

    // Script
    std::string script;
    bool custom = false; // the script draws the picture itself, with the scene verbs
    bool persistent = false;

    bool is_sky_orchard() const { return custom_biome == "sky_orchard"; }
    bool is_championship() const { return id == CHAMPIONSHIP_ID; }
    // In place of the status line. A copy of the championship may have become another game.
    bool has_scoreboard() const { return is_championship() && mode == CartMode::cricket; }

    // The texture of a player's or entity's `skin`; none for 0.
    std::shared_ptr<const SkinTexture> skin_at(uint8_t number) const {
        return number >= 1 && number <= skins.size() ? skins[number - 1U] : nullptr;
    }
    // The cart's own voxel model of this name; none where there isn't one.
    const CustomModel* find_model(std::string_view name) const {
        const auto found = std::ranges::find(custom_models, name, &CustomModel::name);
        return found == custom_models.end() ? nullptr : &*found;
    }
};
