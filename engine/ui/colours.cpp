#include "engine/ui/colours.h"

#include "engine/render/colour.h"

#include <algorithm>
#include <atomic>
#include <utility>

namespace ui {

const std::array<UiTheme, 8> THEMES{{
    {"Paper & Pine",
     {INK, WHITE, PANEL, ROW, SELECTED_ROW, SELECTED_HIGHLIGHT, GREY, LIGHT_GREY, YELLOW, BLUE, RED, CARD},
     0xFFF2F8FA},
    {"Handheld Shell",
     {0xFF143A18, 0xFF68EAC8, 0xFF50D8BA, 0xFF40D0B0, 0xFF1E481C, 0xFF2C6C38,
      0xFF24623E, 0xFF3AB28C, 0xFF78F6E2, 0xFF246225, 0xFF2B39B5, 0xFF3CC0A0},
     0xFF58DCBE, true},
    {"Four-Shade LCD",
     {0xFF0E340C, 0xFF3CE8C8, 0xFF1CD0AA, 0xFF1CCCA4, 0xFF0E340C, 0xFF20602C,
      0xFF20602C, 0xFF18AA82, 0xFF3CE8C8, 0xFF20602C, 0xFF0E340C, 0xFF18BE96},
     0xFF20D6B0, true},
    {"Harbour Morning",
     {0xFF3C2C16, 0xFFF6FAF8, 0xFFE8F0E2, 0xFFEAF2EA, 0xFF6A6A18, 0xFF888C3C,
      0xFF78705A, 0xFFCDD2BE, 0xFF28D6FA, 0xFF7C4A12, 0xFF2B39B5, 0xFFDCE2D6},
     0xFFE2EAD6},
    {"Night Market",
     {0xFF2C0E0E, 0xFFE4F4FA, 0xFFD8EAF6, 0xFFD6E8F2, 0xFF1A5A98, 0xFF50ACE8,
      0xFF6E646E, 0xFFB4C6D2, 0xFF96ECFF, 0xFF90501E, 0xFF2B39B5, 0xFFC8D8E2},
     0xFF4C2222},
    {"Night Market Indigo",
     {0xFFD6E8F0, 0xFF3A1612, 0xFF3C1812, 0xFF421C16, 0xFF3698E0, 0xFF64BEF4,
      0xFFC4AAAA, 0xFF643832, 0xFF3A1612, 0xFFD28C46, 0xFF505AF0, 0xFF5C3028},
     0xFF361210},
    {"Snow Ledger",
     {0xFF2C2416, 0xFFFCFCFA, 0xFFF2EEE8, 0xFFF4F2EC, 0xFF405228, 0xFF62784C,
      0xFF7C7064, 0xFFD6CEC4, 0xFF28D6FA, 0xFF724818, 0xFF2B39B5, 0xFFE6DED6},
     0xFFF0EAE2},
    {"Autumn Courtyard",
     {0xFF121A2C, 0xFFE2F4FC, 0xFFCAEAFA, 0xFFC4E6F8, 0xFF243292, 0xFF3C58BA,
      0xFF506480, 0xFFA0C4DC, 0xFF28D2FC, 0xFF804214, 0xFF2B39B5, 0xFFB6D6E8},
     0xFFBCE2F8},
}};

const std::array<Paper, 15> PAPERS{{
    {"Egg White", 0xFFE2F1F6},
    {"Pure White", 0xFFFFFFFF},
    {"Sunny Yellow", 0xFFC2F2FC},
    {"Sage Mint", 0xFFE6F0E4},
    {"Rose Clay", 0xFFDFE6F7},
    {"Dusk Slate", 0xFF362A28},
    {"Midnight Ink", 0xFF1D1716},
    {"Deep Forest", 0xFF242B1E},
    {"Espresso Dark", 0xFF1D212A},
    {"Shell Lime", 0xFF56DBBD},
    {"LCD Green", 0xFF20D6B0},
    {"Harbour Mist", 0xFFE2EAD6},
    {"Market Navy", 0xFF441C1A},
    {"Snow Ledger", 0xFFF0EAE2},
    {"Autumn Parchment", 0xFFBCE2F8},
}};

namespace {
std::atomic<uint32_t> active_theme = 0;
thread_local bool on_picture = false;
} // namespace

uint32_t theme_index() { return active_theme.load(std::memory_order_relaxed); }

void set_theme_index(uint32_t index) { active_theme.store(index % THEMES.size(), std::memory_order_relaxed); }

uint32_t theme_colour(uint32_t colour) {
    const uint32_t theme = theme_index();
    if (theme == 0 || (on_picture && (colour == WHITE || !is_dark(THEMES[theme].colours[0])))) return colour;
    if (colour == CARD_SHADE) colour = CARD;
    const auto& known = THEMES[0].colours;
    const auto slot = std::ranges::find(known, colour);
    return slot == known.end() ? colour : THEMES[theme].colours[static_cast<size_t>(slot - known.begin())];
}

OnPicture::OnPicture() : before_(std::exchange(on_picture, true)) {}
OnPicture::~OnPicture() { on_picture = before_; }

uint32_t wash_colour() { return THEMES[theme_index()].wash; }

uint32_t green_on_panel(uint32_t green) { return THEMES[theme_index()].green_panels ? BLUE : green; }

std::optional<uint32_t> paper_under(const Canvas& canvas, int x, int y, int width, std::optional<uint32_t> background) {
    constexpr int HEIGHT = 7, STEP = 2; // every second pixel of a line of text tells enough
    std::array<uint32_t, PAPERS.size() + 1> papers;
    std::ranges::transform(PAPERS, papers.begin(), &Paper::colour);
    papers.back() = background.value_or(papers.front());

    std::array<int, papers.size()> found{};
    int looked_at = 0;
    for (int row = std::max(y, 0); row < std::min(y + HEIGHT, FRAME_HEIGHT); row += STEP) {
        for (int column = std::max(x, 0); column < std::min(x + width, FRAME_WIDTH); column += STEP, ++looked_at) {
            const auto* paper = std::ranges::find(papers, canvas.at(column, row));
            if (paper != papers.end()) ++found[static_cast<size_t>(paper - papers.begin())];
        }
    }
    const auto* most = std::ranges::max_element(found);
    // Not all: whatever flies past doesn't change the word, nor does a panel that ends at its upper edge.
    if (4 * *most < 3 * looked_at) return std::nullopt;
    return papers[static_cast<size_t>(most - found.begin())];
}

uint32_t light_of(uint32_t packed) { return 2 * colour::green(packed) + colour::red(packed) + colour::blue(packed); }

bool is_dark(uint32_t packed) { return light_of(packed) < 380; }

uint32_t outline_of(uint32_t text_colour) { return is_dark(text_colour) ? WHITE : colour::pixel(25, 18, 39); }

} // namespace ui
