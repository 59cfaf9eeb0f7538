/*
 * Holds the native functions that scripts call as globals or through the tables math, string and
 * table. define_builtins gives the program a native value for each row of BUILTINS, and
 * call_builtin uses the index in such a value to find the row again, so the order of the rows is
 * the numbering. A function gets its arguments in a Call and returns a value or an error text. The
 * longer jobs charge script steps before or after their work, and the texts they build have size
 * limits.
 */
#include "engine/script/builtins.h"

#include "engine/base/letter_case.h"
#include "engine/base/number.h"
#include "engine/script/parser.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

namespace {

using Returned = Result<ScriptValue>;

// Refers to the caller's program and arguments and owns nothing, so it must not outlive the call.
// `name` is the bare one, such as "rep", and goes into error texts.
struct Call {
    ScriptProgram& program;
    std::span<const ScriptValue> arguments;
    std::string_view name;
};

// Stands at file scope because argument() returns a reference to it, which must stay valid after
// the return.
const ScriptValue NIL;

// What is missing reads as nil.
const ScriptValue& argument(const Call& call, size_t index) {
    return index < call.arguments.size() ? call.arguments[index] : NIL;
}

// Also takes what to_number can convert. The index counts from 0 but the message from 1, so a bad
// index 0 is reported as argument 1.
Result<double> number_argument(const Call& call, size_t index) {
    const ScriptValue& value = argument(call, index);
    if (value.is_number()) return value.number();
    if (const std::optional<double> number = script::to_number(value)) return *number;
    return fail("{}: argument {} must be a number (got {})", call.name, index + 1, script::type_name(value));
}

// --- Globals ---

Returned print(const Call& call) {
    constexpr size_t MAX_LINES = 50, MAX_LINE_SIZE = 4096;
    std::string line, buffer;
    for (size_t i = 0; i < call.arguments.size() && line.size() <= MAX_LINE_SIZE; ++i) {
        if (i > 0) line += ' ';
        // Each piece is cut before it is appended, so a huge argument isn't copied whole into the
        // line. The cut to the exact limit follows after the loop.
        line += text::first_bytes(script::text_of(call.arguments[i], buffer), MAX_LINE_SIZE + 1);
    }
    line.resize(text::first_bytes(line, MAX_LINE_SIZE).size());
    std::deque<std::string>& log = call.program.print_log;
    // The oldest line makes room before the new one goes in, so the log holds the last 50.
    if (log.size() >= MAX_LINES) log.pop_front();
    log.push_back(std::move(line));
    return {};
}

// The first argument as a string value, whatever it is.
ScriptValue subject(const Call& call) {
    // A missing argument arrives as nil and is turned into text like the rest, so callers get a
    // string value in either case.
    const ScriptValue& value = argument(call, 0);
    return value.is_string() ? value : script::new_string(script::to_display_string(value));
}

Returned to_string(const Call& call) { return subject(call); }

// What can't be converted gives nil, not an error.
Returned to_number(const Call& call) {
    const std::optional<double> number = script::to_number(argument(call, 0));
    return number ? ScriptValue(*number) : ScriptValue();
}

Returned type(const Call& call) { return script::new_string(script::type_name(argument(call, 0))); }

// Bound to both pairs and ipairs; call.name puts the right one into the message.
Returned refuse_pairs(const Call& call) {
    return fail("{} works only in 'for k, v in {}(t) do'", call.name, call.name);
}

// --- Numbers ---

double sign(double x) { return x > 0 ? 1 : x < 0 ? -1 : 0; }
// Negative numbers and NaN fail the comparison and give 0, so a script gets no NaN from here.
double square_root(double x) { return x > 0 ? std::sqrt(x) : 0; }

// Makes a native function of a plain one from number to number; a bad argument returns its error
// before the function runs.
template <double (*function)(double)>
Returned of_one(const Call& call) { return function(TRY(number_argument(call, 0))); }

// NaN loses to any other number.
template <double (*choose)(double, double)>
Returned of_many(const Call& call) {
    // The first argument is required: without it the call fails, as nil is no number. With 3, 7, 5
    // and fmax the choice goes 3, 7, 7.
    double chosen = TRY(number_argument(call, 0));
    for (size_t i = 1; i < call.arguments.size(); ++i) chosen = choose(chosen, TRY(number_argument(call, i)));
    return chosen;
}

// The second argument brings in the quadrant: atan(-1) is about -0.785, but atan(1, -1) is about
// 2.356.
Returned arc_tangent(const Call& call) {
    const double y = TRY(number_argument(call, 0));
    return call.arguments.size() < 2 ? std::atan(y) : std::atan2(y, TRY(number_argument(call, 1)));
}

Returned random(const Call& call) {
    // A xorshift generator whose state lives in the program, so equal states give equal draws. The
    // state must not be 0: it would stay 0, and so would each draw.
    uint64_t& state = call.program.random_state;
    state ^= state << 13;
    state ^= state >> 7;
    state ^= state << 17;
    // The upper 53 bits fit a double exactly, and the largest of them gives 1 - 2^-53, so the
    // result stays below 1.
    const double drawn = static_cast<double>(state >> 11) * 0x1p-53; // in [0, 1)
    if (call.arguments.empty()) return drawn;
    const double first = std::floor(TRY(number_argument(call, 0)));
    // From 1 to `first`: with 6 and a draw of 0.5, floor(3.0) + 1 is 4.
    if (call.arguments.size() == 1) return std::floor(drawn * first) + 1;
    const double last = std::floor(TRY(number_argument(call, 1)));
    // Both ends can come up: for 3 and 5 a draw of 0.9 gives 3 + floor(2.7), which is 5.
    return first + std::floor(drawn * (last - first + 1));
}

Returned clamp(const Call& call) {
    const double x = TRY(number_argument(call, 0));
    const double low = TRY(number_argument(call, 1));
    const double high = TRY(number_argument(call, 2));
    // The upper bound is applied last and wins when the two are swapped: clamp(5, 8, 3) goes to 8,
    // then to 3. A NaN for x becomes the lower bound.
    return std::fmin(std::fmax(x, low), high);
}

Returned lerp(const Call& call) {
    const double a = TRY(number_argument(call, 0));
    const double b = TRY(number_argument(call, 1));
    const double t = TRY(number_argument(call, 2));
    // t isn't limited to 0 to 1: lerp(10, 20, 1.5) is 25.
    return a + (b - a) * t;
}

// --- Texts ---

constexpr size_t MAX_TEXT_SIZE = 65536; // of string.format and table.concat

// "%-8.2f": what stands between the percent sign and the letter.
struct Form {
    // Blanks go after the piece instead of before it.
    bool left = false;
    uint64_t width = 0;
    uint64_t decimals = 6;
};

// Appends unless the text grows too long.
Result<> extend(std::string& out, std::string_view piece, const Form& form = {}) {
    // The subtraction can't wrap, as `out` starts empty and grows only through here. The width is
    // compared in 64 bits, before it is narrowed below.
    if (std::max<uint64_t>(form.width, piece.size()) > MAX_TEXT_SIZE - out.size()) return fail("string too long");
    const size_t blanks = form.width > piece.size() ? static_cast<size_t>(form.width) - piece.size() : 0;
    if (!form.left) out.append(blanks, ' ');
    out += piece;
    if (form.left) out.append(blanks, ' ');
    return {};
}

// Characters `first` to `last`, counted from 1; a place below 0 counts from the end.
Returned sub(const Call& call) {
    const ScriptValue value = subject(call);
    const auto length = static_cast<int64_t>(script::char_count(*value.shared_text()));
    const auto place = [&](size_t index, int64_t missing) {
        const std::optional<double> number = script::to_number(argument(call, index));
        const int64_t given = number ? num::to_i64(*number) : missing;
        // In a text of 5 characters, -3 becomes -3 + 5 + 1 = 3. Far lower places are first raised
        // to -6 and end as 0, which also keeps the sum from overflowing.
        return given < 0 ? std::max<int64_t>(given, -length - 1) + length + 1 : given;
    };
    const int64_t first = std::max<int64_t>(place(1, 1), 1);
    const int64_t last = std::min(place(2, length), length);
    if (last < first) return script::new_string("");

    const std::string_view text = value.text();
    const auto start_of = [&](int64_t character) { // every character may be a byte
        const auto before = static_cast<size_t>(character - 1);
        // With as many bytes as characters the offset is known at once; otherwise the characters
        // before it must be walked.
        return text.size() == static_cast<size_t>(length) ? before : text::first_chars(text, before).size();
    };
    const size_t start = start_of(first);
    // The start of the character after `last` is the end of the piece.
    return script::new_string(text.substr(start, start_of(last + 1) - start));
}

// Counts characters, not bytes.
Returned length(const Call& call) { return script::char_count(*subject(call).shared_text()); }

Returned repeat(const Call& call) {
    constexpr size_t MAX_SIZE = 4096;
    const ScriptValue value = subject(call);
    const uint64_t count = num::to_u64(TRY(number_argument(call, 1)));
    // Must come before the division by the text's size.
    if (value.text().empty()) return value;
    // Dividing avoids a product that could overflow: for 3 bytes 4096 / 3 is 1365, so 1365 copies
    // pass and 1366 fail.
    if (count > MAX_SIZE / value.text().size()) return fail("string.rep result too long");
    const size_t size = value.text().size() * static_cast<size_t>(count);
    script::charge_steps(size / 64);
    std::string out;
    out.reserve(size);
    // The loop below then copies what is already there: "ab" five times grows through 2, 4, 8 and
    // 10 bytes.
    out.append(value.text(), 0, size); // nothing when the count is 0
    while (out.size() < size) out.append(out, 0, size - out.size()); // at most doubles it
    return script::new_string(out);
}

Returned upper(const Call& call) {
    const ScriptValue value = subject(call);
    script::charge_steps(value.text().size() / 32); // a look into the tables for each letter
    return script::new_string(text::upper_case(value.text()));
}

// "-8.2" gives left, width 8 and decimals 2. A width that can't be read counts as 0, and decimals
// that can't be read as 6.
Form read_form(std::string_view spec) {
    Form form{.left = spec.starts_with('-')};
    const size_t point = std::min(spec.find('.'), spec.size());
    std::string_view width = spec.substr(0, point);
    width.remove_prefix(std::min(width.find_first_not_of('-'), width.size()));
    form.width = text::read_u64(width).value_or(0);
    if (point < spec.size()) form.decimals = text::read_u64(spec.substr(point + 1)).value_or(6);
    return form;
}

Result<std::string> convert(std::string_view letter, const Form& form, const ScriptValue& value) {
    if (letter == "s") return script::to_display_string(value);
    // Checked before the value is looked at, so an unknown letter is reported even when the
    // argument is missing.
    if (letter != "d" && letter != "i" && letter != "f" && letter != "x") {
        return fail("string.format: %{} is not supported", letter);
    }
    const std::optional<double> number = script::to_number(value);
    if (!number) return fail("%{} needs a number", letter == "i" ? "d" : letter);
    if (letter == "f") {
        // Must come before the cast to int and before the digits are made, since the script
        // chooses the count freely.
        if (form.decimals > MAX_TEXT_SIZE) return fail("string too long");
        std::string digits = text::number(*number, static_cast<int>(form.decimals));
        script::charge_steps(digits.size() / script::DIGITS_PER_STEP);
        return digits;
    }
    // The longest output is the lowest 64-bit number with its sign, 20 characters, so to_chars
    // can't run out of room.
    char digits[24];
    const int64_t whole = num::to_i64(*number);
    // Hexadecimal shows the bits without a sign: -1 becomes sixteen times f.
    const auto written = letter == "x" ? std::to_chars(digits, digits + sizeof digits, static_cast<uint64_t>(whole), 16)
                                       : std::to_chars(digits, digits + sizeof digits, whole);
    return std::string(digits, written.ptr);
}

Returned format(const Call& call) {
    const ScriptValue pattern = subject(call);
    const std::string_view text = pattern.text();
    script::charge_steps(text.size() / script::DIGITS_PER_STEP); // a look at each character
    std::string out;
    // Argument 0 is the pattern itself.
    size_t next_argument = 1;
    size_t conversions = 0;
    for (size_t at = 0; at < text.size();) {
        const size_t percent = std::min(text.find('%', at), text.size());
        TRY(extend(out, text.substr(at, percent - at)));
        const size_t conversion = text.find_first_not_of("0123456789-.", percent + 1);
        // Ends the loop when no percent sign is left, the tail being copied already, and also when
        // the text stops inside a conversion.
        if (conversion >= text.size()) break;
        at = conversion;
        // Moves past the whole character, which may have several bytes, so that an error can show
        // it unbroken.
        text::next_char(text, at);
        if (++conversions % 2 == 0) script::charge_steps(1);
        const std::string_view letter = text.substr(conversion, at - conversion);
        // "%%" uses up no argument.
        if (letter == "%") {
            TRY(extend(out, letter));
            continue;
        }
        const Form form = read_form(text.substr(percent + 1, conversion - percent - 1));
        // Arguments that are missing read as nil, which %s writes as text. "%-4d|" with 7 becomes
        // "7", three blanks and "|".
        const std::string written = TRY(convert(letter, form, argument(call, next_argument++)));
        TRY(extend(out, written, form));
    }
    return script::new_string(out);
}

// --- Tables ---

Result<ScriptTable*> table_argument(const Call& call) {
    if (ScriptTable* table = argument(call, 0).table()) return table;
    return fail("table.{} needs a table", call.name);
}

// Items that insert and remove may shift for one step.
constexpr size_t MOVES_PER_STEP = 128;

Returned insert(const Call& call) {
    ScriptTable& table = *TRY(table_argument(call));
    const size_t length = table.array.size();
    // Without a position the value goes behind the last item.
    if (call.arguments.size() < 3) {
        TRY(script::table_set(table, length + 1, argument(call, 1)));
        return {};
    }
    const uint64_t wanted = num::to_u64(TRY(number_argument(call, 1)));
    // Places outside are pulled in, so the insertion leaves no gap. With 1000 items and place 1,
    // 1000 items move, which costs 1000 / 128 = 7 steps.
    const auto position = static_cast<size_t>(num::clamp<uint64_t>(wanted, 1, length + 1));
    script::charge_steps((length + 1 - position) / MOVES_PER_STEP);
    TRY(script::table_insert(table, position, argument(call, 2)));
    return {};
}

Returned remove(const Call& call) {
    ScriptTable& table = *TRY(table_argument(call));
    const auto length = static_cast<int64_t>(table.array.size());
    const std::optional<double> given = script::to_number(argument(call, 1));
    // Without a usable number the last item is meant. In an empty array that is place 0, which the
    // next line answers with nil.
    const int64_t position = given ? num::to_i64(*given) : length;
    if (position < 1 || position > length) return {};
    script::charge_steps(static_cast<size_t>(length - position) / MOVES_PER_STEP);
    const auto entry = table.array.begin() + static_cast<ptrdiff_t>(position - 1);
    // Taken out first, because erase overwrites or destroys the slot.
    ScriptValue removed = std::move(*entry);
    table.array.erase(entry);
    return removed;
}

Returned concat(const Call& call) {
    const ScriptTable& table = *TRY(table_argument(call));
    const std::string separator = call.arguments.size() < 2 ? "" : script::to_display_string(argument(call, 1));
    script::charge_steps(table.array.size());
    std::string out, buffer;
    for (size_t i = 0; i < table.array.size(); ++i) {
        if (i > 0) TRY(extend(out, separator));
        // The buffer is used again for each item, so its text must be appended before the next one
        // is read.
        TRY(extend(out, script::text_of(table.array[i], buffer)));
    }
    return script::new_string(out);
}

// By native index.
constexpr struct {
    std::string_view library; // the global table that holds it, if any
    std::string_view name;
    Returned (*function)(const Call& call);
} BUILTINS[] = {
    {"", "print", print},
    {"", "tostring", to_string},
    {"", "tonumber", to_number},
    {"", "type", type},
    {"", "pairs", refuse_pairs},
    {"", "ipairs", refuse_pairs},
    {"math", "floor", of_one<std::floor>},
    {"math", "ceil", of_one<std::ceil>},
    {"math", "abs", of_one<std::fabs>},
    {"math", "sqrt", of_one<square_root>},
    {"math", "sin", of_one<std::sin>},
    {"math", "cos", of_one<std::cos>},
    {"math", "atan", arc_tangent},
    {"math", "min", of_many<std::fmin>},
    {"math", "max", of_many<std::fmax>},
    {"math", "random", random},
    {"math", "clamp", clamp},
    {"math", "lerp", lerp},
    {"math", "sign", of_one<sign>},
    {"string", "format", format},
    {"string", "sub", sub},
    {"string", "len", length},
    {"string", "rep", repeat},
    {"string", "upper", upper},
    {"table", "insert", insert},
    {"table", "remove", remove},
    {"table", "concat", concat},
};
// Native indexes from BUILTIN_COUNT on belong to the host, so a row added here must raise the
// count too.
static_assert(std::size(BUILTINS) == script::BUILTIN_COUNT);

} // namespace

