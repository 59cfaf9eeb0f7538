// The kingdom: everything that a reign consists of, and nothing else. The rules (sim/sim.h) change it, the painter
// (view/view.h) reads it, and a save (snapshot.h) holds it field by field in this very order.
//
// Its world is a line: x from 0 to 3200 with the keep in the middle, y a row of the screen. Times are seconds; the
// clock has hours.
#pragma once

#include "engine/base/vec.h"
#include "engine/game/buttons.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace grellmoor {

inline constexpr float WORLD_WIDTH = 3200;
inline constexpr float KEEP_X = 1600;
inline constexpr float GROUND_Y = 196;      // the row that everything stands on
inline constexpr float MAX_CAMERA_X = 2840; // the view is 360 wide
inline constexpr uint32_t MAX_COINS = 60;    // in the purse
inline constexpr uint32_t FIRST_RNG_STATE = 0x2D0F51A7;

// --- The ruler ---

enum class MountGait : uint8_t { Walk, Gallop, Stand, Eat, Rear };

struct Monarch {
    float x = 1620;
    float vx = 0;
    float facing = 1; // or -1, to the left
    MountGait gait = MountGait::Stand;
    float stamina = 1;    // 0 to 1, for a moment less
    float tired_time = 0; // left without a gallop
    float fed_time = 0;   // left in which galloping costs nothing; stops at -1
    float idle_time = 0;
    float graze_time = 0;
    float rear_time = 0;
    float stride_phase = 0; // 0 to 1
    uint32_t coins = 6;
    bool crown = true;
    float hurt_cooldown = 0;
    int32_t last_tap_dir = 0;
    float last_tap_time = -9; // by the kingdom's time
    std::array<Vec2, 7> cloak{};
    std::array<Vec2, 6> tail{};
    float snort_time = 0;
    uint8_t spare = 0;
    float munch_time = 0;
};

// --- Coins ---

// What can be paid for.
struct PaySite {
    enum Kind : uint8_t { Keep, Wall, Tower, Stall, Tree, Farm };
    Kind kind = Keep;
    uint32_t index = 0; // in the kingdom's list of that kind; 0 for the keep and the farm

    bool operator==(const PaySite&) const = default;
};

enum class PayPhase : uint8_t { Idle, Pressed, Paying, Completing };

struct RingTarget {
    PaySite site;
    float x = 0;
    float height = 0;   // of the lower row of slots, above the ground
    uint32_t price = 0; // a slot for each coin
    float reach = 0;
};

struct RingCoin {
    float start_x = 0;
    float start_y = 0;
    uint32_t slot = 0;
    float flight_time = 0;
    float duration = 0; // of the flight
    bool landed = false;
    float landed_time = 0; // since then
};

// A coin of a finished payment, on its way into what it bought.
struct FlyingCoin {
    static constexpr float FLIGHT = 0.28F; // seconds

    float from_x = 0;
    float from_y = 0;
    float age = 0;
};

// A row of slots over something that can be bought, and the payment into it.
struct CoinRing {
    PayPhase phase = PayPhase::Idle;
    float hold_time = 0;    // of the button, or since the last coin
    float release_time = 0; // since the button was let go in the middle of a payment
    std::optional<RingTarget> target;
    std::vector<RingCoin> ring_coins;
    float settle_time = 0; // since the last coin lay in its slot
    float show_time = 0;   // since the ring appeared
    float pop = 0;         // 0.35 when something was bought
    std::vector<FlyingCoin> flying;
    float fly_x = 0; // where they fly to
    float fly_y = 0;

    bool is_tap = false; // the press was meant for the purse: let go soon, it tosses a coin. Not saved
};

struct LooseCoin {
    static constexpr uint8_t RESTING = 3; // in place of a number of bounces

    float x = 0;
    float y = 0;
    float vx = 0;
    float vy = 0;
    float age = 0;
    uint8_t bounces = 0;
    bool tossed = false; // by the ruler
    float spin = 0;      // radians
};

// --- Buildings and trees ---

