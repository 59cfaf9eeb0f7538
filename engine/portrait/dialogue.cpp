#include "engine/portrait/dialogue.h"

#include "engine/base/text.h"
#include "engine/render/render_context.h"
#include "engine/ui/buttons.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"

#include <algorithm>
#include <vector>

namespace {

constexpr uint32_t FRAME_PAPER = colour::pixel(232, 228, 218);
constexpr int CHARACTER_WIDTH = 6;

size_t typed_characters(float seconds) {
    constexpr float PER_SECOND = 32;
    return num::to_u32(PER_SECOND * seconds);
}

void draw_portrait(Canvas& canvas, int left, int top, const DialogueView& view, bool speaking) {
    PortraitPlanes planes;
    portrait::render_portrait(planes, view, speaking);
    for (int y = 0; y < portrait::HEIGHT; ++y) {
        for (int x = 0; x < portrait::WIDTH; ++x) {
            const size_t index = PortraitPlanes::index(x, y);
            if (planes.depth[index] > EMPTY_BELOW) canvas.at(left + x, top + y) = planes.colour[index];
        }
    }
}

void draw_picture_frame(Canvas& canvas, int x, int y, int w, int h) {
    ui::fill_rect(canvas, x, y, w, h, FRAME_PAPER);
    ui::draw_rect_outline(canvas, x, y, w, h, ui::GREY);
}

// --- Speech box ---

// Where things stand when the portrait is on the left or on the right.
struct BoxLayout {
    int frame_x = 0;
    int portrait_x = 0;
    int text_x = 0;
    int prompt_x = 0;
};
constexpr BoxLayout PORTRAIT_LEFT = {16, 12, 86, 334}, PORTRAIT_RIGHT = {284, 280, 20, 262};

void draw_name_tag(Canvas& canvas, int x, std::string_view name) {
    constexpr int TOP = 200, TAG_HEIGHT = 13;
    if (name.empty()) return;
    const int width = 11 + CHARACTER_WIDTH * static_cast<int>(text::char_count(name));
    ui::fill_rect(canvas, x + 1, TOP + 1, width, TAG_HEIGHT, ui::INK); // its shadow
    ui::fill_rect(canvas, x, TOP, width, TAG_HEIGHT, ui::INK);
    ui::draw_rect_outline(canvas, x, TOP, width, TAG_HEIGHT, ui::PANEL);
    font::draw_text(canvas, x + 6, TOP + 3, name, ui::YELLOW);
}

// Packs the words into lines of at most 41 bytes; only a single word may be longer.
std::vector<std::string> wrapped(std::string_view line) {
    constexpr size_t MOST_BYTES = 41;
    std::vector<std::string> lines;
    for (const std::string_view word : text::words(line)) {
        if (!lines.empty() && lines.back().size() + 1 + word.size() <= MOST_BYTES) {
            lines.back().append(" ").append(word);
        } else {
            lines.emplace_back(word);
        }
    }
    return lines;
}

void draw_line(Canvas& canvas, int x, std::string_view said) {
    constexpr size_t MOST_LINES = 3;
    const std::vector<std::string> lines = wrapped(said);
    int y = 218;
    for (size_t i = 0; i < std::min(lines.size(), MOST_LINES); ++i, y += 12) {
        font::draw_text(canvas, x, y, lines[i], ui::INK);
    }
}

// --- Gallery ---

struct GalleryCard {
    std::string_view style_label;
    std::string_view expression_label;
    bool speaking = false;
    PortraitStyle style;
    PortraitExpression expression;
    uint8_t side = 0;
    RGB shirt;
    RGB trim;
    RGB hair;
    RGB skin;
};

using enum PortraitStyle;
using enum PortraitExpression;
constexpr GalleryCard CARDS[] = {
    {"HeroCap", "Determined", false, hero, determined, 0,
     {48, 142, 62}, {64, 164, 74}, {218, 168, 64}, {238, 192, 156}},
    {"SageBeard", "Happy ^ ^", true, sage, happy, 0,
     {168, 56, 48}, {192, 78, 62}, {238, 236, 228}, {228, 182, 148}},
    {"KnightHelm", "Grumpy", false, knight, grumpy, 1,
     {72, 82, 104}, {188, 54, 48}, {148, 158, 178}, {110, 118, 134}},
    {"Bandana", "Shouting", false, bandana, shouting, 0,
     {42, 108, 168}, {226, 72, 54}, {54, 42, 36}, {224, 176, 138}},
    {"SunHat", "Surprised", false, sunhat, surprised, 0,
     {214, 128, 68}, {242, 228, 196}, {122, 68, 42}, {242, 198, 164}},
    {"BunHair", "Thoughtful", false, bun, thoughtful, 0,
     {124, 72, 142}, {226, 212, 232}, {44, 36, 48}, {216, 168, 132}},
    {"ShortHair", "Neutral", false, short_hair, neutral, 1,
     {64, 136, 122}, {232, 234, 226}, {152, 88, 52}, {236, 188, 152}},
    {"HeroCap", "Speaking O", true, hero, determined, 0,
     {48, 142, 62}, {64, 164, 74}, {218, 168, 64}, {238, 192, 156}},
};

void draw_card(Canvas& canvas, int x, int y, const GalleryCard& card) {
    constexpr int CARD_WIDTH = 80;
    ui::draw_panel(canvas, x, y, CARD_WIDTH, 104, 3, 2, ui::PANEL);
    draw_picture_frame(canvas, x + 5, y + 4, 70, 78);
    const DialogueView view = {.text = card.speaking ? "Hello world!" : "",
                               .t = card.speaking ? 0.05F : 0.0F,
                               .side = card.side,
                               .style = card.style,
                               .expression = card.expression,
                               .shirt = card.shirt,
                               .trim = card.trim,
                               .hair = card.hair,
                               .skin = card.skin};
    draw_portrait(canvas, x + 6, y + 5, view, card.speaking);
    ui::draw_centred_text(canvas, x, CARD_WIDTH, y + 83, card.style_label, ui::INK);
    ui::draw_centred_text(canvas, x, CARD_WIDTH, y + 93, card.expression_label, ui::BLUE);
}

} // namespace

