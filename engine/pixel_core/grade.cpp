// From light to the colours of the palette. Below the full level a block of 2x2 or 4x4 pixels shares what it can: most
// of its pixels are of one surface.
#include "engine/pixel_core/planes.h"
#include "engine/pixel_core/shade.h"
#include "engine/render/colour.h"
#include "engine/render/math.h"
#include "engine/render/render_settings.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstddef>
#include <cstring>

namespace pixel_core {
namespace {

constexpr int BLOOM_WIDTH = FRAME_WIDTH / 2;
constexpr int BLOOM_HEIGHT = FRAME_HEIGHT / 2;

// --- Tone: linear light to 32 levels ---

uint32_t tone(const PixelCore& core, float light) {
    constexpr float SHOULDER = 0.8F;
    float value = light * core.exposure;
    if (value > SHOULDER) value = SHOULDER + 0.2F * (value - SHOULDER) / (value - SHOULDER + 0.2F);
    value = value > 0 ? std::min(value, 1.0F) : 0.0F; // a NaN is black
    return core.linear_to_srgb5[std::min(num::to_u32(value * 4095.0F + 0.5F), 4095U)];
}

// The same by the highest bits of the float, which saves the division.
struct ToneTable {
    static constexpr int32_t FIRST = 0x38800000; // 2^-14
    static constexpr int32_t LAST = 2047;        // just below 4
    std::array<uint8_t, LAST + 1> levels;

    explicit ToneTable(const PixelCore& core) {
        for (int32_t i = 0; i <= LAST; ++i) {
            const float middle = std::bit_cast<float>(FIRST + 0x8000 + (i << 16));
            levels[static_cast<size_t>(i)] = static_cast<uint8_t>(tone(core, middle));
        }
    }
    uint32_t operator()(float light) const {
        const int32_t bucket = (std::max(std::bit_cast<int32_t>(light), FIRST) - FIRST) >> 16;
        return levels[static_cast<size_t>(std::min(bucket, LAST))];
    }
};

// --- Dither ---

// For each share of a second colour the pixels of a 4x4 square that take it, one bit each.
using DitherMasks = std::array<uint16_t, 256>;

DitherMasks dither_masks(float strength) {
    DitherMasks masks{};
    if (!(strength > 0.001F)) return masks;
    for (uint32_t mix = 1; mix < masks.size(); ++mix) {
        const float share = std::fmax(0.0F, 0.5F - (0.5F - static_cast<float>(mix) / 510.0F) / strength);
        for (uint32_t place = 0; place < 16; ++place) {
            const float threshold = static_cast<float>(2 * math::BAYER[place / 4][place % 4] + 1) / 32.0F;
            masks[mix] = static_cast<uint16_t>(masks[mix] | uint32_t{share > threshold} << place);
        }
    }
    return masks;
}

enum DitherSlot : uint8_t { Never, Far, LampLit, Plain };

// The two colours that stand for one, and where the second shows.
struct Ink {
    uint32_t nearest = 0;
    uint32_t second = 0;
    uint32_t second_places = 0;
};

struct Grader {
    explicit Grader(const Shader& with)
        : shader(with), core(with.core), glow(RENDER_SETTINGS.glow != 0 ? core.bloom_strength : 0.0F),
          dither{DitherMasks{}, dither_masks(core.far_dither_strength), dither_masks(0.35F * core.dither_strength),
                 dither_masks(core.dither_strength)} {}

    const Shader& shader;
    const PixelCore& core;
    float glow = 0;
    std::array<DitherMasks, 4> dither; // by DitherSlot

    bool is_unlit(const GPixel& pixel) const { return core.materials[pixel.material & 31U].unlit; }

    DitherSlot slot(const GPixel& pixel, bool lamp_lit) const {
        if (pixel.layer <= core.unlit_max_layer) return Never;
        if (pixel.layer > 140) return Far;
        return lamp_lit ? LampLit : Plain;
    }

    // What the bloom adds to a pixel. `bloom` has the strength in it.
    LightColour glow_on(const GPixel& pixel, LightColour bloom) const {
        if (pixel.layer <= core.unlit_max_layer) return {};
        if (core.bloom_tint <= 0.01F || pixel.layer == 255 || pixel.emission > 24) return bloom;
        const LightColour albedo = linear_albedo(core, pixel.albedo);
        const auto tinted = [this](float light, float surface) {
            return (1.0F - core.bloom_tint) * light +
                   core.bloom_tint * std::min(core.bloom_tint_gain * light * surface, 1.45F * light);
        };
        return {tinted(bloom.r, albedo.r), tinted(bloom.g, albedo.g), tinted(bloom.b, albedo.b)};
    }

