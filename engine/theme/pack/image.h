// What the pictures of a theme pack are drawn with. Colours are pixels with their alpha; everything clips.
#pragma once

#include "engine/theme/pack_image.h"
#include "engine/theme/pellago/hero_props.h"
#include "engine/theme/theme.h"

#include <cstdint>
#include <initializer_list>
#include <string_view>

struct RenderContext;

namespace theme_pack {

constexpr uint32_t with_alpha(RGB c, uint32_t alpha) { return colour::rgb(c) | alpha << 24; }
constexpr uint32_t faint_muted(const ThemeDef& theme) { return with_alpha(theme.palette.muted, 200); }
constexpr uint32_t faint_accent(const ThemeDef& theme) { return with_alpha(theme.palette.accent, 170); }

// --- Areas ---

void fill_rect(PackImage& image, int x, int y, int width, int height, uint32_t colour);
void blend_image(PackImage& image, const PackImage& source, int x, int y);
// Gives the opaque pixels of these colours alpha 208.
void make_translucent(PackImage& image, std::initializer_list<uint32_t> colours);
void darken(PackImage& image, float factor);

// --- Pictures ---

PackImage card_panel(const ThemeDef& theme, int width, int height, bool focused);
PackImage button_icon(char letter); // 32 x 32
enum class ArrowDirection : uint8_t { Right, Left };
PackImage arrow_icon(ArrowDirection direction, uint32_t accent, uint32_t outline); // 24 x 24
// A hero prop that fills a picture of this size, on a panel or on nothing.
PackImage hero_icon(RenderContext& context, HeroPropKind kind, uint8_t variant, int width, int height,
                    const ThemeDef& theme, bool framed);

// --- Text ---

void draw_text_centred(PackImage& image, int centre_x, int y, std::string_view text, uint32_t colour, int scale);

} // namespace theme_pack

namespace theme_art {

// In the built-in font, at a scale from 1 to 4.
void draw_text_scaled(PackImage& image, int x, int y, std::string_view text, uint32_t colour, int scale);

} // namespace theme_art
