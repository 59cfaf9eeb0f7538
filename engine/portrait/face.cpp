/*
 * Draws the eyes, brows and mouth of a portrait as small character stamps on planes that already
 * hold a painted head. draw_face picks a row of stamps by expression and works out their places
 * from the head's row and the side it faces. Face::stamp then turns characters into colours, and
 * Face::set writes them. Since set skips empty pixels, the head must be painted first. Where
 * stamps overlap, the later one wins.
 */
#include "engine/portrait/face.h"

#include "engine/render/render_context.h"

#include <algorithm>
#include <cmath>
#include <string_view>

namespace {

// A few pixels in rows of equal width, whose middle column stands on a feature's centre.
struct Stamp {
    int top = 0; // the first row, from the centre
    // Odd, so that one column is the middle: a width of 5 runs from -2 to 2. The number of rows is
    // not stored; it follows from the length of the pixels.
    int width = 5;
    // Rows are joined without separators, so a missing or extra character shifts everything after
    // it.
    std::string_view pixels; // ' ' leaves what is there, '#' has the feature's own colour; see Face::colour_of
};

// --- Eyes ---

constexpr Stamp BLINKING_EYE = {1, 5, "#####"};
constexpr Stamp SMILING_EYE = {0, 5, " ### "
                                     "#   #"};
// They look where the character faces; the light always comes from the left.
constexpr Stamp EYE_LOOKING_RIGHT = {-1, 5, "#####"
                                            "ww*#i"
                                            "wwi#i"
                                            "wwi#i"};
// Not the mirror image of the other eye: that would begin its second row with i#*ww and put the
// light to the right of the dark column.
constexpr Stamp EYE_LOOKING_LEFT = {-1, 5, "#####"
                                           "*#iww"
                                           "i#iww"
                                           "i#iww"};
// Its white row falls on row -1, where an open eye has its lid, and its own lid lies one row
// higher. So it has to be stamped after the open eye.
constexpr Stamp WIDE_EYE_TOP = {-2, 5, "#####"
                                       "wwwww"}; // over an open eye

// --- Brows ---

constexpr Stamp FLAT_BROW = {-4, 5, "#####"};
constexpr Stamp ARCHED_BROW = {-4, 5, " ### "
                                      "#   #"};
constexpr Stamp HIGH_ARCHED_BROW = {-5, 5, " ### "
                                           "#   #"};
// The brows fall toward the nose over rows -4 to -2, which ends them just above an open eye's lid
// at -1.
constexpr Stamp LEFT_FROWNING_BROW = {-4, 5, "##   "
                                             "  #  "
                                             "   ##"};
constexpr Stamp RIGHT_FROWNING_BROW = {-4, 5, "   ##"
                                              "  #  "
                                              "##   "};
constexpr Stamp RAISED_BROW = {-5, 5, "#####"};
constexpr Stamp LOWERED_BROW = {-3, 5, "#####"};

// --- Mouths ---

constexpr Stamp LINE = {0, 7, "#######"};
constexpr Stamp SMILE = {-1, 7, "##   ##"
                                "  ###  "};
constexpr Stamp FROWN = {0, 7, "  ###  "
                               "##   ##"};
constexpr Stamp SMIRK = {-1, 7, "      #"
                                "###### "}; // looking right
constexpr Stamp OPEN_SMILE = {-1, 7, "#     #"
                                     " ##### "
                                     " ##T## "};
constexpr Stamp ROUND_MOUTH = {-1, 7, "  EE#  "
                                      " ##### "
                                      " ##T## "
                                      "  ###  "};
constexpr Stamp WIDE_MOUTH = {-1, 7, "#EEEEE#"
                                     "#######"
                                     "##TTT##"
                                     " ##### "};

// --- Expressions ---

struct ExpressionRow {
    // References rather than copies, because draw_face recognises SMIRK by its address.
    const Stamp& left_brow;
    const Stamp& right_brow;
    const Stamp& mouth;        // in silence
    const Stamp& closed_mouth; // between sounds
};
// Indexed by the value of PortraitExpression, so the rows must keep the order of that enum.
constexpr ExpressionRow EXPRESSIONS[] = {
    {FLAT_BROW, FLAT_BROW, LINE, LINE},
    {ARCHED_BROW, ARCHED_BROW, OPEN_SMILE, SMILE},
    {LEFT_FROWNING_BROW, RIGHT_FROWNING_BROW, SMIRK, SMIRK},
    {HIGH_ARCHED_BROW, HIGH_ARCHED_BROW, ROUND_MOUTH, LINE},
    {LEFT_FROWNING_BROW, RIGHT_FROWNING_BROW, FROWN, FROWN},
    {RAISED_BROW, LOWERED_BROW, LINE, LINE},
    {LEFT_FROWNING_BROW, RIGHT_FROWNING_BROW, WIDE_MOUTH, LINE},
};
// Catches a missing or surplus row, but not two rows that changed places. It counts on shouting
// being the last expression.
static_assert(std::size(EXPRESSIONS) == static_cast<size_t>(PortraitExpression::shouting) + 1);

// The sine's size runs from 0 to 3.2 after scaling and opens the mouth in steps, about 5.7 times a
// second. At t = 0 it is 0, so speech begins with the closed mouth.
const Stamp& mouth_of(const ExpressionRow& expression, float t, bool speaking) {
    if (!speaking) return expression.mouth;
    switch (num::to_i32(3.2F * std::fabs(std::sin(18 * t)))) {
    case 0: return expression.closed_mouth;
    case 1: return OPEN_SMILE;
    case 2: return ROUND_MOUTH;
    default: return WIDE_MOUTH;
    }
}

struct Face {
    // Being a reference, it lets the const methods below write pixels.
    PortraitPlanes& planes;
    uint32_t iris = 0;

