// What the heroes hold.
#pragma once

#include "engine/cart/roguelike/tables.h"
#include "engine/render/render_context.h"

namespace roguelike {

// Over a figure that was drawn: its joints say where the hands are. With `twin` Gorm wields a blade in each. `scale` is
// the size of the figure, `time` is in seconds, `brightness` from 0 to 1.
void draw_ability_fx(RenderContext& context, HeroAbility ability, bool twin, const FigureJoints& joints, float facing,
                     float scale, float time, float brightness);

} // namespace roguelike
