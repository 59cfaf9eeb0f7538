// How far a long bake is. The program shows a loading screen; whoever bakes only reports.
#pragma once

#include <functional>
#include <utility>

// Takes the fraction done, 0 to 1, on whichever thread reports. Replaces the hook before it.
// Gives it back.
std::function<void(float)> install_load_progress_hook(std::function<void(float)> hook);

// As long as it lives nobody hears of a bake: one that a screen does on the side must not cover that screen.
class QuietBake {
public:
    QuietBake() : hook_(install_load_progress_hook({})) {}
    ~QuietBake() { install_load_progress_hook(std::move(hook_)); }
    QuietBake(const QuietBake&) = delete;
    QuietBake& operator=(const QuietBake&) = delete;

private:
    std::function<void(float)> hook_;
};

// Never waits: a report that comes while another thread's is being shown is dropped.
void report_load_progress(float fraction);
