// How far a long bake is. The program shows a loading screen; whoever bakes only reports.
#pragma once

#include <functional>

// Takes the fraction done, 0 to 1, on whichever thread reports. Replaces the hook before it.
void install_load_progress_hook(std::function<void(float)> hook);

// Never waits: a report that comes while another thread's is being shown is dropped.
void report_load_progress(float fraction);
