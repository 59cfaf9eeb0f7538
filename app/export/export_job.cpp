#include "app/export/export_job.h"

#include "app/export/border.h"
#include "app/export/gif.h"
#include "app/export/tag_chip.h"
#include "engine/base/core_worker.h"
#include "engine/base/file.h"
#include "engine/base/number.h"
#include "engine/base/text.h"
#include "engine/cart/cart_game.h"
#include "engine/codec/png_enc.h"
#include "engine/record/fields.h"
#include "engine/render/math.h"
#include "engine/render/render_context.h"
#include "engine/scene/scene.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace zumlet {

namespace {

using Pixels = std::vector<uint32_t>;

// A loop that plays for its pictures.
class Stage {
public:
    explicit Stage(const CartRecord& record) : game_(record) { game_.reset(context_); }

    void advance(float seconds) { game_.advance_and_render(context_, seconds); }
    Canvas picture() {
        game_.render(context_);
        Canvas frame = context_.frame_colour;
        for (uint32_t& pixel : frame) pixel |= colour::OPAQUE;
        return frame;
    }
    // Fails when the scene's script has failed in any picture so far.
    Result<> check() const {
        if (game_.scene && game_.scene->last_error) return std::unexpected(*game_.scene->last_error);
        return {};
    }

private:
    RenderContext context_{0, 1.3F, -0.12F};
    CartGame game_;
};

// --- Still pictures ---

struct Picture {
    uint32_t width;
    uint32_t height;
    Pixels pixels;
};

bool has_fading_paper(const CartRecord& record) {
    return record.engine == RenderEngine::context && record.scene && record.scene->paper_bottom;
}

// The frame, with a border where the screen has room for more; the scene sits a little below the middle.
Picture widened(const Canvas& frame, const CartRecord& record, uint32_t width, uint32_t height) {
    Picture canvas{width, height, Pixels(size_t{width} * height, wallpaper::border_colour(frame))};
    const size_t left = (width - FRAME_WIDTH) / 2;
    const size_t top = size_t{11} * (height - FRAME_HEIGHT) / 20;
    if (has_fading_paper(record)) {
        for (size_t i = 0; i < canvas.pixels.size(); ++i) {
            canvas.pixels[i] = scene::fading_paper(*record.scene, static_cast<int>(i % width) - static_cast<int>(left),
                                                   static_cast<int>(i / width) - static_cast<int>(top));
        }
    }
    for (size_t y = 0; y < FRAME_HEIGHT; ++y) {
        const uint32_t* row = frame.data() + y * FRAME_WIDTH;
        std::copy(row, row + FRAME_WIDTH, canvas.pixels.data() + (top + y) * width + left);
    }
    return canvas;
}

// Enlarged by a whole number, and cut to the size around the centre.
Picture enlarged(const Picture& canvas, uint32_t scale, ScreenSize size) {
    const uint32_t left = (scale * canvas.width - size.width) / 2;
    const uint32_t top = (scale * canvas.height - size.height) / 2;
    Picture out{size.width, size.height, {}};
    out.pixels.reserve(size_t{size.width} * size.height);
    for (uint32_t y = 0; y < size.height; ++y) {
        const uint32_t* row = canvas.pixels.data() + size_t{(y + top) / scale} * canvas.width;
        for (uint32_t x = 0; x < size.width; ++x) out.pixels.push_back(row[(x + left) / scale]);
    }
    return out;
}

Result<Canvas> render_still(const CartRecord& record) {
    Stage stage(record);
    for (int step = 0; step < 16; ++step) stage.advance(0.05F);
    Canvas picture = stage.picture();
    TRY(stage.check());
    return picture;
}

Result<Picture> make_picture(const ExportJob& job) {
    const auto [width, height] = job.screen;
    const uint32_t scale = std::max(std::min(width / FRAME_WIDTH, height / FRAME_HEIGHT), 1U);
    const auto needed = [scale](uint32_t size, int at_least) {
        return std::max((size + scale - 1) / scale, static_cast<uint32_t>(at_least));
    };
    const Canvas frame = TRY(render_still(job.record));
    Picture canvas = widened(frame, job.record, needed(width, FRAME_WIDTH), needed(height, FRAME_HEIGHT));
    wallpaper::draw_tag_chip(frame, canvas.pixels, canvas.width, job.tag);
    return enlarged(canvas, scale, job.screen);
}

// --- Loops ---

constexpr uint32_t LOOP_FRAMES = 60;

// `part` of the pixels become those of the other frame, in a dither pattern.
void dissolve(Pixels& frame, const Pixels& other, float part) {
    for (size_t i = 0; i < frame.size(); ++i) {
        const uint8_t threshold = math::BAYER[i / FRAME_WIDTH % 4][i % FRAME_WIDTH % 4];
        if (part > (static_cast<float>(threshold) + 0.5F) / 16) frame[i] = other[i];
    }
}

// Plays the loop frame by frame, and at frame 0 from its beginning. Its last frames dissolve into those that came just
// before the first, so that the loop closes.
class Film {
public:
    explicit Film(const ExportJob& job) : job_(job) {}

