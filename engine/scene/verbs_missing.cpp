// The verbs that are still to be written. Whoever writes one takes its line out.
#include "engine/scene/verbs.h"

#define KEPLOW_MISSING(name) \
    Result<ScriptValue> name(SceneHost&, ScriptArgs) { return fail(#name ": not available yet"); }

namespace scene::verb {

// verbs_solids.cpp
KEPLOW_MISSING(box)
KEPLOW_MISSING(prism)
KEPLOW_MISSING(roof)
KEPLOW_MISSING(cyl)
KEPLOW_MISSING(lathe)
KEPLOW_MISSING(ball)
KEPLOW_MISSING(tube)
KEPLOW_MISSING(ground)
KEPLOW_MISSING(panel)
KEPLOW_MISSING(glasshouse)

// verbs_things.cpp
KEPLOW_MISSING(tree)
KEPLOW_MISSING(foliage)
KEPLOW_MISSING(vines)
KEPLOW_MISSING(sign)
KEPLOW_MISSING(figure)
KEPLOW_MISSING(creature)
KEPLOW_MISSING(wear)
KEPLOW_MISSING(vehicle)
KEPLOW_MISSING(cloth)
KEPLOW_MISSING(part)

// verbs_lights.cpp
KEPLOW_MISSING(light)
KEPLOW_MISSING(shadow)
KEPLOW_MISSING(fx)
KEPLOW_MISSING(bulbs)
KEPLOW_MISSING(line)

// verbs_motion.cpp
KEPLOW_MISSING(path)
KEPLOW_MISSING(ellipse_path)
KEPLOW_MISSING(follow)
KEPLOW_MISSING(coupled)
KEPLOW_MISSING(strand)
KEPLOW_MISSING(arc_text)

// verbs_world.cpp
KEPLOW_MISSING(block)
KEPLOW_MISSING(oval)
KEPLOW_MISSING(cone)
KEPLOW_MISSING(drum)
KEPLOW_MISSING(stroke)
KEPLOW_MISSING(glow)
KEPLOW_MISSING(caption)
KEPLOW_MISSING(polygon)
KEPLOW_MISSING(sprite)
KEPLOW_MISSING(stamp)
KEPLOW_MISSING(mesh)
KEPLOW_MISSING(ribbon)

} // namespace scene::verb
