// What a house wears on top, besides the slopes of a pitched roof.
#include "engine/cart/houses/building.h"
#include "engine/cart/houses/turned_body.h"
#include "engine/kit/shapes.h"
#include "engine/render/ink_tag.h"
#include "engine/render/sample.h"

#include <algorithm>

namespace cart_render {
namespace {

using colour::rgb;

// `deck` is a height in the world while `parapet` is measured from the deck, so only top() may be
// compared with other world heights.
struct FlatRoof {
    RenderContext& context;
    const BuildingSpec& spec;
    float deck;
    float parapet; // its height

    float top() const { return deck + parapet; }
    void wall_box(float x0, float y0, float z0, float x1, float y1, float z1, float grain) const {
        context.draw_box(spec.wall_colour, x0, y0, z0, x1, y1, z1, grain);
    }
};

void draw_deck(const FlatRoof& roof) {
    const BuildingSpec& spec = roof.spec;
    const uint32_t colour = spec.style == BuildingStyle::temple ? rgb(174, 152, 128)
                            : spec.style == BuildingStyle::fort ? rgb(198, 152, 112)
                                                                : rgb(168, 160, 150);
    // The default roof spec stands where draw_gable_end passes the building's own pitch, shape and
    // ridge to the same height function.
    kit::draw_dome(roof.context, MaterialKind::stone, colour, spec.x0, spec.y0, spec.x1, spec.y1, roof.deck,
                   [](float u, float v) { return kit::roof_height({}, u, v); });
}

// --- Edges ---

// Which stubs of a broken wall still stand along an edge, and how high.
struct Breakage {
    // Salts are added to the stub's number, so presence and height come from different noise
    // values. They lie 20 apart, which keeps the keys distinct for up to 20 stubs, or about 13
    // units of edge.
    uint32_t presence_salt;
    float gone; // share of the stubs
    uint32_t height_salt;
    float lowest; // in parapets
    float variation;
};
constexpr Breakage FRONT_BREAKAGE = {120, 0.38F, 140, 0.55F, 0.9F};
constexpr Breakage SIDE_BREAKAGE = {160, 0.42F, 180, 0.5F, 0.85F};

// Calls draw(start, end, height, k) for every stub.
template <class Draw>
void walk_stubs(const FlatRoof& roof, const Breakage& breakage, float start, float end, Draw draw) {
    constexpr float WIDTH = 0.55F, GAP = 0.12F;
    uint32_t k = 0;
    // The number advances for missing stubs too, so one stub's fate does not shift the keys of the
    // next. Stopping 0.25 short of the end rules out slivers: an edge of 1.7 gets stubs at 0, 0.67
    // and 1.34, the last only 0.36 wide.
    for (float at = start; at < end - 0.25F; ++k) {
        const float width = std::min(WIDTH, end - at);
        const uint32_t seed = roof.spec.seed;
        // With a parapet of 0.38 and noise from 0 to 1, front stubs are about 0.21 to 0.55 high,
        // so some rise above an intact parapet.
        const float height = roof.parapet * (breakage.lowest +
                                             breakage.variation * kit::hash_noise2(seed, k + breakage.height_salt));
        if (kit::hash_noise2(seed, k + breakage.presence_salt) > breakage.gone && height > 0.1F) {
            draw(at, at + width, height, static_cast<float>(k));
        }
        at += width + GAP;
    }
}

void draw_broken_walls(const FlatRoof& roof) {
    const BuildingSpec& spec = roof.spec;
    const float deck = roof.deck;
    // Stubs are boxes 0.2 thick that straddle the wall plane, 0.14 inwards and 0.06 outwards.
    walk_stubs(roof, FRONT_BREAKAGE, spec.x0, spec.x1, [&](float start, float end, float height, float k) {
        roof.wall_box(start, spec.y1 - 0.14F, deck, end, spec.y1 + 0.06F, deck + height, k);
    });
    walk_stubs(roof, SIDE_BREAKAGE, spec.y0, spec.y1, [&](float start, float end, float height, float k) {
        roof.wall_box(spec.x1 - 0.14F, start, deck, spec.x1 + 0.06F, end, deck + height, k);
    });
}

void draw_parapet(const FlatRoof& roof) {
    const BuildingSpec& spec = roof.spec;
    const auto face = [&](int base, float x0, float y0, float x1, float y1) {
        roof.context.draw_material_box(static_cast<uint8_t>(spec.material), spec.wall_colour, base, x0, y0, x1, y1,
                                       roof.deck, roof.top());
    };
    // The four faces have no thickness. The ones along y0 and x0 are needed as well, since their
    // inner sides show across the open deck.
    face(3, spec.x0, spec.y1, spec.x1, spec.y1);
    face(2, spec.x1, spec.y0, spec.x1, spec.y1);
    face(3, spec.x0, spec.y0, spec.x1, spec.y0);
    face(3, spec.x0, spec.y0, spec.x0, spec.y1);
    // The box runs from the given corner to x1, y1, so passing x0, y1 makes a strip along the
    // front and x1, y0 one along the side. Both cover the corner where they meet.
    const auto coping = [&](float x0, float y0, float grain) {
        roof.context.draw_box(spec.trim_colour, x0 - 0.1F, y0 - 0.1F, roof.top() - 0.02F, spec.x1 + 0.1F,
                              spec.y1 + 0.1F, roof.top() + 0.06F, grain);
    };
    coping(spec.x0, spec.y1, 3);
    coping(spec.x1, spec.y0, 5);
}

// --- Rooftop features ---

void draw_merlons(const FlatRoof& roof) {
    constexpr float SPACING = 0.78F, WIDTH = 0.42F;
    const BuildingSpec& spec = roof.spec;
    // Begins 0.02 below the top of the coping, so that the merlons sit in it without a gap.
    const float foot = roof.top() + 0.04F;
    const float tip = roof.top() + 0.52F;
    const Steps front(spec.x0 + 0.25F, spec.x1 - 0.2F, SPACING);
    // Steps supplies only the two ends; the stride stays at SPACING, which leaves 0.36 between
    // merlons.
    for (float x = front.start; x < front.end; x += SPACING) {
        roof.wall_box(x, spec.y1 - 0.14F, foot, x + WIDTH, spec.y1 + 0.12F, tip, 5 * x);
    }
    const Steps side(spec.y0 + 0.25F, spec.y1 - 0.2F, SPACING);
    for (float y = side.start; y < side.end; y += SPACING) {
        roof.wall_box(spec.x1 - 0.14F, y, foot, spec.x1 + 0.12F, y + WIDTH, tip, 5 * y);
    }
}

// A turned body with light staves down its side.
void draw_staved_body(RenderContext& context, const Ramp& ramp, FunctionRef<float(float)> radius, Vec3 foot,
                      float height) {
    // A stave is the first fifth of every period of about 0.93 in angle, raised by one shade.
    // Height plays no part, so the staves run straight up, and floor keeps the fraction between 0
    // and 1 for negative angles too.
    paint_turned_body(context, foot, height, radius, [&](int light, float angle, float) {
        const float stave = 3 * (foot.y + 0.36F * angle);
        return shade_of(ramp, light + (stave - num::floor(stave) < 0.2F ? 1 : 0));
    });
}

void draw_finial(const FlatRoof& roof) {
    constexpr uint32_t GOLD = rgb(224, 180, 64);
    constexpr float HEIGHT = 1.35F;
    const BuildingSpec& spec = roof.spec;
    // Must stay in scope until both the body and the disc are drawn, so that the two share one ink
    // tag.
    const InkScope ink(roof.context, kit::own_or_tinted_tag(roof.context, GOLD, 0xC7));
    const Ramp gold = cached_shade_ramp(GOLD);
    const Vec3 foot = {(spec.x0 + spec.x1) / 2, (spec.y0 + spec.y1) / 2, roof.deck + 0.05F};
    // Receives a height in world units, not a fraction, hence the division. The steps are 0.42,
    // then 0.24, then a taper from about 0.21 down to 0.05, which matches the disc that closes the
    // tip.
    const auto radius = [](float rise) {
        const float t = rise / HEIGHT;
        return t < 0.25F ? 0.42F : t < 0.65F ? 0.24F : (1 - t) * 0.45F + 0.05F;
    };
    draw_staved_body(roof.context, gold, radius, foot, HEIGHT);
    roof.context.draw_disc(gold[3], foot.x, foot.y, foot.z + HEIGHT, 0.05F);
}

void draw_water_tank(const FlatRoof& roof) {
    constexpr float RADIUS = 0.36F, LEGS = 0.45F, HEIGHT = 0.72F;
    const BuildingSpec& spec = roof.spec;
    // The foot of the tank is above the deck by the length of the legs, which reach from the deck
    // up to foot.z. Their outer corners are about 0.35 from the centre, just within the radius of
    // 0.36.
    const Vec3 foot = {spec.x0 + 0.25F * (spec.x1 - spec.x0), spec.y0 + 0.3F * (spec.y1 - spec.y0), roof.deck + LEGS};
    for (float dx : {-0.22F, 0.22F}) {
        for (float dy : {-0.22F, 0.22F}) {
            roof.context.draw_box(rgb(84, 80, 84), foot.x + dx - 0.03F, foot.y + dy - 0.03F, roof.deck,
                                  foot.x + dx + 0.03F, foot.y + dy + 0.03F, foot.z, 0);
        }
    }
    const uint32_t colour = spec.style == BuildingStyle::querlin ? rgb(44, 48, 56) : rgb(78, 86, 98);
    const Ramp metal = material_shade_ramp(static_cast<uint8_t>(MaterialKind::metal), colour);
    draw_staved_body(roof.context, metal, [](float) { return RADIUS; }, foot, HEIGHT);
    // Closes the top of the body, which is painted only as a side, with a disc of the same radius.
    roof.context.draw_disc(metal[3], foot.x, foot.y, foot.z + HEIGHT, RADIUS);
}

} // namespace

// Every early return ends the roof, so it carries one feature at most. The test for a ruin comes
// first: a ruined fort or temple gets stubs on its deck but no merlons or finial.
void draw_flat_roof(RenderContext& context, const BuildingSpec& spec, float wall_top) {
    const FlatRoof roof = {context, spec, wall_top, spec.style == BuildingStyle::fort ? 0.52F : 0.38F};
    draw_deck(roof);
    if (spec.condition == BuildingCondition::ruined) return draw_broken_walls(roof);
    draw_parapet(roof);
    if (spec.style == BuildingStyle::fort) return draw_merlons(roof);
    if (spec.style == BuildingStyle::temple) return draw_finial(roof);
    draw_water_tank(roof);
}

// Fills the wall between wall_top and the underside of a pitched roof. With `ridge` set the gable
// stands on the y1 face and runs along x, otherwise on the x1 face along y.
void draw_gable_end(RenderContext& context, const BuildingSpec& spec, float wall_top, float overhang) {
    const Ramp ramp = cached_shade_ramp(spec.wall_colour);
    const Ramp accent = material_shade_ramp(static_cast<uint8_t>(spec.material), spec.wall_colour);
    const RoofSpec roof = {spec.roof_pitch, spec.roof_shape, spec.ridge};
    const float start = spec.ridge ? spec.x0 : spec.y0;
    const float end = spec.ridge ? spec.x1 : spec.y1;
    const int base = spec.ridge ? 3 : 2;
    const float step = sample_step(context, 0.08F);
    const Steps positions(start, end, step);
    for (float at = positions.start; at <= positions.end; at += step) {
        // Scaled so that 1 is the edge of the overhanging roof, not the end of the wall. For a
        // wall from 0 to 4 with an overhang of 0.4 the end gives 2 / 2.4 = 0.83, where the slope
        // is still above the wall top.
        const float across = (at - (start + end) / 2) / ((end - start) / 2 + overhang);
        // Where the roof has no height the value falls back to 0, and the loop below still plots a
        // single sample at wall_top.
        const float height = kit::roof_height(roof, spec.ridge ? across : 0, spec.ridge ? 0 : across).value_or(0);
        const float x = spec.ridge ? at : spec.x1;
        const float y = spec.ridge ? spec.y1 : at;
        for (float rise = 0; rise <= height; rise += step) {
            splat(context, context.project(x, y, wall_top + rise), [&] {
                // One of x and y is constant along the gable, so their sum advances with the
                // position on the wall whichever way the ridge runs.
                return math::material_pattern(spec.material, ramp, accent, base, x + y, wall_top + rise);
            });
        }
    }
}

void draw_roof_plants(RenderContext& context, const BuildingSpec& spec, float wall_top) {
    for (float i : {0.0F, 1.0F, 2.0F}) {
        // Keeps the centres 0.3 away from both ends: on a width of 4 a hash of 0.5 lands at x0 +
        // 2. Keys from 200 place the plants and keys from 210 size them, so the two vary
        // separately.
        const float x = spec.x0 + 0.3F + building_hash(spec, 200 + i) * (spec.x1 - spec.x0 - 0.6F);
        const float radius = 0.28F + 0.16F * building_hash(spec, 210 + i);
        context.draw_ball(rgb(100, 126, 78), BallFinish::Grain, x, spec.y1 - 0.15F, wall_top + 0.16F, radius);
    }
}

} // namespace cart_render
