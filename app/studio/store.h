// Puts finished creations onto the device.
#pragma once

#include "engine/base/result.h"

#include <filesystem>
#include <string>
#include <string_view>

struct StudioState;
struct Synth;

struct SavedCreation {
    std::string name; // of the file, without ".json"
    std::string title;
    std::string message; // where it is; empty for a Zumlet
};

namespace studio {

// A new file, named after the title.
Result<SavedCreation> save_finished_cart(const std::filesystem::path& carts_dir, std::string_view json);
Result<SavedCreation> save_finished_loop(const std::filesystem::path& zumlet_dir, std::string_view json);
// Stores (or, for a theme, paints) the result of the Studio's own request, and shows the Done or the Failed screen.
void apply_job_result(StudioState& studio, std::string json, Synth& synth);

} // namespace studio
