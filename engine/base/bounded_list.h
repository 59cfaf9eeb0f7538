// A short list that lives inside its record and never allocates.
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>

// At most `Capacity` entries, oldest first. A full list drops its oldest entry for a new one.
template <class T, size_t Capacity>
class BoundedList {
public:
    void push(const T& item) {
        if (size_ == Capacity) {
            std::copy(begin() + 1, end(), begin());
            --size_;
        }
        items_[size_++] = item;
    }
    // The others keep their order.
    template <class Test>
    void remove_if(Test test) {
        size_ = static_cast<size_t>(std::remove_if(begin(), end(), test) - begin());
    }
    void clear() { size_ = 0; }

    size_t size() const { return size_; }
    bool empty() const { return size_ == 0; }
    T& operator[](size_t index) { return items_[index]; }
    const T& operator[](size_t index) const { return items_[index]; }
    T& back() { return items_[size_ - 1]; }
    const T& back() const { return items_[size_ - 1]; }
    T* begin() { return items_.data(); }
    T* end() { return items_.data() + size_; }
    const T* begin() const { return items_.data(); }
    const T* end() const { return items_.data() + size_; }

private:
    std::array<T, Capacity> items_{};
    size_t size_ = 0;
};
