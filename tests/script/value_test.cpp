#include "tests/script/run_script.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

TEST(ScriptValues, NumbersAsText) {
    const std::pair<double, std::string> cases[] = {
        {3, "3"}, {-12, "-12"}, {-0.0, "0"}, {3.14159, "3.1416"}, {0.5, "0.5"}, {0.1 + 0.2, "0.3"}, {-0.00001, "-0"},
        {1e15, "1000000000000000"}, {1e15 + 0.5, "1000000000000000.5"}, {2e15, "2000000000000000"}, {100.00001, "100"},
        {INFINITY, "inf"}, {-INFINITY, "-inf"}, {NAN, "NaN"},
    };
    for (const auto& [number, text] : cases) EXPECT_EQ(script::number_to_text(number), text);
    EXPECT_EQ(script::number_to_text(1e300).size(), 301U);
    EXPECT_EQ(script::number_to_text(1e300).substr(0, 20), "10000000000000000525");
}

TEST(ScriptValues, TextsAsNumbers) {
    EXPECT_EQ(script::to_number(script::new_string("\u3000 -2.5e1\n")), -25);
    EXPECT_EQ(script::to_number(script::new_string("Infinity")), INFINITY);
    for (const char* text : {"", "0x10", "1 2", "ten"})
        EXPECT_FALSE(script::to_number(script::new_string(text))) << text;
    EXPECT_FALSE(script::to_number(true));
}

TEST(ScriptTables, KeysMoveBetweenTheParts) {
    const std::pair<const char*, const char*> cases[] = {
        {"local t = {} t[1] = 1 t[2] = 2 t[3] = 3 t[2] = nil local n = #t t[3] = nil return n .. #t", "32"},
        {"local t = {} t[3] = 3 t[2] = 2 t[1] = 1 return #t", "3"},
        {"local t = {nil, 2} return #t .. t[2]", "02"},
        {"local t = {} t[-0] = 'zero' t[2^53] = 'big' t[0.5] = 'half' return t[0] .. t[2^53] .. t[1 / 2]",
         "zerobighalf"},
        {"local t = {[print] = 1} return t[-1000000]", "1"},
        {"local t = {a = 1} t.a = nil return tostring(t.a)", "nil"},
        {"local t = {1} t[nil] = 2", "line 1: table index is nil"},
        {"local t = {1} t[0 / 0] = 2", "line 1: table index is NaN"},
        {"local t = {1} return tostring(t[nil])", "nil"},
        {"local t = {} for i = 1, 20000 do t[-i] = i end t[-7] = 8 t.x = 1", "line 1: table too big"},
        {"local t = {} for i = 1, 20000 do t[i] = i end t[20001] = 1", "line 1: table too big"},
        {"local t = {1, 2, 3} t[5] = 5 table.insert(t, 1, 0) t[5] = 9 local s = '' "
         "for k, v in pairs(t) do s = s .. k .. '=' .. v .. ' ' end t[5] = nil return s .. #t",
         "1=0 2=1 3=2 4=3 5=9 4"},
    };
    for (const auto& [source, result] : cases) EXPECT_EQ(run_script(source), result) << source;
}

// Many keys come and go, so that entries change their places and chains.
TEST(ScriptTables, FindWhatWasStored) {
    ScriptValue value = script::new_table();
    ScriptTable& table = *value.table();
    for (int i = 0; i < 3000; ++i) ASSERT_TRUE(script::table_set(table, "key" + std::to_string(i), i));
    for (int i = 0; i < 3000; i += 3) ASSERT_TRUE(script::table_set(table, "key" + std::to_string(i), {}));
    script::table_pairs(table, true);
    for (int i = 0; i < 3000; i += 2) ASSERT_TRUE(script::table_set(table, "key" + std::to_string(i), -i));
    for (int i = 0; i < 3000; ++i) {
        const ScriptValue found = script::table_get(table, "key" + std::to_string(i));
        EXPECT_EQ(found.number(), i % 2 == 0 ? -i : i % 3 == 0 ? 0 : i);
        EXPECT_EQ(found.is_nil(), i % 2 == 1 && i % 3 == 0);
    }
    EXPECT_EQ(table.size(), 2500U);
}

TEST(ScriptTables, PairsComeInTheOrderOfTheirText) {
    const auto order = [](const std::string& fields) {
        return run_script("local s = '' for k in pairs({" + fields + "}) do s = s .. tostring(k) .. ' ' end return s");
    };
    EXPECT_EQ(order("10, 20, x = 1, [9] = 0, [10] = 0, [true] = 0, [{}] = 0, [echo] = 0"), "1 2 true -1000027 10 9 x ");
    EXPECT_EQ(order("a = 0, ['a b'] = 0, ['a!'] = 0, ab = 0, [false] = 0, [-1] = 0, [0.5] = 0"),
              "0.5 false -1 a b a! a ab ");
    EXPECT_EQ(order("['\\n'] = 0, ['\\\\'] = 0, ['~'] = 0, Z = 0, ['é'] = 0"), "Z \\ \n ~ é ");
    EXPECT_EQ(
        run_script("local t = {1, 2, 3, x = 4} t[2] = nil local n = 0 for i, v in ipairs(t) do n = n + i end return n"),
        "6");
    EXPECT_EQ(
        run_script("local t = {a = 1, b = 2} for k in pairs(t) do t[k .. k] = 1 t.b = nil end return tostring(t.bb)"),
        "1");
}

TEST(ScriptTables, ANewTableNeverTakesTheKeyOfADeadOne) {
    EXPECT_EQ(run_script("local t = {} for i = 1, 100 do t[{}] = i end local n = 0 for i = 1, 100 do if t[{}] then n = "
                         "n + 1 end end "
                         "return n"),
              "0");
}
