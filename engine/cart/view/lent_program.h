// The script of a custom cart also draws its picture. The game lends its program to the scene for each call.
#pragma once

#include "engine/scene/scene.h"

#include <utility>

// The program is back when the loan ends.
class LentProgram {
public:
    LentProgram(ScriptProgram& program, CompiledScene& scene) : program_(program), scene_(scene) { exchange(); }
    LentProgram(const LentProgram&) = delete;
    LentProgram& operator=(const LentProgram&) = delete;
    ~LentProgram() { exchange(); }

private:
    void exchange() { std::swap(program_, scene_.program); }

    ScriptProgram& program_;
    CompiledScene& scene_;
};
