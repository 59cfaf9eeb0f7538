#include "tests/script/run_script.h"

#include <gtest/gtest.h>

TEST(ScriptBuiltins, Work) {
    const std::pair<const char*, const char*> cases[] = {
        {"return type() .. type(print) .. type(run) .. type({}) .. type('') .. type(1) .. type(true)",
         "nilfunctionfunctiontablestringnumberboolean"},
        {"return tostring(tonumber(' 0.50 ')) .. tostring(tonumber('x')) .. tostring({}) .. tostring(true)",
         "0.5niltabletrue"},
        {"return math.floor(-1.5) .. math.ceil(-1.5) .. math.abs(-2) .. math.sqrt(-4) .. math.sqrt('9')", "-2-1203"},
        {"return math.max(1, 0 / 0, 3) .. math.min(0 / 0, 2) .. math.clamp(5, 3, 1) .. math.clamp(0 / 0, 1, 2)",
         "3211"},
        {"return math.lerp(2, 4, 0.5) .. math.sign(-3) .. math.sign(0 / 0) .. math.atan(1, 0) .. ' ' .. math.atan(1)",
         "3-101.5708 0.7854"},
        {"return math.pi .. math.huge .. math.random(0) .. math.random(3, 1)", "3.1416inf12"},
        {"return string.sub('héllo', 2, 3) .. string.sub('héllo', -3) .. string.sub('héllo', 0, -5)", "éllloh"},
        {"return string.sub('abc', 3, 2) .. string.sub('abc', -9, 99) .. string.sub(12345, '2', 'x')", "abc2345"},
        {"return string.len(12.5) .. string.len('é') .. string.rep('ab', 2.9) .. string.rep('', 1e18)", "41abab"},
        {"return string.upper('straße ÿ ŉ ǆ')", "STRASSE Ÿ ʼN Ǆ"},
        {"return string.format('%5d|%-5d|%05d|%.2f|%d|%x|%s|100%%|%', 42, 42, 42, 3.14159, -2.7, -1)",
         "   42|42   |   42|3.14|-2|ffffffffffffffff|nil|100%|"},
        {"return string.format('%f %.0f %1-5d %--4s|%i', 0.5, 2.5, 7, 'ab', 1e300)",
         "0.500000 2 7 ab  |9223372036854775807"},
        {"local t = {} table.insert(t, 'b') table.insert(t, 1, 'a') table.insert(t, 99, 'c') table.insert(t, nil) "
         "return table.concat(t, ', ') .. #t",
         "a, b, c3"},
        {"local t = {1, 2, 3} return tostring(table.remove(t, 0)) .. table.remove(t, 'x') .. table.remove(t, 1) .. #t",
         "nil311"},
        {"return tostring(table.remove({}))", "nil"},
        {"return table.concat({1, {}, true, x = 9}) .. table.concat({1, 2}, nil)", "1tabletrue1nil2"},
        {"return min()", "line 1: called 'min' but it doesn't exist"},
        {"return math.min()", "line 1: min: argument 1 must be a number (got nil)"},
        {"return math.lerp(1, 'x', 2)", "line 1: lerp: argument 2 must be a number (got string)"},
        {"return pairs({})", "line 1: pairs works only in 'for k, v in pairs(t) do'"},
        {"return string.rep('abc', 1366)", "line 1: string.rep result too long"},
        {"return string.format('%+d', 1)", "line 1: string.format: %+ is not supported"},
        {"return string.format('%é', 1)", "line 1: string.format: %é is not supported"},
        {"return string.format('%i', {})", "line 1: %d needs a number"},
        {"return string.format('%x')", "line 1: %x needs a number"},
        {"return table.insert('x', 1)", "line 1: table.insert needs a table"},
        {"local t = {} for i = 1, 20000 do t[-i] = i end table.insert(t, 1, 1)", "line 1: table too big"},
        {"return string.format('%2000000000d', 1)", "line 1: string too long"},
        {"return string.format('%.2000000000f', 1)", "line 1: string too long"},
        {"local s = 'x' for i = 1, 40 do s = string.format('%s%s', s, s) end", "line 1: string too long"},
        {"local s = string.rep('x', 4000) return table.concat({s, s, s, s, s, s, s, s, s, s, s, s, s, s, s, s, s})",
         "line 1: string too long"},
    };
    for (const auto& [source, result] : cases) EXPECT_EQ(run_script(source), result) << source;
}

TEST(ScriptBuiltins, DrawTheSameNumbersEveryTime) {
    const std::string draws =
        "print(math.random() < 1, math.random(100), math.random(100), math.random(100), math.random(5, 6))";
    EXPECT_EQ(print_script(draws), print_script(draws));
    EXPECT_EQ(
        run_script("for i = 1, 1000 do local r = math.random(6) if r < 1 or r > 6 or r % 1 ~= 0 then return r end end"),
        "nil");
}

TEST(ScriptBuiltins, PrintKeepsTheLastLines) {
    EXPECT_EQ(print_script("print(1, nil, 'x')"), "1 nil x\n");
    const std::string log = print_script("for i = 1, 51 do print(i) end print(string.rep('é', 2048), 'cut')");
    EXPECT_TRUE(log.starts_with("3\n4\n"));
    EXPECT_TRUE(log.ends_with("é\n"));
}