    Ink ink(uint32_t r, uint32_t g, uint32_t b, DitherSlot in) const {
        const PaletteMatch match = core.palette.nearest_table[r << 10 | g << 5 | b];
        const auto& colours = core.palette.canvas_colors;
        return {colours[match.nearest], colours[match.second], dither[in][match.mix]};
    }

    // The dither moves with the scenery.
    uint32_t put(const Ink& ink, const GPixel& pixel, int x, int y) const {
        if (ink.second_places == 0) return ink.nearest;
        const ScrollOrigin origin = core.scroll_origins[pixel.scroll_slot & 31U];
        const auto column = static_cast<uint32_t>(x + origin.x) & 3;
        const auto row = static_cast<uint32_t>(y + origin.y) & 3;
        return ink.second_places >> (column + 4 * row) & 1 ? ink.second : ink.nearest;
    }
};

bool has_light(LightColour colour) { return colour.r + colour.g + colour.b > 0.00001F; }

// --- Full: every pixel for itself ---

void grade_pixels(const Grader& with, Canvas& canvas) {
    const PixelCore& core = with.core;
    std::array<std::array<float, FRAME_WIDTH>, 3> bloom{};
    for (int y = 0; y < FRAME_HEIGHT; ++y) {
        if (with.glow > 0.001F) {
            stretch_row(core.bloom_r.data(), BLOOM_WIDTH, BLOOM_HEIGHT, 2, y, bloom[0].data());
            stretch_row(core.bloom_g.data(), BLOOM_WIDTH, BLOOM_HEIGHT, 2, y, bloom[1].data());
            stretch_row(core.bloom_b.data(), BLOOM_WIDTH, BLOOM_HEIGHT, 2, y, bloom[2].data());
        }
        for (int x = 0; x < FRAME_WIDTH; ++x) {
            const auto i = static_cast<size_t>(y * FRAME_WIDTH + x);
            const GPixel& pixel = core.gbuf[i];
            if (with.is_unlit(pixel)) {
                canvas[i] = colour::swap_red_blue(pixel.albedo);
                continue;
            }
            LightColour light{core.lit_r[i], core.lit_g[i], core.lit_b[i]};
            const auto column = static_cast<size_t>(x);
            const LightColour around{bloom[0][column], bloom[1][column], bloom[2][column]};
            if (has_light(around)) light += with.glow_on(pixel, around * with.glow);
            const Ink ink = with.ink(tone(core, light.r), tone(core, light.g), tone(core, light.b),
                                     with.slot(pixel, core.light_mask[i]));
            canvas[i] = with.put(ink, pixel, x, y);
        }
    }
}

// --- Normal and simple: by blocks ---

struct BlockGrader : Grader {
    explicit BlockGrader(const Shader& with) : Grader(with), levels(core) {
        for (size_t i = 0; i < surface.size(); ++i) {
            surface[i] = core.srgb_to_linear[i] + 0.01F;
            per_surface[i] = 1.0F / surface[i];
        }
    }

    ToneTable levels;
    std::array<float, 256> surface; // linear albedo, never 0
    std::array<float, 256> per_surface;

    Ink ink_of(LightColour light, DitherSlot in) const {
        return ink(levels(light.r), levels(light.g), levels(light.b), in);
    }
};

LightColour by_albedo(const std::array<float, 256>& table, uint32_t albedo) {
    return {table[albedo >> 16 & 0xFF], table[albedo >> 8 & 0xFF], table[albedo & 0xFF]};
}

// Whether only the albedo, the direction or the share of light differ. Asked for every pixel: by words, not by fields.
bool same_surface(const GPixel& a, const GPixel& b) {
    static_assert(offsetof(GPixel, layer) == 4 && offsetof(GPixel, emission) == 7 && offsetof(GPixel, material) == 8);
    const auto difference = [&](size_t offset) {
        uint32_t words[2];
        std::memcpy(&words[0], reinterpret_cast<const char*>(&a) + offset, 4);
        std::memcpy(&words[1], reinterpret_cast<const char*>(&b) + offset, 4);
        return words[0] ^ words[1];
    };
    return ((difference(4) & 0xFF0000FF) | (difference(8) & 0xFF)) == 0;
}

// A block is known by its top left pixel. What that costs is shared by those that look like it, in this block and in
// the next ones of the row.
class Block {
public:
    explicit Block(const BlockGrader& with) : with_(with) {}

