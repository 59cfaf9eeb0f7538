#include "app/studio/screen_frame.h"

#include "app/studio/actions.h"
#include "app/studio/editor/editor.h"
#include "app/studio/keyboard.h"
#include "app/studio/screens.h"
#include "engine/base/number.h"
#include "engine/base/text.h"
#include "engine/ui/buttons.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"
#include "engine/ui/text_fit.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <ranges>

namespace studio {
namespace {

// --- Screens ---

struct ScreenLook {
    StudioScreen screen;
    std::string_view title; // some have others as well
    ScreenBody draw;
};

constexpr std::string_view STUDIO_TITLE = "Create & Remix (beta)";

constexpr std::array<ScreenLook, 18> SCREEN_LOOKS = {{
    {StudioScreen::Home, STUDIO_TITLE, draw_home},
    {StudioScreen::NewCreation, "NEW GAME", draw_wizard},
    {StudioScreen::Genres, "SELECT GENRES", draw_genres},
    {StudioScreen::Account, "ACCOUNT & CREDITS", draw_account},
    {StudioScreen::SignIn, "SIGN IN", draw_sign_in},
    {StudioScreen::Creations, "YOUR CREATIONS", draw_creations},
    {StudioScreen::OnlineLibrary, "ONLINE LIBRARY", draw_library},
    {StudioScreen::GameReviews, "GAME REVIEWS", draw_reviews},
    {StudioScreen::Working, STUDIO_TITLE, draw_working},
    {StudioScreen::Done, STUDIO_TITLE, draw_outcome},
    {StudioScreen::Failed, STUDIO_TITLE, draw_outcome},
    {StudioScreen::Editor, "", editor::draw_editor},
    {StudioScreen::BigIdea, "BIG IDEA · MAKE IT IN PARTS", draw_big_idea},
    {StudioScreen::PairHandheld, "PAIR A HANDHELD", draw_pair_handheld},
    {StudioScreen::PairThisHandheld, "PAIR THIS HANDHELD", draw_pair_this_handheld},
    {StudioScreen::SharePost, "SHARE POST", draw_share_post},
    {StudioScreen::CreditShop, "CREDIT SHOP", draw_credit_shop},
    {StudioScreen::DeleteAccount, "DELETE ACCOUNT", draw_delete_account},
}};

std::string idea_title(const StudioState& studio) {
    if (studio.idea.change_target) {
        return text::format("{} · {}", studio.idea.is_remix ? "REMIX" : "CHANGE",
                            text::ellipsize(text::upper(studio.idea.change_target->title), 20));
    }
    if (studio.idea.kind == CreationKind::Theme) return studio.zumlet_dir.empty() ? "NEW THEME" : "NEW ZUMLET";
    return text::format("{} · {}", studio.idea.kind == CreationKind::Zumlet ? "NEW ZUMLET" : "NEW GAME",
                        ENGINE_CHOICES[studio.wizard.engine].title);
}

std::string keyboard_title(const StudioState& studio, TextField field) {
    if (field == TextField::Idea) return idea_title(studio);
    if (field == TextField::EditorText && notes_a_change(studio)) return "EDITOR · NOTE A CHANGE FOR AI";
    return std::string(KEYBOARD_FIELDS[static_cast<size_t>(field)].title);
}

std::string screen_title(const StudioState& studio, const ScreenLook& look) {
    if (look.screen == StudioScreen::NewCreation && studio.idea.kind == CreationKind::Zumlet) return "NEW ZUMLET";
    if (look.screen == StudioScreen::SignIn && studio.form.sign_up) return "SIGN UP";
    if (look.screen == StudioScreen::Editor) return editor::screen_title(studio);
    return std::string(look.title);
}

// --- Header ---

constexpr int HEADER_Y = 18;
constexpr int HEADER_RIGHT = 336;
constexpr int COIN_STEP = 12; // from the coin to the balance

void draw_title(Canvas& canvas, std::string_view title) {
    ui::draw_bold_text(canvas, 24, HEADER_Y, title, ui::INK);
}

// Returns the coin's left edge.
int draw_balance(Canvas& canvas, float credits) {
    const std::string balance = text::number(credits);
    const int x = HEADER_RIGHT - font::text_width(balance);
    draw_coin(canvas, x - COIN_STEP, HEADER_Y - 1);
    ui::draw_bold_text(canvas, x, HEADER_Y, balance, GOLD);
    return x - COIN_STEP;
}

// What is being made, with four dots that circle beside it.
void draw_busy(Canvas& canvas, int right, uint32_t jobs, float clock) {
    const std::string label = jobs == 1 ? "Making 1 game" : text::format("Making {} games", jobs);
    const int x = right - font::text_width(label);
    font::draw_text(canvas, x - 10, HEADER_Y, label, ui::BLUE);
    constexpr std::array<float, 4> PHASES = {0, 1.571F, 3.142F, 4.713F};
    for (size_t i = 0; i < PHASES.size(); ++i) {
        const float angle = 5 * clock + PHASES[i];
        ui::fill_rect(canvas, x - 18 + num::to_i32(4 * std::cos(angle)), 21 + num::to_i32(3 * std::sin(angle)), 2, 2,
                      i == 0 ? ui::RED : ui::GREY);
    }
}

void draw_header(const StudioState& studio, Canvas& canvas, std::string_view title) {
    draw_title(canvas, title);
    if (studio.creation_enabled()) {
        const int coin_x = draw_balance(canvas, studio.ai_config.credits);
        const uint32_t jobs = active_jobs(studio);
        if (jobs != 0 && studio.screen != StudioScreen::Working) draw_busy(canvas, coin_x, jobs, studio.clock);
    }
    ui::fill_rect(canvas, 22, 30, 316, 1, ui::LIGHT_GREY);
}

// --- Coin ---

constexpr std::array<std::string_view, 9> COIN = {
    "  RRRRR  ",
    " RGGSSGR ",
    "RGGSGGGDR",
    "RGGGDGGDR",
    "RGGGDGGDR",
    "RGGGDGGDR",
    "RGGGGGDDR",
    " RGGDDDR ",
    "  RRRRR  ",
};

constexpr uint32_t coin_colour(char letter) {
    switch (letter) {
    case 'R': return 0xFF0E568A; // rim
    case 'G': return 0xFF30C2F4; // gold
    case 'S': return 0xFFA8F0FF; // shine
    default: return 0xFF168ECC;  // shade
    }
}

} // namespace

// --- Rows ---

std::vector<RowSlot> row_layout(int start_y, std::span<const StudioRow> rows, std::optional<RowGap> gap) {
    std::vector<RowSlot> slots;
    int y = start_y;
    for (size_t i = 0; i < rows.size(); ++i) {
        slots.push_back({y, rows[i].detail.empty() ? 20 : 26});
        y += slots.back().height;
        if (gap && gap->after == i) y += gap->height;
    }
    return slots;
}

void draw_rows(Canvas& canvas, std::span<const StudioRow> rows, std::span<const RowSlot> slots, uint32_t selected) {
    for (size_t i = 0; i < std::min(rows.size(), slots.size()); ++i) {
        const auto& [title, detail] = rows[i];
        const auto [y, height] = slots[i];
        const bool marked = i == selected;
        ui::draw_row_button(canvas, 22, y - 2, 316, height - 4, marked);
        const std::string label = text::fit_width((marked ? "▸ " : "  ") + title, 304);
        font::draw_text(canvas, 28, detail.empty() ? y + 3 : y + 1, label, marked ? ui::WHITE : ui::INK);
        if (detail.empty()) continue;
        font::draw_text(canvas, 40, y + 11, text::fit_width(detail, 292), marked ? ui::LIGHT_GREY : ui::GREY);
    }
}

// --- Hints and marks ---

void draw_hints(Canvas& canvas, std::span<const HintItem> items) {
    int x = 24;
    for (const HintItem& item : items) {
        const bool sideways = item.button == HintItem::SIDEWAYS;
        if (sideways) {
            font::draw_text(canvas, x, 256, "◂ ▸", ui::INK);
        } else {
            ui::draw_button_glyph(canvas, x, 255, item.button);
        }
        x += sideways ? 20 : 13;
        font::draw_text(canvas, x, 256, item.label, ui::GREY);
        x += font::text_width(item.label) + 10;
    }
}

void draw_message(Canvas& canvas, int y, std::string_view message, size_t max_lines, uint32_t colour) {
    for (const std::string& line : text::wrap_words(message, 54) | std::views::take(max_lines)) {
        font::draw_text(canvas, 24, y, line, colour);
        y += 10;
    }
}

void draw_coin(Canvas& canvas, int x, int y) {
    for (int row = 0; row < 9; ++row) {
        for (int column = 0; column < 9; ++column) {
            const char letter = COIN[static_cast<size_t>(row)][static_cast<size_t>(column)];
            if (letter == ' ' || !inside_frame(x + column, y + row)) continue;
            canvas.at(x + column, y + row) = coin_colour(letter);
        }
    }
}

void draw_owned_mark(Canvas& canvas, const std::unordered_set<std::string>& ids, const std::string& id, int x, int y,
                     bool highlighted) {
    if (!ids.contains(id)) return;
    constexpr std::array<int, 8> HEIGHTS = {3, 4, 5, 4, 3, 2, 1, 0};
    for (int i = 0; i < 8; ++i) {
        ui::fill_rect(canvas, x + i, y + HEIGHTS[static_cast<size_t>(i)], 2, 2, highlighted ? ui::YELLOW : GREEN);
    }
}

void draw_picture(Canvas& canvas, int x, int y, int width, std::span<const uint32_t> pixels) {
    if (width <= 0) return;
    const int height = static_cast<int>(pixels.size() / static_cast<size_t>(width));
    ui::blit_stretched(canvas, x, y, width, height, pixels, width, height);
}

std::optional<SpeedBadge> speed_badge(std::string_view verdict) {
    if (verdict == "ok") return SpeedBadge{"Runs OK", ORANGE};
    if (verdict == "slow") return SpeedBadge{"Runs slow", ui::RED};
    if (verdict == "smooth") return SpeedBadge{"Runs smooth", ui::green_on_panel(LEAF_GREEN)};
    return std::nullopt;
}

} // namespace studio