namespace script {

void define_builtins(ScriptProgram& program) {
    for (uint16_t index = 0; index < BUILTIN_COUNT; ++index) {
        const auto& builtin = BUILTINS[index];
        if (builtin.library.empty()) {
            define_global(program, builtin.name, ScriptValue::native(index));
            continue;
        }
        // Rows of one library must stand together: the table is made at its first row, and the
        // later rows find it as the newest global. A row placed after another library's would land
        // in that one's table.
        if (!program.globals.contains(builtin.library)) {
            define_global(program, builtin.library, new_table());
            program.tables.add(*program.global_values.back().table());
        }
        table_set(*program.global_values.back().table(), builtin.name, ScriptValue::native(index)).value();
    }
    // By name, since the newest global is now another table.
    ScriptTable& math = *program.global_values[program.globals.find("math")->second].table();
    table_set(math, "pi", 3.141592653589793).value();
    table_set(math, "huge", std::numeric_limits<double>::infinity()).value();
}

// The index isn't checked here and must be below BUILTIN_COUNT, which call_native tests first.
Result<ScriptValue> call_builtin(ScriptProgram& program, uint16_t index, std::span<const ScriptValue> arguments) {
    return BUILTINS[index].function({program, arguments, BUILTINS[index].name});
}

} // namespace script
