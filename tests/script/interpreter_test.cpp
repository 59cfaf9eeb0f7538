#include "tests/script/run_script.h"

#include <gtest/gtest.h>

TEST(ScriptInterpreter, Computes) {
    const std::pair<const char*, const char*> cases[] = {
        {"return 7 // 2 .. ' ' .. -7 // 2 .. ' ' .. -7 % 3 .. ' ' .. 1 / 0 .. ' ' .. 2 ^ 0.5", "3 -4 2 inf 1.4142"},
        {"return '10' + 1 .. 1.5 .. ''", "111.5"},
        {"return 'a' < 'ab' and 'B' < 'a' and not (0 / 0 >= 0)", "true"},
        {"return '1' == 1 or nil == false or print == run", "false"},
        {"return #'héllo' + #{1, 2, x = 3}", "7"},
        {"local n = 0 for i = 1, 3 do n = n + i i = 10 end return n", "6"},
        {"local s = '' for i = 1, 2, 0.5 do s = s .. i .. ' ' end return s", "1 1.5 2 "},
        {"local n = 0 for i = 3, 1 do n = 1 end for i = 1, 0 / 0 do n = 2 end return n", "0"},
        {"local n = 0 for i = 3, 1, -1 do n = n + i end return n", "6"},
        {"local i = 0 while true do i = i + 1 if i > 5 then break end end repeat i = i + 1 until i > 8 return i", "9"},
        {"local t = {1, 2} local i = 1 i, t[i] = i + 1, 20 return i .. t[1] .. t[2]", "2120"},
        {"local t = {n = 1} t.n, t.m = t.n + 1, t.n return t.n .. t.m", "21"},
        {"g = 1 local function f() g = 5 return 10 end return g + f() .. g", "115"},
        {"g = {x = 1} local function f() g = nil return 'x' end return g[f()]", "1"},
        {"g = {x = 1} local function f() g.x = 7 g.y = 1 g.z = 1 return 1 end return g.x + f()", "2"},
        {"local t = {next = {next = {v = 3}}} t = t.next t = t.next return t.v", "3"},
        {"local function f(a, b, c) return a .. b .. tostring(c) end return f(1, 2) .. f(1, 2, 3, 4)", "12nil123"},
        {"local function f() break end return tostring(f())", "nil"},
        {"return echo({5})[1] .. echo('x') .. tostring(echo())", "5xnil"},
        {"if false then return 1 elseif nil then return 2 else return 3 end", "3"},
    };
    for (const auto& [source, result] : cases) EXPECT_EQ(run_script(source), result) << source;
}

TEST(ScriptInterpreter, SaysWhatWentWrongAndWhere) {
    const std::pair<const char*, const char*> cases[] = {
        {"\n\nlocal x = nosuch.field", "line 3: tried to read field field of nil"},
        {"return ('text'):upper()", "line 1: tried to read field upper of a string value"},
        {"local t = 5 t.x = 1", "line 1: can't set field x of a number value"},
        {"nosuch()", "line 1: called 'nosuch' but it doesn't exist"},
        {"local t = {} t.draw()", "line 1: called 'draw' but it doesn't exist"},
        {"local t = {} t[#t]()", "line 1: called a table field but it doesn't exist"},
        {"local f f()", "line 1: called a function but it doesn't exist"},
        {"local t = {} t:go()", "line 1: method go doesn't exist"},
        {"local t = {} t()", "line 1: tried to call a table value"},
        {"return 'a' + 1", "line 1: can't do arithmetic on a string and a number"},
        {"return {} .. 'x'", "line 1: can't join a table and a string with '..'"},
        {"return 1 < '2'", "line 1: can't compare a number with a string"},
        {"return -{}", "line 1: can't negate a table value"},
        {"return #5", "line 1: can't take the length of a number value"},
        {"for i = 1, {} do end", "line 1: for limit must be a number (got table)"},
        {"for i = 1, 3, 0 do end", "line 1: for step is zero"},
        {"for k in ipairs(nosuch) do end", "line 1: ipairs over nil (the table doesn't exist)"},
        {"for k in ipairs(print) do end", "line 1: pairs over a function"},
        {"local s = string.rep('x', 4096) s = s .. '' s = s .. 'x'", "line 1: string too long"},
        {"refuse('line 7: the host knows better')", "line 7: the host knows better"},
        {"\nrefuse('no such thing')", "line 2: no such thing"},
    };
    for (const auto& [source, result] : cases) EXPECT_EQ(run_script(source), result) << source;
}

