#include "engine/cart/play/script_args.h"

#include "engine/base/number.h"

#include <charconv>
#include <cmath>

namespace {

const ScriptValue NIL;

// Hexadecimal digits behind any "#", as many as fit into 32 bits.
std::optional<uint32_t> read_hex(std::string_view written) {
    while (written.starts_with('#')) written.remove_prefix(1);
    if (written.size() > 1 && written.starts_with('+')) written.remove_prefix(1);
    uint32_t value = 0;
    const char* end = written.data() + written.size();
    const auto [stop, error] = std::from_chars(written.data(), end, value, 16);
    if (written.empty() || error != std::errc() || stop != end) return std::nullopt;
    return value;
}

} // namespace

const ScriptValue& ScriptArgs::at(size_t position) const {
    return position <= values.size() ? values[position - 1] : NIL;
}

Result<double> ScriptArgs::number(size_t position) const {
    const std::optional<double> value = script::to_number(at(position));
    if (!value || !(std::fabs(*value) <= 1e15)) return fail("{}: expected finite number at {}", function, position);
    return *value;
}

Result<float> ScriptArgs::float32(size_t position) const {
    const std::optional<double> value = script::to_number(at(position));
    if (!value) return fail("{}: argument {} must be a number", function, position);
    return num::to_f32(*value);
}

Result<uint32_t> ScriptArgs::colour(size_t position) const {
    const ScriptValue& value = at(position);
    if (!value.is_string()) return num::to_u32(TRY(number(position))) & 0xFFFFFF;
    const std::optional<uint32_t> colour = read_hex(value.text());
    if (!colour) return fail("Expected RRGGBB");
    return *colour & 0xFFFFFF;
}

std::string ScriptArgs::text(size_t position, size_t limit) const {
    const std::string whole = script::to_display_string(at(position));
    return std::string(text::first_chars(whole, limit));
}

Result<uint32_t> ScriptArgs::handle(const CartGame& game) const {
    const uint32_t index = num::to_u32(TRY(float32(1)));
    if (index >= game.actors.size()) return fail("{}: no thing with handle {}", function, index);
    return index;
}

namespace script_api {

ScriptValue pair_table(double a, double b) {
    ScriptList list;
    list.push_back(ScriptValue(a));
    list.push_back(ScriptValue(b));
    return script::new_table(std::move(list));
}

} // namespace script_api
