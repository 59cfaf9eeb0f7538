// Clothes, hair and hats are chains of balls around the same torso and head as the body's; brims and crowns are rings
// of points.
#include "engine/figure/outfit.h"

#include "engine/base/number.h"
#include "engine/base/table.h"
#include "engine/render/ball_chain.h"
#include "engine/render/figure_body.h"
#include "engine/render/math.h"

#include <array>
#include <cmath>
#include <span>

namespace {

// A direction on the ground, against the figure's facing.
struct Heading {
    float cos = 1;
    float sin = 0;
    explicit Heading(float yaw) : cos(std::cos(yaw)), sin(std::sin(yaw)) {}
};

BodyPoint moved(BodyPoint from, float forward, float side, float up) {
    return {from.forward + forward, from.side + side, from.up + up};
}

BodyPoint moved(BodyPoint from, const Heading& heading, float ahead, float right, float up) {
    return moved(from, ahead * heading.cos - right * heading.sin, ahead * heading.sin + right * heading.cos, up);
}

// The same place at another height above the feet.
BodyPoint at_height(BodyPoint place, float up) { return {place.forward, place.side, up}; }

struct LimbEnd {
    BodyPoint at;
    float radius = 0;
};

// A person being dressed.
struct Dresser {
    RenderContext& context;
    BodyFrame frame;
    BodyTorso body;
    Heading chest_heading;
    Heading face_heading;
    uint32_t accent = 0;
    uint32_t dark_accent = 0;
    uint32_t hair = 0;
    uint32_t skin = 0;
    float side_lean = 0;
    float time = 0;

    BodyPoint by_chest(float ahead, float right, float up) const {
        return moved(body.chest, chest_heading, ahead, right, up);
    }
    // In front of the body; part 0 stands straight over the feet, 1 leans as far as the chest.
    BodyPoint on_front(float part, float ahead, float up) const {
        const BodyPoint middle = {part * body.chest.forward, body.chest.side, body.chest.up};
        return moved(middle, chest_heading, ahead, 0, up);
    }
    // Turns with the face.
    BodyPoint by_head(float ahead, float up) const { return moved(body.head, face_heading, ahead, 0, up); }

    void chain(uint32_t colour, LimbEnd start, LimbEnd end) const {
        chain_by_height([=](float) { return colour; }, start, end);
    }
    // Stripes of the two accents that lie still in the world.
    void banded_chain(float bands, LimbEnd start, LimbEnd end) const {
        const auto band = [&](float height) { return num::to_i64(bands * height) % 2 == 0 ? accent : dark_accent; };
        chain_by_height(band, start, end);
    }
    template <class ColourAt>
    void chain_by_height(ColourAt colour_at, LimbEnd start, LimbEnd end) const {
        draw_shadowed_chain(context, colour_at, frame.world(start.at), frame.world(end.at),
                            frame.scale * start.radius, frame.scale * end.radius);
    }

