#include "engine/game/status_layout.h"

#include "engine/base/text.h"
#include "engine/ui/font.h"
#include "engine/ui/text_fit.h"

#include <algorithm>

namespace {

constexpr int LETTER = 6, CHIPS_LEFT = 10;

int letters(std::string_view text) { return LETTER * static_cast<int>(text::char_count(text)); }

std::vector<ScreenBox> chip_boxes(const std::vector<StatusChip>& chips) {
    std::vector<ScreenBox> boxes;
    int row = CHIPS_TOP;
    const auto add_line = [&](int right) {
        boxes.push_back({CHIPS_LEFT, row, right, row + 8});
        row += CHIP_LINE;
    };
    for (const StatusChip& chip : chips) {
        add_line(free_column(chip) - LETTER);
        if (!chip.sub_text.empty()) add_line(CHIPS_LEFT + letters(chip.sub_text));
    }
    return boxes;
}

} // namespace

int first_pip(const StatusChip& chip) { return chip.text.empty() ? 17 : letters(chip.text) + 16; }

int free_column(const StatusChip& chip) { return letters(chip.text) + 20 + PIP_STEP * static_cast<int>(chip.pips); }

SignPlace place_sign(const StatusLine& status) {
    constexpr int LEFT = 63, RIGHT = FRAME_WIDTH - 2, MARGINS = 10;
    const int top = status.sign->top, bottom = top + 12;
    int left = LEFT;
    for (const ScreenBox& chip : chip_boxes(status.chips)) {
        if (chip.top < bottom && top < chip.bottom) left = std::max(left, chip.right + LETTER);
    }
    std::string shown = text::fit_width(status.sign->text, RIGHT - MARGINS - left);
    return {{left, top, left + MARGINS + letters(shown), bottom}, std::move(shown)};
}

std::vector<ScreenBox> status_boxes(const StatusLine& status) {
    std::vector<ScreenBox> boxes = chip_boxes(status.chips);
    if (status.sign) boxes.push_back(place_sign(status).box);
    return boxes;
}
