// The functions that kit carts find in their script.
#include "engine/cart/read/prelude.h"
#include "engine/cart/script_names.h"
#include "engine/script/interpreter.h"
#include "engine/script/parser.h"

#include <gtest/gtest.h>

#include <cmath>
#include <map>

namespace {

// Answers what the prelude asks of the game, and writes down everything else.
struct KitHost : ScriptHost {
    std::string pressed; // button
    std::map<std::string, double> memory;
    std::string calls;

    Result<ScriptValue> call(uint16_t function, std::span<const ScriptValue> arguments) override {
        const std::string_view name = cart::SCRIPT_FUNCTIONS[function];
        const auto number = [&](size_t i) { return arguments[i].number(); };
        if (name == "btnp") return ScriptValue(arguments[0].text() == pressed);
        if (name == "rotate") return turn(number(0), number(1), number(2));
        if (name == "sweep") return sweep(arguments);
        if (name == "spring") return script::new_table({number(2), number(1)});
        if (name == "steer") return ScriptValue(std::clamp(number(1), number(0) - number(2), number(0) + number(2)));
        if (name == "remember") return memory[std::string(arguments[0].text())] = number(1);
        if (name == "recall") return memory.contains(std::string(arguments[0].text()))
                                         ? memory[std::string(arguments[0].text())]
                                         : number(1);
        calls += name;
        for (const ScriptValue& argument : arguments) calls += " " + script::to_display_string(argument);
        calls += "\n";
        return ScriptValue();
    }

    static ScriptValue turn(double x, double y, double angle) {
        return script::new_table(
            {x * std::cos(angle) - y * std::sin(angle), x * std::sin(angle) + y * std::cos(angle)});
    }

