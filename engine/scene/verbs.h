// The verbs that a scene's script draws with: functions from a call's arguments to its result.
#pragma once

#include "engine/scene/host.h"

namespace scene {

// Runs the verb at this place of VERB_NAMES, if the scene's engine has it.
Result<ScriptValue> call_verb(SceneHost& host, uint16_t index, ScriptArgs args);

} // namespace scene

namespace scene::verb {

using Verb = Result<ScriptValue>(SceneHost& host, ScriptArgs args);

// Structure (verbs.cpp)
Verb group, at, pop, top, camera, rand, smooth, cyc, wave;

// Solids (verbs_solids.cpp)
Verb box, prism, roof, cyl, lathe, ball, tube, ground, panel, glasshouse;

// Nature, figures and things (verbs_things.cpp)
Verb tree, foliage, vines, sign, figure, creature, wear, vehicle, cloth, part;

// Lights, effects and lines (verbs_lights.cpp)
Verb light, shadow, fx, bulbs, line;

// Paths and motion (verbs_motion.cpp)
Verb path, ellipse_path, follow, coupled, strand, arc_text;

// Worlds of the other engines, and meshes (verbs_world.cpp)
Verb block, oval, cone, drum, stroke, glow, caption, polygon, sprite, stamp, mesh, ribbon;

} // namespace scene::verb
