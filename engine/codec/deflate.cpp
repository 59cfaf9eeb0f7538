#include "engine/codec/deflate.h"

#include "engine/codec/checksum.h"
#include "engine/codec/deflate_codes.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <vector>

namespace png {

namespace {

constexpr size_t WINDOW = 32768;
constexpr size_t MIN_MATCH = 3;
constexpr int MAX_CANDIDATES = 48;

// Bits fill each byte lowest first.
struct PngBitWriter {
    std::string& out;
    uint32_t bits = 0;
    uint32_t count = 0;

    void put(uint32_t value, uint32_t size) {
        bits |= value << count;
        for (count += size; count >= 8; count -= 8, bits >>= 8) out.push_back(static_cast<char>(bits));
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

void put_fixed_code(PngBitWriter& writer, size_t symbol) { writer.put(FIXED_CODES[symbol].bits, FIXED_CODES[symbol].size); }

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
    const Code code = make_code(static_cast<uint32_t>(distance - DISTANCES), 5);
    writer.put(code.bits, code.size);
    writer.put(static_cast<uint32_t>(match.distance - distance->base), distance->extra_bits);
}

// Finds earlier places that begin with the same three bytes (or share their hash), the nearest first.
class MatchFinder {
public:
    explicit MatchFinder(std::string_view bytes)
        : bytes_(reinterpret_cast<const uint8_t*>(bytes.data())), size_(bytes.size()), head_(WINDOW), previous_(WINDOW) {}

    // The longest match; of equally long ones the nearest.
    Match find(size_t position) const {
        const size_t longest = std::min<size_t>(deflate_codes::MAX_MATCH, size_ - position);
        const uint8_t* here = bytes_ + position;
        Match best;
        if (longest < MIN_MATCH) return best;
        size_t next = head_[hash(position)];
        for (int looks = 0; next != 0 && looks < MAX_CANDIDATES; ++looks) {
            const size_t candidate = next - 1;
            if (position - candidate > WINDOW) break;
            const uint8_t* there = bytes_ + candidate;
            if (there[best.length] == here[best.length]) { // otherwise it cannot be longer
                size_t length = 0;
                while (length < longest && there[length] == here[length]) ++length;
                if (length > best.length) best = {length, position - candidate};
                if (length == longest) break;
            }
            next = previous_[candidate % WINDOW];
            if (next > candidate) break; // written over by a later place
        }
        return best;
    }

    void insert(size_t position) {
        if (size_ - position < MIN_MATCH) return;
        uint32_t& head = head_[hash(position)];
        previous_[position % WINDOW] = head;
        head = static_cast<uint32_t>(position + 1);
    }

private:
    size_t hash(size_t position) const {
        const uint8_t* b = bytes_ + position;
        return size_t{b[0] & 0x1FU} << 10 ^ size_t{b[1]} << 5 ^ b[2];
    }

    const uint8_t* bytes_;
    size_t size_;
    // Places + 1, so that 0 is none: the latest one of each hash, and the one before each place.
    std::vector<uint32_t> head_;
    std::vector<uint32_t> previous_;
};

} // namespace

std::string deflate(std::string_view bytes) {
    std::string out = "\x78\x9C";
    PngBitWriter writer{out};
    writer.put(1, 1); // the last block
    writer.put(1, 2); // with fixed codes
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
    for (int shift = 24; shift >= 0; shift -= 8) out.push_back(static_cast<char>(sum >> shift));
    return out;
}

} // namespace png
