#include "engine/codec/deflate.h"

#include "engine/codec/checksum.h"
#include "engine/codec/deflate_codes.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <vector>

namespace png {

namespace {

constexpr size_t WINDOW = 32768;
constexpr size_t MIN_MATCH = 3;
constexpr int MAX_CANDIDATES = 48;

// Bits fill each byte lowest first.
struct PngBitWriter {
    char* out;
    uint32_t bits = 0;
    uint32_t count = 0;

    void put(uint32_t value, uint32_t size) {
        bits |= value << count;
        for (count += size; count >= 8; count -= 8, bits >>= 8) *out++ = static_cast<char>(bits);
    }
    void finish_byte() { put(0, (8 - count) & 7); }
};

struct Code {
    uint16_t bits; // in the order of writing, lowest first
    uint8_t size;
};

constexpr Code make_code(uint32_t code, uint8_t size) {
    uint32_t bits = 0;
    for (int i = 0; i < size; ++i) bits |= (code >> i & 1) << (size - 1 - i);
    return {static_cast<uint16_t>(bits), size};
}

constexpr std::array<Code, 288> FIXED_CODES = [] {
    std::array<Code, 288> codes{};
    for (uint32_t symbol = 0; symbol < codes.size(); ++symbol) {
        codes[symbol] = symbol < 144   ? make_code(0x30 + symbol, 8)
                        : symbol < 256 ? make_code(0x190 + symbol - 144, 9)
                        : symbol < 280 ? make_code(symbol - 256, 7)
                                       : make_code(0xC0 + symbol - 280, 8);
    }
    return codes;
}();

constexpr std::array<Code, 30> DISTANCE_CODES = [] {
    std::array<Code, 30> codes{};
    for (uint32_t symbol = 0; symbol < codes.size(); ++symbol) codes[symbol] = make_code(symbol, 5);
    return codes;
}();

void put_code(PngBitWriter& writer, const Code& code) { writer.put(code.bits, code.size); }
void put_fixed_code(PngBitWriter& writer, size_t symbol) { put_code(writer, FIXED_CODES[symbol]); }

struct Match {
    size_t length = 0;
    size_t distance = 0;
};

void put_match(PngBitWriter& writer, const Match& match) {
    using namespace deflate_codes;
    const auto below = [](size_t value, const Range& range) { return value < range.base; };
    const Range* length = std::upper_bound(std::begin(LENGTHS), std::end(LENGTHS), match.length, below) - 1;
    put_fixed_code(writer, FIRST_LENGTH + static_cast<size_t>(length - LENGTHS));
    writer.put(static_cast<uint32_t>(match.length - length->base), length->extra_bits);

    const Range* distance = std::upper_bound(std::begin(DISTANCES), std::end(DISTANCES), match.distance, below) - 1;
    put_code(writer, DISTANCE_CODES[static_cast<size_t>(distance - DISTANCES)]);
    writer.put(static_cast<uint32_t>(match.distance - distance->base), distance->extra_bits);
}

template <class Word>
Word load(const uint8_t* from) {
    Word word;
    std::memcpy(&word, from, sizeof word);
    return word;
}

size_t equal_bytes(const uint8_t* a, const uint8_t* b, size_t limit) {
    static_assert(std::endian::native == std::endian::little, "the first byte has to be the lowest one of a word");
    size_t count = 0;
    for (; count + sizeof(size_t) <= limit; count += sizeof(size_t)) {
        const size_t difference = load<size_t>(a + count) ^ load<size_t>(b + count);
        if (difference != 0) return count + static_cast<size_t>(std::countr_zero(difference)) / 8;
    }
    while (count < limit && a[count] == b[count]) ++count;
    return count;
}

// Looks only at the bytes up to the one behind the best match: they rule out most places.
bool may_be_longer(const uint8_t* a, const uint8_t* b, size_t best) {
    if (best < MIN_MATCH) return load<uint16_t>(a + 1) == load<uint16_t>(b + 1);
    return load<uint32_t>(a + best - 3) == load<uint32_t>(b + best - 3);
}

// Finds earlier places that begin with the same three bytes (or share their hash), the nearest first.
class MatchFinder {
public:
    explicit MatchFinder(std::string_view bytes)
        : bytes_(reinterpret_cast<const uint8_t*>(bytes.data())), size_(bytes.size()) {}

    // The longest match; of equally long ones the nearest. Its length is below MIN_MATCH when there is none.
    Match find(size_t position) const {
        const size_t longest = std::min<size_t>(deflate_codes::MAX_MATCH, size_ - position);
        const uint8_t* here = bytes_ + position;
        Match best{MIN_MATCH - 1, 0};
        if (longest < MIN_MATCH) return best;
        size_t distance = position + 1 - latest_[hash(position)]; // more than the position when there is none
        for (int looks = 0; distance <= std::min(position, WINDOW) && looks < MAX_CANDIDATES; ++looks) {
            const uint8_t* there = here - distance;
            if (may_be_longer(here, there, best.length)) {
                const size_t length = equal_bytes(here, there, longest);
                if (length > best.length) best = {length, distance};
                if (length == longest) break;
            }
            const size_t step = steps_[(position - distance) % WINDOW];
            if (step == 0) break;
            distance += step;
        }
        return best;
    }

    void insert(size_t position) {
        if (size_ - position < MIN_MATCH) return;
        uint32_t& latest = latest_[hash(position)];
        const size_t step = position + 1 - latest;
        steps_[position % WINDOW] = step > WINDOW ? uint16_t{0} : static_cast<uint16_t>(step);
        latest = static_cast<uint32_t>(position + 1);
    }

private:
    size_t hash(size_t position) const {
        const uint8_t* b = bytes_ + position;
        return size_t{b[0] & 0x1FU} << 10 ^ size_t{b[1]} << 5 ^ b[2];
    }

    const uint8_t* bytes_;
    size_t size_;
    // By hash: the latest place + 1, or 0.
    std::vector<uint32_t> latest_ = std::vector<uint32_t>(WINDOW);
    // By place: how far back the one before it with the same hash is, or 0 when that is too far.
    std::vector<uint16_t> steps_ = std::vector<uint16_t>(WINDOW);
};

} // namespace

std::string deflate(std::string_view bytes) {
    // No byte takes more than nine bits, and no match more than the bytes that it stands for.
    std::string out(bytes.size() + bytes.size() / 8 + 16, '\0');
    PngBitWriter writer{out.data()};
    writer.put(0x9C78, 16); // the zlib header
    writer.put(1, 1);       // the last block
    writer.put(1, 2);       // with fixed codes
    MatchFinder finder(bytes);
    for (size_t position = 0; position < bytes.size();) {
        const Match match = finder.find(position);
        size_t covered = 1;
        if (match.length >= MIN_MATCH) {
            put_match(writer, match);
            covered = match.length;
        } else {
            put_fixed_code(writer, static_cast<uint8_t>(bytes[position]));
        }
        for (; covered > 0; --covered) finder.insert(position++);
    }
    put_fixed_code(writer, deflate_codes::END_OF_BLOCK);
    writer.finish_byte();
    const uint32_t sum = checksum::adler32(bytes);
    for (int shift = 24; shift >= 0; shift -= 8) writer.put(sum >> shift & 0xFF, 8);
    out.resize(static_cast<size_t>(writer.out - out.data()));
    return out;
}

} // namespace png
