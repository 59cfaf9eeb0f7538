// The examples of drawing verbs in docs/scripts.md as scenes of their own, one for each line or whole script.
#pragma once

#include "engine/scene/spec.h"
#include "tools/authors/document.h"

namespace authors {

struct VerbExample {
    std::string line;
    std::string picture; // where it is shown
    SceneSpec spec;
};

// Their materials are those of the document's scene.
Result<std::vector<VerbExample>> verb_examples(const Document& scripts);

} // namespace authors
