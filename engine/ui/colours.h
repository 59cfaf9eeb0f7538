// The colours of menus and overlays, and the themes that exchange them.
//
// Screens draw in the colours of theme 0, named below. The drawing functions swap these for the colours of the active
// theme at the moment they draw, so that no screen knows about themes; any other colour stays as it is. Colours are
// canvas pixels (0xAABBGGRR).
#pragma once

#include "engine/render/canvas.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>

struct UiTheme {
    std::string_view name;
    std::array<uint32_t, 12> colours; // in place of ui::INK to ui::CARD, in their order
    uint32_t wash = 0;                // pales the picture behind a dialog
    bool green_panels = false;
};

namespace ui {

inline constexpr uint32_t INK = 0xFF191B1C;                // text, panel borders, dark chips
inline constexpr uint32_t WHITE = 0xFFFFFFFF;              // text on dark rows, text outlines
inline constexpr uint32_t PANEL = 0xFFE8F3F8;              // dialogs
inline constexpr uint32_t ROW = 0xFFDCEFF6;                // row buttons
inline constexpr uint32_t SELECTED_ROW = 0xFF3E4F2F;       // dark green
inline constexpr uint32_t SELECTED_HIGHLIGHT = 0xFF627C56; // the bright line on the selected row
inline constexpr uint32_t GREY = 0xFF7F878B;               // hints, secondary text, disabled values
inline constexpr uint32_t LIGHT_GREY = 0xFFD6DDE0;         // disabled entry on the selected row
inline constexpr uint32_t YELLOW = 0xFF0AD6FF;             // selected values
inline constexpr uint32_t BLUE = 0xFF6D4927;               // values, subtitles, descriptions
inline constexpr uint32_t RED = 0xFF2B39B5;                // rows that leave or destroy
inline constexpr uint32_t CARD = 0xFFD4DEE2;
inline constexpr uint32_t CARD_SHADE = 0xFFCAD4D8;         // the other themes have one colour for both cards
inline constexpr uint32_t BROWN = 0xFF10649C;              // waves; no theme exchanges it

extern const std::array<UiTheme, 8> THEMES;

// The active theme belongs to the whole process; worker threads draw with it too.
uint32_t theme_index();
void set_theme_index(uint32_t index);
// The active theme's colour for one of theme 0.
uint32_t theme_colour(uint32_t colour);
uint32_t wash_colour();
// The colour of green words on a panel. In themes with green panels it is BLUE, which they make a dark green.
uint32_t green_on_panel(uint32_t green);

// Another theme for as long as this lives: tools draw in theme 0, whatever the player has chosen.
class ThemeScope {
public:
    explicit ThemeScope(uint32_t index = 0) : before_(theme_index()) { set_theme_index(index); }
    ~ThemeScope() { set_theme_index(before_); }
    ThemeScope(const ThemeScope&) = delete;

private:
    uint32_t before_;
};

// For what stands on a picture and not on a panel. As long as this lives, its thread draws without a theme that is made
// for dark panels, whose light ink would vanish there; and white stays the white of paper, in which words are outlined.
class OnPicture {
public:
    OnPicture();
    ~OnPicture();
    OnPicture(const OnPicture&) = delete;

private:
    bool before_;
};

// The background colours that the display settings offer.
struct Paper {
    std::string_view name;
    uint32_t colour;
};
extern const std::array<Paper, 15> PAPERS;

// The paper on which a word over the picture will stand, before it is drawn: the word is outlined in that colour. A
// picture may have a plain background of its own in place of a paper. None where the word stands on what is pictured;
// light words with a dark outline can be read on anything.
std::optional<uint32_t> paper_under(const Canvas& canvas, int x, int y, int width,
                                    std::optional<uint32_t> background = std::nullopt);
inline constexpr uint32_t PICTURE_TEXT = 0xFFF4FAFA;
inline constexpr uint32_t PICTURE_OUTLINE = 0xFF1D1716;
// How bright a colour is, from 0 to 1020.
uint32_t light_of(uint32_t colour);
// Whether a paper asks for light text.
bool is_dark(uint32_t colour);
// What a text of this colour is outlined with, so that its letters stay apart.
uint32_t outline_of(uint32_t text_colour);

} // namespace ui
