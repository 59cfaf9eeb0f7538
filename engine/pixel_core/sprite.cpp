#include "engine/pixel_core/sprite.h"

#include "engine/base/text.h"
#include "engine/pixel_core/layer.h"

#include <algorithm>
#include <cmath>

namespace {

std::u32string characters(std::string_view text) {
    std::u32string all;
    for (size_t at = 0; at < text.size();) all += text::next_char(text, at);
    return all;
}

} // namespace

CoreSprite CoreSprite::from_ascii(std::span<const std::string_view> rows, std::string_view key) {
    std::vector<std::u32string> lines;
    CoreSprite sprite;
    for (const std::string_view row : rows) {
        lines.push_back(characters(row));
        sprite.width = std::max(sprite.width, static_cast<uint32_t>(lines.back().size()));
    }
    sprite.height = static_cast<uint32_t>(rows.size());
    sprite.indices.resize(size_t{sprite.width} * sprite.height);

    const std::u32string slots = characters(key);
    for (size_t y = 0; y < lines.size(); ++y) {
        for (size_t x = 0; x < lines[y].size(); ++x) {
            const size_t slot = slots.find(lines[y][x]);
            if (slot != slots.npos) sprite.indices[y * sprite.width + x] = static_cast<uint8_t>(slot + 1);
        }
    }
    sprite.bake_normals();
    return sprite;
}

void CoreSprite::bake_normals() {
    constexpr int REACH = 3;
    const auto w = static_cast<int>(width);
    const auto h = static_cast<int>(height);
    const int stride = w + 2 * REACH;
    std::vector<uint8_t> solid(static_cast<size_t>(stride * (h + 2 * REACH))); // with an empty border all around
    for (int y = 0; y < h; ++y) {
        std::copy_n(indices.begin() + y * w, w, solid.begin() + (y + REACH) * stride + REACH);
    }
    const auto is_solid = [&](int x, int y) {
        return solid[static_cast<size_t>((y + REACH) * stride + x + REACH)] != 0;
    };
    normal_x.assign(indices.size(), 0);
    normal_y.assign(indices.size(), 0);
    for (int y = 0; y < h; ++y) {
        for (int x = 0; x < w; ++x) {
            if (!is_solid(x, y)) continue;
            float sum_x = 0;
            float sum_y = 0;
            float nearest = 4.0F;
            for (int dy = -REACH; dy <= REACH; ++dy) {
                for (int dx = -REACH; dx <= REACH; ++dx) {
                    const auto square = static_cast<float>(dx * dx + dy * dy);
                    if (square == 0 || square > 3.2F * 3.2F || is_solid(x + dx, y + dy)) continue;
                    sum_x += static_cast<float>(dx) / square;
                    sum_y += static_cast<float>(dy) / square;
                    nearest = std::min(nearest, std::sqrt(square));
                }
            }
            const float length = std::sqrt(sum_x * sum_x + sum_y * sum_y);
            if (length <= 0.0001F) continue; // far from every edge, or open to all sides alike
            const float strength = 118.0F * num::clamp(1.0F - (nearest - 1.0F) / 3.2F, 0.15F, 1.0F);
            const auto pixel = static_cast<size_t>(y * w + x);
            normal_x[pixel] = pixel_core::to_normal(sum_x / length * strength);
            normal_y[pixel] = pixel_core::to_normal(sum_y / length * strength - 12.0F);
        }
    }
}