struct BuildSegment {
    float start = 0; // when it begins to drop in, by the construction's time
    bool done = false;
    float flash = 0; // 0.3 when it is done, counting down
};

// Something that rises slice by slice while builders hammer.
struct Construction {
    float work_done = 0; // blows of the hammer
    float work_needed = 0;
    float elapsed = 0;
    std::vector<BuildSegment> segments; // one for each slice of the structure's plan
    uint32_t settled = 0;               // segments that have begun to drop in
    float finish_time = 0;              // since all was done
};

struct WallBuild {
    uint8_t target_level = 1;
    Construction work;
};

struct Wall {
    float x = 0;
    float side = -1;   // of the keep: -1 left, 1 right
    uint8_t level = 0; // 0: a site without a wall
    int32_t hp = 0;
    std::optional<WallBuild> build;
    float hit_time = 0;  // left of the flash after a blow
    bool fallen = false; // the Murk broke what stood here
};

struct Tower {
    float x = 0;
    bool built = false;
    std::optional<Construction> build;
};

enum class ToolKind : uint8_t { Bow, Hammer, Scythe };

struct Stall {
    float x = 0;
    ToolKind tool = ToolKind::Bow;
    uint8_t stock = 0;
    bool present = false;
    float pop = 0; // left of the bounce after a sale
};

struct TreeFall {
    float side = 1; // -1: to the left
    float time = 0; // since it began
};

struct Tree {
    float x = 0;
    uint32_t art = 0;  // below TREE_ART_COUNT
    int32_t chops = 0; // left until it falls
    bool marked = false;
    bool present = true; // also while it falls
    std::optional<TreeFall> fall;
    float shake_time = 0;
    float mark_pop = 0;
    uint8_t choppers = 0; // builders on their way or at work
};

struct Farm {
    float x = 1852;
    bool built = false;
    std::optional<Construction> build;
    float growth = 0; // 1 is the harvest
};

// --- People ---

// A subject with a tool has the role of its ToolKind plus 2.
enum class SubjectRole : uint8_t { Vagrant, Villager, Archer, Builder, Farmer };

enum class SubjectState : uint8_t {
    Stand, Stroll, Hurry, Work, Shoot,
    Join,  // a vagrant who caught a coin
    Equip,
    Rest,
    Cower, // has a picture, but no rule that leads to it
};

struct SubjectTask {
    // Saves hold these numbers.
    enum Kind : uint8_t { Idle = 0, Build = 4, Fell = 5, Repair = 6, Hunt = 7, ShootMurk = 8 };
    Kind kind = Idle;
    PaySite site;       // of Build
    uint32_t index = 0; // of the tree, the wall or the animal; that animal may be gone
    float x = 0;        // of the Murk
};

struct Subject {
    SubjectRole role = SubjectRole::Vagrant;
    float x = 0;
    float vx = 0;
    float facing = 1; // or -1, to the left
    SubjectTask task;
    SubjectState state = SubjectState::Stand;
    float state_time = 0;
    float gait_phase = 0; // 0 to 1
    uint8_t carried = 0;  // coins, 4 at most
    float cooldown = 0;   // before the next shot
    uint32_t id = 0;      // from which looks and decisions vary
    float side = -1;      // of the keep: -1 left, 1 right
    float home_x = 0;
    float wander_time = 0; // before the next stroll
    float wander_x = 0;
    float flash = 0;     // 1 when struck, fading
    float coin_time = 0; // before the next coin is handed over
    float lift = 0;      // of a hop: up is negative
    bool present = true; // false: gone at the end of the step
    float glow = 0;      // 0.4 after taking a tool, counting down
};

// --- The wild ---

struct Loot {
    // Saves hold these numbers.
    enum Kind : uint8_t { Nothing, Coin, Tool, Crown };
    Kind kind = Nothing;
    ToolKind tool = ToolKind::Bow; // of Tool
};

enum class MurkState : uint8_t {
    Advance,
    Wait, // no rule leads to it
    Flee,
};

