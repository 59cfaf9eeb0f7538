// What each role does in its part of a step: between people.cpp, which walks through the subjects, and roles.cpp.
//
// No role adds or removes subjects, so that a reference to one holds.
#pragma once

#include "engine/synth/synth.h"
#include "games/grellmoor/sim/sim.h"

#include <span>

namespace grellmoor::sim {

// Something that is being built.
struct Job {
    PaySite site;
    float x = 0;
    int32_t max_builders = 0;
};

struct Turn {
    Kingdom& kingdom;
    Synth& synth;
    Subject& subject;
    std::span<const Job> jobs;
    float dt = 0;
    float time_before = 0; // the subject's state_time a step ago

    // Once for each time that the subject is in its state.
    bool has_passed(float mark) const { return time_before < mark && subject.state_time >= mark; }
};

inline void begin(Subject& subject, SubjectState state) {
    subject.state = state;
    subject.state_time = 0;
}

// Sets the subject's speed, facing, state and task.
void play_role(const Turn& turn);

} // namespace grellmoor::sim
