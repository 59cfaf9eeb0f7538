// The credit shop: what things cost, and four packs of credits as cards.
#include "app/studio/screens.h"

#include "app/studio/checkout.h"
#include "engine/base/text.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"
#include "engine/ui/text_fit.h"

#include <algorithm>

namespace studio {
namespace {

constexpr uint32_t BEST_PACK = 2;

// The UI theme leaves these alone.
constexpr uint32_t BEST_CARD = 0xFFF2F8F4;
constexpr uint32_t SELECTED_CARD = 0xFFE0F8FF;
constexpr uint32_t SELECTED_PRICE = 0xFF346C1E;
constexpr uint32_t BEST_BADGE = 0xFF3E7A24;

std::string_view price_of(const CreditShop& shop, uint32_t pack) {
    const std::optional<std::string>& price = shop.prices[pack];
    return price && !price->empty() ? std::string_view(*price) : CREDIT_PACKS[pack].price;
}

void draw_badge(Canvas& canvas, int right, int y, std::string_view label, uint32_t colour) {
    const int width = font::text_width(label) + 8;
    ui::fill_rect(canvas, right - width, y, width, 11, colour);
    font::draw_text(canvas, right - width + 4, y + 2, label, ui::WHITE);
}

void draw_card_frame(Canvas& canvas, int x, int y, uint32_t fill, bool selected) {
    ui::fill_rect(canvas, x + 2, y + 2, 152, 64, ui::LIGHT_GREY);
    ui::fill_rect(canvas, x, y, 152, 64, fill);
    ui::draw_rect_outline(canvas, x, y, 152, 64, selected ? ui::INK : ui::GREY);
    if (selected) ui::draw_rect_outline(canvas, x + 1, y + 1, 150, 62, ui::INK);
}

void draw_card(const CreditShop& shop, Canvas& canvas, uint32_t index, bool selected) {
    const CreditPack& pack = CREDIT_PACKS[index];
    const bool best = index == BEST_PACK;
    const int x = index % 2 == 0 ? 24 : 184;
    const int y = index < 2 ? 49 : 121;
    const int right = x + 147; // where the badge and the bonus end
    draw_card_frame(canvas, x, y, selected ? SELECTED_CARD : best ? BEST_CARD : ui::PANEL, selected);

    ui::draw_bold_text(canvas, x + 6, y + 6, (selected ? "▸ " : "") + std::string(pack.name), ui::INK);
    if (best) {
        draw_badge(canvas, right, y + 5, "BEST", BEST_BADGE);
    } else if (pack.bonus > 0) {
        draw_badge(canvas, right, y + 5, "BONUS", GOLD);
    }
    draw_coin(canvas, x + 6, y + 24);
    ui::draw_bold_text(canvas, x + 19, y + 25, text::format("{} credits", pack.credits), ui::INK);
    ui::fill_rect(canvas, x + 6, y + 41, 140, 1, ui::LIGHT_GREY);
    ui::draw_bold_text(canvas, x + 6, y + 47, price_of(shop, index), selected ? SELECTED_PRICE : ui::INK);
    if (pack.bonus > 0) {
        ui::draw_right_text(canvas, right, y + 48, text::format("+{} free", pack.bonus), GOLD);
    } else {
        ui::draw_right_text(canvas, right, y + 48, "Starter pack", ui::GREY);
    }
}

void draw_buy_bar(const CreditShop& shop, Canvas& canvas, uint32_t selected) {
    ui::fill_rect(canvas, 26, 189, 312, 24, ui::LIGHT_GREY);
    ui::fill_rect(canvas, 24, 187, 312, 24, ui::INK);
    const CreditPack& pack = CREDIT_PACKS[selected];
    const std::string label = text::fit_width(
        text::format("Buy {} ({} cr) · {}", pack.name, pack.credits, price_of(shop, selected)), 300);
    font::draw_text(canvas, std::max(30, ui::centred(24, 312, label)), 195, label, ui::WHITE);
}

} // namespace

void draw_credit_shop(const StudioState& studio, Canvas& canvas) {
    const uint32_t selected = studio.shop.cursor % CREDIT_PACKS.size();
    font::draw_text(canvas, 24, 35, "1 cr ~ new game  ·  0.5 cr ~ edit  ·  5 cr ~ Zumlet", ui::GREY);
    for (uint32_t pack = 0; pack < CREDIT_PACKS.size(); ++pack) draw_card(studio.shop, canvas, pack, pack == selected);
    draw_buy_bar(studio.shop, canvas, selected);
    font::draw_text(canvas, 24, 219, text::ellipsize(studio.notice, 52), ui::BLUE);
    draw_hints(canvas, {{{U'A', "Buy"}, {U'B', "Back"}}});
}

} // namespace studio
