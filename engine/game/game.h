// What every playable game answers to: carts and the native games. The shell launches a game with reset, (when there is
// a save) read_save and music_mood, and then calls update and render once for each frame.
#pragma once

#include "engine/figure/outfit.h"
#include "engine/game/buttons.h"
#include "engine/game/snapshot.h"
#include "engine/render/engines.h"
#include "engine/synth/synth.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct RenderContext;

// Who answers the SELECT button: the shell opens its menu, or the game takes it.
enum class SelectOwner : uint8_t { Shell = 0, Game = 2 };

// From which the shell makes a game's render context.
struct CameraParams {
    float centre_y_offset = 0; // pixels down
    float shadow_dx = 0;       // per unit of height
    float shadow_dy = 0;
};

enum class Outcome : uint8_t { Lost, Won, Playing };

struct PauseItem {
    std::string label;
    std::string value;
    std::string description;
    std::string_view id; // given back to pause_action
    uint32_t colour = 0xFFFFFFFF;
    bool enabled = true; // false: an information row
};

struct PauseMenu {
    std::string title;
    std::string subtitle;
    std::vector<PauseItem> items;
    bool close_row = false;
    uint8_t live = 0; // 0 paused and tinted, 1 the game goes on, 2 paused without tint
};

enum class PauseInput : uint8_t { A, Left, Right, X };

struct PauseReply {
    enum Code : uint32_t {
        None, Resume, Restart, Settings, Rules, SaveGame, StateSlots, SaveSlot, LoadSlot, SaveAndExit,
    };
    Code code = None;
    uint32_t slot = 0; // of SaveSlot and LoadSlot
};

struct StatusChip {
    std::string text;
    std::string sub_text;
    uint32_t colour = 0xFFFFFFFF;
    uint32_t pips = 0;
    uint32_t filled_pips = 0;
};

// How a speaker's portrait looks: shirt, stripe, legs, hair, skin.
using SpeakerLook = FigurePalette;

struct DialogLine {
    enum class Source : uint8_t { Intro, Say };
    std::string text;
    std::string speaker;
    float clock = 0; // seconds since the line appeared
    Source source = Source::Intro;
    uint8_t style = 1;
    uint8_t emotion = 0;
    SpeakerLook palette;
};

// Where the player is, framed, at the top of the picture.
struct StatusSign {
    std::string text;
    uint32_t colour = 0xFFFFFFFF;
    int top = 5; // below what the game itself shows there
};

struct StatusLine {
    std::vector<StatusChip> chips;
    std::string footer;
    std::optional<DialogLine> dialog; // takes the footer's place
    std::optional<StatusSign> sign{};
};

class Game {
public:
    virtual ~Game() = default;

    // These texts never change.
    virtual const std::string& id() const = 0;
    virtual const std::string& title() const = 0;
    virtual const std::string& author() const = 0;
    virtual const std::string& subtitle() const = 0;
    virtual const std::vector<std::string>& tags() const = 0;
    virtual RenderEngine render_engine() const = 0;
    virtual MusicMood music_mood() const = 0; // a stage may bring another one
    virtual const std::vector<std::string>& help_lines() const = 0;
    virtual CameraParams camera_params() const = 0;

    // Starts from the beginning and bakes the world into the context.
    virtual void reset(RenderContext& context) = 0;
    // The same, in the context into which reset baked the world: it may stand there still.
    virtual void start_over(RenderContext& context) { reset(context); }
    // Gives back the memory of its world; the next reset builds that anew.
    virtual void drop_world() {}
    virtual void update(RenderContext& context, const Buttons& buttons, Synth& synth, float dt) = 0;
    virtual void render(RenderContext& context) = 0;
    // Its world without the words and panels before it, which would stand among those of a menu.
    virtual void render_world(RenderContext& context) { render(context); }

    // Whether somebody plays from now on. A game that runs by itself, behind a menu or for a picture, keeps nothing.
    virtual void set_played(bool) {}
    // Writes what stands only in memory and in no save, as the best score; for whoever leaves the game. False: it still
    // stands only in memory, as on a full card.
    virtual bool write_records() { return true; }

    virtual StatusLine status_line() const = 0;
    virtual std::optional<std::string> debug_state() const = 0;
    virtual Outcome outcome() const = 0;
    virtual SelectOwner select_owner() const = 0;
    // False: the shell takes Y to switch the music.
    virtual bool uses_y_button() const = 0;
    virtual PauseMenu pause_items() const = 0;
    virtual PauseReply pause_action(std::string_view id, PauseInput input, RenderContext& context, Synth& synth) = 0;

    virtual bool has_save_game() const { return false; }
    // Whether a restart begins its save anew, too. What a cart remembers stays.
    virtual bool restarts_save() const { return false; }
    virtual bool has_state_slots() const { return false; }
    virtual uint32_t save_schema() const { return 1; }
    virtual std::string save_label() const = 0;
    virtual std::string slot_label() const = 0;
    virtual void forget_save() {} // what a restart would keep, and the next save hold again
    virtual void write_save(std::string&) const {}
    virtual SaveResult<> read_save(LoadedSave&, RenderContext&) { return {}; }
    virtual void write_slot(std::string&) const {}
    virtual SaveResult<> read_slot(LoadedSave&, RenderContext&) { return {}; }
    // Whether something long is under way that no save keeps: leaving the game ends it.
    virtual bool has_unsaved_run() const { return false; }
};
