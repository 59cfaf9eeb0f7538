// The frame that everything is drawn into, and the other per-pixel layers of the same size.
#pragma once

#include "engine/base/check.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <vector>

inline constexpr int FRAME_WIDTH = 360;
inline constexpr int FRAME_HEIGHT = 280;
inline constexpr size_t FRAME_PIXELS = size_t{FRAME_WIDTH} * FRAME_HEIGHT;

constexpr bool inside_frame(int x, int y) {
    return static_cast<unsigned>(x) < unsigned{FRAME_WIDTH} && static_cast<unsigned>(y) < unsigned{FRAME_HEIGHT};
}

// One value for each pixel, row by row, allocated once.
template <class T>
class Layer {
public:
    explicit Layer(T value = T{}) : values_(FRAME_PIXELS, value) {}

    T& operator[](size_t pixel) { return values_[pixel]; }
    const T& operator[](size_t pixel) const { return values_[pixel]; }
    T& at(int x, int y) { return values_[index(x, y)]; }
    const T& at(int x, int y) const { return values_[index(x, y)]; }

    T* data() { return values_.data(); }
    const T* data() const { return values_.data(); }
    T* begin() { return values_.data(); }
    T* end() { return values_.data() + FRAME_PIXELS; }
    const T* begin() const { return values_.data(); }
    const T* end() const { return values_.data() + FRAME_PIXELS; }
    static constexpr size_t size() { return FRAME_PIXELS; }

    void fill(T value) { std::fill(begin(), end(), value); }
    void swap(Layer& other) noexcept { values_.swap(other.values_); }
    bool operator==(const Layer&) const = default;

private:
    static size_t index(int x, int y) {
        KEPLOW_CHECK(inside_frame(x, y)); // else it would be a pixel of another row
        return static_cast<size_t>(y * FRAME_WIDTH + x);
    }

    std::vector<T> values_;
};

// Packed pixels: red in the lowest byte, then green, blue and alpha (0xAABBGGRR).
using Canvas = Layer<uint32_t>;
