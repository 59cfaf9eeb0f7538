#include "app/menus/title_sign_kit.h"

#include "engine/render/colour.h"

namespace title_sign {
namespace {

// The colour of each letter block.
constexpr uint32_t BLOCK_COLOURS[]{0x99432D, 0x297074, 0x2A6D7F, 0x9D6F2C, 0x357367, 0x2A7084, 0x704027};
static_assert(TITLE.size() <= std::size(BLOCK_COLOURS));

struct Area {
    int left, top, right, bottom; // all inside
};

// Pixels of the colour `plain` get the colour that the pattern names for their place.
template <class Pattern>
void add_texture(SignCanvas& canvas, const Area& area, uint32_t plain, Pattern pattern) {
    const uint32_t pixel = colour::swap_red_blue(plain) | colour::OPAQUE;
    for (int y = area.top; y <= area.bottom; ++y) {
        for (int x = area.left; x <= area.right; ++x) {
            if (canvas.pixels[static_cast<size_t>(y * WIDTH + x)] == pixel) plot(canvas, x, y, pattern(x, y));
        }
    }
}

void draw_polyline(SignCanvas& canvas, std::initializer_list<SignPoint> points, uint32_t colour) {
    for (const SignPoint* p = points.begin(); p + 1 != points.end(); ++p) {
        draw_line(canvas, p[0].x, p[0].y, p[1].x, p[1].y, colour);
    }
}

void plot_all(SignCanvas& canvas, std::initializer_list<SignPoint> points, uint32_t colour) {
    for (const SignPoint p : points) plot(canvas, p.x, p.y, colour);
}

// --- Plaza ---

void pave_plaza(SignCanvas& canvas) {
    constexpr uint32_t EDGE = 0x7F6144, PAVING = 0xB9976F;
    constexpr Area AREA{9, 36, 290, 100};
    fill_polygon(canvas, {{9, 79}, {253, 40}, {291, 61}, {51, 107}, {9, 91}}, EDGE, INK);
    fill_polygon(canvas, {{9, 77}, {253, 38}, {291, 59}, {51, 101}}, PAVING, INK);
    add_texture(canvas, AREA, EDGE, [](int x, int y) { return (x + 2 * y) % 13 <= 1 ? 0x704027 : EDGE; });
    add_texture(canvas, AREA, PAVING, [](int x, int y) -> uint32_t {
        if ((x + 5 * y) % 25 == 0 || (2 * x - 3 * y) % 21 == 0) return 0xE6B06C;
        return (x * y + 7 * x + 13 * y) % 41 == 0 ? 0xE2C193 : PAVING;
    });
}

void draw_lamp_post(SignCanvas& canvas, int x, int y) {
    fill_box(canvas, x, y - 10, 2, 11, INK);
    draw_box(canvas, x - 2, y - 15, 6, 6, 0xF9D690);
}

// --- Hillside ---

void draw_hill(SignCanvas& canvas) {
    constexpr uint32_t EARTH = 0x704027, GRASS = 0x63903E;
    std::array<SignPoint, 24> hill{{{7, 84},    {36, 73},   {62, 77},   {84, 67},   {114, 71},  {139, 61},
                                    {164, 64},  {187, 54},  {223, 57},  {251, 48},  {286, 56},  {293, 67},
                                    {272, 80},  {242, 78},  {216, 88},  {193, 85},  {168, 96},  {142, 92},
                                    {118, 102}, {94, 98},   {68, 108},  {44, 103},  {22, 107},  {7, 97}}};
    fill_polygon(canvas, hill, EARTH, INK);
    for (SignPoint& point : hill) point.y -= 8;
    fill_polygon(canvas, hill, GRASS, INK);

    add_texture(canvas, {7, 40, 293, 100}, GRASS, [](int x, int y) -> uint32_t {
        const int value = (3 * x * y + 11 * x + 19 * y) % 37;
        return value < 4 ? 0x8FAC52 : value >= 33 ? 0x48753A : GRASS;
    });
    add_texture(canvas, {7, 48, 293, 108}, EARTH, [](int x, int y) -> uint32_t {
        const int value = (3 * x + 7 * y) % 13;
        return value < 3 ? 0xA46634 : value >= 11 ? 0x54301F : EARTH;
    });
}

void draw_tufts(SignCanvas& canvas) {
    for (int i = 0; i <= 20; ++i) {
        const int x = 20 + 12 * i, y = 77 - i / 2;
        if (i % 3 == 0) {
            draw_line(canvas, x, y, x + 2, y - 4, 0x315830);
            plot(canvas, x + 2, y - 5, 0xFFEFBE);
        } else {
            fill_box(canvas, x, y, 2, 2, i % 2 == 0 ? 0x315830 : 0xB1B760);
        }
    }
}

void draw_path(SignCanvas& canvas) {
    fill_polygon(canvas, {{59, 85}, {245, 49}, {264, 57}, {78, 94}}, 0xA46634, INK);
    for (int i = 0; i <= 13; ++i) {
        const int rise = 18 * i / 7;
        draw_line(canvas, 61 + 13 * i, 85 - rise, 80 + 13 * i, 93 - rise, 0x704027);
    }
}

void draw_shrub(SignCanvas& canvas, int x, int y, uint32_t blossom) {
    for (int row = 0; row < 5; ++row) {
        const int reach = row == 0 ? 1 : row == 2 || row == 3 ? 3 : 2;
        fill_box(canvas, x - reach, y - 4 + row, 2 * reach + 1, 1, 0x315830);
    }
    plot_all(canvas, {{x - 2, y - 4}, {x - 1, y - 5}, {x + 1, y - 4}, {x + 2, y - 5}}, blossom);
    plot(canvas, x, y - 6, 0xFFEFBE);
}

void draw_shrubs(SignCanvas& canvas) {
    constexpr SignPoint FEET[]{{13, 78}, {65, 91}, {117, 88}, {177, 81}, {192, 70}, {278, 61}};
    constexpr uint32_t BLOSSOMS[]{0xF9D690, 0xEC9B8F, 0xFFEFBE};
    for (size_t i = 0; i < std::size(FEET); ++i) draw_shrub(canvas, FEET[i].x, FEET[i].y, BLOSSOMS[i % 3]);
}

void draw_stepping_stones(SignCanvas& canvas) {
    constexpr SignPoint STONES[][5]{
        {{40, 91}, {43, 89}, {47, 91}, {45, 93}, {41, 93}},
        {{93, 86}, {96, 84}, {100, 86}, {98, 88}, {94, 88}},
        {{149, 80}, {152, 78}, {156, 80}, {154, 82}, {150, 82}},
        {{268, 60}, {271, 58}, {275, 60}, {273, 62}, {269, 62}},
    };
    for (const auto& stone : STONES) fill_polygon(canvas, std::span(stone), 0xE2C193, 0xB9976F);
}

// --- Signboard ---

void draw_panel(SignCanvas& canvas) {
    constexpr uint32_t NAVY = 0x244665;
    fill_polygon(canvas, {{14, 19}, {288, 19}, {295, 26}, {295, 86}, {288, 93}, {14, 93}, {7, 86}, {7, 26}}, 0xAE6D42,
                 INK);
    fill_polygon(canvas, {{15, 22}, {286, 22}, {292, 28}, {292, 84}, {286, 90}, {15, 90}, {10, 84}, {10, 28}},
                 0x182C43, 0xCF9B5C);
    fill_polygon(canvas, {{19, 25}, {282, 25}, {289, 32}, {289, 81}, {282, 87}, {19, 87}, {13, 81}, {13, 32}}, NAVY,
                 0xF9D690);
    add_texture(canvas, {13, 25, 288, 86}, NAVY, [](int x, int y) -> uint32_t {
        const int value = (7 * x * y + 31 * x + 17 * y) % 113;
        return value == 0 ? 0x305370 : value == 1 ? 0x1E3A57 : NAVY;
    });
}

void draw_screw(SignCanvas& canvas, int x, int y) {
    draw_box(canvas, x - 3, y - 3, 7, 7, 0xAE6D42);
    fill_box(canvas, x - 1, y - 1, 3, 3, 0xCF9B5C);
    fill_box(canvas, x - 1, y, 3, 1, INK);
    plot(canvas, x - 2, y - 2, 0xFFEFBE);
}

void draw_rules(SignCanvas& canvas) {
    draw_line(canvas, 27, 23, 272, 23, 0xCF9B5C);
    draw_line(canvas, 27, 28, 269, 28, 0x4C718A);
    draw_line(canvas, 28, 84, 270, 84, 0x182C43);
    draw_line(canvas, 29, 89, 271, 89, 0x182C43);
    plot_all(canvas, {{23, 30}, {24, 30}, {25, 31}, {26, 31}, {27, 32}, {28, 32}, {29, 33}}, 0xCF9B5C);
    plot_all(canvas, {{280, 81}, {279, 81}, {278, 80}, {277, 80}, {276, 79}, {275, 79}, {274, 78}}, 0xCF9B5C);
}

void draw_board_title(SignCanvas& canvas) {
    for (size_t letter = 0; letter < TITLE.size(); ++letter) {
        const int place = static_cast<int>(letter);
        draw_board_glyph(canvas, letter, 76 + 23 * place, 43 - place / 2, 0x182C43);
        canvas.letter = static_cast<uint8_t>(letter);
        draw_board_glyph(canvas, letter, 75 + 23 * place, 41 - place / 2, 0xF8D799);
        canvas.letter = NO_LETTER;
    }
}

void draw_flourishes(SignCanvas& canvas) {
    constexpr uint32_t GOLD = 0xF9D690;
    draw_polyline(canvas,
                  {{102, 35}, {95, 34}, {94, 31}, {99, 29}, {105, 31}, {104, 33}, {110, 33}, {126, 30}, {142, 29}},
                  GOLD);
    draw_polyline(canvas, {{92, 76}, {108, 73}, {125, 71}, {139, 72}}, GOLD);
    plot_all(canvas, {{139, 72}, {140, 73}, {141, 73}, {142, 74}, {143, 75}, {144, 75}, {145, 76}, {144, 77},
                      {143, 77}, {142, 78}, {141, 78}, {140, 79}, {139, 78}, {138, 77}, {137, 77}, {136, 76}},
             GOLD);
}

// --- Blocks ---

SignSprite build_letter_block(int place) {
    const char32_t character = static_cast<char32_t>(TITLE[static_cast<size_t>(place)]);
    const uint32_t colour = BLOCK_COLOURS[place];
    const int x = 43 + 26 * place, y = 46 - 2 * place;
    SignCanvas canvas;
    draw_block(canvas, x, y, 24, 30);
    fill_sheared_box(canvas, x + 3, y + 3, 19, 25, x, 24, 0xFFEFBE, colour);
    draw_block_char(canvas, character, x + 5, y + 5, 3, x, 24, 3, colour);
    plot(canvas, x + 3, y + 3, 0xF9D690);
    return crop_sprite(canvas, x - 7, y - 10, 32, 41);
}

SignSprite build_blank_block() {
    SignCanvas canvas;
    draw_block(canvas, 16, 47, 24, 30);
    return crop_sprite(canvas, 9, 37, 32, 41);
}

SignSprite build_badge() {
    SignCanvas canvas;
    draw_block(canvas, 207, 75, 58, 23);
    int x = 213;
    for (const char32_t character : std::u32string_view(U"beta")) {
        draw_block_char(canvas, character, x, 78, 2, 207, 58, 5, 0x704027);
        x += 12;
    }
    return crop_sprite(canvas, 200, 63, 66, 36);
}

} // namespace

void build_plaza(SignCanvas& canvas) {
    pave_plaza(canvas);
    draw_house(canvas, 49, 39, 39, 32, 0xB37050, 0x536A77);
    draw_house(canvas, 112, 26, 33, 32, 0xD5AB71, 0xAF5436);
    draw_house(canvas, 171, 22, 38, 31, 0xE0B977, 0xB25C39);
    draw_house(canvas, 232, 22, 27, 28, 0xAFA78A, 0x606F6C);
    draw_tree(canvas, 278, 54);
    draw_tree(canvas, 38, 75);
    draw_sign_text(canvas, 47, 51, 4, SAND_LETTERS);
    fill_polygon(canvas, {{12, 87}, {36, 81}, {54, 91}, {30, 99}}, 0xE2C193, INK); // the logo stands on it
    draw_beta_board(canvas, 193, 82, BetaBoard::Dark);
    draw_lamp_post(canvas, 95, 94);
    draw_lamp_post(canvas, 267, 67);
    draw_box(canvas, 72, 93, 8, 6, 0xA46634); // crates
    draw_box(canvas, 81, 93, 5, 4, 0xE6B06C);
    draw_figure(canvas, 110, 91, 0x356870);
    draw_figure(canvas, 262, 61, 0x99432D);
    draw_figure(canvas, 275, 59, 0x427051);
    fill_polygon(canvas, {{145, 82}, {155, 80}, {160, 82}, {150, 85}}, 0xE2C193, INK);
}

void build_hillside(SignCanvas& canvas) {
    draw_hill(canvas);
    draw_tufts(canvas);
    draw_path(canvas);
    draw_sign_text(canvas, 56, 43, 3, SUNSET_LETTERS);
    fill_polygon(canvas, {{15, 83}, {37, 79}, {51, 88}, {29, 93}}, 0xE2C193, INK); // the logo stands on it
    draw_beta_board(canvas, 217, 79, BetaBoard::Light);
    draw_shrubs(canvas);
    draw_stepping_stones(canvas);
}

void build_signboard(SignCanvas& canvas) {
    draw_panel(canvas);
    for (const auto [x, y] : {SignPoint{16, 28}, {286, 28}, {16, 83}, {286, 83}}) draw_screw(canvas, x, y);
    draw_rules(canvas);
    draw_board_title(canvas);
    draw_flourishes(canvas);
    fill_polygon(canvas, {{206, 71}, {278, 66}, {272, 75}, {280, 84}, {207, 88}, {210, 81}}, 0xF9D690, INK);
    draw_beta_word(canvas, 218, 71, 0x182C43);
}

BlockSet build_blocks() {
    BlockSet blocks{{}, build_blank_block(), build_badge()};
    for (int place = 0; place < static_cast<int>(TITLE.size()); ++place) {
        blocks.letters.push_back(build_letter_block(place));
    }
    return blocks;
}

} // namespace title_sign
