#include "app/update/sha2.h"

#include <algorithm>
#include <bit>
#include <string>

namespace sha2 {

namespace {

// What mixes a word: two rotations to the right, and a third or a shift.
struct Mix {
    int first, second, third;
};

template <class Word>
struct Variant;

template <>
struct Variant<uint32_t> {
    static constexpr size_t ROUNDS = 64;
    static constexpr Mix SUM_A{2, 13, 22}, SUM_E{6, 11, 25}, EARLY{7, 18, 3}, LATE{17, 19, 10};
};

template <>
struct Variant<uint64_t> {
    static constexpr size_t ROUNDS = 80;
    static constexpr Mix SUM_A{28, 34, 39}, SUM_E{14, 18, 41}, EARLY{1, 8, 7}, LATE{19, 61, 6};
};

// SHA-256 takes the upper halves of these constants.
constexpr std::array<uint64_t, 8> START = {
    0x6A09E667F3BCC908, 0xBB67AE8584CAA73B, 0x3C6EF372FE94F82B, 0xA54FF53A5F1D36F1,
    0x510E527FADE682D1, 0x9B05688C2B3E6C1F, 0x1F83D9ABFB41BD6B, 0x5BE0CD19137E2179,
};
constexpr std::array<uint64_t, 80> ROUND_CONSTANTS = {
    0x428A2F98D728AE22, 0x7137449123EF65CD, 0xB5C0FBCFEC4D3B2F, 0xE9B5DBA58189DBBC, 0x3956C25BF348B538,
    0x59F111F1B605D019, 0x923F82A4AF194F9B, 0xAB1C5ED5DA6D8118, 0xD807AA98A3030242, 0x12835B0145706FBE,
    0x243185BE4EE4B28C, 0x550C7DC3D5FFB4E2, 0x72BE5D74F27B896F, 0x80DEB1FE3B1696B1, 0x9BDC06A725C71235,
    0xC19BF174CF692694, 0xE49B69C19EF14AD2, 0xEFBE4786384F25E3, 0x0FC19DC68B8CD5B5, 0x240CA1CC77AC9C65,
    0x2DE92C6F592B0275, 0x4A7484AA6EA6E483, 0x5CB0A9DCBD41FBD4, 0x76F988DA831153B5, 0x983E5152EE66DFAB,
    0xA831C66D2DB43210, 0xB00327C898FB213F, 0xBF597FC7BEEF0EE4, 0xC6E00BF33DA88FC2, 0xD5A79147930AA725,
    0x06CA6351E003826F, 0x142929670A0E6E70, 0x27B70A8546D22FFC, 0x2E1B21385C26C926, 0x4D2C6DFC5AC42AED,
    0x53380D139D95B3DF, 0x650A73548BAF63DE, 0x766A0ABB3C77B2A8, 0x81C2C92E47EDAEE6, 0x92722C851482353B,
    0xA2BFE8A14CF10364, 0xA81A664BBC423001, 0xC24B8B70D0F89791, 0xC76C51A30654BE30, 0xD192E819D6EF5218,
    0xD69906245565A910, 0xF40E35855771202A, 0x106AA07032BBD1B8, 0x19A4C116B8D2D0C8, 0x1E376C085141AB53,
    0x2748774CDF8EEB99, 0x34B0BCB5E19B48A8, 0x391C0CB3C5C95A63, 0x4ED8AA4AE3418ACB, 0x5B9CCA4F7763E373,
    0x682E6FF3D6B2B8A3, 0x748F82EE5DEFB2FC, 0x78A5636F43172F60, 0x84C87814A1F0AB72, 0x8CC702081A6439EC,
    0x90BEFFFA23631E28, 0xA4506CEBDE82BDE9, 0xBEF9A3F7B2C67915, 0xC67178F2E372532B, 0xCA273ECEEA26619C,
    0xD186B8C721C0C207, 0xEADA7DD6CDE0EB1E, 0xF57D4F7FEE6ED178, 0x06F067AA72176FBA, 0x0A637DC5A2C898A6,
    0x113F9804BEF90DAE, 0x1B710B35131C471B, 0x28DB77F523047D84, 0x32CAAB7B40C72493, 0x3C9EBE0A15C9BEBC,
    0x431D67C49C100D4C, 0x4CC5D4BECB3E42B6, 0x597F299CFC657E2A, 0x5FCB6FAB3AD6FAEC, 0x6C44198C4A475817,
};

template <class Word>
constexpr Word from_constant(uint64_t constant) {
    return static_cast<Word>(constant >> (64 - 8 * sizeof(Word)));
}

template <class Word>
constexpr Word rotated(Word word, Mix mix) {
    return std::rotr(word, mix.first) ^ std::rotr(word, mix.second) ^ std::rotr(word, mix.third);
}

template <class Word>
constexpr Word shifted(Word word, Mix mix) {
    return std::rotr(word, mix.first) ^ std::rotr(word, mix.second) ^ word >> mix.third;
}

template <class Word>
void add_block(std::array<Word, 8>& state, std::string_view block) {
    using Kind = Variant<Word>;
    std::array<Word, Kind::ROUNDS> words;
    for (size_t i = 0; i < 16; ++i) {
        const std::string_view bytes = block.substr(i * sizeof(Word), sizeof(Word));
        words[i] = 0;
        for (const char byte : bytes) words[i] = words[i] << 8 | static_cast<uint8_t>(byte);
    }
    for (size_t i = 16; i < words.size(); ++i) {
        const Word early = shifted(words[i - 15], Kind::EARLY), late = shifted(words[i - 2], Kind::LATE);
        words[i] = late + words[i - 7] + early + words[i - 16];
    }

    auto [a, b, c, d, e, f, g, h] = state;
    for (size_t i = 0; i < words.size(); ++i) {
        const Word choice = (e & f) ^ (~e & g);
        const Word majority = (a & b) ^ (a & c) ^ (b & c);
        const Word step = h + rotated(e, Kind::SUM_E) + choice + from_constant<Word>(ROUND_CONSTANTS[i]) + words[i];
        const Word turn = rotated(a, Kind::SUM_A) + majority;
        h = g, g = f, f = e, e = d + step;
        d = c, c = b, b = a, a = step + turn;
    }
    const std::array<Word, 8> mixed = {a, b, c, d, e, f, g, h};
    for (size_t i = 0; i < state.size(); ++i) state[i] += mixed[i];
}

} // namespace

template <class Word>
Digest<Word> digest(std::string_view message) {
    constexpr size_t BLOCK = 16 * sizeof(Word);
    std::array<Word, 8> state;
    std::ranges::transform(START, state.begin(), from_constant<Word>);
    const uint64_t bits = uint64_t{message.size()} * 8;
    for (; message.size() >= BLOCK; message.remove_prefix(BLOCK)) add_block(state, message.substr(0, BLOCK));

    // The message ends with a 1 bit, and its last block with its length, a number of two words.
    std::string end(message);
    end += '\x80';
    end.resize((end.size() + 2 * sizeof(Word) + BLOCK - 1) / BLOCK * BLOCK);
    for (size_t i = 0; i < sizeof bits; ++i) end[end.size() - 1 - i] = static_cast<char>(bits >> 8 * i);
    for (size_t i = 0; i < end.size(); i += BLOCK) add_block(state, std::string_view(end).substr(i, BLOCK));

    Digest<Word> out;
    for (size_t i = 0; i < out.size(); ++i) {
        out[i] = static_cast<uint8_t>(state[i / sizeof(Word)] >> 8 * (sizeof(Word) - 1 - i % sizeof(Word)));
    }
    return out;
}

template Digest<uint32_t> digest<uint32_t>(std::string_view);
template Digest<uint64_t> digest<uint64_t>(std::string_view);

} // namespace sha2
