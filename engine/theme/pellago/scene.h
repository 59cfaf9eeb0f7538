// The scene of a theme: drawn once, baked into the static layers, and animated from there.
#pragma once

#include "engine/theme/theme.h"

struct RenderContext;

namespace theme_pellago {

// The context keeps the scene's camera and the theme's background as its clear colour. (scene.cpp)
void render(RenderContext& context, const ThemeDef& theme);

// Puts the baked scene back and draws what moves in it at a time in seconds. (animated.cpp)
void redraw_animated(RenderContext& context, SceneStyle style, ThemeParticles particles, float time);

} // namespace theme_pellago
