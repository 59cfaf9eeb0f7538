// Small pixel art for the lit 2-D engine. A sprite holds colour slots, not colours: whoever draws it brings those.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

struct CoreSprite {
    std::vector<uint8_t> indices;  // row by row: 0 is transparent, k takes the k-th colour
    std::vector<int8_t> normal_x;  // the surface's direction in units of 1/127
    std::vector<int8_t> normal_y;  // negative faces up
    uint32_t width = 0;
    uint32_t height = 0;

    // Each character of the rows takes the slot of its place in the key; any other is transparent.
    static CoreSprite from_ascii(std::span<const std::string_view> rows, std::string_view key);

    // Rounds the sprite's edges, going by `indices`.
    void bake_normals();
};
