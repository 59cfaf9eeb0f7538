/*
 * Checks the two hash functions and the signature check against known values, then probes where
 * the signature check has to be strict. Keys, signatures and digests are written as hex digits;
 * bytes and hex convert them, and the local verify wraps the real one so that tests can join
 * signatures from halves. The later tests use the curve's neutral point as key, for which valid
 * signatures can be written down without a private key.
 */
#include "app/update/ed25519.h"
#include "app/update/sha256.h"
#include "engine/base/text.h"

#include <gtest/gtest.h>

#include <charconv>

namespace {

// Needs exactly two digits for each byte, since the loop runs by Size and not by the length of the
// text. The digits have no prefix: "d7" becomes 215.
template <size_t Size>
std::array<uint8_t, Size> bytes(std::string_view digits) {
    std::array<uint8_t, Size> out{};
    EXPECT_EQ(digits.size(), 2 * Size);
    for (size_t i = 0; i < Size; ++i) std::from_chars(&digits[2 * i], &digits[2 * i] + 2, out[i], 16);
    return out;
}

template <size_t Size>
std::string hex(const std::array<uint8_t, Size>& bytes) {
    std::string out;
    for (const uint8_t byte : bytes) text::append(out, "{:02X}", byte);
    return text::lower(out);
}

// The bytes are i * 7 modulo 256, so byte 37 is 259 - 256 = 3. As 7 is odd, the values repeat only
// after 256 bytes, and a block that is skipped or read twice changes the digest.
std::string pattern(size_t size) {
    std::string out(size, '\0');
    for (size_t i = 0; i < size; ++i) out[i] = static_cast<char>(i * 7);
    return out;
}

// All lengths up to a few blocks: the digest of their digests.
template <class Digest>
std::string digest_of_digests(Digest digest) {
    std::string all;
    // Sizes 0 to 299 cross the points where padding needs another block: from 55 to 56 bytes for
    // SHA-256 and from 111 to 112 for SHA-512. One expected value then stands for 300 digests.
    for (size_t size = 0; size < 300; ++size) {
        const auto one = digest(pattern(size));
        all.append(one.begin(), one.end());
    }
    return hex(digest(all));
}

// 62 digits are 31 bytes. Numbers are stored with the lowest byte first, so "01" in front of them
// makes a 32-byte 1, the y of the neutral point.
const std::string ZEROS(62, '0');
const std::string NEUTRAL = "01" + ZEROS;
const std::string ZERO_SCALAR = "00" + ZEROS;

// Key and signature are hex digits, but the message is taken as raw bytes.
bool verify(std::string_view key, std::string_view message, const std::string& signature) {
    return ed25519::verify(bytes<32>(key), message, bytes<64>(signature));
}

// A key and its signature of the empty message.
constexpr std::string_view KEY = "d75a980182b10ab7d54bfed3c964073a0ee172f3daa62325af021a68f707511a";
const std::string R = "e5564300c360ac729086e2cc806e828a84877f1eb8e5d974d873e06522490155";
const std::string S = "5fb8821590a33bacc61e39701cf9b46bd25bf5f0595bbe24655141438e7a100b";

} // namespace