    void point(uint32_t colour, BodyPoint at) const {
        const Vec3 world = frame.world(at);
        context.plot_point(colour | colour::OPAQUE, world.x, world.y, world.z);
    }
};

// --- Garments ---

void saree(const Dresser& d) {
    const BodyPoint hip = d.body.hip;
    d.banded_chain(5, {hip, 0.31F}, {at_height(moved(hip, 0.03F, 0, 0), 0.2F), 0.43F});
    d.chain(colour::scaled(d.accent, 1.14F), {d.by_chest(-0.2F, 0.28F, 0), 0.09F},
            {moved(hip, -0.14F, -0.26F, -0.12F), 0.1F});
}

void robe(const Dresser& d) {
    const BodyPoint hip = d.body.hip;
    d.chain(d.accent, {moved(hip, 0, 0, 0.3F), 0.33F}, {at_height(hip, 0.12F), 0.42F});
    d.chain(d.dark_accent, {d.on_front(0.4F, 0.27F, -0.08F), 0.025F},
            {at_height(moved(hip, 0.3F, 0, 0), 0.3F), 0.03F});
}

void apron(const Dresser& d) {
    d.chain(d.accent, {d.on_front(0.5F, 0.26F, -0.28F), 0.17F},
            {at_height(moved(d.body.hip, 0.27F, 0, 0), 0.62F), 0.21F});
}

void cape(const Dresser& d) {
    const BodyPoint hip = d.body.hip;
    const float sway = 0.06F * std::sin(d.frame.origin.x + 3 * d.time); // out of step with the neighbours
    const BodyPoint hem = at_height(moved(hip, -0.42F + sway, 0, 0), std::fmax(hip.up - 0.86F, 0.28F));
    d.chain(d.accent, {d.by_chest(-0.26F, 0, 0), 0.27F}, {hem, 0.33F});
}

void armor(const Dresser& d) {
    const BodyPoint hip = d.body.hip, chest = d.body.chest;
    const BodyPoint breast = {0.5F * (hip.forward + chest.forward), 0.5F * (hip.side + chest.side), hip.up + 0.54F};
    d.banded_chain(9, {breast, 0.34F}, {moved(hip, 0, 0, 0.22F), 0.32F});
    const float rise = 0.209F * std::sin(d.side_lean);
    for (float side : {-1.0F, 1.0F}) {
        d.chain(d.dark_accent, {d.by_chest(0, side * 0.38F, -side * rise), 0.15F},
                {d.by_chest(0, side * 0.4F, -side * rise), 0.15F});
    }
}

// --- Hair ---

void long_hair(const Dresser& d) {
    const BodyPoint ends = at_height(d.by_head(-0.27F, 0), d.body.chest.up - 0.34F);
    d.chain(d.hair, {d.by_head(-0.14F, 0.05F), 0.19F}, {ends, 0.13F});
}

void bun(const Dresser& d) { d.chain(d.hair, {d.by_head(-0.16F, 0.22F), 0.11F}, {d.by_head(-0.16F, 0.23F), 0.11F}); }

void braid(const Dresser& d) {
    for (int link = 0; link < 5; ++link) {
        const auto k = static_cast<float>(link);
        const float zigzag = 0.04F * std::sin(2 * k);
        d.chain(d.hair, {moved(d.by_head(-0.2F - 0.025F * k, -0.15F * k), 0, zigzag, 0), 0.065F},
                {moved(d.by_head(-0.22F - 0.025F * k, -0.15F * k - 0.12F), 0, -zigzag, 0), 0.05F});
    }
}

// Covers the short hair that every body has.
void bald(const Dresser& d) { d.chain(d.skin, {d.by_head(0, 0.07F), 0.215F}, {d.by_head(0, 0.08F), 0.215F}); }

void beard(const Dresser& d) { d.chain(d.hair, {d.by_head(0.17F, -0.12F), 0.14F}, {d.by_head(0.2F, -0.34F), 0.05F}); }

// --- Hats ---

constexpr float BRIM = 0.2F; // above the middle of the head

// The directions in which a brim has points.
const auto& brim_headings() {
    static const auto headings = [] {
        constexpr float STEP = 0.06F;
        std::array<Vec2, 105> circle;
        float angle = 0;
        for (Vec2& heading : circle) {
            heading = {std::cos(angle), std::sin(angle)};
            angle += STEP;
        }
        return circle;
    }();
    return headings;
}

struct BrimRing {
    float radius = 0;
    uint32_t colour = 0;
    float rise = 0;  // above the brim
    float droop = 0; // in front, behind and at the sides it stays up; between, it hangs by this
};

void draw_brim(const Dresser& d, std::span<const BrimRing> rings) {
    for (Vec2 heading : brim_headings()) {
        const float slant = 2 * std::fabs(heading.x * heading.y); // the sine of twice the angle
        for (const BrimRing& ring : rings) {
            d.point(ring.colour, moved(d.body.head, ring.radius * heading.x, ring.radius * heading.y,
                                       BRIM + ring.rise - ring.droop * slant));
        }
    }
}

void straw(const Dresser& d) {
    constexpr uint32_t STRAW = colour::rgb(222, 188, 112), EDGE = colour::rgb(176, 136, 78);
    constexpr BrimRing RINGS[] = {
        {0.2F, STRAW, 0.0918F}, {0.3F, STRAW, 0.0578F}, {0.4F, STRAW, 0.0238F}, {0.47F, EDGE},
    };
    draw_brim(d, RINGS);
    d.chain(colour::rgb(226, 194, 122), {d.by_head(0, 0.24F), 0.2F}, {d.by_head(0, 0.36F), 0.09F});
}

void cap(const Dresser& d) {
    d.chain(d.accent, {d.by_head(0, 0.14F), 0.23F}, {d.by_head(0, 0.2F), 0.2F});
    d.chain(d.dark_accent, {d.by_head(0.18F, 0.13F), 0.07F}, {d.by_head(0.4F, 0.11F), 0.04F});
}

void turban(const Dresser& d) {
    const uint32_t wraps[] = {d.accent, colour::scaled(d.accent, 1.18F), d.accent};
    float shift = 0;
    for (uint32_t colour : wraps) {
        d.chain(colour, {moved(d.body.head, -0.08F + 0.5F * shift, -0.2F + shift, 0.13F + shift), 0.12F},
                {moved(d.body.head, 0.09F, 0.2F - shift, 0.17F + shift), 0.11F});
        shift += 0.085F;
    }
}

void helmet(const Dresser& d) {
    d.chain(colour::rgb(160, 166, 176), {d.by_head(0, 0.08F), 0.26F}, {d.by_head(0, 0.18F), 0.21F});
    d.chain(d.accent, {d.by_head(-0.02F, 0.34F), 0.035F}, {d.by_head(-0.18F, 0.44F), 0.07F});
}

void scarf(const Dresser& d) {
    d.chain(d.accent, {d.by_head(-0.04F, 0.06F), 0.26F}, {d.by_head(-0.04F, 0.16F), 0.23F});
    d.chain(d.accent, {d.by_head(-0.2F, 0), 0.17F}, {d.by_chest(-0.28F, 0, -0.2F), 0.12F});
}

void crown(const Dresser& d) {
    constexpr uint32_t GOLD = colour::rgb(244, 202, 86);
    constexpr int SPIKES = 28;
    for (int spike = 0; spike < SPIKES; ++spike) {
        const Heading heading(math::TURN * static_cast<float>(spike) / SPIKES);
        const BodyPoint foot = moved(d.body.head, heading, 0.19F, 0, BRIM);
        const float height = spike % 7 < 2 ? 0.17F : 0.08F;
        for (float up = 0; up <= height; up += 0.04F) d.point(GOLD, moved(foot, 0, 0, up));
    }
}

void pointed(const Dresser& d) {
    const uint32_t felt = colour::scaled(d.accent, 0.42F), edge = colour::scaled(d.accent, 0.3F);
    const BrimRing rings[] = {
        {0.18F, felt}, {0.27F, felt}, {0.36F, felt}, {0.44F, felt, 0, 0.05F}, {0.5F, edge, 0, 0.05F},
    };
    draw_brim(d, rings);
    d.chain(d.accent, {d.by_head(0, 0.22F), 0.2F}, {d.by_head(0, 0.27F), 0.2F});
    for (int link = 0; link < 6; ++link) {
        const float s = static_cast<float>(link) / 6;
        const float back = -0.3F * s * s, up = 0.27F + 0.8F * s; // the tip bends back
        d.chain(felt, {d.by_head(back, up), 0.21F - 0.19F * s},
                {d.by_head(back - 0.03F, up + 0.13F), 0.19F - 0.19F * s});
    }
}

// --- Who wears what ---

using Piece = void(const Dresser& d);

void nothing(const Dresser&) {}

constexpr auto GARMENTS = table_by_kind<Garment::armor, Piece*>({
    {Garment::plain, nothing}, {Garment::saree, saree}, {Garment::robe, robe}, {Garment::apron, apron},
    {Garment::cape, cape}, {Garment::armor, armor},
});
constexpr auto HAIR_STYLES = table_by_kind<HairStyle::beard, Piece*>({
    {HairStyle::plain, nothing}, {HairStyle::long_hair, long_hair}, {HairStyle::bun, bun}, {HairStyle::braid, braid},
    {HairStyle::bald, bald}, {HairStyle::beard, beard},
});
constexpr auto HATS = table_by_kind<HatKind::pointed, Piece*>({
    {HatKind::none, nothing}, {HatKind::straw, straw}, {HatKind::cap, cap}, {HatKind::turban, turban},
    {HatKind::helmet, helmet}, {HatKind::scarf, scarf}, {HatKind::crown, crown}, {HatKind::pointed, pointed},
});

bool is_plain(const Outfit& outfit) {
    return outfit.garment == Garment::plain && outfit.hair == HairStyle::plain && outfit.hat == HatKind::none;
}

} // namespace

