// How a cart is shown: as a film, and by which engine.
#include "engine/cart/read/blocks.h"

namespace cart {

namespace {

constexpr Words<CameraMotion> CAMERA_MOTIONS[] = {
    {CameraMotion::still, "none still fixed static"},
    {CameraMotion::orbit, "spin orbit rotate turntable"},
    {CameraMotion::pan, "pan glide track scroll"},
    {CameraMotion::sway, "sway drift breathe"},
};

} // namespace

void read_film(CartReader& reader) {
    CartRecord& record = reader.record;
    const JsonValue& camera = reader.inherited("camera");
    const JsonValue& motion = camera.is_null() ? reader.inherited("motion") : camera;
    record.camera_motion = read_word(motion, CAMERA_MOTIONS, CameraMotion::automatic);
    record.loop_secs = lenient_f32(reader.inherited("loop_secs"), 4, 2.5F, 8);
    record.loop = is_true(reader.inherited("zumlet")) ||
                  is_one_of(keyword(reader.inherited("type")), "loop scene zumlet");
}

namespace {

constexpr Words<RenderEngine> ENGINES[] = {
    {RenderEngine::stack, "stack voxel pixelstack pixel_stack spritestack sprite_stack"},
    {RenderEngine::core, "core lit_2d side_2d pixelcore pixel_core"},
    {RenderEngine::voxel, "iso_voxel vudavorizo vudav_orizo voxel_world"},
};

// Waves, cricket, heists and couriers have their screens on the plain engine alone, and so has the island in the sky; a
// battle has them on two.
bool can_show(const CartRecord& record, RenderEngine engine) {
    if (record.custom || record.loop) return true;
    if (record.tactics) return engine == RenderEngine::stack;
    return record.mode == CartMode::plain && record.wave_mode == WaveMode::none && !record.is_sky_orchard();
}

} // namespace

void read_engine(CartReader& reader) {
    CartRecord& record = reader.record;
    const RenderEngine engine = read_word(reader.inherited("engine"), ENGINES, RenderEngine::context);
    record.engine = can_show(record, engine) ? engine : RenderEngine::context;
}

} // namespace cart
