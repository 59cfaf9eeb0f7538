#include "app/menus/title_sign.h"

#include "app/menus/title_sign_kit.h"
#include "engine/base/number.h"
#include "engine/base/result.h"
#include "engine/base/table.h"
#include "engine/render/colour.h"

#include <algorithm>
#include <cstdlib>

namespace title_sign {
namespace {

constexpr int LEFT = (FRAME_WIDTH - WIDTH) / 2;

// Each letter has its turn for three ticks, the first letter first. There are 32 ticks in a cycle.
struct Turn {
    size_t letter = 0; // may be none of the title's: the sign rests
    int tick = 0;      // 0 to 2
};

Turn turn_at(float seconds) {
    const uint32_t tick = num::to_u32(seconds * 8.0F) % 32;
    return {tick / 3, static_cast<int>(tick % 3)};
}

// --- A glint that runs over one letter after another ---

uint32_t lightened(uint32_t pixel, uint32_t eighths) {
    const auto channel = [eighths](uint32_t value) { return value + ((255 - value) * eighths >> 3); };
    return colour::pixel(channel(colour::red(pixel)), channel(colour::green(pixel)), channel(colour::blue(pixel)));
}

void draw_glint(Canvas& canvas, const SignLayer& layer, Turn turn, int top) {
    if (turn.tick == 0 || turn.letter >= layer.letters.size()) return;
    const SignLetter& letter = layer.letters[turn.letter];
    const int length = letter.last_diagonal - letter.first_diagonal;
    const int centre = letter.first_diagonal + length * (2 * turn.tick - 1) / 4;
    for (const uint32_t at : letter.pixels) {
        const int row = static_cast<int>(at) / WIDTH, column = static_cast<int>(at) % WIDTH;
        if (!inside_frame(LEFT + column, top + row)) continue;
        const int nearness = std::max(0, 9 - std::abs(column + row - centre));
        canvas.at(LEFT + column, top + row) = lightened(layer.pixels[at], static_cast<uint32_t>(1 + 6 * nearness / 9));
    }
}

template <void (*paint)(SignCanvas&)>
void draw_picture(Canvas& canvas, Turn turn, int top) {
    static const SignLayer& layer = *new SignLayer(build_layer(paint));
    blit_sprite(canvas, layer.pixels, WIDTH, LEFT, top);
    draw_glint(canvas, layer, turn, top);
}

// --- One letter block after another hops ---

void draw_blocks(Canvas& canvas, Turn turn, int top) {
    static const BlockSet& blocks = *new BlockSet(build_blocks());
    const auto draw_sprite = [&](const SignSprite& sprite, int lift) {
        blit_sprite(canvas, sprite.pixels, sprite.width, LEFT + sprite.x, top + sprite.y - lift);
    };
    constexpr int LIFTS[]{0, 2, 1};
    for (size_t i = blocks.letters.size(); i-- > 0;) { // each lies over its right neighbour
        draw_sprite(blocks.letters[i], i == turn.letter ? LIFTS[turn.tick] : 0);
    }
    draw_sprite(blocks.blank, 0);
    if (blocks.badge) draw_sprite(*blocks.badge, 0);
}

struct Style {
    void (*draw)(Canvas&, Turn, int top);
    LogoSlot slot; // y counts from the sign's top
};

constexpr auto STYLES = table_by_kind<SignStyle::Signboard, Style>({
    {SignStyle::Plaza, {draw_picture<build_plaza>, {40, 62, 41}}},
    {SignStyle::Blocks, {draw_blocks, {45, 49, 23}}},
    {SignStyle::Hillside, {draw_picture<build_hillside>, {40, 55, 43}}},
    {SignStyle::Signboard, {draw_picture<build_signboard>, {50, 32, 49}}},
});

} // namespace

LogoSlot draw(Canvas& canvas, SignStyle style, float seconds, int32_t top) {
    const Style& chosen = STYLES[static_cast<size_t>(style)];
    chosen.draw(canvas, turn_at(seconds), top);
    return {chosen.slot.x, top + chosen.slot.y, chosen.slot.size};
}

SignLayer build_layer(void (*paint)(SignCanvas&)) {
    SignCanvas canvas;
    paint(canvas);
    SignLayer layer;
    for (size_t at = 0; at < PIXELS; ++at) {
        if (canvas.letters[at] == NO_LETTER) continue;
        if (canvas.letters[at] >= TITLE.size()) stop_program("title sign: a pixel of no letter");
        SignLetter& letter = layer.letters[canvas.letters[at]];
        const auto diagonal = static_cast<int32_t>(at % WIDTH + at / WIDTH);
        letter.first_diagonal = letter.pixels.empty() ? diagonal : std::min(letter.first_diagonal, diagonal);
        letter.last_diagonal = std::max(letter.last_diagonal, diagonal);
        letter.pixels.push_back(static_cast<uint32_t>(at));
    }
    layer.pixels = std::move(canvas.pixels);
    return layer;
}

void blit_sprite(Canvas& canvas, std::span<const uint32_t> pixels, int width, int x, int y) {
    if (width <= 0) stop_program("title sign: a sprite without columns");
    const int height = static_cast<int>(pixels.size()) / width;
    const int first = std::max(0, -x), end = std::min(FRAME_WIDTH - x, width);
    for (int row = std::max(0, -y); row < std::min(FRAME_HEIGHT - y, height); ++row) {
        for (int column = first; column < end; ++column) {
            const uint32_t pixel = pixels[static_cast<size_t>(row * width + column)];
            if (pixel != 0) canvas.at(x + column, y + row) = pixel;
        }
    }
}

} // namespace title_sign