struct Murk {
    float x = 0;
    float side = -1; // of the rift it came from: -1 left, so that it walks to the right
    int32_t hp = 1;
    bool large = false;
    MurkState state = MurkState::Advance;
    Loot loot;
    float age = 0;
    float attack_time = 0; // since its last blow at a wall
    float flash = 0;       // 1 when hit, fading
    bool present = true;   // false: gone at the end of the step
    uint32_t seed = 0;
    float knock_vx = 0;
    float burn_time = 0; // in daylight
};

struct Animal {
    float x = 0;
    bool deer = false; // else a rabbit
    bool present = true;
    float vx = 0;
    float age = 0;
    float hop_clock = 0; // a hop for each whole number
    float flee_time = 0;
    float facing = 1; // or -1, to the left
};

struct Arrow {
    float x = 0;
    float y = 0;
    float vx = 0;
    float vy = 0;
    float stuck_time = 0; // 0 in flight
    bool active = true;
};

struct ToolDrop {
    static constexpr float FLOOR = 193; // the row where it comes to lie

    float x = 0;
    float y = 0;
    float vy = 0;
    ToolKind tool = ToolKind::Bow;
    float age = 0;
};

// --- Particles ---

enum class ParticleKind : uint8_t { Dust, Chip, Leaf, Spark, Ember, Spatter, Ash, Sparkle, Puff };

struct Particle {
    float x = 0;
    float y = 0;
    float vx = 0;
    float vy = 0;
    float life = 0; // left
    float max_life = 0;
    uint8_t colour = 1; // slot of ART_PALETTE, from 1
    ParticleKind kind = ParticleKind::Dust;
};

// --- All of it ---

struct Kingdom {
    uint32_t rng_state = FIRST_RNG_STATE;
    float time = 0;    // since the reign began, also while the world is frozen
    float clock = 6.5; // hours, below 24
    uint32_t day = 1;
    bool game_over = false; // the crown is lost
    float game_over_time = 0;
    float banner_time = 0; // left
    std::string banner_text;

    float camera_x = 0; // the left edge of the view
    float camera_lead = 0;
    float shake = 0;        // pixels
    float freeze_time = 0;  // left in which only the time goes on
    float purse_show = 0;   // left
    float purse_bounce = 0; // left

    Monarch monarch;
    CoinRing ring;
    std::vector<LooseCoin> loose_coins;

    uint8_t keep_level = 0;                 // 0: a camp fire
    std::optional<Construction> keep_build; // of the next level
    float keep_flash = 0;
    std::vector<Wall> walls;
    std::vector<Tower> towers;
    std::vector<Stall> stalls; // three
    std::vector<Tree> trees;   // by x
    Farm farm;
    float landmark_x = 1728; // a buried chest
    float landmark_time = 0; // not 0 once it was found

    std::vector<Subject> subjects;
    std::vector<Murk> murk;
    std::vector<Animal> animals;
    std::vector<Arrow> arrows;
    std::vector<ToolDrop> tool_drops;

    std::array<float, 2> camp_x{600, 2600}; // where vagrants live
    std::array<float, 2> rift_x{380, 2820}; // where the Murk come from

    float play_clock = 0;                   // seconds that were not frozen
    std::array<uint32_t, 2> rift_pending{}; // Murk still to come tonight, for each rift
    float murk_spawn_timer = 0;             // before the next ones
    bool flag_a = false; // these two only stand in saves
    bool flag_b = true;
    float animal_clock = 0; // since the last look for room for an animal
    float keep_clock = 0;   // since the last chance of a bird or cricket
    uint32_t built = 0;     // this reign
    uint32_t kills = 0;
    bool red_moon = false; // tonight

    // Not saved.
    std::vector<Particle> particles;
    std::optional<Buttons> frozen_buttons; // of the last frozen step, and of the last one before the freeze
};

// When the Murk are about and people stay close.
constexpr bool is_night(float clock) { return clock >= 20.5F || clock < 5.5F; }
// When torches burn and animals sleep: shorter than the night.
constexpr bool is_dark(float clock) { return clock >= 21.5F || clock < 5.0F; }

} // namespace grellmoor