TEST(Sha2, GivesTheStandardDigests) {
    EXPECT_EQ(hex(sha256::digest("")), "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855");
    EXPECT_EQ(hex(sha256::digest("abc")), "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
    EXPECT_EQ(hex(ed25519::sha512("abc")), "ddaf35a193617abacc417349ae20413112e6fa4e89a97ea20a9eeee64b55d39a"
                                           "2192992a274fc1a836ba3c23a3feebbd454d4423643ce80e2a9ac94fa54ca49f");
    EXPECT_EQ(digest_of_digests(sha256::digest), "f65f14b090e805017546322e618401d41f0710c213e013a5131eb38bbe8f367f");
    EXPECT_EQ(digest_of_digests(ed25519::sha512), "8dbfff7fba0e8bdbab57c3b7ce89219cf36e43c426ac64166db2ed89c603f2e1"
                                                  "89f415de2614e940d4abc94ffb5f3db0da34196e9b42d6150fab1546a662ec58");
}

TEST(Ed25519, AcceptsTheStandardSignatures) {
    EXPECT_TRUE(verify(KEY, "", R + S));
    EXPECT_TRUE(verify("3d4017c3e843895a92b70aa74d1b7ebc9c982ccf2ec4968cc0cd55f12af4660c", "\x72",
                       "92a009a9f0d4cab8720e820b5f642540a2b27b5416503f8fb3762223ebdb69da"
                       "085ac1e43e15996e458f3613d0f11d8c387b2eaeb4302aeeb00d291612bb0c00"));
    EXPECT_TRUE(verify("fc51cd8e6218a1a38da47ed00230f0580816ed13ba3303ac5deb911548908025", "\xAF\x82",
                       "6291d657deec24024827e69c3abe01a30ce548a284743a445e3680d7db5ac3ac"
                       "18ff9b538d16f290ae67f760984dc6594a7c15e9716ed28dc027beceea1ec40a"));
    // The hash covers 32 bytes of R, 32 of the key and 1023 of the message, 1087 together, so it
    // runs over several blocks of 128.
    EXPECT_TRUE(verify(KEY, pattern(1023), "9e92bd1165524ca077ca428540a69eb402be8dedb0b7ef746aaebcd6d76aa26b"
                                           "c53d3cdd39a2903ce6530198ab64d8c94e098e69282f83439edec0c0a2a2e801"));
}

TEST(Ed25519, RefusesEveryChange) {
    const auto key = bytes<32>(KEY);
    const auto signature = bytes<64>(R + S);
    // The length is given because a plain literal would end at the zero byte and be the empty
    // message, which the signature fits.
    EXPECT_FALSE(ed25519::verify(key, std::string_view("\0", 1), signature));
    // Steps of 41 hit 7 bits of R and 6 of S, at changing places in their bytes: bit 41 is bit 1
    // of byte 5.
    for (size_t bit = 0; bit < 512; bit += 41) {
        auto changed = signature;
        changed[bit / 8] ^= static_cast<uint8_t>(1 << bit % 8);
        EXPECT_FALSE(ed25519::verify(key, "", changed)) << bit;
    }
    for (const size_t bit : {0, 100, 255}) {
        auto changed = key;
        changed[bit / 8] ^= static_cast<uint8_t>(1 << bit % 8);
        EXPECT_FALSE(ed25519::verify(changed, "", signature)) << bit;
    }
    auto mirrored = signature; // the sign of R
    // The top bit of the last byte holds the sign of x. The flipped point keeps its y, so a check
    // that compared y alone would accept it.
    mirrored[31] ^= 0x80;
    EXPECT_FALSE(ed25519::verify(key, "", mirrored));
}

// With the neutral point as the key, R = S B for every message.
TEST(Ed25519, TakesOnlyReducedScalars) {
    // The order times B is neutral, so a scalar and the same scalar plus the order give the same
    // point. Without the range check, a second signature could be made from a valid one. The last
    // case does that to S: its first byte is 0x5f + 0xed = 0x14c, which leaves 4c and a carry.
    const std::string order = "edd3f55c1a631258d69cf7a2def9de1400000000000000000000000000000010";
    const std::string order_less_1 = "ecd3f55c1a631258d69cf7a2def9de1400000000000000000000000000000010";
    const std::string minus_base = "58666666666666666666666666666666666666666666666666666666666666e6";
    // The order less 1, times B, is -B: the base point's y with the sign bit set. It is the
    // largest scalar allowed.
    EXPECT_TRUE(verify(NEUTRAL, "any", minus_base + order_less_1));
    EXPECT_TRUE(verify(NEUTRAL, "any", NEUTRAL + ZERO_SCALAR));
    EXPECT_FALSE(verify(NEUTRAL, "any", NEUTRAL + order));
    // S and the order
    EXPECT_FALSE(verify(KEY, "", R + "4c8c7872aa064e049dbb3013fbf29380d25bf5f0595bbe24655141438e7a101b"));
}

TEST(Ed25519, ReadsKeysLooselyAndPointsStrictly) {
    const std::string f(60, 'f');
    const std::string signature = NEUTRAL + ZERO_SCALAR;
    // Two other spellings of the neutral point: one sets the sign although x is 0, the other
    // writes y as p + 1. Both are accepted as a key but refused as R, so R has one valid spelling.
    const std::string neutral_with_sign = "01" + ZEROS.substr(2) + "80", neutral_and_p = "ee" + f + "7f";
    EXPECT_TRUE(verify(neutral_with_sign, "any", signature));
    EXPECT_TRUE(verify(neutral_and_p, "any", signature));
    EXPECT_FALSE(verify(NEUTRAL, "any", neutral_with_sign + ZERO_SCALAR));
    EXPECT_FALSE(verify(NEUTRAL, "any", neutral_and_p + ZERO_SCALAR));
    EXPECT_FALSE(verify("02" + ZEROS, "any", signature)); // no point of the curve

    // Two ways to write the point with y = 0. Four times this point is neutral, so the signature fits when the hash is
    // a multiple of 4; and the hash covers the key as it is written.
    const std::string zero = "00" + ZEROS, p = "ed" + f + "7f";
    // Both spellings are tried with both messages. If the key were written anew before hashing,
    // the two would give the same answer for one message.
    EXPECT_TRUE(verify(zero, "l", signature));
    EXPECT_FALSE(verify(p, "l", signature));
    EXPECT_FALSE(verify(zero, "b", signature));
    EXPECT_TRUE(verify(p, "b", signature));
}