namespace portrait {

bool is_typed(std::string_view line, float seconds) { return typed_characters(seconds) >= text::char_count(line); }

void draw_dialogue(Canvas& canvas, const DialogueView& view) {
    const BoxLayout& layout = view.side == 0 ? PORTRAIT_LEFT : PORTRAIT_RIGHT;
    const size_t typed = typed_characters(view.t);
    ui::draw_panel(canvas, 8, 208, 344, 54, 3, 2, ui::PANEL);
    draw_picture_frame(canvas, layout.frame_x, 212, 60, 46);
    draw_portrait(canvas, layout.portrait_x, 185, view, typed < text::char_count(view.text));
    draw_name_tag(canvas, layout.text_x, view.name);
    draw_line(canvas, layout.text_x, text::first_chars(view.text, typed));
    const bool low = num::to_i32(4 * view.t) % 2 != 0;
    ui::draw_button_glyph(canvas, layout.prompt_x, low ? 251 : 249, U'A');
}

void draw_gallery(Canvas& canvas) {
    canvas.fill(colour::pixel(246, 241, 226));
    ui::draw_centred_text(canvas, 0, FRAME_WIDTH, 7, "3D FOREGROUND FACIAL NUANCE GALLERY (0 ASSETS)", ui::INK);
    int place = 0;
    for (const GalleryCard& card : CARDS) {
        draw_card(canvas, 8 + 88 * (place % 4), 22 + 111 * (place / 4), card);
        ++place;
    }
    ui::draw_centred_text(canvas, 0, FRAME_WIDTH, 266, "Sclera · Iris · Gaze · Catchlight · Blink · Lip-Sync", ui::GREY);
}

} // namespace portrait
