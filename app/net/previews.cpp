#include "app/net/previews.h"

#include "app/net/http.h"
#include "app/net/reply.h"
#include "engine/base/file.h"
#include "engine/base/process.h"
#include "engine/base/text.h"
#include "engine/codec/png_dec.h"
#include "engine/render/colour.h"

#include <algorithm>

namespace previews {
namespace {

namespace fs = std::filesystem;

// The picture at the size of the frame, by its nearest pixels.
Canvas frame_of(const DecodedImage& image) {
    Canvas frame;
    for (int y = 0; y < FRAME_HEIGHT; ++y) {
        const uint64_t row = static_cast<uint64_t>(y) * image.height / FRAME_HEIGHT * image.width;
        for (int x = 0; x < FRAME_WIDTH; ++x) {
            const uint64_t pixel = row + static_cast<uint64_t>(x) * image.width / FRAME_WIDTH;
            const uint8_t* channels = image.pixels.data() + 4 * pixel;
            frame.at(x, y) = colour::pixel(channels[0], channels[1], channels[2]);
        }
    }
    return frame;
}

// Names come from the server and must not lead out of the folder.
bool is_preview_name(std::string_view name) {
    return !name.empty() && std::ranges::all_of(name, [](char c) {
        return text::is_letter(c) || text::is_digit(c) || c == '-' || c == '_';
    });
}

// Curl can't refuse an answer that doesn't tell its size: so it is cut here.
Result<std::string> download(const std::string& url) {
    constexpr size_t MAX_SIZE = 163840; // bytes
    const std::optional<fs::path> curl = http::find_curl();
    if (!curl) return fail("No curl found");
    std::vector<std::string> arguments;
    if (const auto certificates = http::find_cacert()) arguments = {"--cacert", certificates->string()};
    for (const char* argument : {"-fs", "--max-time", "8", url.c_str()}) arguments.emplace_back(argument);
    Process process = TRY(Process::start(*curl, arguments));
    std::string bytes = process.read_output(MAX_SIZE + 1);
    const ExitStatus status = TRY(process.wait());
    if (bytes.size() > MAX_SIZE) return fail("the picture is too large");
    if (!status.success()) return fail("curl ended with {}", status.code);
    return bytes;
}

std::optional<CardImages> fetch(const PreviewRequest& request) {
    if (!request.local_name.empty()) {
        const std::optional<Canvas> preview = load_cached_preview(request.local_name);
        return preview ? std::optional(card_images_from_frame(*preview)) : std::nullopt;
    }
    if (!is_play_code(request.id) || !request.server.starts_with("https://")) return std::nullopt;

    const Result<std::string> png = download(text::format("{}/v1/carts/{}/thumb.png", request.server, request.id));
    return png ? decode_preview(*png) : std::nullopt;
}

} // namespace

void fetch_preview_worker(PreviewRequest request, Sender<PreviewReply> reply) noexcept {
    try {
        std::optional<CardImages> images;
        try {
            images = fetch(request);
        } catch (...) { // a small file can hold a picture that is too large for the memory
        }
        reply.send({std::move(request.id), std::move(images)});
    } catch (...) { // the receiver sees that the channel is closed
    }
}

std::optional<Canvas> load_cached_preview(std::string_view name) {
    const fs::path folder = file::program_folder();
    if (folder.empty() || !is_preview_name(name)) return std::nullopt;
    const Result<DecodedImage> image = png_dec::load_file(folder / "previews" / text::format("{}.png", name));
    if (!image || image->width != FRAME_WIDTH || image->height != FRAME_HEIGHT) return std::nullopt;
    return frame_of(*image);
}

std::optional<CardImages> decode_preview(std::string_view png) {
    const Result<DecodedImage> image = png::decode(png);
    if (!image || image->width == 0 || image->height == 0) return std::nullopt;
    return card_images_from_frame(frame_of(*image));
}

std::vector<uint32_t> downscale_box(std::span<const uint32_t> pixels, uint32_t source_width, uint32_t source_height,
                                    uint32_t width, uint32_t height) {
    std::vector<uint32_t> scaled;
    scaled.reserve(size_t{width} * height);
    for (uint32_t y = 0; y < height; ++y) {
        const uint32_t top = y * source_height / height;
        const uint32_t bottom = std::max((y + 1) * source_height / height, top + 1);
        for (uint32_t x = 0; x < width; ++x) {
            const uint32_t left = x * source_width / width;
            const uint32_t right = std::max((x + 1) * source_width / width, left + 1);
            uint32_t red = 0, green = 0, blue = 0;
            for (uint32_t row = top; row < bottom; ++row) {
                for (const uint32_t pixel : pixels.subspan(size_t{row} * source_width + left, right - left)) {
                    red += colour::red(pixel);
                    green += colour::green(pixel);
                    blue += colour::blue(pixel);
                }
            }
            const uint32_t count = (bottom - top) * (right - left);
            scaled.push_back(colour::pixel(red / count, green / count, blue / count));
        }
    }
    return scaled;
}

CardImages card_images_from_frame(const Canvas& frame) {
    const std::span<const uint32_t> pixels(frame.data(), Canvas::size());
    const auto shrink = [&](uint32_t width, uint32_t height) {
        return previews::downscale_box(pixels, FRAME_WIDTH, FRAME_HEIGHT, width, height);
    };
    return {shrink(LARGE_CARD_WIDTH, LARGE_CARD_HEIGHT), shrink(SMALL_CARD_WIDTH, SMALL_CARD_HEIGHT)};
}

} // namespace previews
