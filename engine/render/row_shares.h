// Many small things that both cores draw: each draws the rows of the frame in which half of the work lies.
#pragma once

#include "engine/base/core_worker.h"
#include "engine/render/render_context.h"

#include <algorithm>
#include <array>

class RowShares {
public:
    // Something to draw at about this row of the frame; it may lie outside.
    void add(int row, size_t work = 1) {
        work_[static_cast<size_t>(std::clamp(row, 0, FRAME_HEIGHT - 1))] += work;
        total_ += work;
    }

    // Calls draw_rows(FrameRows) on each core. It must write nothing but those rows.
    template <class DrawRows>
    void draw(DrawRows draw_rows) const {
        int middle = 0;
        for (size_t above = 0; middle < FRAME_HEIGHT && above < total_ / 2; ++middle) {
            above += work_[static_cast<size_t>(middle)];
        }
        pixel_core::share_work([&] { draw_rows(FrameRows{0, middle}); },
                               [&] { draw_rows(FrameRows{middle, FRAME_HEIGHT}); });
    }

private:
    std::array<size_t, FRAME_HEIGHT> work_{}; // by row
    size_t total_ = 0;
};
