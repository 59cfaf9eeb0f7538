// Renders a Zumlet into a picture or an animated loop, on a thread of its own.
#pragma once

#include "app/export/host_hooks.h"
#include "engine/base/channel.h"
#include "engine/record/record.h"

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>

enum class ExportKind : uint8_t {
    Picture,     // as large as the screen
    Loop,        // 60 frames
    HostPicture, // a picture without a tag
};

// All that the worker needs; nothing is shared with other threads but the channel.
struct ExportJob {
    CartRecord record;
    ExportKind kind = ExportKind::Picture;
    ScreenSize screen;
    std::optional<std::string> tag;
    std::filesystem::path folder; // made when it is missing
};

struct FinishedExport {
    std::filesystem::path path;
    std::string name;
};
using ExportResult = Result<FinishedExport>;

namespace zumlet {

// Sends one result. When something breaks, the channel closes without one.
void export_worker(ExportJob job, Sender<ExportResult> reply) noexcept;

} // namespace zumlet
