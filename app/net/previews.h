// Small pictures of games for the library: from the program's own previews or from the share server.
#pragma once

#include "engine/base/channel.h"
#include "engine/render/canvas.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

inline constexpr uint32_t LARGE_CARD_WIDTH = 164, LARGE_CARD_HEIGHT = 128;
inline constexpr uint32_t SMALL_CARD_WIDTH = 102, SMALL_CARD_HEIGHT = 79;

// The two pictures of a game's card: opaque pixels as in a Canvas.
struct CardImages {
    std::vector<uint32_t> large;
    std::vector<uint32_t> small;
    bool outdated = false; // shown until there is a new picture
};

struct PreviewRequest {
    std::string id;
    std::string server;     // the share server's address
    std::string local_name; // of a preview that comes with the program; the server is then not asked
};

struct PreviewReply {
    std::string id;
    std::optional<CardImages> images; // none: there is no preview
};

namespace previews {

// The body of a thread: sends one reply.
void fetch_preview_worker(PreviewRequest request, Sender<PreviewReply> reply) noexcept;

// A preview that comes with the program.
std::optional<Canvas> load_cached_preview(std::string_view name);
CardImages card_images_from_frame(const Canvas& frame);
// From the bytes of a PNG file of any size.
std::optional<CardImages> decode_preview(std::string_view png);
// Each target pixel is the average of the source pixels that it covers.
std::vector<uint32_t> downscale_box(std::span<const uint32_t> pixels, uint32_t source_width, uint32_t source_height,
                                    uint32_t width, uint32_t height);

} // namespace previews
