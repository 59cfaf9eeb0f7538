// The verbs that a scene's script draws with. A script calls a verb by its place in this list.
#pragma once

#include <string_view>

namespace scene {

inline constexpr std::string_view VERB_NAMES[] = {
    "box", "prism", "roof", "cyl", "lathe", "ball", "tube", "line", "ground", "panel",
    "glasshouse", "group", "at", "pop", "top", "tree", "foliage", "vines", "sign", "figure",
    "creature", "wear", "vehicle", "cloth", "light", "fx", "shadow", "bulbs", "part", "cyc",
    "wave", "path", "follow", "rand", "smooth", "block", "oval", "stroke", "glow", "caption",
    "ellipse_path", "coupled", "strand", "arc_text", "camera", "cone", "drum", "polygon", "mesh", "ribbon",
    "sprite", "stamp",
};

} // namespace scene
