/*
 * Draws a small picture of how given props or entities look in one of the engines. It puts them
 * into a bare sample cart, runs and draws that, does the same without them, and takes the place
 * where the two frames differ as the place where they are. That part, with a margin and in the
 * shape asked for, is cut from the first frame and scaled by averaging. If a cart doesn't load or
 * too little differs, the result is a plain panel of the same size.
 */
#include "app/studio/editor/style_sample.h"

#include "app/export/cart_run.h"
#include "app/studio/editor/choices.h"

#include <algorithm>
#include <optional>

namespace studio {

namespace {

// Both carts run for the same number of steps, so that what they have in common is at the same
// point when the frames are compared.
constexpr int STEPS = 10;
constexpr uint32_t MIN_DIFFERENCE = 90; // of the three channels together
constexpr size_t MIN_PIXELS = 20;       // fewer are nothing to see

// The props and entities go into the JSON as they are, so each has to be a run of objects with
// commas between them and without the outer brackets. The cart has no scenery of its own that
// could hide them.
std::string sample_cart(std::string_view engine, std::string_view props, std::string_view entities) {
    std::string cart = R"({"type": "game", "title": "Style Sample", "genre": "Preview", "auto_scene": false,
        "arena": {"half_w": 6, "half_h": 4, "ground": "grass", "base": [92, 140, 84], "accent": [214, 180, 96]},
        "decor": {"style": "none", "count": 0},
        "player": {"x": -5, "y": 3, "speed": 5.0},
        "goal": {"kind": "survive", "target": 60},
        "engine": ")";
    cart.append(engine).append(R"(", "props": [)").append(props);
    cart.append(R"(], "entities": [)").append(entities).append("]}");
    return cart;
}

struct SampleRender {
    Canvas frame;
    float anchor_x = 0; // on the screen: a little above the world's origin
    float anchor_y = 0;
};

std::optional<SampleRender> render_sample_cart(uint32_t engine, std::string_view props, std::string_view entities) {
    Result<std::unique_ptr<CartGame>> game =
        cart::game_from_json(sample_cart(ENGINE_CHOICES[engine].id, props, entities));
    if (!game) return std::nullopt;
    CartRun run(std::move(*game));
    for (int step = 0; step < STEPS; ++step) run.step({});
    SampleRender render{.frame = run.draw()};
    const Projected anchor = run.context.project(0, 0, 3);
    render.anchor_x = anchor.x;
    render.anchor_y = anchor.y;
    return render;
}

// Where two frames differ. Stray pixels at the edges don't count, except at the top.
struct Spot {
    float left = 0;
    float right = 0;
    float top = 0;
    float bottom = 0;
};

bool differs(uint32_t a, uint32_t b) {
    // The channels are unsigned, so the smaller is taken from the larger; the other way round
    // would wrap to a huge number.
    const auto distance = [](uint32_t x, uint32_t y) { return x > y ? x - y : y - x; };
    return distance(colour::red(a), colour::red(b)) + distance(colour::green(a), colour::green(b)) +
               distance(colour::blue(a), colour::blue(b)) >
           MIN_DIFFERENCE;
}

std::optional<Spot> find_difference(const Canvas& a, const Canvas& b) {
    std::vector<int> columns;
    std::vector<int> rows; // ascending as they are found
    for (int y = 0; y < FRAME_HEIGHT; ++y) {
        for (int x = 0; x < FRAME_WIDTH; ++x) {
            if (!differs(a.at(x, y), b.at(x, y))) continue;
            columns.push_back(x);
            rows.push_back(y);
        }
    }
    // This return also protects the next lines, as the size minus one would wrap for an empty
    // list.
    if (columns.size() < MIN_PIXELS) return std::nullopt;
    std::ranges::sort(columns);
    const size_t last = columns.size() - 1;
    // Takes the value that a given share of the pixels lies below. With 101 pixels, 4 and 96 pick
    // the items 4 and 96, so a few strays on either side move nothing. The list must be sorted.
    const auto at = [&](const std::vector<int>& values, size_t percent) {
        return static_cast<float>(values[last * percent / 100]);
    };
    return Spot{.left = at(columns, 4), .right = at(columns, 96), .top = at(rows, 0), .bottom = at(rows, 96)};
}

struct Crop {
    float centre_x = 0;
    float centre_y = 0;
    float width = 0;
};

// Height is turned into the width it needs at the picture's shape. For a spot of 40 by 40 and a
// picture of 100 by 50, the width needs 52, the height 104 and the lower limit is 60, so the crop
// is 104 wide.
Crop crop_around(const Spot& spot, float width, float height) {
    const float wide = 1.3F * (spot.right - spot.left);
    const float high = 1.3F * (spot.bottom - spot.top) * width / height;
    return {.centre_x = (spot.left + spot.right) * 0.5F,
            .centre_y = (spot.top + spot.bottom) * 0.5F,
            .width = std::min(std::max({wide, high, 0.6F * width}), float{FRAME_WIDTH})};
}

std::vector<uint32_t> cut_out(const Canvas& frame, const Crop& crop, int width, int height) {
    const auto w = static_cast<float>(width);
    const auto h = static_cast<float>(height);
    // Narrowed if the matching height would be more than the frame has; the height then follows
    // from the width, so nothing is stretched.
    const float crop_width = std::min(crop.width, FRAME_HEIGHT * w / h);
    const float crop_height = crop_width * h / w;
    // A crop that reaches over the edge is moved back inside and keeps its size, so the spot may
    // be off centre.
    const float left = num::clamp(crop.centre_x - crop_width / 2, 0.0F, FRAME_WIDTH - crop_width);
    const float top = num::clamp(crop.centre_y - crop_height / 2, 0.0F, FRAME_HEIGHT - crop_height);
    const float step = crop_width / w;
    const auto source = [step](float start, int position) {
        return num::to_i32(start + step * static_cast<float>(position));
    };

    std::vector<uint32_t> picture;
    for (int y = 0; y < height; ++y) {
        const int y0 = source(top, y);
        // When the picture is enlarged, two neighbouring edges can fall on the same source pixel.
        // Taking at least one keeps average from dividing by zero.
        const int y1 = num::clamp(source(top, y + 1), y0 + 1, FRAME_HEIGHT);
        for (int x = 0; x < width; ++x) {
            const int x0 = source(left, x);
            const int x1 = num::clamp(source(left, x + 1), x0 + 1, FRAME_WIDTH);
            picture.push_back(average(frame, x0, y0, x1, y1));
        }
    }
    return picture;
}

} // namespace

std::vector<uint32_t> render_style_sample(uint32_t engine, std::string_view props, std::string_view entities, int width,
                                          int height) {
    const std::vector<uint32_t> blank(static_cast<size_t>(width) * static_cast<size_t>(height), ui::PANEL);
    const std::optional<SampleRender> sample = render_sample_cart(engine, props, entities);
    if (!sample) return blank;
    const std::optional<SampleRender> empty = render_sample_cart(engine, {}, {});
    if (!empty) return blank;
    const std::optional<Spot> spot = find_difference(sample->frame, empty->frame);
    if (!spot) return blank;

    Crop crop = crop_around(*spot, static_cast<float>(width), static_cast<float>(height));
    // Props of the first engine are all shown at one scale.
    if (engine == 0 && !props.empty()) crop = {sample->anchor_x + 16, sample->anchor_y, 150};
    return cut_out(sample->frame, crop, width, height);
}

// The right and bottom edges are not included, and the area must hold at least one pixel. The
// division rounds down: 255 and 0 give 127.
uint32_t average(const Canvas& frame, int left, int top, int right, int bottom) {
    uint32_t red = 0;
    uint32_t green = 0;
    uint32_t blue = 0;
    for (int y = top; y < bottom; ++y) {
        for (int x = left; x < right; ++x) {
            const uint32_t pixel = frame.at(x, y);
            red += colour::red(pixel);
            green += colour::green(pixel);
            blue += colour::blue(pixel);
        }
    }
    const auto count = static_cast<uint32_t>((right - left) * (bottom - top));
    return colour::pixel(red / count, green / count, blue / count);
}

} // namespace studio