FigureColours figure::colours_of(const FigurePalette& palette) {
    return {colour::rgb(palette.shirt), colour::rgb(palette.stripe), colour::rgb(palette.legs),
            colour::rgb(palette.hair), colour::rgb(palette.skin)};
}

FigureJoints figure::draw_figure(RenderContext& context, const FigurePose& pose, const FigureColours& colours,
                                 const Outfit& outfit, float x, float y, float facing, float time) {
    const FigureJoints joints = context.draw_figure(pose, colours, x, y, facing);
    const auto [shirt, stripe, legs, hair, skin] = colours;
    draw_outfit(context, pose, hair, skin, x, y, facing, time, outfit);
    return joints;
}

void figure::draw_outfit(RenderContext& context, const FigurePose& pose, uint32_t hair, uint32_t skin, float x, float y,
                         float facing, float time, const Outfit& outfit) {
    if (is_plain(outfit)) return;
    const auto& v = pose.values;
    const uint32_t accent = colour::rgb(outfit.accent);
    const Dresser dresser = {
        .context = context,
        .frame = figure_frame(pose, x, y, facing),
        .body = figure_torso(pose, figure_walking_bob(pose)),
        .chest_heading = Heading(v[FigurePose::TORSO_YAW]),
        .face_heading = Heading(v[FigurePose::HEAD_YAW]),
        .accent = accent,
        .dark_accent = colour::scaled(accent, 0.68F),
        .hair = hair,
        .skin = skin,
        .side_lean = v[FigurePose::SIDE_LEAN],
        .time = time,
    };
    GARMENTS[static_cast<size_t>(outfit.garment)](dresser);
    HAIR_STYLES[static_cast<size_t>(outfit.hair)](dresser);
    HATS[static_cast<size_t>(outfit.hat)](dresser);
}
