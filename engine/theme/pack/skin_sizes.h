// The pictures that the firmware's menus are made of, and the size in which it expects each of them.
#pragma once

#include <algorithm>
#include <array>
#include <string_view>

namespace theme_pack {

struct SkinSize {
    std::string_view name;
    int width = 0;
    int height = 0;
};

inline constexpr std::array<SkinSize, 71> SKIN_SIZES = {{
    {"background", 640, 480},
    {"bg-title", 640, 60},
    {"tips-bar-bg", 640, 60},
    {"bg-list-l", 640, 94},
    {"bg-list-s", 640, 60},
    {"div-line-h", 640, 4},
    {"div-line-v-01", 4, 360},
    {"pop-bg", 640, 330},
    {"bg-pop-menu-1", 320, 70},
    {"bg-pop-menu-2", 320, 130},
    {"bg-pop-menu-3", 320, 190},
    {"bg-pop-menu-4", 320, 240},
    {"bg-button-f", 232, 68},
    {"bg-game-item-f", 154, 170},
    {"bg-game-item-n", 154, 170},
    {"bg-ra-list-item", 214, 120},
    {"bg-keysetting", 640, 480},
    {"bg-keysetting-f", 160, 60},
    {"bg-io-testing", 640, 480},
    {"Empty", 208, 62},
    {"preview-bg", 256, 364},
    {"thumb-default", 212, 304},
    {"ic-favorite-f", 156, 328},
    {"ic-favorite-n", 156, 328},
    {"ic-game-f", 156, 328},
    {"ic-game-n", 156, 328},
    {"ic-recent-f", 156, 328},
    {"ic-recent-n", 156, 328},
    {"ic-app-f", 156, 328},
    {"ic-app-n", 156, 328},
    {"ic-retroarch-f", 156, 328},
    {"ic-retroarch-n", 156, 328},
    {"ic-setting-f", 156, 328},
    {"ic-setting-n", 156, 328},
    {"ic-favorite-mark", 34, 39},
    {"icon-folder", 60, 60},
    {"icon-game", 1, 60},
    {"power-0%-icon", 48, 48},
    {"power-20%-icon", 48, 48},
    {"power-50%-icon", 48, 48},
    {"power-80%-icon", 48, 48},
    {"power-full-icon", 48, 48},
    {"ic-power-charge-100%", 48, 48},
    {"icon-A-54", 32, 32},
    {"icon-B-54", 32, 32},
    {"icon-left-arrow-24", 24, 24},
    {"icon-right-arrow-24", 24, 24},
    {"dot-a", 24, 14},
    {"dot-n", 24, 14},
    {"progress-dot", 8, 8},
    {"list-num", 90, 14},
    {"num-bg", 44, 24},
    {"miyoo-topbar", 148, 42},
    {"ic-MENU", 105, 35},
    {"ic-MENU+A", 124, 35},
    {"color", 44, 44},
    {"fixit", 50, 44},
    {"headphone-icon", 22, 23},
    {"icon-TF", 19, 24},
    {"icon-Shutdown", 47, 46},
    {"icon-brightness-48", 48, 48},
    {"icon-device-info-48", 48, 48},
    {"icon-key-setting-48", 48, 48},
    {"icon-language-48", 48, 48},
    {"icon-factory-reset-48", 48, 49},
    {"sound-icon", 48, 48},
    {"mask-ABXY", 31, 31},
    {"mask-LR", 39, 42},
    {"mask-cross-key", 28, 28},
    {"mask-insert&start", 28, 24},
    {"mask-menu", 18, 18},
}};

// Null for a picture that may have any size.
constexpr const SkinSize* find_skin_size(std::string_view name) {
    const auto* size = std::ranges::find(SKIN_SIZES, name, &SkinSize::name);
    return size == SKIN_SIZES.end() ? nullptr : size;
}

} // namespace theme_pack
