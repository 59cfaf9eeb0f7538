// The game object behind every cart: its stages, the running stage, and the state of its script, modes and engines.
//
// A stage can end in the middle of anything (an exit touched, a rule that wins, a script that calls win()), and the
// lists below are then new ones. Every call that can end it answers with a StageState (stage/stage.h), and the compiler
// lets no caller ignore it.
#pragma once

#include "engine/base/random.h"
#include "engine/base/vec.h"
#include "engine/cart/actor.h"
#include "engine/cart/battle_state.h"
#include "engine/cart/mode_state.h"
#include "engine/cart/run_state.h"
#include "engine/game/game.h"
#include "engine/record/record.h"

#include <array>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

struct CompiledScene;
struct CoreCart;
struct StackCart;
struct TileCache;
struct VoxelWorld;
struct WalkGrid;
struct WorldCanvas;
struct OrchardNav;
struct ScriptProgram;

enum class CartPhase : uint8_t { Camp, Intro, Play, Draft, Won, Lost };

// What somebody says, and how they look.
struct SayBox {
    std::string text;
    SpeakerLook look;
};

// The player's body and what it is doing; every stage starts it anew. Timers in seconds.
struct PlayerState {
    Vec2 at;          // on the ground
    float height = 0; // of the ground under the feet
    Vec2 velocity{};
    WalkAnim walk{0, 0, -math::PI / 2}; // its heading is where the player looks
    float jump_height = 0;
    float jump_speed = 0;
    float action_buffer = 0; // in which a pressed A still acts
    float swing_timer = 0;
    float hurt_timer = 0;
    float dash_timer = 0;
    float dash_cooldown = 0;
    float attack_cooldown = 0;
};

// What begins anew with every stage, also when the same one is started again. Times in seconds.
struct StageRun {
    uint32_t collected = 0;
    uint32_t defeated = 0;
    uint32_t reused_handles = 0; // of actors, after the script has brought thousands

    float clock = 0;     // every update
    float play_time = 0; // while playing
    float end_timer = 0; // since won or lost
    uint32_t intro_line = 0;
    float intro_timer = 0;
    std::optional<SayBox> say_box;
    float say_timer = 0;

    // Defeats in a row
    uint32_t stomp_chain = 0;
    uint32_t combo = 0;
    float combo_timer = 0;

    // Screen
    float freeze_timer = 0;
    float shake_timer = 0;
    float shake_strength = 0; // pixels
};

// What a bake makes of a stage's record: the world of its engine, or its scene. A small world of the plain engine
// stands in the render context alone.
struct BakedWorld {
    std::unique_ptr<CompiledScene> scene;
    std::unique_ptr<CoreCart> core_cart;
    std::unique_ptr<WorldCanvas> world_canvas;
    std::unique_ptr<TileCache> tile_cache;
    std::unique_ptr<StackCart> stack_cart;
    std::unique_ptr<VoxelWorld> voxel_world;
    uint32_t world_stage = 0; // whose it is

    // Whether the world can be put aside. Scenes and small plain worlds stand in the context, and a streamed world is
    // mostly unpainted: those are baked again.
    bool can_wait() const { return core_cart || world_canvas || stack_cart || voxel_world; }

    BakedWorld();
    ~BakedWorld();
    BakedWorld(BakedWorld&&) noexcept;
    BakedWorld& operator=(BakedWorld&&) noexcept;
};

class CartGame final : public Game, public BakedWorld, public StageRun {
public:
    // A game of a library, of which a player may have thousands, holds its stages only while it is shown or played, and
    // reads its cart anew for that.
    explicit CartGame(CartRecord record, std::function<std::optional<CartRecord>()> read_cart = nullptr);
    ~CartGame() override;
    CartGame(CartGame&&) noexcept;

    // --- Game ---
    const std::string& id() const override { return id_; }
    const std::string& title() const override { return title_; }
    const std::string& author() const override { return author_; }
    const std::string& subtitle() const override { return subtitle_; }
    const std::vector<std::string>& tags() const override { return tags_; }
    const std::vector<std::string>& help_lines() const override { return help_lines_; }
    RenderEngine render_engine() const override { return record.engine; }
    MusicMood music_mood() const override { return stages[stage].music; } // not that of a room
    CameraParams camera_params() const override { return {12, 1.05F, -0.32F}; }
    void reset(RenderContext& context) override;
    void start_over(RenderContext& context) override;
    void drop_world() override;
    void update(RenderContext& context, const Buttons& buttons, Synth& synth, float dt) override; // play/update.cpp
    void render(RenderContext& context) override;                                                // view/frame.cpp
    void render_world(RenderContext& context) override;
    void set_played(bool played) override;
    bool write_records() override;
    StatusLine status_line() const override; // play/status.cpp
    std::optional<std::string> debug_state() const override;
    Outcome outcome() const override;
    bool has_unsaved_run() const override;
    SelectOwner select_owner() const override;
    bool uses_y_button() const override;
    PauseMenu pause_items() const override; // play/menu.cpp
    PauseReply pause_action(std::string_view id, PauseInput input, RenderContext& context, Synth& synth) override;
    bool has_save_game() const override;
    std::string save_label() const override { return title_; }
    std::string slot_label() const override;
    void forget_save() override { memory.clear(); }
    void write_save(std::string& out) const override; // play/snapshot.cpp
    SaveResult<> read_save(LoadedSave& save, RenderContext& context) override;

