// Where the shell writes a game's status over the picture. Games keep their own words and plates clear of it.
#pragma once

#include "engine/game/game.h"

#include <vector>

// Ends before column `right` and row `bottom`.
struct ScreenBox {
    int left, top, right, bottom;
};

// The column of a chip's first pip; the others follow in steps.
inline constexpr int PIP_STEP = 6;
int first_pip(const StatusChip& chip);
// The first column behind a chip where something else may stand.
int free_column(const StatusChip& chip);

// The row of the first chip's letters; each line below it takes as much.
inline constexpr int CHIPS_TOP = 8, CHIP_LINE = 10;
// The first row that a speech box or its speaker covers.
inline constexpr int SPEECH_TOP = 185;

struct SignPlace {
    ScreenBox box;
    std::string text; // cut to the room that there is
};
SignPlace place_sign(const StatusLine& status);

// What chips and sign cover.
std::vector<ScreenBox> status_boxes(const StatusLine& status);
