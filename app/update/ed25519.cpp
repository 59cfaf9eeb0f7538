#include "app/update/ed25519.h"

#include "app/update/sha2.h"

#include <algorithm>
#include <optional>
#include <string>

namespace ed25519 {

namespace {

// A number of 256 bits, lowest byte first.
using Bytes32 = std::array<uint8_t, 32>;

// --- Numbers modulo p = 2^255 - 19 ---

// Limb i counts 2^(16 i). Between operations limbs may be negative or longer than 16 bits, so that one number has many
// forms; only what field_encode makes of them is compared.
struct FieldElement {
    std::array<int64_t, 16> limbs{};
};

// From 64 hexadecimal digits.
consteval FieldElement field(std::string_view digits) {
    FieldElement out;
    for (size_t i = 0; i < digits.size(); ++i) {
        int64_t& limb = out.limbs[15 - i / 4];
        limb = limb * 16 + (digits[i] <= '9' ? digits[i] - '0' : digits[i] - 'a' + 10);
    }
    return out;
}

constexpr FieldElement P = field("7fffffffffffffffffffffffffffffffffffffffffffffffffffffffffffffed");
constexpr FieldElement ZERO;
constexpr FieldElement ONE{{1}};
constexpr FieldElement CURVE_D = field("52036cee2b6ffe738cc740797779e89800700a4d4141d8ab75eb4dca135978a3");
constexpr FieldElement TWICE_D = field("2406d9dc56dffce7198e80f2eef3d13000e0149a8283b156ebd69b9426b2f159");
constexpr FieldElement ROOT_OF_MINUS_1 = field("2b8324804fc1df0b2b4d00993dfbd7a72f431806ad2fe478c4ee1b274a0ea0b0");

FieldElement operator+(FieldElement a, const FieldElement& b) {
    for (size_t i = 0; i < a.limbs.size(); ++i) a.limbs[i] += b.limbs[i];
    return a;
}

FieldElement operator-(FieldElement a, const FieldElement& b) {
    for (size_t i = 0; i < a.limbs.size(); ++i) a.limbs[i] -= b.limbs[i];
    return a;
}

// Leaves 16 bits in each limb. What leaves the last one counts 2^256, which is 38 modulo p.
void carry(FieldElement& a) {
    for (size_t i = 0; i < a.limbs.size(); ++i) {
        const int64_t over = a.limbs[i] >> 16;
        a.limbs[i] &= 0xFFFF;
        if (i + 1 < a.limbs.size()) {
            a.limbs[i + 1] += over;
        } else {
            a.limbs[0] += 38 * over;
        }
    }
}

FieldElement field_mul(const FieldElement& a, const FieldElement& b) {
    std::array<int64_t, 32> product{};
    for (size_t i = 0; i < a.limbs.size(); ++i) {
        for (size_t j = 0; j < b.limbs.size(); ++j) product[i + j] += a.limbs[i] * b.limbs[j];
    }
    FieldElement out;
    for (size_t i = 0; i < out.limbs.size(); ++i) out.limbs[i] = product[i] + 38 * product[i + 16];
    carry(out);
    carry(out);
    return out;
}

// The one value from 0 to p - 1.
Bytes32 field_encode(FieldElement a) {
    for (int i = 0; i < 3; ++i) carry(a);
    // Now it is below 2^256, which is a little more than 2 p.
    for (int i = 0; i < 2; ++i) {
        FieldElement less = a - P;
        for (size_t limb = 0; limb < 15; ++limb) {
            less.limbs[limb + 1] += less.limbs[limb] >> 16;
            less.limbs[limb] &= 0xFFFF;
        }
        const int64_t below_p = less.limbs[15] >> 16; // all bits are set, or none
        for (size_t limb = 0; limb < 16; ++limb) {
            a.limbs[limb] = (a.limbs[limb] & below_p) | (less.limbs[limb] & ~below_p);
        }
    }
    Bytes32 out;
    for (size_t i = 0; i < out.size(); ++i) out[i] = static_cast<uint8_t>(a.limbs[i / 2] >> 8 * (i % 2));
    return out;
}

bool is_odd(const FieldElement& a) { return field_encode(a)[0] & 1; }

// a^(p - 2): all bits of this exponent are set but two.
FieldElement field_invert(const FieldElement& a) {
    FieldElement out = a;
    for (int bit = 253; bit >= 0; --bit) {
        out = field_mul(out, out);
        if (bit != 2 && bit != 4) out = field_mul(out, a);
    }
    return out;
}

// a^((p - 5) / 8)
FieldElement field_pow_p58(const FieldElement& a) {
    FieldElement out = a;
    for (int bit = 250; bit >= 0; --bit) {
        out = field_mul(out, out);
        if (bit != 1) out = field_mul(out, a);
    }
    return out;
}

// --- Points of the curve -x^2 + y^2 = 1 + d x^2 y^2 ---

// The point (x / z, y / z), and t = x y / z.
struct EdPoint {
    FieldElement x, y, z, t;
};

constexpr EdPoint NEUTRAL{ZERO, ONE, ONE, ZERO};

EdPoint point_at(const FieldElement& x, const FieldElement& y) { return {x, y, ONE, field_mul(x, y)}; }

EdPoint base_point() {
    constexpr FieldElement X = field("216936d3cd6e53fec0a4e231fdd6dc5c692cc7609525a7b2c9562d608f25d51a");
    constexpr FieldElement Y = field("6666666666666666666666666666666666666666666666666666666666666658");
    return point_at(X, Y);
}

// Right for any two points, the same one twice included.
EdPoint point_add(const EdPoint& p, const EdPoint& q) {
    const FieldElement a = field_mul(p.y - p.x, q.y - q.x);
    const FieldElement b = field_mul(p.y + p.x, q.y + q.x);
    const FieldElement c = field_mul(field_mul(p.t, q.t), TWICE_D);
    const FieldElement zz = field_mul(p.z, q.z);
    const FieldElement e = b - a;
    const FieldElement f = zz + zz - c;
    const FieldElement g = zz + zz + c;
    const FieldElement h = b + a;
    return {field_mul(e, f), field_mul(h, g), field_mul(g, f), field_mul(e, h)};
}

// Exchanges the points when `bit` is 1, without a branch.
void point_cswap(EdPoint& p, EdPoint& q, int bit) {
    const int64_t mask = -int64_t{bit};
    for (FieldElement EdPoint::* const part : {&EdPoint::x, &EdPoint::y, &EdPoint::z, &EdPoint::t}) {
        for (size_t i = 0; i < 16; ++i) {
            const int64_t change = ((p.*part).limbs[i] ^ (q.*part).limbs[i]) & mask;
            (p.*part).limbs[i] ^= change;
            (q.*part).limbs[i] ^= change;
        }
    }
}

EdPoint multiply(const Bytes32& scalar, EdPoint point) {
    EdPoint out = NEUTRAL; // `point` stays ahead of it by the point that came in
    for (size_t i = 256; i-- > 0;) {
        const int bit = scalar[i / 8] >> (i % 8) & 1;
        point_cswap(out, point, bit);
        point = point_add(point, out);
        out = point_add(out, out);
        point_cswap(out, point, bit);
    }
    return out;
}

// y, with the lowest bit of x on top.
Bytes32 encode(const EdPoint& point) {
    const FieldElement z = field_invert(point.z);
    Bytes32 out = field_encode(field_mul(point.y, z));
    out[31] ^= static_cast<uint8_t>(is_odd(field_mul(point.x, z)) << 7);
    return out;
}

// The point that a public key stands for, mirrored (x negative). Nothing when the curve has no point at this y.
std::optional<EdPoint> decode_negated(const Bytes32& key) {
    FieldElement y;
    for (size_t i = 0; i < key.size(); ++i) y.limbs[i / 2] |= int64_t{key[i]} << 8 * (i % 2);
    y.limbs[15] &= 0x7FFF;

    // x^2 = u / v. One power gives the root of the quotient, or that of its negative.
    const FieldElement yy = field_mul(y, y);
    const FieldElement u = yy - ONE;
    const FieldElement v = field_mul(CURVE_D, yy) + ONE;
    const FieldElement v3 = field_mul(field_mul(v, v), v);
    const FieldElement uv7 = field_mul(field_mul(field_mul(v3, v3), v), u);
    FieldElement x = field_mul(field_mul(u, v3), field_pow_p58(uv7));
    const auto is_root = [&] { return field_encode(field_mul(v, field_mul(x, x))) == field_encode(u); };
    if (!is_root()) x = field_mul(x, ROOT_OF_MINUS_1);
    if (!is_root()) return std::nullopt;

    const bool sign = key[31] >> 7;
    if (is_odd(x) == sign) x = ZERO - x;
    return point_at(x, y);
}

// --- Scalars ---

// How many points the base point generates, lowest byte first: 2^252 + c, where c has 125 bits.
constexpr Bytes32 GROUP_ORDER = {0xED, 0xD3, 0xF5, 0x5C, 0x1A, 0x63, 0x12, 0x58, 0xD6, 0x9C, 0xF7,
                                 0xA2, 0xDE, 0xF9, 0xDE, 0x14, 0,    0,    0,    0,    0,    0,
                                 0,    0,    0,    0,    0,    0,    0,    0,    0,    0x10};

bool is_below_group_order(const Bytes32& scalar) {
    return std::lexicographical_compare(scalar.rbegin(), scalar.rend(), GROUP_ORDER.rbegin(), GROUP_ORDER.rend());
}

// A number of 512 bits modulo the group order.
Bytes32 reduce(const std::array<uint8_t, 64>& number) {
    std::array<int64_t, 64> x;
    std::ranges::copy(number, x.begin());
    // A byte at i counts 2^256 times what one at i - 32 does, and 2^256 is -16 c.
    for (size_t i = 63; i >= 32; --i) {
        int64_t over = 0;
        for (size_t j = i - 32; j < i - 12; ++j) {
            x[j] += over - 16 * x[i] * GROUP_ORDER[j - (i - 32)];
            over = (x[j] + 128) >> 8;
            x[j] -= over * 256;
        }
        x[i - 12] += over;
        x[i] = 0;
    }
    // What is above 2^252 says how often the order fits in; that may be once too often.
    const int64_t times = x[31] >> 4;
    int64_t over = 0;
    for (size_t j = 0; j < 32; ++j) {
        x[j] += over - times * GROUP_ORDER[j];
        over = x[j] >> 8;
        x[j] &= 0xFF;
    }
    for (size_t j = 0; j < 32; ++j) x[j] -= over * GROUP_ORDER[j];

    Bytes32 out;
    for (size_t i = 0; i < 32; ++i) {
        x[i + 1] += x[i] >> 8;
        out[i] = static_cast<uint8_t>(x[i]);
    }
    return out;
}

} // namespace

// Signatures are a point R and a scalar S. With the key's point A and k = hash(R, key, message), R = S B - k A.
bool verify(const std::array<uint8_t, 32>& public_key, std::string_view message,
            const std::array<uint8_t, 64>& signature) {
    Bytes32 r, s;
    std::copy_n(signature.begin(), 32, r.begin());
    std::copy_n(signature.begin() + 32, 32, s.begin());
    // S plus the order would do as well: whoever has a signature could make others.
    if (!is_below_group_order(s)) return false;
    const std::optional<EdPoint> minus_a = decode_negated(public_key);
    if (!minus_a) return false;

    std::string hashed(r.begin(), r.end());
    hashed.append(public_key.begin(), public_key.end());
    hashed += message;
    const Bytes32 k = reduce(sha512(hashed));
    return encode(point_add(multiply(k, *minus_a), multiply(s, base_point()))) == r;
}

std::array<uint8_t, 64> sha512(std::string_view message) { return sha2::digest<uint64_t>(message); }

} // namespace ed25519
