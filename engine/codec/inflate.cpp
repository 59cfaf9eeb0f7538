#include "engine/codec/inflate.h"

#include "engine/codec/deflate_codes.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <span>

namespace png {

namespace {

constexpr int MAX_CODE_BITS = 15;
constexpr int QUICK_BITS = 10; // codes up to this length are found with one look
constexpr size_t MAX_SYMBOLS = 288;

// What decode_symbol gives in place of a symbol.
constexpr uint32_t NO_CODE = 0xFFFE;
constexpr uint32_t NO_INPUT = 0xFFFF;

// One canonical code. Sets of lengths that no encoder would write are not rejected: a code that is never reached
// or matches nothing shows only when the data uses it.
struct HuffmanTable {
    std::array<uint16_t, MAX_CODE_BITS + 1> counts{}; // codes of each length
    std::array<uint16_t, MAX_SYMBOLS> symbols{};      // by length, then by value
    // By the next QUICK_BITS bits of the input: the symbol << 4 | its length, or 0 when the code is longer.
    std::array<uint16_t, 1 << QUICK_BITS> quick{};
};

// Bits come from each byte lowest first.
struct InflateInput {
    std::string_view bytes;
    size_t position = 0;
    uint32_t bits = 0; // above bit_count all bits are 0
    uint32_t bit_count = 0;

    // Afterwards at least 25 bits are there, unless the input ends before.
    void refill() {
        for (; bit_count <= 24 && position < bytes.size(); bit_count += 8) {
            bits |= uint32_t{static_cast<uint8_t>(bytes[position++])} << bit_count;
        }
    }
    void drop(uint32_t count) {
        bits >>= count;
        bit_count -= count;
    }
    // False when the input ends before.
    bool take(uint32_t count, uint32_t& value) {
        if (bit_count < count) refill();
        if (bit_count < count) return false;
        value = bits & ((1U << count) - 1);
        drop(count);
        return true;
    }
};

struct InflateOutput {
    std::string bytes; // longer than what has been produced, so that a match can be copied without asking
    size_t size = 0;
    size_t limit = SIZE_MAX;

