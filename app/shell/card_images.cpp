#include "app/shell/card_images.h"

#include "engine/codec/png_dec.h"
#include "engine/codec/png_enc.h"
#include "engine/record/fields.h"
#include "engine/render/colour.h"
#include "engine/save/files.h"

#include <algorithm>
#include <chrono>

namespace app {

namespace fs = file::fs;

namespace {

CardImages with_small_picture(std::vector<uint32_t> large) {
    CardImages images{.large = std::move(large), .small = {}};
    images.small = previews::downscale_box(images.large, LARGE_CARD_WIDTH, LARGE_CARD_HEIGHT, SMALL_CARD_WIDTH,
                                           SMALL_CARD_HEIGHT);
    return images;
}

std::optional<std::vector<uint32_t>> load_thumbnail(const fs::path& path) {
    const Result<DecodedImage> image = png_dec::load_file(path);
    if (!image || image->width != LARGE_CARD_WIDTH || image->height != LARGE_CARD_HEIGHT) return std::nullopt;
    std::vector<uint32_t> pixels;
    pixels.reserve(image->pixels.size() / 4);
    for (size_t i = 0; i < image->pixels.size(); i += 4) {
        pixels.push_back(colour::pixel(image->pixels[i], image->pixels[i + 1], image->pixels[i + 2]));
    }
    return pixels;
}

// A picture's file has the time of the cart that it shows, whatever the clocks of the handheld and the player's PC say.
std::optional<fs::file_time_type> time_of_cart(const catalogue::FileTimes& times, std::string_view id) {
    const auto found = times.find(cart::slug(id)); // the id of a cart made today may be longer than its file's name
    return found == times.end() ? std::nullopt : std::optional(found->second);
}

// With another time the cart's file was replaced, and may look different.
bool is_outdated(const fs::path& picture, std::optional<fs::file_time_type> cart) {
    constexpr std::chrono::seconds ROUNDING(2); // of the card's file system
    std::error_code error;
    const fs::file_time_type drawn = fs::last_write_time(picture, error);
    return cart && !error && (drawn < *cart - ROUNDING || drawn > *cart + ROUNDING);
}

} // namespace

fs::path thumb_path(const fs::path& data, std::string_view id) {
    return data / "thumbs" / (save::file_key(id) + ".png");
}

std::optional<CardImages> load_card_images(const fs::path& data, std::string_view id,
                                           const catalogue::FileTimes& cart_times) {
    const fs::path path = thumb_path(data, id);
    if (auto large = load_thumbnail(path)) {
        CardImages images = with_small_picture(std::move(*large));
        images.outdated = is_outdated(path, time_of_cart(cart_times, id));
        return images;
    }
    const std::optional<Canvas> preview = previews::load_cached_preview(id);
    if (!preview) return std::nullopt;
    return previews::card_images_from_frame(*preview);
}

void save_card_thumbnail(const CardImages& images, const fs::path& data, std::string_view id,
                         const catalogue::FileTimes& cart_times) {
    const fs::path path = thumb_path(data, id);
    (void)file::create_folders(path.parent_path());
    (void)file::write(path, png::encode(LARGE_CARD_WIDTH, LARGE_CARD_HEIGHT, images.large)); // it can be made again
    std::error_code ignored;
    if (const auto time = time_of_cart(cart_times, id)) fs::last_write_time(path, *time, ignored);
}

// --- Which picture is next ---

void forget_unseen_cards(std::span<const size_t> seen, CardImageCache& cache, const catalogue::Games& games) {
    constexpr size_t MOST_KEPT = 30; // each takes 116 kB, and a player may have hundreds
    if (cache.size() < MOST_KEPT) return;
    std::erase_if(cache, [&](const auto& card) {
        return std::ranges::none_of(seen, [&](size_t index) { return games[index]->id() == card.first; });
    });
}

std::optional<size_t> next_uncached_card(std::span<const size_t> seen, const CardImageCache& cache,
                                         const catalogue::Games& games) {
    for (const size_t index : seen) {
        if (!cache.contains(games[index]->id())) return index;
    }
    return std::nullopt;
}

std::optional<size_t> card_render_due(std::span<const size_t> seen, const CardImageCache& cache,
                                      const catalogue::Games& games, bool render_all, size_t selected,
                                      float rest_seconds) {
    for (const size_t index : seen) {
        const auto entry = cache.find(games[index]->id());
        const bool due = entry != cache.end() && (!entry->second || entry->second->outdated);
        if (due && (render_all || (index == selected && rest_seconds > 0.6F))) return index;
    }
    return std::nullopt;
}

} // namespace app
