#include "tests/script/run_script.h"

#include <gtest/gtest.h>

TEST(ScriptLexer, ReadsTokens) {
    const std::pair<std::string, std::string> cases[] = {
        {"return 1..2", "12"},
        {"return .5 + 5. + 1E-3 * 0", "5.5"},
        {"return 0xFF .. ' ' .. 0x7fffffffffffffff", "255 9223372036854775808"},
        {"return 'a\\qb\\65\\'' .. \"\\\"\\\\\" .. #'\\0\\t'", "aqb65'\"\\2"},
        {"return [[\n\nhello\n]] --[[ a long\ncomment ]] .. 'x' ---[[ a short one", "hello\nx"},
        {"--[[ without an end return 1", ""}, // swallows the function's end
        {"return 0x8000000000000000", "line 1: bad number"},
        {"return 0x", "line 1: bad number"},
        {"\nreturn 1.2.3", "line 2: bad number '1.2.3'"},
        {"return 1e", "line 1: bad number '1e'"},
        {"return 'abc\n'", "line 1: unfinished string"},
        {"return [[\n\n", "line 1: unfinished [[string"},
        {"x = [[\n\n]] x = ?", "line 3: unexpected character '?'"},
        {"\r\n\rreturn ~", "line 2: unexpected character '~'"},
        {"return é", "line 1: unexpected character 'é'"},
        {"return '\xC3' .. #'\xFF\x80'", "\uFFFD2"}, // bytes that are no UTF-8
    };
    for (const auto& [source, result] : cases) {
        EXPECT_EQ(run_script(source), result.empty() ? "line 2: expected 'end' near the end" : result) << source;
    }
}

TEST(ScriptParser, GroupsOperators) {
    const std::pair<const char*, const char*> cases[] = {
        {"return 2 ^ 3 ^ 2", "512"},
        {"return -2 ^ 2", "-4"},
        {"return 2 ^ -1", "0.5"},
        {"return 1 + 2 * 3 - 4 / 2", "5"},
        {"return not 1 == 2", "false"},
        {"return #'ab' + 1 .. 'x' .. 2 < '4'", "true"},
        {"return 1 < 2 and 3 or 4", "3"},
        {"return nil and 3 or false or 'd'", "d"},
    };
    for (const auto& [source, result] : cases) EXPECT_EQ(run_script(source), result) << source;
}

TEST(ScriptParser, NamesMeanWhatStandsAround) {
    const std::pair<const char*, const char*> cases[] = {
        {"local x = 1 function f() return x end print(f())", "1\n"},
        {"local function f(n) if n == 0 then return 'done' end return f(n - 1) end print(f(3))", "done\n"},
        {"x = 1 do local x = x + 1 local x = x + 1 print(x) end print(x)", "3\n1\n"},
        {"do\nlocal x = 1\nfunction f()\nreturn x\nend end",
         "line 4: 'x' is a local of the outer function; nested functions can't "
         "see it (make it a top-level variable or pass it in)"},
        {"do local function f() return f end end",
         "line 1: 'f' is a local of the outer function; nested functions can't see it "
         "(make it a top-level variable or pass it in)"},
        {"repeat local done = true until done print('once')", "once\n"},
        {"a = {b = {}} function a.b:c(k) return self == a.b and k end print(a.b:c(5), a.b:c'x', #a.b:c{1, 2;})",
         "5 x 2\n"},
        {"x, y = 1 print(x, y) x, y = y, x, 7 print(x, y)", "1 nil\nnil 1\n"},
        {"do local a, b, c = 1, 2 print(a, b, c) end", "1 2 nil\n"},
    };
    for (const auto& [source, result] : cases) EXPECT_EQ(print_script(source), result) << source;
}

TEST(ScriptParser, NamesTheFirstError) {
    const std::pair<const char*, const char*> cases[] = {
        {"if x do end", "line 1: expected 'then' near 'do'"},
        {"x = (1\n+ 2", "line 2: expected ')' near the end"},
        {"for k, v, w in pairs(t) do end", "line 1: expected 'in' near ','"},
        {"for k in next, t do end", "line 1: 'for ... in' works with pairs(t) or ipairs(t)"},
        {"local end = 1", "line 1: expected a name near 'end'"},
        {"x = end", "line 1: unexpected 'end'"},
        {"print(1) end", "line 1: unexpected 'end'"},
        {"x = 1 'text'", "line 1: unexpected a string"},
        {"f() = 1", "line 1: can't assign to that"},
        {"a + b", "line 1: expected an assignment or a function call"},
        {"function f() return 1, 2 end", "line 1: only one return value is supported (return a table instead)"},
        {"do return; x = 1 end", "line 1: 'return' and 'break' must be the last statement in a block"},
        {"::top::", "line 1: goto is not supported"},
        {"goto top", "line 1: goto is not supported"},
        {"function f(...) end", "line 1: '...' (varargs) is not supported"},
        {"x = {...}", "line 1: '...' (varargs) is not supported"},
        {"x = {1 2.5}", "line 1: expected '}' near '2.5'"},
    };
    for (const auto& [source, result] : cases) {
        const Result<ScriptProgram> program = compile_script(source);
        EXPECT_EQ(program ? "" : program.error(), result) << source;
    }
}

TEST(ScriptParser, LimitsSizeAndDepth) {
    const auto outcome = [](const std::string& source) {
        const Result<ScriptProgram> program = compile_script(source);
        return program ? "" : program.error();
    };
    const auto repeat = [](std::string_view text, int times) {
        std::string out;
        for (int i = 0; i < times; ++i) out += text;
        return out;
    };
    EXPECT_EQ(outcome(std::string(65536, ' ')), "");
    EXPECT_EQ(outcome(std::string(65537, ' ')), "script is too long (64 KB max)");

    const std::string too_deep = "line 1: nested too deeply";
    for (const int depth : {100, 20000}) {
        const std::string expected = depth == 100 ? "" : too_deep;
        EXPECT_EQ(outcome("x = " + repeat("(", depth) + "1" + repeat(")", depth)), expected);
        EXPECT_EQ(outcome("x = y" + repeat("+y", depth)), expected);
        EXPECT_EQ(outcome("x = " + repeat("- ", depth) + "y"), expected);
        EXPECT_EQ(outcome("f" + repeat("()", depth)), expected);
        EXPECT_EQ(outcome("x.y" + repeat(".y", depth) + " = 1"), expected);
    }
    EXPECT_EQ(outcome(repeat("do ", 15000)), too_deep);
    EXPECT_EQ(outcome("x = " + repeat("function() return ", 3000)), too_deep);
    EXPECT_EQ(outcome("x = " + repeat("{", 60000)), too_deep);
}
