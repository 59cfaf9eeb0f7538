// The viewer of Zumlets, short looping scenes: plays one at a time and exports it.
#pragma once

#include "app/export/export_job.h"
#include "engine/cart/cart_game.h"

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct ZumletViewer {
    std::vector<CartRecord> loops;
    uint32_t selected = 0;
    std::optional<CartGame> game; // the loop that plays; none while the page is closed
    std::filesystem::path folder; // stored loops; exports go to "out" in it

    uint32_t tag_choice = 0; // in zumlet::TAG_CHOICES
    std::string status;      // empty: nothing to tell
    float idle = 0;          // seconds without a held button

    // --- The export that runs or ran last ---
    std::optional<Receiver<ExportResult>> job;
    ExportKind job_kind = ExportKind::Picture;
    std::optional<std::filesystem::path> pending; // a file that the host took and has not reported on
    std::unique_ptr<HostHooks> host = std::make_unique<HostHooks>();

    // The loops of the program, then those of the folder.
    void load_loops();
    // Starts the selected loop from its beginning.
    void load_selected(RenderContext& context);
    // Returns the loop's place.
    uint32_t add_or_replace(CartRecord record);
    void select_by_id(std::string_view id);

    // One frame; true when the player leaves.
    bool update(RenderContext& context, const Buttons& buttons, Synth& synth, float dt);
};

namespace zumlet {

// The rows of SHARE_TAGS (app/share/card.h) that suit a loop.
inline constexpr std::array<uint32_t, 3> TAG_CHOICES{0, 1, 4};

// False when there is no loop to export.
bool start_export(ZumletViewer& viewer, ExportKind kind);

// A loop of the program that comes back from the share server keeps its own id.
std::string canonical_id(std::string_view id);
// The address at which others can watch the loop, if there is one.
std::optional<std::string> play_link(std::string_view id);

} // namespace zumlet

namespace app {

// Saves a file of the Studio into the "out" folder and tells the host. Failures are silent.
void write_export_file(ZumletViewer& viewer, std::string_view bytes, std::string_view name,
                       std::string_view mime_type);

} // namespace app
