// One game of the Online Library: how it is rated, how it runs here, and what players say about it.
#include "app/studio/screens.h"
#include "engine/base/text.h"
#include "engine/ui/buttons.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"
#include "engine/ui/text_fit.h"

#include <algorithm>
#include <array>

namespace studio {

namespace {

std::string_view engine_name(std::string_view id) {
    const auto found = std::ranges::find(ENGINE_CHOICES, id, &EngineChoice::id);
    return found == ENGINE_CHOICES.end() ? ENGINE_CHOICES.front().name : found->name;
}

std::string_view device_name(std::string_view device_class) {
    if (device_class == "web") return "the web";
    if (device_class == "android") return "Android";
    if (device_class == "miyoo-mini") return "Miyoo Mini";
    if (device_class == "miyoo-mini-plus") return "Miyoo Mini Plus";
    return "this computer";
}

std::string_view plural(uint32_t count) { return count == 1 ? "" : "s"; }

uint32_t star_colour(int star, uint8_t rating) { return star <= rating ? STAR_GOLD : ui::LIGHT_GREY; }

// --- The game ---

std::string rating_line(const CartSummary& game) {
    if (game.rating_count == 0) return text::format("No ratings yet · {} plays", game.downloads);
    return text::format("Rating: {:.1}/5 ({} review{}) · {} plays", game.rating_avg, game.rating_count,
                        plural(game.rating_count), game.downloads);
}

void draw_speed(Canvas& canvas, const CartSummary& game, std::string_view device) {
    const std::optional<SpeedBadge> badge = speed_badge(game.verdict);
    const std::string line = badge ? text::format("{} on {} · {:.0} ms · {} device{}", badge->label, device,
                                                  game.p95_ms, game.devices, plural(game.devices))
                                   : text::format("Not measured on {} yet", device);
    font::draw_text(canvas, 26, 56, text::ellipsize(line, 56), badge ? badge->colour : ui::GREY);
}

void draw_game(const StudioState& studio, Canvas& canvas, const CartSummary& game) {
    constexpr int LEFT = 26, RIGHT = 335, GAP = 8;
    const std::string maker = text::format("{} · by {}", engine_name(game.engine), text::ellipsize(game.author, 14));
    const int room = RIGHT - LEFT - GAP - font::text_width(maker);
    ui::draw_bold_text(canvas, LEFT, 36, text::fit_width(text::ellipsize(game.title, 28), room), ui::INK);
    ui::draw_right_text(canvas, RIGHT, 36, maker, ui::BLUE);
    font::draw_text(canvas, 26, 46, rating_line(game), ui::GREY);
    draw_speed(canvas, game, device_name(studio.device_profile.device_class));
}

// --- What the player can do ---

void draw_word_button(Canvas& canvas, int x, int y, std::string_view button, std::string_view label) {
    const int width = ui::draw_button_word(canvas, x, y, button);
    font::draw_text(canvas, x + width + 2, y, label, ui::WHITE);
}

void draw_rating_row(Canvas& canvas, uint8_t rating) {
    font::draw_text(canvas, 26, 69, "Rate:", ui::INK);
    for (int star = 1; star <= 5; ++star) {
        ui::draw_bold_text(canvas, 53 + 15 * star, 68, "★", star_colour(star, rating));
    }
    ui::fill_rect(canvas, 152, 66, 74, 14, ui::INK);
    draw_word_button(canvas, 157, 69, "R1", "Rate");
    ui::fill_rect(canvas, 232, 66, 104, 14, ui::BLUE);
    ui::draw_button_glyph(canvas, 242, 68, U'X');
    font::draw_text(canvas, 255, 69, "Comment", ui::WHITE);
}

void draw_share_row(Canvas& canvas, bool builtin) {
    ui::fill_rect(canvas, 22, 83, 98, 13, ui::BLUE);
    draw_word_button(canvas, 27, 86, "L1", "Share link");
    if (builtin) return;
    ui::fill_rect(canvas, 126, 83, 78, 14, ui::INK);
    ui::draw_centred_text(canvas, 126, 78, 86, "GIF card", ui::WHITE);
}

// --- Reviews ---

void draw_review(Canvas& canvas, int y, const Review& review) {
    ui::fill_rect(canvas, 22, y, 316, 27, ui::WHITE);
    ui::draw_rect_outline(canvas, 22, y, 316, 27, ui::LIGHT_GREY);
    font::draw_text(canvas, 27, y + 3, text::ellipsize(review.author, 20), ui::BLUE);
    for (int star = 1; star <= 5; ++star) {
        font::draw_text(canvas, 289 + 7 * star, y + 3, "★", star_colour(star, review.rating));
    }
    const std::string comment = text::fit_width(review.comment, 306);
    font::draw_text(canvas, 27, y + 14, comment.empty() ? "(Rated without comment)" : comment, ui::INK);
}

void draw_review_list(const StudioState& studio, Canvas& canvas, int top) {
    const GameReviews& reviews = studio.reviews;
    ui::fill_rect(canvas, 22, top, 316, 1, ui::LIGHT_GREY);
    ui::draw_bold_text(canvas, 26, top + 5, "COMMENTS & REVIEWS", ui::INK);
    if (reviews.list.empty()) {
        const std::string_view none = reviews.failed ? "Couldn't load the reviews" : "No reviews yet. Be the first!";
        font::draw_text(canvas, 26, top + 23, studio.status.empty() ? none : studio.status, ui::GREY);
        return;
    }
    const size_t first = std::min<size_t>(reviews.scroll, reviews.list.size());
    const size_t count = std::min<size_t>(reviews.list.size() - first, studio.creation_enabled() ? 3 : 4);
    int y = top + 19;
    for (const Review& review : std::span(reviews.list).subspan(first, count)) {
        draw_review(canvas, y, review);
        y += 30;
    }
}

} // namespace

void draw_reviews(const StudioState& studio, Canvas& canvas) {
    if (!studio.reviews.game) {
        font::draw_text(canvas, 28, 46, "No game selected.", ui::GREY);
        return;
    }
    const CartSummary& game = *studio.reviews.game;
    draw_game(studio, canvas, game);
    draw_rating_row(canvas, studio.reviews.rating);
    if (studio.creation_enabled()) draw_share_row(canvas, !game.builtin.empty());
    draw_review_list(studio, canvas, studio.creation_enabled() ? 101 : 86);

    const bool progress = !studio.reviews.list.empty() && !studio.status.empty();
    font::draw_text(canvas, 24, 244, text::ellipsize(progress ? studio.status : studio.notice, 52), ui::BLUE);
    draw_hints(canvas, {{{U'A', "Play"}, {U'X', "Comment"}, {U'B', "Back"}}});
}

} // namespace studio
