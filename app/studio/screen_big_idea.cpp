// The plan of an idea that is too big for one request, and the player's choice of its parts.
#include "app/studio/screens.h"

#include "app/studio/actions.h"
#include "app/studio/tones.h"
#include "engine/base/text.h"
#include "engine/ui/buttons.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"
#include "engine/ui/text_fit.h"

#include <algorithm>
#include <ranges>

namespace studio {

namespace {

constexpr std::string_view TOO_BIG = "XL";

size_t chosen_count(const BigIdeaScreen& big_idea) {
    return static_cast<size_t>(std::ranges::count_if(big_idea.parts, &PlanChoice::chosen));
}

// What the chosen parts cost, with the plan itself.
float price(const BigIdeaScreen& big_idea) {
    float credits = 0;
    for (size_t row = 0; row < big_idea.parts.size(); ++row) {
        const PlanPart* part = plan_part(big_idea, row);
        if (part && big_idea.parts[row].chosen) credits += part->credits;
    }
    return credits + big_idea.offer->plan.plan_credits;
}

} // namespace

const PlanPart* plan_part(const BigIdeaScreen& big_idea, size_t row) {
    if (!big_idea.offer || row >= big_idea.parts.size()) return nullptr;
    const std::vector<PlanPart>& parts = big_idea.offer->plan.parts;
    const uint32_t number = big_idea.parts[row].number;
    return number == 0 || number > parts.size() ? nullptr : &parts[number - 1];
}

void make_big_idea_parts(StudioState& studio, Synth& synth) {
    BigIdeaScreen& big_idea = studio.big_idea;
    if (!big_idea.offer) return;
    const PlanPart* first = nullptr;
    for (size_t row = 0; row < big_idea.parts.size(); ++row) {
        if (!big_idea.parts[row].chosen) continue;
        const PlanPart* part = plan_part(big_idea, row);
        if (!part || part->size == TOO_BIG) {
            studio.notice = "A chosen part is too big for one go: rework it (X)";
            return;
        }
        if (!first) first = part;
    }
    if (!first) {
        studio.notice = "Pick at least one part (A)";
        return;
    }
    const float credits = price(big_idea);
    if (credits > studio.ai_config.credits) {
        refuse(studio, synth, text::format("These parts need about {} credits and you have {}. Pick fewer or top up",
                                           credits, studio.ai_config.credits));
        return;
    }
    const size_t count = chosen_count(big_idea);
    request_creation(studio, count == 1 ? first->title
                                        : text::format("{} parts, starting with: {}", count, first->title));
    studio.idea.kind = CreationKind::Game;
    big_idea.offer.reset();
    menu_sounds::play(synth, MAKE_TONE);
}

// --- Picture ---

namespace {

constexpr int VISIBLE_PARTS = 6;
constexpr int PART_HEIGHT = 15;

std::string plan_headline(const JobPlan& plan) {
    if (plan.too_big_for_one_go) return "Too much for one go, so here it is in parts.";
    if (plan.one_shot_credits) {
        return text::format("All at once needs about {} credits; you have {}.", *plan.one_shot_credits, plan.balance);
    }
    return text::format("You have {} credits. Make it in parts:", plan.balance);
}

void draw_part(const BigIdeaScreen& big_idea, Canvas& canvas, int y, size_t row) {
    const PlanPart* part = plan_part(big_idea, row);
    if (!part) return;
    const bool marked = row == big_idea.cursor;
    const bool too_big = part->size == TOO_BIG;
    ui::draw_row_button(canvas, 22, y - 3, 316, 13, marked);

    const std::string cost = too_big ? "too big" : text::format("~{} cr", part->credits);
    ui::draw_right_text(canvas, 333, y, cost, too_big ? ui::RED : marked ? ui::LIGHT_GREY : ui::GREY);
    const std::string label = text::format("{} {}. {}", big_idea.parts[row].chosen ? "[x]" : "[ ]", row + 1,
                                           part->title);
    font::draw_text(canvas, 27, y, text::fit_width(label, 300 - font::text_width(cost)),
                    marked ? ui::WHITE : ui::INK);
}

void draw_make_row(const BigIdeaScreen& big_idea, Canvas& canvas, int y) {
    const bool marked = big_idea.cursor == big_idea.parts.size();
    const size_t count = chosen_count(big_idea);
    const std::string label = text::format("▸ Make {} part{} · about {} credits", count, count == 1 ? "" : "s",
                                           price(big_idea));
    ui::draw_row_button(canvas, 22, y, 316, 13, marked);
    ui::draw_bold_text(canvas, 27, y + 3, text::fit_width(label, 306), marked ? ui::WHITE : ui::BLUE);
}

void draw_part_detail(const BigIdeaScreen& big_idea, Canvas& canvas, int y) {
    const PlanPart* part = plan_part(big_idea, big_idea.cursor);
    const std::string_view detail =
        part ? std::string_view(part->ask)
             : "Parts are made one after another on the same game, and each one is saved as it's done.";
    for (const std::string& line : text::wrap_words(detail, 56) | std::views::take(3)) {
        font::draw_text(canvas, 24, y, line, ui::GREY);
        y += 10;
    }
}

} // namespace

void draw_big_idea(const StudioState& studio, Canvas& canvas) {
    const BigIdeaScreen& big_idea = studio.big_idea;
    if (!big_idea.offer) return;
    const JobPlan& plan = big_idea.offer->plan;
    ui::draw_bold_text(canvas, 24, 36, text::ellipsize(plan_headline(plan), 56), ui::INK);
    font::draw_text(canvas, 24, 47, text::ellipsize(plan.why, 58), ui::GREY);

    const auto count = static_cast<int>(big_idea.parts.size());
    const int shown = std::min(count, VISIBLE_PARTS);
    const int last_shown = std::min(static_cast<int>(big_idea.cursor), count - 1);
    const int first = std::max(last_shown - (VISIBLE_PARTS - 1), 0);
    for (int i = 0; i < shown; ++i) draw_part(big_idea, canvas, 61 + PART_HEIGHT * i, static_cast<size_t>(first + i));
    const int below = 61 + PART_HEIGHT * shown;
    draw_make_row(big_idea, canvas, below);
    draw_part_detail(big_idea, canvas, below + 20);

    const std::string_view message = big_idea.check_request.pending() ? std::string_view("Checking the changed part..")
                                                                      : studio.notice;
    font::draw_text(canvas, 24, 244, text::ellipsize(message, 50), ui::BLUE);
    draw_hints(canvas, {{{U'A', "Pick"}, {U'X', "Rework"}, {U'Y', "Make"}, {U'B', "Drop"}}});
    ui::draw_right_text(canvas, 337, 256, "◂ ▸ move", ui::GREY);
}

} // namespace studio