    // --- Stages (play/restart.cpp) ---
    // Starts the stage in `record` afresh. Only the step to the next stage keeps the lives.
    void restart(bool keep_lives);
    // Compiles the record's script and runs its start in place of the script before it.
    void start_script();
    void set_script_error(std::string_view error);
    // The footer shows the beginning of an error, standard error all of it.
    void show_error(std::string_view of, std::string_view error);
    // On standard error; once, though every frame may meet it again.
    void print_error(std::string_view error);
    void place_unit(uint32_t actor); // tactics::place_unit, which the stage below it needs

    // One step of a scene that plays by itself, drawn: exports and previews (play/ambient.cpp).
    void advance_and_render(RenderContext& context, float dt);
    // Street cricket: the rivals bat from now on (modes/cricket.cpp).
    void start_bowling();

    // Stages and the working record. `stages` never changes; `record` is the working copy of the current one.
    std::vector<CartRecord> stages;
    CartRecord record;
    uint32_t stage = 0;
    uint32_t restarts = 0; // raised by every restart
    bool rebake = false;   // the world must be baked again before the next update

    // The run; outlives restarts
    uint32_t score = 0;
    uint32_t best_score = 0;
    bool new_best = false;
    bool keeps_records = false; // somebody plays
    uint32_t wave = 1;

    // The stage; set by every restart, as StageRun is
    uint32_t score_before = 0; // what the stages before gave
    uint32_t lives = 3;
    CartPhase phase = CartPhase::Intro;
    std::string message; // the banner

    PlayerState player;
    Vec2 move_dir{0, -1}; // last input direction

    // Screen
    float flash = 0;                       // 0 to 1
    std::optional<Buttons> frozen_buttons; // of the last frozen frame, and of the last one before the freeze
    Vec2 scroll{};                         // of a large world's picture, in pixels
    bool shows_words = true;               // false in a picture of the world alone, over which a menu is drawn

    // The world's lists
    std::vector<Actor> actors;
    std::vector<Bolt> projectiles;
    std::vector<Particle> particles; // at most 121
    std::vector<Popup> popups;       // at most 16, oldest first
    std::vector<float> rule_timers;  // one for each rule
    std::unique_ptr<WalkGrid> ways;  // from the start, where not all of the ground can be reached
    Random rng{0xC0FFEE11}; // behind every chance: a stage plays out the same from the same seed

    // Script. The program is taken out for the length of each call.
    std::unique_ptr<ScriptProgram> script;
    std::optional<std::string> custom_error;
    std::map<std::string, double, std::less<>> memory; // what the script remembers; saved
    std::vector<UiEntry> ui_list;                      // this frame's overlay, and what it has cost
    uint32_t ui_budget = 0;
    uint8_t tone_count = 0;
    uint8_t grid_searches = 0;
    std::vector<VoxelCue> voxel_cues;

    // Modes; each is filled when a stage that asks for it starts
    std::optional<TacticsTurn> tactics;
    CourierState courier_state;
    InteriorState interior_state;
    WaveState wave_state;
    RogueRun survivor_run;
    CricketMatch cricket;
    std::unique_ptr<OrchardNav> nav_grids; // sky orchard

    // Put aside while the player is inside
    BakedWorld outside_world;
    std::unique_ptr<WalkGrid> outside_ways;

    std::string intro_speaker;

private:
    std::string id_;
    std::string title_;
    std::string author_;
    std::string subtitle_; // the genre line
    std::map<std::string, double, std::less<>> players_memory_; // `memory`, while nobody plays
    std::vector<std::string> tags_;
    std::vector<std::string> help_lines_;

    void forget_stages();
    void recall_stages();
    std::function<std::optional<CartRecord>()> read_cart_; // none: the stages stay
};

namespace cart {

// A game from a cart's text, or the reader's error.
Result<std::unique_ptr<CartGame>> game_from_json(std::string_view text);
// What is wrong with the scene of a cart or Zumlet, if anything.
std::optional<std::string> trial_bake(std::string_view text);

} // namespace cart