TEST(ScriptInterpreter, CallsFunctionsByName) {
    EchoHost host;
    ScriptProgram program = compile_script("count = 0 five = 5 function add(n) count = count + n return count end\n"
                                           "function bad()\n local kept = add(1) count = count .. nil end").value();
    ASSERT_TRUE(script::run_main(program, host));
    EXPECT_EQ(script::call_function(program, "add", {{2}}, host)->number(), 2);
    EXPECT_EQ(program.step_count, 2U);
    EXPECT_EQ(script::call_function(program, "bad", {}, host).error(),
              "line 3: can't join a number and a nil with '..'");
    EXPECT_EQ(script::call_function(program, "add", {{2}}, host)->number(), 5); // goes on after an error
    EXPECT_TRUE(script::call_function(program, "nosuch", {}, host)->is_nil());
    EXPECT_EQ(script::call_function(program, "five", {}, host).error(), "line 1: tried to call a number value");
    EXPECT_TRUE(script::has_function(program, "add"));
    EXPECT_FALSE(script::has_function(program, "print") || script::has_function(program, "count"));

    ScriptProgram empty;
    EXPECT_TRUE(script::run_main(empty, host));
    EXPECT_TRUE(script::call_function(empty, "add", {}, host)->is_nil());
}

TEST(ScriptInterpreter, ACopyGoesOnFromTheSameState) {
    EchoHost host;
    ScriptProgram program = compile_script("t = {n = 1} t.self = t names = {} names[t] = 'it'\n"
                                           "function step() t.n = t.n + 1 return names[t.self] .. t.self.n end").value();
    ASSERT_TRUE(script::run_main(program, host));
    ScriptProgram copied = script::copy_program(program);
    const auto step = [&](ScriptProgram& of) { return std::string(script::call_function(of, "step", {}, host)->text()); };
    EXPECT_EQ(step(program), "it2");
    EXPECT_EQ(step(program), "it3");
    EXPECT_EQ(step(copied), "it2");
}