    // Characters without a case, '#' among them, take the feature's own colour. A space would too,
    // which is why stamp skips it beforehand.
    uint32_t colour_of(char pixel, uint32_t own) const {
        switch (pixel) {
        case 'w': return colour::pixel(250, 248, 242); // of the eye
        case '*': return colour::pixel(255, 255, 255); // the light in it
        case 'i': return iris;
        case 'T': return colour::pixel(214, 92, 96);   // tongue
        case 'E': return colour::pixel(248, 246, 240); // teeth
        default: return own;
        }
    }

    // Features lie on the head and never beside it.
    void set(int x, int y, uint32_t pixel) const {
        constexpr float LIFT = 4;
        if (!PortraitPlanes::contains(x, y)) return;
        const size_t index = PortraitPlanes::index(x, y);
        // The depth only tells whether something is there, not what lies in front. So a feature
        // shows even on a part nearer than the face. Written as a negation, the test also counts
        // NaN as empty.
        if (!(planes.depth[index] > EMPTY_BELOW)) return;
        planes.colour[index] = pixel;
        planes.depth[index] += LIFT;
    }

    // For example, the light in EYE_LOOKING_RIGHT is pixel 7: column 7 % 5 - 2 = 0 and row 7 / 5 -
    // 1 = 0, exactly on (x, y).
    void stamp(const Stamp& stamp, int x, int y, uint32_t own, bool mirrored = false) const {
        for (size_t i = 0; i < stamp.pixels.size(); ++i) {
            if (stamp.pixels[i] == ' ') continue;
            const int column = static_cast<int>(i) % stamp.width - stamp.width / 2;
            const int row = static_cast<int>(i) / stamp.width + stamp.top;
            set(mirrored ? x - column : x + column, y + row, colour_of(stamp.pixels[i], own));
        }
    }
};

uint32_t iris_colour(PortraitStyle style) {
    switch (style) {
    case PortraitStyle::hero: return colour::pixel(56, 128, 204);
    case PortraitStyle::knight: return colour::pixel(255, 92, 64);
    default: return colour::pixel(78, 62, 48);
    }
}

// A knight's hair colour is the steel of the helmet, so those brows come out as darker steel.
uint32_t brow_colour(const DialogueView& view) {
    if (view.style == PortraitStyle::sage) return colour::pixel(242, 240, 234);
    return portrait::scaled(view.hair, 0.70F, 0.68F, 0.72F);
}

// Blinking is tested first and so interrupts every expression. The first blink lasts from about t
// = 2.26 to 2.40, and the next follows 3.1 seconds later.
void draw_eye(const Face& face, const DialogueView& view, int x, int y) {
    if (std::fmod(view.t + 0.7F, 3.1F) > 2.96F) return face.stamp(BLINKING_EYE, x, y, portrait::INK);
    if (view.expression == PortraitExpression::happy) return face.stamp(SMILING_EYE, x, y, portrait::INK);
    face.stamp(view.side == 0 ? EYE_LOOKING_RIGHT : EYE_LOOKING_LEFT, x, y, portrait::INK);
    if (view.expression == PortraitExpression::surprised) face.stamp(WIDE_EYE_TOP, x, y, portrait::INK);
}

void draw_brow(const Face& face, const DialogueView& view, const Stamp& brow, int x, int y) {
    const uint32_t colour = brow_colour(view);
    face.stamp(brow, x, y, colour);
    if (view.style == PortraitStyle::sage) face.stamp(brow, x, y - 1, colour); // bushy
}

} // namespace

void portrait::draw_face(PortraitPlanes& planes, const DialogueView& view, bool speaking, float head_y) {
    const Face face = {planes, iris_colour(view.style)};
    const ExpressionRow& expression = EXPRESSIONS[static_cast<size_t>(view.expression)];
    const float facing = view.side == 0 ? 1.0F : -1.0F;
    const int eye_y = num::round_to_i32(head_y - 1.5F);
    // Facing right puts the eyes at columns 29 and 42, facing left at 26 and 39, so they stay 13
    // apart.
    const int left_x = num::round_to_i32(27.8F + 1.4F * facing);
    const int right_x = num::round_to_i32(40.2F + 1.4F * facing);
    draw_eye(face, view, left_x, eye_y);
    draw_eye(face, view, right_x, eye_y);
    draw_brow(face, view, expression.left_brow, left_x, eye_y);
    draw_brow(face, view, expression.right_brow, right_x, eye_y);
    // Without this return the mouth would be stamped onto the steel, as set does not compare
    // depths.
    if (view.style == PortraitStyle::knight) return; // the helmet hides the mouth

    // Must stay a reference: a copy would have its own address, and the smirk would no longer be
    // mirrored for a portrait that looks left.
    const Stamp& mouth = mouth_of(expression, view.t, speaking);
    face.stamp(mouth, num::round_to_i32(34 + 1.6F * facing), num::round_to_i32(head_y + 7.8F),
               colour::pixel(68, 28, 34), &mouth == &SMIRK && view.side != 0);
}