    void move_to(int x, int y, size_t cell) {
        const PixelCore& core = with_.core;
        const GPixel& reference = core.gbuf.at(x, y);
        const LightColour lit{core.lit_r[cell], core.lit_g[cell], core.lit_b[cell]};
        const auto place = static_cast<size_t>((y >> 1) * BLOOM_WIDTH + (x >> 1));
        const LightColour bloom{core.bloom_r[place], core.bloom_g[place], core.bloom_b[place]};
        const bool blooms = with_.glow > 0.001F && has_light(bloom);
        const DitherSlot slot = with_.slot(reference, core.light_mask[cell]);
        const bool unlit = with_.is_unlit(reference);
        const bool looks_the_same = !blooms && !blooms_ && slot == slot_ && unlit == unlit_ &&
                                    reference.albedo == reference_.albedo && lit.r == lit_.r && lit.g == lit_.g &&
                                    lit.b == lit_.b;
        reference_ = reference;
        cell_ = cell;
        if (looks_the_same) return;
        lit_ = lit;
        bloom_ = bloom * with_.glow;
        blooms_ = blooms;
        slot_ = slot;
        unlit_ = unlit;
        other_albedo_ = 0;
        if (!unlit_) ink_ = with_.ink_of(bloomed(lit_, reference_), slot_);
    }

    uint32_t colour(const GPixel& pixel, int x, int y) {
        if (!same_surface(pixel, reference_)) return colour_elsewhere(pixel, x, y);
        if (unlit_) return colour::swap_red_blue(pixel.albedo);
        if (pixel.albedo == reference_.albedo) return with_.put(ink_, pixel, x, y);
        return other_colour(pixel, x, y);
    }

private:
    LightColour bloomed(LightColour light, const GPixel& pixel) const {
        return blooms_ ? light + with_.glow_on(pixel, bloom_) : light;
    }
    // Of the same surface.
    [[gnu::noinline]] uint32_t other_colour(const GPixel& pixel, int x, int y) {
        if (pixel.albedo != other_albedo_) {
            other_albedo_ = pixel.albedo;
            const LightColour light = lit_ * by_albedo(with_.per_surface, reference_.albedo);
            other_ink_ = with_.ink_of(bloomed(light * by_albedo(with_.surface, other_albedo_), pixel), slot_);
        }
        return with_.put(other_ink_, pixel, x, y);
    }

    [[gnu::noinline]] uint32_t colour_elsewhere(const GPixel& pixel, int x, int y) const {
        if (with_.is_unlit(pixel)) return colour::swap_red_blue(pixel.albedo);
        const LightColour light = bloomed(with_.shader.shade(x, y, cell_), pixel);
        return with_.put(with_.ink_of(light, with_.slot(pixel, with_.core.light_mask[cell_])), pixel, x, y);
    }

    const BlockGrader& with_;
    GPixel reference_{};
    size_t cell_ = 0;
    LightColour lit_;
    LightColour bloom_;
    bool blooms_ = true; // no block is like the one before the first
    bool unlit_ = false;
    DitherSlot slot_ = Never;
    Ink ink_;
    uint32_t other_albedo_ = 0; // the last one met on the same surface; 0 is none
    Ink other_ink_;
};

template <int SHIFT>
void grade_blocks(const BlockGrader& with, int first, int last, Canvas& canvas) {
    constexpr int SIZE = 1 << SHIFT;
    for (int y = first; y < last; y += SIZE) {
        Block block(with);
        for (int x = 0; x < FRAME_WIDTH; x += SIZE) {
            block.move_to(x, y, static_cast<size_t>((y >> SHIFT) * (FRAME_WIDTH >> SHIFT) + (x >> SHIFT)));
            std::array<std::array<uint32_t, SIZE>, SIZE> colours; // all else stays in registers
            for (int row = 0; row < SIZE; ++row) {
                const GPixel* pixels = &with.core.gbuf.at(x, y + row);
                for (int column = 0; column < SIZE; ++column) {
                    colours[static_cast<size_t>(row)][static_cast<size_t>(column)] =
                        block.colour(pixels[column], x + column, y + row);
                }
            }
            for (int row = 0; row < SIZE; ++row) {
                std::memcpy(&canvas.at(x, y + row), &colours[static_cast<size_t>(row)], sizeof colours[0]);
            }
        }
    }
}

} // namespace

void grade(const Shader& shader, Canvas& canvas) {
    if (shader.level == LightLevel::Full) return grade_pixels(Grader(shader), canvas);
    const BlockGrader with(shader);
    share_rows(0, [&](int first, int last) {
        if (shader.level == LightLevel::Normal) {
            grade_blocks<1>(with, first, last, canvas);
        } else {
            grade_blocks<2>(with, first, last, canvas);
        }
    });
}

} // namespace pixel_core