void StudioState::draw(Canvas& canvas) const {
    ui::tint_frame(canvas);
    ui::draw_panel(canvas, 14, 10, 332, 260, 3, 2, ui::PANEL);
    if (const std::optional<TextField> field = keyboard_field(screen)) {
        studio::draw_header(*this, canvas, studio::keyboard_title(*this, *field));
        return studio::draw_keyboard(*this, canvas);
    }
    const auto look = std::ranges::find(studio::SCREEN_LOOKS, screen, &studio::ScreenLook::screen);
    if (look == studio::SCREEN_LOOKS.end()) return;
    studio::draw_header(*this, canvas, studio::screen_title(*this, *look));
    look->draw(*this, canvas);
}

namespace text {
namespace {

constexpr size_t KEYBOARD_LINE = 50; // characters

} // namespace

std::vector<LineRange> wrap_lines(std::u32string_view text) {
    std::vector<LineRange> lines;
    size_t start = 0;
    while (text.size() - start > KEYBOARD_LINE) {
        const size_t blank = text.rfind(U' ', start + KEYBOARD_LINE);
        const bool at_word = blank != text.npos && blank > start;
        const size_t end = at_word ? blank : start + KEYBOARD_LINE;
        lines.push_back({start, end});
        start = at_word ? end + 1 : end;
    }
    lines.push_back({start, text.size()});
    return lines;
}

} // namespace text
