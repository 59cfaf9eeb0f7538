#include "app/menus/hub_menu.h"

#include "engine/render/colour.h"
#include "engine/ui/buttons.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"

#include <algorithm>
#include <array>
#include <vector>

namespace ui {
namespace {

constexpr int ROW_STEP = 17, ROW_HEIGHT = 14;
constexpr std::string_view CREATE_LABEL = "Create & Remix (beta)";

struct Row {
    HubRow id;
    std::string_view label;
};

std::vector<Row> shown_rows(const HubLabels& labels) {
    std::vector<Row> rows{{HubRow::Games, "Games"},
                          {HubRow::Row1, labels.row_1},
                          {HubRow::OnlineLibrary, "Online Library"},
                          {HubRow::Row3, labels.row_3},
                          {HubRow::Row4, labels.row_4},
                          {HubRow::Settings, "Settings"},
                          {HubRow::Quit, labels.quit ? "Quit" : ""}};
    std::erase_if(rows, [](const Row& row) { return row.label.empty(); });
    return rows;
}

bool has_rainbow(const Row& row) {
    if (row.label == CREATE_LABEL) return true;
    return row.id == HubRow::Row3 && (row.label == "Create & Remix" || row.label.starts_with("Studio"));
}

uint32_t rainbow_colour(int column, int width) {
    constexpr std::array<uint32_t, 7> STOPS{0xFF584BDC, 0xFF3A87E7, 0xFF31AFD5, 0xFF5EA23E,
                                            0xFFB2A52E, 0xFFD5784B, 0xFFCD569C};
    const auto place = static_cast<uint32_t>(600 * column / (width - 1)); // 100 from stop to stop
    const uint32_t stop = std::min(place / 100, 5U), part = place - 100 * stop;
    const auto mix = [&](uint32_t (&channel)(uint32_t)) {
        return ((100 - part) * channel(STOPS[stop]) + part * channel(STOPS[stop + 1])) / 100;
    };
    return colour::pixel(mix(colour::red), mix(colour::green), mix(colour::blue));
}

// A frame of two pixels, with cut corners.
void draw_rainbow(Canvas& canvas, int x, int y, int width) {
    for (int column = 0; column < width; ++column) {
        const uint32_t colour = rainbow_colour(column, width);
        const int from_side = std::min(column, width - 1 - column);
        if (from_side < 2) {
            const int cut = 2 - from_side;
            fill_rect(canvas, x + column, y + cut, 1, ROW_HEIGHT - 2 * cut, colour);
        } else {
            fill_rect(canvas, x + column, y, 1, 2, colour);
            fill_rect(canvas, x + column, y + ROW_HEIGHT - 2, 1, 2, colour);
        }
    }
}

// It stands on the picture behind the menu.
void draw_select_hint(Canvas& canvas) {
    const OnPicture colours;
    constexpr std::string_view WORD = "Select";
    const uint32_t paper = paper_under(canvas, 277, 268, font::text_width(WORD)).value_or(PICTURE_OUTLINE);
    draw_button_glyph(canvas, 264, 267, U'A');
    font::draw_text(canvas, 277, 268, WORD, is_dark(paper) ? PICTURE_TEXT : INK, paper);
}

} // namespace

LogoSlot draw_hub_menu(Canvas& canvas, uint32_t selected, const HubLabels& labels, SignStyle style, float seconds) {
    const std::vector<Row> rows = shown_rows(labels);
    const int rows_height = ROW_STEP * static_cast<int>(rows.size());
    int width = 144;
    for (const Row& row : rows) width = std::max(width, font::text_width(row.label) + 44);
    const int x = (FRAME_WIDTH - width) / 2;

    const LogoSlot logo = title_sign::draw(canvas, style, seconds, (138 - rows_height) / 2);
    draw_panel(canvas, x, 250 - rows_height, width, rows_height + 12, 3, 2, PANEL);
    int y = 255 - rows_height;
    for (const Row& row : rows) {
        const bool chosen = row.id == static_cast<HubRow>(selected);
        draw_row_button(canvas, x + 4, y, width - 8, ROW_HEIGHT, chosen);
        if (has_rainbow(row)) draw_rainbow(canvas, x + 4, y, width - 8);
        if (chosen) font::draw_text(canvas, x + 12, y + 3, "▸", WHITE);
        draw_centred_text(canvas, 0, FRAME_WIDTH, y + 3, row.label, chosen ? WHITE : INK);
        y += ROW_STEP;
    }
    draw_select_hint(canvas);
    return logo;
}

LogoSlot draw_hub_menu_standard(Canvas& canvas, uint32_t selected, SignStyle style, float seconds) {
    return draw_hub_menu(canvas, selected, {}, style, seconds);
}

} // namespace ui
