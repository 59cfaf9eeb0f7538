/*
 * Makes icons that fit a given box. A model is drawn into the context's frame with a camera of its
 * own, cropped to what was drawn and outlined; fit_sprite repeats this at other values of the
 * shared kit_scale until the size suits. The gear takes another path and is computed pixel by
 * pixel, without the context. Rendering a model overwrites the frame and resets the camera, so a
 * caller can't keep either across a call.
 */
#include "engine/theme/pellago/icon_sprite.h"

#include "engine/render/colour.h"
#include "engine/render/render_context.h"
#include "engine/theme/pellago/kit.h"

#include <algorithm>
#include <cmath>

namespace {

// --- The gear ---

// From the reference colour a little toward the theme's tint.
uint32_t gear_body_colour(uint32_t tint) {
    constexpr RGB REFERENCE = {126, 169, 192};
    const auto channel = [](uint8_t reference, uint32_t toward) {
        const auto from = static_cast<float>(reference);
        // Moves 12% of the way, up or down: a red of 126 with a tint of 255 becomes about 141.
        // Floats are needed because the difference may be negative.
        return num::to_u8(from + 0.12F * (static_cast<float>(toward) - from));
    };
    return colour::pixel(channel(REFERENCE.r, colour::red(tint)), channel(REFERENCE.g, colour::green(tint)),
                         channel(REFERENCE.b, colour::blue(tint)));
}

// At a point of the square from -1 to 1.
uint32_t gear_pixel(float x, float y, uint32_t body) {
    const float distance = std::hypot(x, y);
    const float rim = std::cos(8 * std::atan2(y, x)) > 0.12F ? 0.99F : 0.76F; // eight teeth
    // The tests run from the outside in, and the later ones rely on the earlier: first the hole
    // and the surroundings, then the dark lines, then the ring inside the middle line, last the
    // body's shading.
    if (distance < 0.245F || distance > rim) return 0;
    if (distance < 0.31F || distance > rim - 0.07F || std::abs(distance - 0.51F) < 0.035F) {
        return colour::pixel(32, 38, 61);
    }
    if (distance < 0.51F) return y + x < 0 ? colour::pixel(255, 224, 139) : colour::pixel(204, 116, 50);
    if (y > 0 && distance > rim - 0.16F) return colour::pixel(61, 80, 109);
    if (y + x < -0.36F) return colour::pixel(242, 252, 255);
    return body;
}

IconSprite gear_sprite(int size, uint32_t tint) {
    IconSprite sprite = theme_pack::blank_image(size, size);
    const uint32_t body = gear_body_colour(tint);
    // The middle of a pixel.
    const auto position = [size](int i) { return static_cast<float>(2 * i + 1) / static_cast<float>(size) - 1; };
    // With size 4 the pixels lie at -0.75, -0.25, 0.25 and 0.75, so the gear is centred for even
    // and odd sizes alike.
    for (int y = 0; y < size; ++y) {
        for (int x = 0; x < size; ++x) sprite.at(x, y) = gear_pixel(position(x), position(y), body);
    }
    return sprite;
}

// --- Models ---

void prepare_canvas(RenderContext& context, theme_pellago::IconView view) {
    Camera& camera = context;
    camera = {.yaw_cos = std::cos(view.yaw),
              .yaw_sin = std::sin(view.yaw),
              .elev_sin = std::sin(view.elevation),
              .elev_cos = std::cos(view.elevation)};
    context.shadow_dx = 1;
    context.shadow_dy = 0;
    // Must be set before clear().
    context.clear_colour = 0;
    context.clear();
}

// What was drawn, in a margin of one pixel.
IconSprite crop_drawn(const RenderContext& context) {
    int left = FRAME_WIDTH;
    int top = FRAME_HEIGHT;
    int right = -1;
    int bottom = -1;
    // Depth decides, not colour, so black parts of a model count as drawn too.
    const auto drawn = [&](int x, int y) { return context.frame_depth.at(x, y) > EMPTY_BELOW; };
    for (int y = 0; y < FRAME_HEIGHT; ++y) {
        for (int x = 0; x < FRAME_WIDTH; ++x) {
            if (!drawn(x, y)) continue;
            left = std::min(left, x);
            right = std::max(right, x);
            top = std::min(top, y);
            bottom = y;
        }
    }
    // Nothing was drawn: one transparent pixel.
    if (right < 0) return theme_pack::blank_image(1, 1);
    // One for the inclusive end and two for the margins: columns 10 to 12 give a width of 5.
    IconSprite sprite = theme_pack::blank_image(right - left + 3, bottom - top + 3);
    for (int y = top; y <= bottom; ++y) {
        for (int x = left; x <= right; ++x) {
            // The opaque bits keep a black pixel from becoming 0, which means transparent.
            if (drawn(x, y)) sprite.at(x - left + 1, y - top + 1) = context.frame_colour.at(x, y) | colour::OPAQUE;
        }
    }
    return sprite;
}

IconSprite outlined(const IconSprite& sprite) {
    const auto solid = [&](int x, int y) { return sprite.inside(x, y) && sprite.at(x, y) != 0; };
    // Reads from `sprite` and writes to a copy; in a single picture the new outline would count as
    // solid and keep growing. The margin left by crop_drawn gives it room.
    IconSprite result = sprite;
    for (int y = 0; y < sprite.height; ++y) {
        for (int x = 0; x < sprite.width; ++x) {
            if (solid(x, y)) continue;
            if (solid(x + 1, y) || solid(x - 1, y) || solid(x, y + 1) || solid(x, y - 1)) {
                result.at(x, y) = colour::pixel(22, 20, 24);
            }
        }
    }
    return result;
}

// Models outside of fit_sprite have their natural size.
struct KitScaleReset {
    // Resets on entry and on every way out, so a scale can't leak into the next model.
    KitScaleReset() { theme_pellago::kit_scale = 1; }
    KitScaleReset(const KitScaleReset&) = delete;
    KitScaleReset& operator=(const KitScaleReset&) = delete;
    ~KitScaleReset() { theme_pellago::kit_scale = 1; }
};

} // namespace

