#include "app/menus/rules.h"

#include "engine/base/text.h"
#include "engine/game/status_layout.h"
#include "engine/portrait/dialogue.h"
#include "engine/render/colour.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"
#include "engine/ui/text_fit.h"

#include <algorithm>
#include <optional>
#include <vector>

namespace ui {
namespace {

constexpr int BOTTOM_LINE = 266;
constexpr size_t FOOTER_LENGTH = 51; // characters, up to the sign for the music

// The overlay has no panel below it: the colours of each word follow what lies under it.
struct Inks {
    uint32_t paper, footer, empty_pip;
    bool dark;
};

using Background = std::optional<uint32_t>;

// Authors choose any colour. One between dark and pale hides the inks of papers, as a picture does.
bool hides_inks(uint32_t background) {
    constexpr uint32_t PALE = 830;
    return !is_dark(background) && light_of(background) < PALE &&
           std::ranges::find(PAPERS, background, &Paper::colour) == PAPERS.end();
}

Inks inks_at(const Canvas& canvas, int x, int y, std::string_view words, Background background) {
    if (background && hides_inks(*background)) background.reset();
    const std::optional<uint32_t> paper = paper_under(canvas, x, y, font::text_width(words), background);
    if (!paper) return {PICTURE_OUTLINE, PICTURE_TEXT, 0xFF564A48, true};
    if (is_dark(*paper)) return {*paper, 0xFFAEB6BA, 0xFF564A48, true};
    return {*paper, GREY, LIGHT_GREY, false};
}

// On a dark paper or a picture colours without much light in them become lighter ones.
uint32_t chip_colour(uint32_t colour, const Inks& inks) {
    constexpr uint32_t ENOUGH = 512;
    if (!inks.dark) return colour;
    switch (colour) {
    case BLUE: return 0xFFE0A268;
    case RED: return 0xFF5262EC;
    case INK: return PANEL;
    case BROWN: return 0xFF2494D6; // gold
    default: break;
    }
    return light_of(colour) < ENOUGH ? colour::blend(colour, PANEL, 128) : colour;
}

void draw_pips(Canvas& canvas, int y, const StatusChip& chip, uint32_t colour, const Inks& inks) {
    int x = first_pip(chip);
    for (uint32_t pip = 0; pip < chip.pips && x < FRAME_WIDTH; ++pip, x += PIP_STEP) {
        fill_rect(canvas, x - 1, y, 6, 6, inks.paper); // as the letters have
        fill_rect(canvas, x, y + 1, 4, 4, pip < chip.filled_pips ? colour : inks.empty_pip);
    }
}

void draw_line(Canvas& canvas, int x, int y, std::string_view words, Background background) {
    const Inks inks = inks_at(canvas, x, y, words, background);
    font::draw_text(canvas, x, y, words, inks.footer, inks.paper);
}

void draw_chips(Canvas& canvas, std::span<const StatusChip> chips, Background background) {
    const OnPicture colours;
    int y = CHIPS_TOP;
    for (const StatusChip& chip : chips) {
        const Inks inks = inks_at(canvas, 10, y, chip.text, background);
        const uint32_t colour = chip_colour(chip.colour, inks);
        // Bold, with its outline on both sides.
        for (const int x : {11, 10}) font::draw_text(canvas, x, y, chip.text, colour, inks.paper);
        font::draw_text(canvas, 11, y, chip.text, colour);
        draw_pips(canvas, y, chip, colour, inks);
        y += CHIP_LINE;
        if (chip.sub_text.empty()) continue;
        draw_line(canvas, 10, y, chip.sub_text, background);
        y += CHIP_LINE;
    }
}

void draw_sign(Canvas& canvas, const StatusLine& status) {
    const SignPlace sign = place_sign(status);
    const int width = sign.box.right - sign.box.left, height = sign.box.bottom - sign.box.top;
    fill_rect_plain(canvas, sign.box.left, sign.box.top, width, height, 0xFF524248);
    fill_rect_plain(canvas, sign.box.left + 1, sign.box.top + 1, width - 2, height - 2, 0xFF261C1E);
    font::draw_text(canvas, sign.box.left + 5, sign.box.top + 2, sign.text, status.sign->colour);
}

void draw_footer(Canvas& canvas, std::string_view footer, bool music_off, Background background) {
    const OnPicture colours;
    const std::string_view music = music_off ? "♪ off" : "♪ on";
    std::vector<std::string> lines = text::wrap_words(footer, FOOTER_LENGTH);
    lines.resize(std::min<size_t>(lines.size(), 2));
    int y = BOTTOM_LINE - 10 * static_cast<int>(lines.size() - 1);
    for (const std::string& line : lines) {
        draw_line(canvas, 10, y, line, background);
        y += 10;
    }
    draw_line(canvas, 350 - font::text_width(music), BOTTOM_LINE, music, background);
}

void draw_speaker(Canvas& canvas, const DialogLine& line) {
    portrait::draw_dialogue(canvas, {.text = line.text,
                                     .name = line.speaker,
                                     .t = line.clock,
                                     .side = static_cast<uint8_t>(line.source),
                                     .style = static_cast<PortraitStyle>(line.style),
                                     .expression = static_cast<PortraitExpression>(line.emotion),
                                     .shirt = line.palette.shirt,
                                     .trim = line.palette.stripe,
                                     .hair = line.palette.hair,
                                     .skin = line.palette.skin});
}

// --- The rules panel ---

// Numbered paragraphs with an empty line behind each.
std::vector<std::string> paragraphs(std::span<const std::string> help_lines) {
    constexpr size_t LINE_SIZE = 48; // bytes
    std::vector<std::string> lines;
    for (size_t i = 0; i < help_lines.size(); ++i) {
        std::string line = text::format("{}. ", i + 1);
        for (const std::string_view word : text::words(help_lines[i])) {
            if (line.size() + word.size() >= LINE_SIZE) {
                lines.push_back(std::move(line));
                line = "   ";
            } else if (!line.ends_with(' ')) {
                line += ' ';
            }
            line += word;
        }
        lines.push_back(std::move(line));
        lines.emplace_back();
    }
    return lines;
}

} // namespace

void draw_rules(Canvas& canvas, std::string_view title, std::span<const std::string> help_lines) {
    const std::vector<std::string> lines = paragraphs(help_lines);
    const int text_height = 9 * static_cast<int>(lines.size());
    const int top = std::max(12, (244 - text_height) / 2);
    tint_frame(canvas);
    draw_panel(canvas, 20, top, 320, text_height + 36, 3, 2, PANEL);
    draw_bold_text(canvas, 32, top + 10, text::fit_width(title, 295), INK);
    int y = top + 24;
    for (const std::string& line : lines) {
        font::draw_text(canvas, 32, y, line, INK);
        y += 9;
    }
    draw_right_text(canvas, 331, top + text_height + 23, "[A / B] Close", GREY);
}

void draw_rules_overlay(Canvas& canvas, std::string_view title, std::span<const std::string> help_lines,
                        const StatusLine& status, bool music_off, bool rules_open,
                        std::optional<uint32_t> background) {
    draw_chips(canvas, status.chips, background);
    if (status.sign) draw_sign(canvas, status);
    if (status.dialog) draw_speaker(canvas, *status.dialog);
    draw_footer(canvas, status.dialog ? std::string_view() : status.footer, music_off, background);
    if (rules_open) draw_rules(canvas, title, help_lines);
}

} // namespace ui