    // Of level moves only. A circle behind the start gives a fraction below 0.
    static ScriptValue sweep(std::span<const ScriptValue> arguments) {
        const double from = arguments[0].number();
        const double t = (arguments[4].number() - arguments[6].number() - from) / (arguments[2].number() - from);
        return t <= 1 ? ScriptValue(t) : ScriptValue();
    }
};

// What the script prints and calls, line by line.
std::string run(const std::string& source, const char* pressed = "") {
    KitHost host;
    host.pressed = pressed;
    const std::string text = "function start()\n" + source + "\nend\n" + std::string(cart::SCRIPT_PRELUDE);
    Result<ScriptProgram> program = script::compile(text, cart::SCRIPT_FUNCTIONS);
    if (!program) return program.error();
    if (const Result<> ran = script::run_main(*program, host); !ran) return ran.error();
    const Result<ScriptValue> result = script::call_function(*program, "start", {}, host);
    std::string out = host.calls;
    for (const std::string& line : program->print_log) out += line + "\n";
    return result ? out : out + result.error();
}

TEST(CartPrelude, LeavesRoomForLongScripts) { EXPECT_LE(cart::SCRIPT_PRELUDE.size(), 4425u); }

TEST(CartPrelude, MovesBodies) {
    for (const auto& [source, result] : std::vector<std::pair<std::string, std::string>>{
             {"print(clamp(7,1,3), lerp(2,4,0.25), sign(-3), sign(0))", "3 2.5 -1 0\n"},
             {"local l={} local b=body_new(l,1,2,3,'orb') print(#l, l[1]==b, b.x, b.vy, b.kind, b.alive)",
              "1 true 1 0 orb true\n"},
             {"local l={} for i=1,4 do body_new(l,i,0,1).alive=i%2==0 end prune(l) print(#l, l[1].x, l[2].x)",
              "2 2 4\n"},
             {"local p={x=5,y=5,angle=math.atan(1,0)} local c={} attach(c,p,2,0,1)"
              " print(math.floor(c.x*100+0.5), math.floor(c.y*100+0.5), c.angle>2.5)",
              "500 700 true\n"},
             {"local a={x=0,y=0,vx=2,vy=0} advance_body(a,2,-4,1,1) print(a.vx, a.vy, a.x, a.y)", "2 -2 2 -2\n"},
             {"local a={x=0,y=0} local b={x=4,y=0} joint(a,b,2,1) print(a.x, b.x)"
              " a.fixed=true joint(a,b,1,1) print(a.x, b.x) b.fixed=true joint(a,b,5,1) print(a.x, b.x)",
              "1 3\n1 2\n1 2\n"},
             {"local a={x=0,y=0,vx=0,vy=0,angle=0} seek(a,{x=3,y=0},5,1,0.5) print(a.x, a.vx)"
              " seek(a,{x=3,y=0},5,1,0.5) print(a.x, a.vx)",
              "2.5 5\n3 1\n"},
             {"local c={x=0,vx=1,y=0,vy=2} follow_cam(c,7,8,1,1) print(c.x,c.vx,c.y,c.vy)", "7 1 8 2\n"},
             {"local a={} print(machine(a,'run',1), a.age) print(machine(a,'run',1), a.age)", "true 0\nfalse 1\n"},
         }) {
        EXPECT_EQ(run(source), result) << source;
    }
}

TEST(CartPrelude, FindsBodies) {
    const std::string bodies = "local l={} for i,x in ipairs({-5,5,8,8}) do body_new(l,x,0,1,'k'..i) end ";
    for (const auto& [source, result] : std::vector<std::pair<std::string, std::string>>{
             {"local h=ray(l,0,0,10,0,0,0) print(h.index, h.t, h.x, h.y)", "2 0.4 4 0\n"}, // not the one behind
             {"print(ray(l,0,0,10,0,0,2).index)", "4\n"},
             {"l[2].alive=false l[4].alive=false print(ray(l,0,0,10,0,0,0).index)", "3\n"},
             {"local h=ray(l,0,0,2,0,0,0) print(h.index, h.t, h.x)", "0 1 2\n"},
             {"contacts(l,function(a,b) print(a.kind, b.kind) end)", "k3 k4\n"},
             {"l[1].x=7 contacts(l,function(a,b) print(a.kind, b.kind) a.alive=false end)", "k1 k2\nk3 k4\n"},
             {"print(nearest(l,7,0,nil,9), nearest(l,7,0,'k1',11), nearest(l,7,0,'k1',12), nearest(l,7,9,nil,9))",
              "4 0 1 0\n"},
         }) {
        EXPECT_EQ(run(bodies + source), result) << source;
    }
}

TEST(CartPrelude, PosesAndCounts) {
    EXPECT_EQ(run("local k={{1,10},{2,20},{4,0}} print(pose_at(k,0), pose_at(k,1.5), pose_at(k,3), pose_at(k,9))"),
              "10 15 10 0\n");
    EXPECT_EQ(run("local p={} emit(p,1,2,99,4,1) print(#p, p[1].kind, p[64].r) emit(p,0,0,64,4,1) emit(p,0,0,9,4,1)"
                  " print(#p) p[1].life=9 particles(p,0,1) print(#p, p[1].life)"),
              "64 spark 0\n128\n1 8\n");
    EXPECT_EQ(run("for tick=0,270 do cue({0,440,0},tick,65) end"), "tone 440 440 1\ntone 440 440 1\n");
    EXPECT_EQ(run("checkpoint('p',{3,4}) local v=restore_values('p',{0,0,7}) print(v[1],v[2],v[3])"), "3 4 7\n");
}

TEST(CartPrelude, ShowsMenus) {
    const std::string menu = "print(choice({'GO','QUIT'},1,10,20,60))";
    EXPECT_EQ(run(menu), "ui_rect 10 20 60 14 94502E\nui_text 14 23 GO FFF1C9\n"
                         "ui_rect 10 35 60 14 182137\nui_text 14 38 QUIT FFF1C9\n1\n");
    EXPECT_TRUE(run(menu, "up").ends_with("\n2\n"));
    EXPECT_TRUE(run("print(choice({'GO','QUIT'},2,0,0,9))", "down").ends_with("\n1\n"));
}

// The scene's verbs are replaced by functions that print.
TEST(CartPrelude, BuildsModels) {
    const std::string verbs = "at=function(x,y,z,a,s) print('at',x,y,z,a,s) end pop=function() print('pop') end "
                              "box=function(a,b,c,d,e,f,g) print('box',a,b,c,d,e,f,g) end "
                              "block=function(a,b,c,d,e,f,g,h) print('block',a,b,c,d,e,f,g,h) end "
                              "mesh=function(m,c) local s='' for i,p in ipairs(m) do s=s..p[1]..p[2]..p[3]..' ' end"
                              " print(s..c) end ";
    const std::string prefab = "prefab({{1,2,3,4,6,8,'red'},{0,0,0,1,1,1,'blue',2}},5,6,7,0,1,1)";
    EXPECT_EQ(run(verbs + "kit_world=true " + prefab), "at 5 6 7 0 1\nbox -1 -1 3 3 5 11 red\npop\n");
    EXPECT_EQ(run(verbs + "kit_world=false " + prefab), "at 5 6 7 0 1\nblock 1 2 3 4 6 8 red 0\npop\n");
    EXPECT_EQ(run(verbs + "terrain_patch({{0,1},{2,3}},1,2,0,1,1,2,'green')"), "120 222 236 120 236 134 green\n");
}

} // namespace