    bool full() const { return size >= limit; }
    void make_room(size_t count) {
        constexpr size_t STEP = 65536;
        if (bytes.size() - size < count) bytes.resize(size + count + std::min(limit - std::min(limit, size), STEP));
    }
};

std::unexpected<std::string> unexpected_end() { return fail("inflate: unexpected end"); }

uint32_t reversed(uint32_t code, int length) {
    uint32_t out = 0;
    for (; length > 0; --length, code >>= 1) out = out << 1 | (code & 1);
    return out;
}

void fill_quick(HuffmanTable& table) {
    uint32_t code = 0;
    const uint16_t* symbol = table.symbols.data();
    for (int length = 1; length <= QUICK_BITS; ++length, code <<= 1) {
        for (int i = 0; i < table.counts[static_cast<size_t>(length)]; ++i, ++code, ++symbol) {
            if (code >> length != 0) return; // more codes than there can be: no input reaches this one
            const auto entry = static_cast<uint16_t>(*symbol << 4 | length);
            for (uint32_t at = reversed(code, length); at < table.quick.size(); at += 1U << length) {
                table.quick[at] = entry;
            }
        }
    }
}

HuffmanTable build_huffman(std::span<const uint8_t> lengths) {
    HuffmanTable table;
    for (const uint8_t length : lengths) ++table.counts[length];
    table.counts[0] = 0;
    std::array<uint16_t, MAX_CODE_BITS + 2> offsets{};
    for (size_t i = 1; i <= MAX_CODE_BITS; ++i) offsets[i + 1] = static_cast<uint16_t>(offsets[i] + table.counts[i]);
    for (size_t symbol = 0; symbol < lengths.size(); ++symbol) {
        if (lengths[symbol] != 0) table.symbols[offsets[lengths[symbol]]++] = static_cast<uint16_t>(symbol);
    }
    fill_quick(table);
    return table;
}

// Bit by bit, for long codes and for what is no code at all.
uint32_t decode_slowly(InflateInput& input, const HuffmanTable& table) {
    uint32_t code = 0, first = 0, index = 0;
    for (uint32_t length = 1; length <= MAX_CODE_BITS; ++length) {
        if (length > input.bit_count) return NO_INPUT;
        code |= input.bits >> (length - 1) & 1;
        const uint32_t count = table.counts[length];
        if (code < first + count) {
            input.drop(length);
            return table.symbols[index + code - first];
        }
        index += count;
        first = (first + count) << 1;
        code <<= 1;
    }
    return NO_CODE;
}

uint32_t decode_symbol(InflateInput& input, const HuffmanTable& table) {
    if (input.bit_count < MAX_CODE_BITS) input.refill();
    const uint32_t entry = table.quick[input.bits & (table.quick.size() - 1)];
    const uint32_t length = entry & 15;
    if (length == 0 || length > input.bit_count) [[unlikely]] return decode_slowly(input, table);
    input.drop(length);
    return entry >> 4;
}

// Why decode_symbol gave something that is of no use here.
std::unexpected<std::string> symbol_failure(uint32_t symbol, std::string_view message) {
    if (symbol == NO_INPUT) return unexpected_end();
    return fail("{}", symbol == NO_CODE ? "inflate: bad huffman code" : message);
}

Result<> copy_stored(InflateInput& input, InflateOutput& output) {
    input.position -= input.bit_count / 8; // whole bytes that were read ahead
    input.bits = input.bit_count = 0;
    std::string_view rest = input.bytes.substr(input.position);
    if (rest.size() < 4) return fail("inflate: bad stored block");
    const size_t size = static_cast<uint8_t>(rest[0]) | static_cast<size_t>(static_cast<uint8_t>(rest[1])) << 8;
    rest.remove_prefix(4); // the size stands there twice
    if (rest.size() < size) return fail("inflate: stored block overrun");
    output.make_room(size);
    std::memcpy(output.bytes.data() + output.size, rest.data(), size);
    output.size += size;
    input.position += 4 + size;
    return {};
}

// Byte by byte where the match overlaps what it writes: that repeats its start.
void copy_match(InflateOutput& output, size_t distance, size_t length) {
    char* to = output.bytes.data() + output.size;
    const char* from = to - distance;
    output.size += length;
    if (distance >= length) {
        std::memcpy(to, from, length);
    } else {
        while (length-- > 0) *to++ = *from++;
    }
}

Result<> unpack_codes(InflateInput& input, InflateOutput& output, const HuffmanTable& literals,
                      const HuffmanTable& distances) {
    using namespace deflate_codes;
    while (!output.full()) {
        output.make_room(MAX_MATCH);
        const uint32_t symbol = decode_symbol(input, literals);
        if (symbol < END_OF_BLOCK) {
            output.bytes[output.size++] = static_cast<char>(symbol);
            continue;
        }
        if (symbol == END_OF_BLOCK) return {};
        if (symbol >= FIRST_LENGTH + std::size(LENGTHS)) return symbol_failure(symbol, "inflate: bad length");

        const Range& lengths = LENGTHS[symbol - FIRST_LENGTH];
        uint32_t more_length, more_distance;
        if (!input.take(lengths.extra_bits, more_length)) return unexpected_end();
        const uint32_t place = decode_symbol(input, distances);
        if (place >= std::size(DISTANCES)) return symbol_failure(place, "inflate: bad distance");
        if (!input.take(DISTANCES[place].extra_bits, more_distance)) return unexpected_end();
        const size_t distance = DISTANCES[place].base + more_distance;
        if (distance > output.size) return fail("inflate: distance too far");
        copy_match(output, distance, lengths.base + more_length);
    }
    return {};
}

Result<> unpack_fixed(InflateInput& input, InflateOutput& output) {
    static const HuffmanTable literals = [] {
        std::array<uint8_t, 288> lengths;
        for (size_t i = 0; i < lengths.size(); ++i) lengths[i] = i < 144 ? 8 : i < 256 ? 9 : i < 280 ? 7 : 8;
        return build_huffman(lengths);
    }();
    static const HuffmanTable distances = [] {
        std::array<uint8_t, 30> lengths;
        lengths.fill(5);
        return build_huffman(lengths);
    }();
    return unpack_codes(input, output, literals, distances);
}

// The code lengths of a dynamic block, themselves packed with a code.
Result<> read_code_lengths(InflateInput& input, const HuffmanTable& code, std::span<uint8_t> lengths) {
    for (size_t i = 0; i < lengths.size();) {
        const uint32_t symbol = decode_symbol(input, code);
        if (symbol < 16) {
            lengths[i++] = static_cast<uint8_t>(symbol);
            continue;
        }
        if (symbol > 18) return symbol_failure(symbol, "inflate: bad huffman code");
        if (symbol == 16 && i == 0) return fail("inflate: repeat at 0");
        constexpr struct {
            uint8_t least, extra_bits;
        } REPEATS[3] = {{3, 2}, {3, 3}, {11, 7}};
        uint32_t more;
        if (!input.take(REPEATS[symbol - 16].extra_bits, more)) return unexpected_end();
        size_t count = REPEATS[symbol - 16].least + more;
        if (count > lengths.size() - i) {
            if (symbol != 16) return fail("inflate: code lengths overrun");
            count = lengths.size() - i;
        }
        std::fill_n(&lengths[i], count, symbol == 16 ? lengths[i - 1] : uint8_t{0});
        i += count;
    }
    return {};
}

Result<> unpack_dynamic(InflateInput& input, InflateOutput& output) {
    uint32_t literal_count, distance_count, code_count;
    if (!input.take(5, literal_count) || !input.take(5, distance_count) || !input.take(4, code_count)) {
        return unexpected_end();
    }
    literal_count += 257;
    distance_count += 1;
    code_count += 4;

    constexpr uint8_t ORDER[19] = {16, 17, 18, 0, 8, 7, 9, 6, 10, 5, 11, 4, 12, 3, 13, 2, 14, 1, 15};
    std::array<uint8_t, 19> code_lengths{};
    for (size_t i = 0; i < code_count; ++i) {
        uint32_t length;
        if (!input.take(3, length)) return unexpected_end();
        code_lengths[ORDER[i]] = static_cast<uint8_t>(length);
    }
    std::array<uint8_t, 288 + 32> buffer{};
    const std::span lengths = std::span(buffer).first(literal_count + distance_count);
    TRY(read_code_lengths(input, build_huffman(code_lengths), lengths));
    return unpack_codes(input, output, build_huffman(lengths.first(literal_count)),
                        build_huffman(lengths.subspan(literal_count)));
}

Result<> unpack_blocks(InflateInput& input, InflateOutput& output) {
    uint32_t last = 0;
    while (!last && !output.full()) {
        uint32_t type;
        if (!input.take(1, last) || !input.take(2, type)) return unexpected_end();
        switch (type) {
        case 0: TRY(copy_stored(input, output)); break;
        case 1: TRY(unpack_fixed(input, output)); break;
        case 2: TRY(unpack_dynamic(input, output)); break;
        default: return fail("inflate: bad block type");
        }
    }
    return {};
}

} // namespace

Result<std::string> inflate(std::string_view bytes, size_t limit) {
    InflateInput input{bytes};
    InflateOutput output;
    output.limit = limit;
    output.bytes.reserve(std::min(limit, bytes.size() * 4));
    TRY(unpack_blocks(input, output));
    output.bytes.resize(std::min(output.size, limit));
    return std::move(output.bytes);
}

} // namespace png