    const Pixels& frame(size_t i) {
        if (i == 0) begin();
        frame_ = next_frame();
        if (i == 0) std::ranges::copy(frame_, first_.begin());
        if (const size_t left = LOOP_FRAMES - i, blended = before_.size(); left <= blended) {
            const size_t place = blended - left;
            dissolve(frame_, before_[place], static_cast<float>(place + 1) / static_cast<float>(blended + 1));
        }
        wallpaper::draw_tag_chip(first_, frame_, FRAME_WIDTH, job_.tag);
        return frame_;
    }
    Result<> check() const { return stage_->check(); }

private:
    void begin() {
        const uint32_t blended = num::clamp(num::to_u32(std::round(0.14F / step_)), 1U, 15U);
        const uint32_t warm_up = std::max(num::to_u32(std::round(0.8F / step_)), 4U);
        stage_.reset(); // before there is a second one
        stage_.emplace(job_.record);
        before_.clear();
        for (uint32_t i = blended; i < warm_up; ++i) stage_->advance(step_);
        for (uint32_t i = 0; i < blended; ++i) before_.push_back(next_frame());
    }
    Pixels next_frame() {
        stage_->advance(step_);
        const Canvas frame = stage_->picture();
        return Pixels(frame.begin(), frame.end());
    }

    const ExportJob& job_;
    const float step_ = num::clamp(job_.record.loop_secs, 2.5F, 8.0F) / LOOP_FRAMES; // seconds
    std::optional<Stage> stage_;
    std::vector<Pixels> before_;
    Canvas first_;
    Pixels frame_;
};

// Hundredths of a second.
uint16_t frame_delay(float loop_secs) {
    return num::clamp(num::to<uint16_t>(std::round(loop_secs * 100 / LOOP_FRAMES)), uint16_t{5}, uint16_t{10});
}

// --- Files ---

struct ExportFile {
    uint32_t width;
    uint32_t height;
    std::string_view extension;
    std::string bytes;
};

Result<ExportFile> make_picture_file(const ExportJob& job) {
    const Picture picture = TRY(make_picture(job));
    return ExportFile{picture.width, picture.height, "png",
                      png::encode_truecolor(picture.width, picture.height, picture.pixels, true)};
}

// All frames at once take 24 MB, more than the handheld has left: they are made twice instead.
Result<ExportFile> make_loop_file(const ExportJob& job) {
    Film film(job);
    const auto frame = [&](size_t i) -> const Pixels& { return film.frame(i); };
    const uint32_t scale = job.screen.width >= 2 * FRAME_WIDTH && job.screen.height >= 2 * FRAME_HEIGHT ? 2 : 1;
    std::string bytes = wallpaper::encode_gif(frame, LOOP_FRAMES, FRAME_WIDTH, FRAME_HEIGHT, scale,
                                              frame_delay(job.record.loop_secs));
    TRY(film.check());
    return ExportFile{FRAME_WIDTH * scale, FRAME_HEIGHT * scale, "gif", std::move(bytes)};
}

ExportResult run_export(const ExportJob& job) {
    const ExportFile file = TRY(job.kind == ExportKind::Loop ? make_loop_file(job) : make_picture_file(job));
    std::string name = text::format("Zumlet-{}-{}x{}.{}", cart::slug(job.record.title), file.width, file.height,
                                    file.extension);
    TRY(file::create_folders(job.folder));
    std::filesystem::path path = job.folder / name;
    TRY(file::write_atomic(path, file.bytes)); // half a file would take up a full card for good
    return FinishedExport{std::move(path), std::move(name)};
}

} // namespace

void export_worker(ExportJob job, Sender<ExportResult> reply) noexcept {
    try {
        pixel_core::use_all_cores();
        reply.send(run_export(job));
    } catch (...) {
        // The viewer finds the channel closed.
    }
}

} // namespace zumlet
