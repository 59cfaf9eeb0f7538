#include "tests/ui/drawn_texts.h"

#include "engine/ui/colours.h"
#include "engine/ui/font.h"

namespace {

constinit thread_local TextWatch* listener = nullptr;

} // namespace

TextWatch::TextWatch() { listener = this; }
TextWatch::~TextWatch() { listener = nullptr; }

// The linker sends every call of font::draw_text from another file to the one here (cmake/tests.cmake).
#define DRAW_TEXT "_ZN4font9draw_textER5LayerIjEiiSt17basic_string_viewIcSt11char_traitsIcEEjSt8optionalIjEi"
using Outline = std::optional<uint32_t>;

void draw_text_itself(Canvas&, int, int, std::string_view, uint32_t, Outline, int) __asm__("__real_" DRAW_TEXT);
void draw_text_watched(Canvas&, int, int, std::string_view, uint32_t, Outline, int) __asm__("__wrap_" DRAW_TEXT);

void draw_text_watched(Canvas& canvas, int x, int y, std::string_view text, uint32_t colour, Outline outline,
                       int scale) {
    if (listener != nullptr) listener->texts.push_back({x, y, std::string(text), ui::theme_colour(colour), scale});
    draw_text_itself(canvas, x, y, text, colour, outline, scale);
}