namespace theme_pellago {

IconSprite render_model_sprite(RenderContext& context, IconView view, FunctionRef<void(RenderContext&)> draw) {
    prepare_canvas(context, view);
    draw(context);
    // Works on the finished drawing and so stands between draw and the crop, which reads the
    // frame.
    context.apply_rim_and_ink();
    static_cast<Camera&>(context) = {}; // the default view
    return outlined(crop_drawn(context));
}

IconSprite fit_sprite(int box_width, int box_height, FunctionRef<IconSprite()> render) {
    // How much larger the sprite could be, its margins left out.
    const auto room = [](int box, int size) { return static_cast<float>(box - 2) / static_cast<float>(size - 2); };
    const KitScaleReset reset;
    IconSprite sprite = render();
    for (int refits = 0; refits < 4; ++refits) {
        // The tighter side decides. A sprite of 22 x 12 in a box of 40 x 40 has room for 1.9 and
        // 3.8, so the scale grows by 1.9 * 0.98 = 1.86.
        const float ratio = std::fmin(room(box_width, sprite.width), room(box_height, sprite.height));
        // Good enough when it fits and less than a quarter could be gained.
        if (sprite.width <= box_width && sprite.height <= box_height && ratio < 1.25F) break;
        // A ratio below 1 shrinks the model. Growth is capped at 2.5 a round, and 0.98 leaves some
        // slack for rounding. After the fourth refit the sprite is returned without another test.
        kit_scale *= std::fmin(ratio, 2.5F) * 0.98F;
        sprite = render();
    }
    return sprite;
}

void blit_sprite(PackImage& image, const IconSprite& sprite, int centre_x, int centre_y, int scale) {
    const int width = sprite.width * scale;
    const int height = sprite.height * scale;
    const int left = centre_x - width / 2;
    const int top = centre_y - height / 2;
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            const uint32_t pixel = sprite.at(x / scale, y / scale);
            // Transparent pixels leave the image as it is, and what falls outside it is cut off.
            if (pixel != 0 && image.inside(left + x, top + y)) image.at(left + x, top + y) = pixel;
        }
    }
}

} // namespace theme_pellago

namespace panorama {

IconSprite render_icon_sprite(RenderContext& context, HeroPropKind kind, uint8_t variant, uint32_t tint, int box_width,
                              int box_height) {
    // Square, by the shorter side of the box.
    if (kind == HeroPropKind::Gear) return gear_sprite(std::min(box_width, box_height), tint);
    // What is flat, or bears a flat sign, is best seen from the front.
    constexpr std::array FLAT = {HeroPropKind::Heart, HeroPropKind::Info, HeroPropKind::PowerButton,
                                 HeroPropKind::PlayButton};
    theme_pellago::IconView view;
    if (std::ranges::find(FLAT, kind) != FLAT.end()) view = {0.3F, 0.22F};
    const auto draw = [&](RenderContext& target) { theme_pellago::draw_hero_prop(target, kind, variant, tint); };
    return theme_pellago::fit_sprite(box_width, box_height,
                                     [&] { return theme_pellago::render_model_sprite(context, view, draw); });
}

} // namespace panorama
