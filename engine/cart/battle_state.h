// The state of a turn-based battle. Units are named by their index in the game's actor list.
#pragma once

#include "engine/record/record.h"

#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

enum class TacticsPhase : uint8_t { ChooseUnit, ChooseMove, ChooseTarget, EnemyTurn };

struct TacticsTurn {
    std::optional<uint32_t> selected;
    std::optional<uint32_t> acting_enemy; // the camera follows it
    std::optional<std::pair<uint32_t, uint32_t>> pending_attack; // attacker and target, at the next enemy step
    std::vector<GridCell> reachable;
    std::vector<uint32_t> targets;
    std::vector<GridCell> barrels_in_range;
    std::vector<GridCell> barrels; // still standing
    std::vector<GridCell> walls;
    std::vector<uint8_t> overwatch; // by unit; a unit beyond the list has none
    int32_t cursor_col = 0;
    int32_t cursor_row = 0;
    int32_t origin_col = 0; // the selected unit's cell when it was picked
    int32_t origin_row = 0;
    uint32_t target_index = 0; // in targets, then barrels_in_range
    float step_timer = 0;
    float repeat_timer = 0;
    uint32_t turn = 1;
    uint32_t view_turns = 0; // quarters by which the player has turned the view
    TacticsPhase phase = TacticsPhase::ChooseUnit;
};
