// The light of the three skies under which sprite-stack worlds are played.
#pragma once

#include "engine/base/table.h"
#include "engine/kit/weather.h"
#include "engine/stack_engine/light.h"

namespace stack_engine {

inline constexpr auto SKY_LIGHTS = table_by_kind<TimeOfDay::day, StackLight>({
    {TimeOfDay::night, {
        .light_x = 0.45F, .light_y = -0.55F, .light_z = 0.7F, .shadow_x = 0.55F, .shadow_y = 0.3F,
        .lit_r = 215, .lit_g = 224, .lit_b = 268,
        .half_r = 152, .half_g = 162, .half_b = 212,
        .dark_r = 98, .dark_g = 108, .dark_b = 158,
        .glow = 1, .shadow_shade = 138, .outline_color = 0xFF1C0E0E, .edge_ink = 0xFF301A18,
        .top_add_r = 6, .top_add_g = 10, .top_add_b = 22,
        .bounce_add_r = 12, .bounce_add_g = 9, .bounce_add_b = 18,
        .fog = 0xFF341A14, .tint_r = 132, .tint_g = 144, .tint_b = 186,
        .owner_color = 0xFF261410, .cloud_shadows = false,
    }},
    {TimeOfDay::sunset, {
        .light_x = 0.78F, .light_y = -0.34F, .light_z = 0.52F, .shadow_x = 1.05F, .shadow_y = 0.42F,
        .lit_r = 300, .lit_g = 260, .lit_b = 215,
        .half_r = 246, .half_g = 216, .half_b = 198,
        .dark_r = 156, .dark_g = 140, .dark_b = 190,
        .glow = 0.65F, .shadow_shade = 146, .outline_color = 0xFF221626, .edge_ink = 0xFF34223A,
        .top_add_r = 14, .top_add_g = 10, .top_add_b = 22,
        .bounce_add_r = 22, .bounce_add_g = 13, .bounce_add_b = 8,
        .fog = 0xFF5C4E7C, .tint_r = 256, .tint_g = 224, .tint_b = 202,
        .owner_color = 0xFF3A2236, .cloud_shadows = true,
    }},
    {TimeOfDay::day, {
        .light_x = 0.58F, .light_y = -0.44F, .light_z = 0.68F, .shadow_x = 0.78F, .shadow_y = 0.32F,
        .lit_r = 284, .lit_g = 280, .lit_b = 258,
        .half_r = 248, .half_g = 248, .half_b = 248,
        .dark_r = 172, .dark_g = 180, .dark_b = 216,
        .glow = 0.12F, .shadow_shade = 158, .outline_color = 0xFF261C1A, .edge_ink = 0xFF3E2E2A,
        .top_add_r = 8, .top_add_g = 13, .top_add_b = 22,
        .bounce_add_r = 18, .bounce_add_g = 15, .bounce_add_b = 10,
        .fog = 0xFFDEC098, .tint_r = 256, .tint_g = 256, .tint_b = 256,
        .owner_color = 0xFFB68640, .cloud_shadows = true,
    }},
});

} // namespace stack_engine