// Whatever a script does, it ends, within its memory and the thread's stack.
TEST(ScriptInterpreter, EndsHostileScripts) {
    const std::string too_long = "line 1: script ran too long in one frame (endless loop?)";
    const std::string too_much = "line 1: script uses too much memory";
    const std::pair<std::string, std::string> cases[] = {
        {"while true do end", too_long},
        {"repeat local x = 1 until false", too_long},
        {"for i = 1, 1 / 0 do end", too_long},
        {"local t = {} for i = 1, 20000 do t['k' .. i] = i end for i = 1, 90000 do for k in pairs(t) do break end end",
         too_long},
        {"local t = {} for i = 1, 20000 do t['k' .. i] = i end while true do t.k1 = nil t.new = 1 t.new = nil t.k1 = 1 "
         "for k in pairs(t) do break end end",
         too_long},
        {"local t = {} for i = 1, 20000 do t[i] = i end while true do table.insert(t, 1, table.remove(t)) end",
         too_long},
        {"local s = string.format('%60000d', 1) while true do local same = s == string.upper(s) end", too_long},
        {"while true do local s = 1e300 .. '' end", too_long},
        {"for i = 1, 10000 do local s = string.rep('a', 4096) end", too_long},
        {"local s = string.format('%60000s', '') for i = 1, 150 do local n = tonumber(s) end", too_long},
        {"local d = string.rep('0', 4096) d = table.concat({'%', d, d, d, d, d, d, d, d}) "
         "for i = 1, 1000 do local s = string.format(d, 1) end",
         too_long},
        {"local p = string.rep('%%', 2048) for i = 1, 1000 do local s = string.format(p) end", too_long},
        {"local t = {} for i = 1, 900 do t[i] = i end for i = 1, 2000 do local s = table.concat(t) end", too_long},
        {"local t = {} for i = 1, 20000 do table.insert(t, 1, i) end", too_long},
        {"f = function(n) return f(n) + 1 end return f(1)",
         "line 1: too many nested calls in function (endless recursion?)"},
        {"t = {} t.f = function() return t.f() end t.f()",
         "line 1: too many nested calls in function (endless recursion?)"},
        {"local all = {} for i = 1, 20000 do all[i] = string.format('%4000d', i) end", too_much},
        {"t = {} for i = 1, 20000 do t[i] = {{}, {}, {}, {}, {}, {}, {}, {}, {}, {}, {}, {}, {}, {}} end", too_much},
        {"local last for i = 1, 190000 do last = {last} end", "nil"},
    };
    for (const auto& [source, result] : cases) EXPECT_EQ(run_script(source), result) << source;
    EXPECT_EQ(script::thread_state.live_bytes, 0);
}

// A map is built anew in every turn, and its places know their neighbours.
TEST(ScriptInterpreter, FreesWhatOnlyHoldsItself) {
    ScriptProgram program = compile_script("kept = {name = 'kept'} kept.self = {kept}\n"
                                           "function turn(guest)\n"
                                           "  for i = 1, 9000 do local a, b = {}, {} a.next = b b.next = a end\n"
                                           "  return kept.self[1].name .. guest.self.name\n"
                                           "end")
                                .value();
    EchoHost host;
    ASSERT_TRUE(script::run_main(program, host));
    const ScriptValue guest = script::new_table(); // the host's own
    ASSERT_TRUE(script::table_set(*guest.table(), "self", guest));
    ASSERT_TRUE(script::table_set(*guest.table(), "name", script::new_string(" guest")));
    program.tables.adopt(guest);
    for (int i = 0; i < 50; ++i) {
        const Result<ScriptValue> done = script::call_function(program, "turn", {{guest}}, host);
        ASSERT_EQ(done ? done->text() : done.error(), "kept guest");
    }
}

TEST(ScriptInterpreter, LimitsItsOwnRecursion) {
    EchoHost host;
    std::string deep;
    for (int i = 0; i < 90; ++i) deep += "-(";
    ScriptProgram program = compile_script("n = 0 function count() return n end function f() n = n + 1 return " + deep +
                                           "f()" + std::string(90, ')') + " end")
                                .value();
    ASSERT_TRUE(script::run_main(program, host));
    EXPECT_EQ(script::call_function(program, "f", {}, host).error(),
              "line 1: too many nested calls in f (endless recursion?)");
    EXPECT_EQ(script::call_function(program, "count", {}, host)->number(), 6000 / 92 + 1);
}

TEST(ScriptInterpreter, GivesBackWhatTablesInARingHold) {
    {
        EchoHost host;
        ScriptProgram program = compile_script("a = {} b = {a} a.b = b math.self = math").value();
        ASSERT_TRUE(script::run_main(program, host));
        ScriptValue mine = script::new_table();
        ASSERT_TRUE(script::table_set(*mine.table(), "mine", mine));
        EXPECT_TRUE(script::set_global(program, "b", mine));
        EXPECT_FALSE(script::set_global(program, "c", 1));
        mine = {};
        ScriptProgram moved = std::move(program);
        EXPECT_GT(script::thread_state.live_bytes, 0);
    }
    EXPECT_EQ(script::thread_state.live_bytes, 0);
}
