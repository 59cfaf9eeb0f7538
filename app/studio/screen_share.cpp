#include "app/studio/screens.h"

#include "app/studio/actions.h"
#include "app/studio/reviews.h"
#include "app/studio/tones.h"
#include "engine/base/text.h"
#include "engine/render/colour.h"
#include "engine/ui/buttons.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"
#include "engine/ui/text_fit.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace studio {

namespace {

// --- Where the card can go ---

struct Destination {
    std::string_view label;
    int x;
    int y;
    uint32_t colour;
};
constexpr std::array<Destination, 2> DESTINATIONS = {{{"Link", 22, 209, ui::BLUE}, {"X", 120, 209, ui::INK}}};
constexpr std::array<Destination, 2> BRANDED = {{{"IG Story", 22, 228, 0xFF7634A4}, {"TikTok", 120, 228, 0xFF606224}}};

void draw_destination(Canvas& canvas, const Destination& destination) {
    const auto& [label, x, y, colour] = destination;
    constexpr int WIDTH = 94;
    ui::fill_rect(canvas, x, y, WIDTH, 16, colour);
    ui::draw_centred_text(canvas, x, WIDTH, y + 4, label, ui::WHITE);
}

void draw_destinations(Canvas& canvas) {
    for (const Destination& destination : DESTINATIONS) draw_destination(canvas, destination);
    const ui::OnPicture colours; // a brand's own stay the same in all themes
    for (const Destination& destination : BRANDED) draw_destination(canvas, destination);
}

// --- Choices ---

constexpr int COLUMN_X = 222;
constexpr int COLUMN_WIDTH = 116;

// Two styles use a look only for its colours, or not at all.
std::string_view row_name(const ShareChoices& choices, size_t row) {
    return row == 1 && choices.style > static_cast<uint32_t>(CardStyle::Clean) ? "Colour" : SHARE_ROWS[row];
}

std::string look_value(const ShareChoices& choices) {
    const CardLook& look = SHARE_LOOKS[choices.look % SHARE_LOOKS.size()];
    switch (CardStyle{choices.style}) {
    case CardStyle::Edge:
        return text::format("#{:02X}{:02X}{:02X}", colour::red(look.background), colour::green(look.background),
                            colour::blue(look.background));
    case CardStyle::Blend: return "Game colour";
    default: return std::string(look.name);
    }
}

std::array<std::string, SHARE_ROWS.size()> row_values(const ShareChoices& choices) {
    const auto entry = [](const auto& table, uint32_t choice) { return std::string(table[choice % table.size()]); };
    return {entry(SHARE_FRAMES, choices.style), look_value(choices), entry(SHARE_MOMENTS, choices.moment),
            entry(SHARE_TAGS, choices.tag), entry(SHARE_LOGOS, choices.logo)};
}

void draw_choices(const SharePost& post, Canvas& canvas) {
    const auto values = row_values(post.choices);
    int y = 46;
    for (size_t row = 0; row < values.size(); ++row) {
        const bool selected = row == post.post_row;
        ui::draw_row_button(canvas, COLUMN_X, y - 12, COLUMN_WIDTH, 23, selected);
        font::draw_text(canvas, COLUMN_X + 5, y - 10, row_name(post.choices, row),
                        selected ? ui::LIGHT_GREY : ui::GREY);
        font::draw_text(canvas, COLUMN_X + 5, y, text::format("< {} >", values[row]), selected ? ui::WHITE : ui::INK);
        y += 25;
    }
}

// --- What happened last, or the tag line ---

std::string information(const SharePost& post) {
    if (!post.notice.empty()) return post.notice;
    const auto tag = share_card::footer_lines(post.choices.tag % SHARE_TAGS.size(), post.play_code);
    return tag ? text::format("Tag: {}", *tag) : "";
}

void draw_information(const SharePost& post, Canvas& canvas) {
    constexpr std::array<std::string_view, 3> GOOD_NEWS = {"Saved", "Opening", "Sharing"};
    const bool good = std::ranges::any_of(GOOD_NEWS, [&](auto start) { return post.notice.starts_with(start); });
    const std::string message = information(post);
    std::vector<std::string> lines = text::wrap_to_width(text::split(message, ' '), COLUMN_WIDTH);
    lines.resize(std::min<size_t>(lines.size(), 6));
    int y = 162;
    for (const std::string& line : lines) {
        font::draw_text(canvas, COLUMN_X, y, line, good ? ui::BLUE : ui::GREY);
        y += 10;
    }
}

// --- Taking over what the post left ---

template <class T>
void move_all(std::vector<T>& from, std::vector<T>& to) {
    std::ranges::move(from, std::back_inserter(to));
    from.clear();
}

void take_over(StudioState& studio, SharePost& post) {
    StudioOutbox& outbox = studio.outbox;
    studio.sharing.choices = post.choices;
    move_all(post.outbox, outbox.files);
    move_all(post.share_requests, outbox.share_requests);
    move_all(post.text_shares, outbox.links);
    if (post.open_url) studio.sharing.open_url = std::exchange(post.open_url, std::nullopt);
}

void close_post(StudioState& studio) {
    if (const std::optional<SharePost> post = std::exchange(studio.sharing.post, std::nullopt)) {
        const std::string link = share_post::play_link(post->play_code);
        studio.notice = post->shared ? text::format("\"{}\" is shared · {}", post->title, link)
                                     : text::format("Card closed · {}", link);
    }
    studio.screen = studio.post_return_screen;
}

// The server counts a post once.
void count_share(const StudioState& studio, SharePost& post) {
    if (post.share_reported || post.play_code.empty()) return;
    post.share_reported = true;
    server::post_shared(studio.identity, post.play_code);
}

} // namespace

void draw_share_post(const StudioState& studio, Canvas& canvas) {
    if (!studio.sharing.post) return;
    const SharePost& post = *studio.sharing.post;
    ui::fill_rect(canvas, 21, 33, 194, 175, ui::LIGHT_GREY);
    const int width = static_cast<int>(post.post_frame_width);
    draw_picture(canvas, 22 + (192 - width) / 2, 34, width, post.post_frame);
    draw_destinations(canvas);
    draw_choices(post, canvas);
    draw_information(post, canvas);
    draw_hints(canvas, std::array<HintItem, 4>{{{U'A', "Pic"}, {U'X', "GIF"}, {U'Y', "Share"}, {U'B', "Done"}}});
    ui::draw_right_text(canvas, 337, 256, "< > change", ui::GREY);
}

void share_post_action(StudioState& studio, PostAction action, Synth& synth) {
    if (studio.sharing.post) take_over(studio, *studio.sharing.post);
    if (action == PostAction::Close) close_post(studio);
    if (action == PostAction::Share) {
        if (studio.sharing.post) count_share(studio, *studio.sharing.post);
        menu_sounds::play(synth, menu_sounds::CONFIRM);
    }
}

} // namespace studio
