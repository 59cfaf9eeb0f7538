// How the pictures of the title sign are made: a canvas that remembers which letter painted a pixel, shapes to paint
// on it, and the four pictures. Each picture is painted once, when its style is first shown.
//
// Colours are 0xRRGGBB here; the canvas turns them into pixels. Everything clips to the sign.
#pragma once

#include "app/menus/title_sign.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

namespace title_sign {

inline constexpr int WIDTH = 304;
inline constexpr int HEIGHT = 112;
inline constexpr size_t PIXELS = size_t{WIDTH} * HEIGHT;
inline constexpr std::string_view TITLE = "KEPLOW";

inline constexpr uint8_t NO_LETTER = 255;
inline constexpr uint32_t INK = 0x40281D;

struct SignCanvas {
    std::vector<uint32_t> pixels = std::vector<uint32_t>(PIXELS); // 0: transparent
    std::vector<uint8_t> letters = std::vector<uint8_t>(PIXELS, NO_LETTER); // who painted the pixel
    uint8_t letter = NO_LETTER; // who paints now: a place in the title
};

// --- What a finished picture is kept as ---

// The pixels of one letter, over which a glint runs along the diagonal (column + row).
struct SignLetter {
    std::vector<uint32_t> pixels; // ascending
    int32_t first_diagonal = 0;
    int32_t last_diagonal = 0;
};

struct SignLayer {
    std::vector<uint32_t> pixels;
    std::array<SignLetter, TITLE.size()> letters;
};

struct SignSprite {
    std::vector<uint32_t> pixels;
    int32_t x = 0; // of its corner on the sign
    int32_t y = 0;
    int32_t width = 0;
};

struct BlockSet {
    std::vector<SignSprite> letters;
    SignSprite blank; // the logo stands on it
    std::optional<SignSprite> badge;
};

// --- Shapes (title_sign_kit.cpp) ---

struct SignPoint {
    int32_t x = 0;
    int32_t y = 0;
};

void plot(SignCanvas& canvas, int x, int y, uint32_t colour);
void fill_box(SignCanvas& canvas, int x, int y, int w, int h, uint32_t colour);
void fill_polygon(SignCanvas& canvas, std::span<const SignPoint> points, uint32_t fill, uint32_t outline);
inline void fill_polygon(SignCanvas& canvas, std::initializer_list<SignPoint> points, uint32_t fill,
                         uint32_t outline) {
    fill_polygon(canvas, std::span(points.begin(), points.size()), fill, outline);
}
// With a border of ink.
void draw_box(SignCanvas& canvas, int x, int y, int w, int h, uint32_t fill);
void draw_line(SignCanvas& canvas, int x0, int y0, int x1, int y1, uint32_t colour);
// The rectangle must lie on the canvas.
SignSprite crop_sprite(const SignCanvas& canvas, int x, int y, int w, int h);

// --- Letter blocks in perspective (title_sign_letters.cpp) ---

// What is on a block rises with its front, which starts at x0 and is w0 wide.
void fill_sheared_box(SignCanvas& canvas, int x, int y, int w, int h, int x0, int w0, uint32_t fill, uint32_t outline);
void draw_block(SignCanvas& canvas, int x, int y, int w, int h);
void draw_block_char(SignCanvas& canvas, char32_t character, int x, int y, int scale, int x0, int w0, int slope,
                     uint32_t colour);

// --- The title in letters of its own (title_sign_letters.cpp) ---

struct LetterColours {
    uint32_t face;
    uint32_t back_side;
    uint32_t near_side;
    uint32_t highlight;
    uint32_t speckle;
    bool streaks; // speckles are streaks, not dots
};
inline constexpr LetterColours SAND_LETTERS{0xDDBA88, 0x815E3D, 0xAA7D53, 0xF6D7A4, 0xB9976F, false};
inline constexpr LetterColours SUNSET_LETTERS{0xF9C870, 0x9C3E2B, 0xCD5B3A, 0xFFE79B, 0xF9D690, true};

// Slanted and extruded; each letter stands `rise` pixels higher than the one before.
void draw_sign_text(SignCanvas& canvas, int x0, int y0, int rise, const LetterColours& colours);
// One letter of the title, by its place.
void draw_board_glyph(SignCanvas& canvas, size_t letter, int x, int y, uint32_t colour);
void draw_beta_word(SignCanvas& canvas, int x, int y, uint32_t colour);

// --- Props (title_sign_props.cpp) ---

// (x, y) is the foot of a tree or a figure, and the upper left corner of the others.
enum class BetaBoard : uint8_t { Dark, Light };

void draw_house(SignCanvas& canvas, int x, int y, int w, int h, uint32_t wall, uint32_t roof);
void draw_tree(SignCanvas& canvas, int x, int y);
void draw_figure(SignCanvas& canvas, int x, int y, uint32_t colour);
void draw_beta_board(SignCanvas& canvas, int x, int y, BetaBoard variant);

// --- The pictures (title_sign_pictures.cpp) ---

void build_plaza(SignCanvas& canvas);
void build_hillside(SignCanvas& canvas);
void build_signboard(SignCanvas& canvas);
BlockSet build_blocks();

// --- Every frame (title_sign.cpp) ---

SignLayer build_layer(void (*paint)(SignCanvas&));
// Rows of `width` pixels; clips to the frame.
void blit_sprite(Canvas& canvas, std::span<const uint32_t> pixels, int width, int x, int y);

} // namespace title_sign
