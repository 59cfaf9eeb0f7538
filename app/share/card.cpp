#include "app/share/card.h"

#include "app/export/border.h"
#include "app/export/gif.h"
#include "app/share/logo.h"
#include "app/share/post.h"
#include "app/share/site.h"
#include "engine/base/text.h"
#include "engine/codec/png_enc.h"
#include "engine/record/fields.h"
#include "engine/render/colour.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"

#include <algorithm>
#include <span>
#include <utility>

namespace share_card {

namespace {

// Texts can only be drawn into a Canvas. They go into one filled with this colour, which none of them has, and what
// differs from it is copied onto the card.
constexpr uint32_t TEXT_KEY = 0x00FE01FD;

struct Card {
    int width;
    int height;
    std::vector<uint32_t> pixels;

    uint32_t* row(int y) { return pixels.data() + static_cast<ptrdiff_t>(y) * width; }
};

struct CardText {
    std::string_view title;
    std::string byline; // may be empty
    std::optional<std::string> tag;
};

struct TextColours {
    uint32_t title;
    uint32_t byline;
    uint32_t tag;
};

// --- Pieces ---

// Must lie on the card.
void fill(Card& card, int x, int y, int width, int height, uint32_t colour) {
    for (int row = y; row < y + height; ++row) std::fill_n(card.row(row) + x, width, colour);
}

void put_frame(Card& card, const Canvas& frame, int x, int y) {
    for (int row = 0; row < FRAME_HEIGHT; ++row) std::copy_n(&frame.at(0, row), FRAME_WIDTH, card.row(y + row) + x);
}

// The canvas's first rows, without the pixels of the key and cut at the card's edges.
void put_drawing(Card& card, const Canvas& drawing, uint32_t key, int x, int y, int rows) {
    const int columns = std::min(card.width - x, FRAME_WIDTH);
    for (int row = 0; row < std::min(rows, card.height - y); ++row) {
        for (int column = 0; column < columns; ++column) {
            const uint32_t pixel = drawing.at(column, row);
            if (pixel != key) card.row(y + row)[x + column] = pixel;
        }
    }
}

void put_logo(Card& card, int x, int y, uint32_t variant) {
    constexpr uint32_t SIZE = 24;
    Canvas drawing;
    logo::draw(drawing, 0, 0, 0, SIZE, variant);
    put_drawing(card, drawing, 0, x, y, SIZE);
}

void draw_bold(Canvas& canvas, int x, int y, std::string_view text, uint32_t colour) {
    font::draw_text(canvas, x, y, text, colour);
    font::draw_text(canvas, x + 1, y, text, colour);
}

// As many characters as fit into the width.
std::string_view cut_to(std::string_view text, int width) {
    return text::first_chars(text, static_cast<size_t>(std::max(width, 0) / 6));
}

// What a text takes up together with the gap behind it.
int text_room(std::string_view text) { return font::text_width(text) + 8; }

// A large title, and below it the byline at the left and the tag line at the right.
Canvas draw_text_strip(const CardText& text, const CardLook& look) {
    Canvas strip(TEXT_KEY);
    font::draw_text(strip, 0, 2, text::first_chars(text.title, 24), look.title, std::nullopt, 2);
    const int tag_x = FRAME_WIDTH - (text.tag ? font::text_width(*text.tag) : 0);
    font::draw_text(strip, 0, 24, cut_to(text.byline, tag_x - 8), look.byline);
    if (text.tag) font::draw_text(strip, tag_x, 24, *text.tag, look.tag);
    return strip;
}

// The logo, the title with the byline behind it, and the tag line below them.
void put_footer(Card& card, int x, int y, int width, const CardText& text, const TextColours& colours, uint32_t logo) {
    if (logo < logo::VARIANTS) {
        constexpr int LOGO_ROOM = 28;
        put_logo(card, x, y - 1, logo);
        x += LOGO_ROOM;
        width -= LOGO_ROOM;
    }
    Canvas drawing(TEXT_KEY);
    const std::string_view title = text::first_chars(text.title, 40);
    const int byline_x = text_room(title);
    draw_bold(drawing, 0, 3, title, colours.title);
    font::draw_text(drawing, byline_x, 3, cut_to(text.byline, width - byline_x), colours.byline);
    if (text.tag) font::draw_text(drawing, 0, 16, *text.tag, colours.tag);
    put_drawing(card, drawing, TEXT_KEY, x, y, 26);
}

// --- Styles. The card comes filled with the look's background ---

struct Content {
    const Canvas& frame;
    CardText text;
    CardLook look;
    uint32_t logo;
};

void draw_paper(Card& card, const Content& content) {
    fill(card, 10, 10, 366, 286, content.look.accent); // a shadow at the right and below
    fill(card, 10, 10, 364, 284, content.look.ink);
    put_frame(card, content.frame, 12, 12);
    put_drawing(card, draw_text_strip(content.text, content.look), TEXT_KEY, 12, 300, 34);
}

void draw_handheld(Card& card, const Content& content) {
    const auto& [frame, text, look, logo] = content;
    // The body, with a rim and rounded corners
    fill(card, 0, 0, card.width, card.height, look.accent);
    fill(card, 4, 2, card.width - 8, card.height - 4, look.background);
    fill(card, 2, 4, card.width - 4, card.height - 8, look.background);
    fill(card, 6, 6, 372, 292, look.ink);
    put_frame(card, frame, 12, 12);

    // The direction pad and two buttons
    fill(card, 22, 319, 22, 7, look.ink);
    fill(card, 30, 311, 7, 22, look.ink);
    const auto button = [&](int x, int y) {
        fill(card, x - 4, y - 2, 9, 5, look.ink);
        fill(card, x - 2, y - 4, 5, 9, look.ink);
        fill(card, x - 3, y - 3, 7, 7, look.ink);
    };
    button(354, 317);
    button(340, 326);

    Canvas drawing(TEXT_KEY);
    const std::string_view title = text::first_chars(text.title, 30);
    draw_bold(drawing, ui::centred(0, FRAME_WIDTH, title), 0, title, look.title);
    ui::draw_centred_text(drawing, 0, FRAME_WIDTH, 11, text::first_chars(text.byline, 36), look.byline);
    if (text.tag) ui::draw_centred_text(drawing, 0, FRAME_WIDTH, 22, *text.tag, look.tag);
    put_drawing(card, drawing, TEXT_KEY, 12, 307, 32);
}

void draw_film(Card& card, const Content& content) {
    fill(card, 0, 0, card.width, 310, content.look.ink);
    put_frame(card, content.frame, 12, 16);
    for (int x = 6; x < card.width - 8; x += 16) {
        fill(card, x, 6, 8, 6, content.look.background);
        fill(card, x, 300, 8, 6, content.look.background);
    }
    put_drawing(card, draw_text_strip(content.text, content.look), TEXT_KEY, 12, 313, 34);
}

// Only the frame, with two labels over its lower corners.
void draw_clean(Card& card, const Content& content) {
    const auto& [frame, text, look, logo] = content;
    constexpr int Y = 263, HEIGHT = 13;
    put_frame(card, frame, 0, 0);

    const int tag_room = text.tag ? text_room(*text.tag) : 0;
    std::string label(text::first_chars(text.title, 28));
    if (!text.byline.empty()) label += " · " + text.byline;
    label.resize(cut_to(label, 331 - tag_room).size());

    Canvas drawing(TEXT_KEY);
    fill(card, 4, Y, std::min(text_room(label) + 4, card.width) - 4, HEIGHT, look.background);
    font::draw_text(drawing, 8, 3, label, look.title);
    if (text.tag) {
        const int left = std::max(card.width - 4 - tag_room, 0);
        fill(card, left, Y, card.width - 4 - left, HEIGHT, look.background);
        font::draw_text(drawing, card.width - tag_room, 3, *text.tag, look.tag);
    }
    put_drawing(card, drawing, TEXT_KEY, 0, Y, 14);
}

void draw_edge(Card& card, const Content& content) {
    const CardLook& look = content.look;
    put_frame(card, content.frame, 0, 0);
    put_footer(card, 6, 284, 348, content.text, {look.title, look.byline, look.tag}, content.logo);
}

// The card takes the colour of the game's border.
void draw_blend(Card& card, const Content& content) {
    const uint32_t border = wallpaper::border_colour(content.frame);
    const uint32_t light = 30 * colour::red(border) + 59 * colour::green(border) + 11 * colour::blue(border);
    const bool dark = light < 12900;
    const uint32_t title = dark ? 0xFFECF4F6 : 0xFF2A2622, second = dark ? 0xFFC8C2BE : 0xFF605A54;
    fill(card, 0, 0, card.width, card.height, border);
    put_frame(card, content.frame, 12, 12);
    put_footer(card, 12, 296, 360, content.text, {title, second, second}, content.logo);
}

constexpr auto STYLES = table_by_kind<CardStyle::Blend, void (*)(Card&, const Content&)>({
    {CardStyle::Paper, draw_paper}, {CardStyle::Handheld, draw_handheld}, {CardStyle::Film, draw_film},
    {CardStyle::Clean, draw_clean}, {CardStyle::Edge, draw_edge}, {CardStyle::Blend, draw_blend},
});

// --- Files ---

std::vector<uint32_t> render_for(const SharePost& post, const Canvas& frame) {
    return render(frame, post.choices, post.title, post.author, post.play_code);
}

// Every pixel becomes a square.
std::vector<uint32_t> enlarged(std::span<const uint32_t> pixels, size_t width, size_t scale) {
    std::vector<uint32_t> out;
    out.reserve(pixels.size() * scale * scale);
    for (; !pixels.empty(); pixels = pixels.subspan(width)) {
        for (size_t row = 0; row < scale; ++row) {
            for (const uint32_t pixel : pixels.first(width)) out.insert(out.end(), scale, pixel);
        }
    }
    return out;
}

void queue_file(SharePost& post, std::string_view type, std::string bytes) {
    const std::string style = text::lower(SHARE_FRAMES[post.choices.style % SHARE_FRAMES.size()]);
    std::string name = text::format("Keplow-{}-{}.{}", cart::slug(post.title), style, type);
    post.notice = text::format("Saved {}", name);
    post.outbox.push_back({std::move(name), std::move(bytes), text::format("image/{}", type)});
}

} // namespace

std::vector<uint32_t> render(const Canvas& frame, const ShareChoices& choices, std::string_view title,
                             std::string_view author, std::string_view play_code) {
    const ui::OnPicture colours; // the looks stay the same in dark themes
    const uint32_t style = choices.style % SHARE_FRAMES.size();
    const CardLook& look = SHARE_LOOKS[choices.look % SHARE_LOOKS.size()];
    const auto [width, height] = SIZES[style];
    Card card{static_cast<int>(width), static_cast<int>(height), std::vector(size_t{width} * height, look.background)};

    const CardText text{title, byline(author), footer_lines(choices.tag % SHARE_TAGS.size(), play_code)};
    STYLES[style](card, {frame, text, look, static_cast<uint32_t>(choices.logo % SHARE_LOGOS.size())});
    return std::move(card.pixels);
}

std::string byline(std::string_view author) {
    author = text::trim(author);
    return author.empty() ? "" : text::format("by {}", author);
}

std::optional<std::string> footer_lines(uint32_t tag, std::string_view play_code) {
    switch (tag) {
    case 0: return text::format("Remix · Create your own {} (beta)", SOCIAL_HANDLE);
    case 1: return text::format("Made with {} (beta)", SITE_HOST);
    case 2:
        if (play_code.empty()) return text::format("Play it · {} (beta)", SITE_HOST);
        return text::format("Play it · {}/play/{}", SITE_HOST, play_code);
    case 3: return text::format("Remix it · {} (beta)", SITE_HOST);
    default: return std::nullopt;
    }
}

void save_png(SharePost& post) {
    constexpr uint32_t SCALE = 3;
    const std::vector<uint32_t> card = render_for(post, post.frames[post.choices.moment % post.frames.size()]);
    const auto [width, height] = SIZES[post.choices.style % SIZES.size()];
    const std::vector<uint32_t> picture = enlarged(card, width, SCALE);
    queue_file(post, "png", png::encode_truecolor(SCALE * width, SCALE * height, picture, false));
}

bool save_gif(SharePost& post) {
    // Three seconds from the chosen moment, with 15 pictures a second
    std::array<uint32_t, 45> steps;
    for (uint32_t i = 0; i < steps.size(); ++i) {
        steps[i] = share_post::PREVIEW_STEPS[post.choices.moment % share_post::PREVIEW_STEPS.size()] + 4 * i;
    }
    const Result<std::vector<Canvas>> frames = share_post::render_preview_frames(post.cart, steps);
    if (!frames) {
        post.notice = frames.error();
        return false;
    }
    std::vector<std::vector<uint32_t>> cards;
    for (const Canvas& frame : *frames) cards.push_back(render_for(post, frame));
    const auto [width, height] = SIZES[post.choices.style % SIZES.size()];
    queue_file(post, "gif", wallpaper::encode_gif(cards, width, height, 2, 7));
    return true;
}

} // namespace share_card
