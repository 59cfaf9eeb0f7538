// The reference of carts says what the console does: its tables are compared with what the cart reader looks for.
#include "engine/base/file.h"
#include "engine/cart/read/blocks.h"
#include "engine/cart/read/prop_kinds.h"
#include "engine/scene/spec.h"
#include "engine/skin/spec.h"
#include "tests/docs/names.h"
#include "tools/authors/cart_check.h"
#include "tools/authors/document.h"
#include "tools/authors/reader_watch.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

using authors::DocTable;
using authors::Document;
using authors::names_in;

const Document& reference() {
    static const Document document =
        authors::read_document(file::read_text(KEPLOW_DOCS "/cart-reference.md").value());
    return document;
}

// --- The examples, which hold one of everything ---

std::string as_cart(const std::string& members) {
    return text::trim(members).starts_with('{') ? members : "{" + members + "}";
}

std::vector<JsonValue> examples() {
    std::vector<JsonValue> carts;
    for (const authors::DocCode& code : reference().codes) {
        if (code.language == "json") carts.push_back(json::parse(as_cart(code.text)).value());
    }
    return carts;
}

// Every object of a cart under its path in the document, such as "entities[].outfit".
template <class Visit>
void walk(JsonValue& value, const std::string& path, const Names& paths, Visit visit) {
    if (value.is_object()) visit(value, path);
    const bool named_by_author = paths.contains(path + ".*");
    for (JsonEntry& entry : value.entries()) {
        const std::string inner = named_by_author ? path + ".*" : path.empty() ? entry.key : path + "." + entry.key;
        walk(entry.value, inner, paths, visit);
    }
    // A level and a room are carts again.
    const std::string item = path == "levels" || path == "interiors" ? "" : path + "[]";
    for (JsonValue& inner : value.items()) walk(inner, item, paths, visit);
}

// --- Tables of keys ---

std::string path_of(const std::string& name) { return name == "cart" ? "" : name; }

std::vector<DocTable> tables_of(std::string_view second) {
    std::vector<DocTable> tables;
    std::ranges::copy_if(reference().tables, std::back_inserter(tables),
                         [&](const DocTable& table) { return table.second == second; });
    return tables;
}

Names documented_paths() {
    Names paths;
    for (const DocTable& table : tables_of("type")) {
        for (const std::string& name : table.about) paths.insert(path_of(name));
    }
    return paths;
}

// What the reader looks for in the examples, by path and key.
using Asked = std::map<std::string, ReaderWatch::Keys>;

Asked ask_reader() {
    const Names paths = documented_paths();
    Asked asked;
    for (JsonValue& cart : examples()) {
        ReaderWatch watch;
        (void)cart::read_cart(cart, JsonValue(), cart::CartPlace::Main);
        walk(cart, "", paths, [&](const JsonValue& object, const std::string& path) {
            if (paths.contains(path + ".*") || path == "sprites.*.emissive") return; // its keys are the author's
            const auto found = watch.objects.find(&object);
            if (found == watch.objects.end()) return;
            for (const auto& [name, key] : found->second) {
                auto& limits = asked[path][name].limits;
                limits.insert(limits.end(), key.limits.begin(), key.limits.end());
            }
        });
    }
    asked[""]["name"]; // of a loop, which is read before it is a cart
    return asked;
}

bool is_asked(const Asked& asked, const DocTable& table, const std::string& key) {
    return std::ranges::any_of(table.about, [&](const std::string& name) {
        const auto object = asked.find(path_of(name));
        return object != asked.end() && object->second.contains(key);
    });
}

TEST(CartReference, ListsTheKeysThatTheReaderLooksFor) {
    const Asked asked = ask_reader();
    std::map<std::string, Names> listed;
    for (const DocTable& table : tables_of("type")) {
        for (const std::vector<std::string>& row : table.rows) {
            for (const std::string& key : names_in(row[0])) {
                for (const std::string& name : table.about) listed[path_of(name)].insert(key);
                EXPECT_TRUE(is_asked(asked, table, key)) << "nobody reads " << table.about[0] << " " << key;
            }
        }
    }
    for (const auto& [path, keys] : asked) {
        for (const auto& [name, key] : keys) {
            EXPECT_TRUE(listed[path].contains(name)) << "no row for \"" << name << "\" of \"" << path << "\"";
        }
    }
}

// --- Defaults and limits ---

std::optional<std::pair<float, float>> range_in(std::string_view cell) {
    const size_t middle = cell.find(" to ");
    if (middle == cell.npos) return std::nullopt;
    const std::optional<float> min = text::read_f32(cell.substr(0, middle));
    const std::optional<float> max = text::read_f32(cell.substr(middle + 4));
    if (!min || !max) return std::nullopt;
    return std::pair(*min, *max);
}

TEST(CartReference, GivesDefaultsAndLimitsOfNumbers) {
    const Asked asked = ask_reader();
    size_t compared = 0;
    for (const DocTable& table : tables_of("type")) {
        for (const std::vector<std::string>& row : table.rows) {
            const std::optional<float> other = text::read_f32(row[2]);
            const auto range = range_in(row[3]);
            if (!row[1].ends_with("number") || (!other && !range)) continue;
            const std::string key = names_in(row[0])[0];
            std::vector<ReaderWatch::Limits> all;
            for (const std::string& name : table.about) {
                const auto object = asked.find(path_of(name));
                if (object != asked.end() && object->second.contains(key)) all = object->second.at(key).limits;
            }
            if (all.empty()) continue; // read in another way
            ++compared;
            EXPECT_TRUE(std::ranges::any_of(all, [&](const ReaderWatch::Limits& limits) {
                return (!other || limits.other == *other) && (!range || *range == std::pair(limits.min, limits.max));
            })) << table.about[0] << " " << key << ": the reader takes " << all[0].other << ", " << all[0].min << " to "
                << all[0].max;
        }
    }
    EXPECT_GT(compared, 80u);
}

// --- Words ---

// The words that the reader has for a key, learnt by asking it for one that nobody knows.
Names vocabulary(const std::string& place) {
    const std::string probe = "no_such_word";
    const Names paths = documented_paths();
    const size_t dot = place.rfind('.');
    const std::string object_path = dot == place.npos ? "" : place.substr(0, dot);
    const std::string key = place.substr(dot + 1); // npos + 1 is 0
    for (JsonValue& cart : examples()) {
        bool asked = false;
        walk(cart, "", paths, [&](JsonValue& object, const std::string& path) {
            if (path != object_path || (path.empty() && &object != &cart)) return;
            std::erase_if(object.make_object(), [&](const JsonEntry& entry) { return entry.key == key; });
            object.make_object().push_back({key, probe});
            asked = true;
        });
        if (!asked) continue;
        ReaderWatch watch;
        (void)cart::read_cart(cart, JsonValue(), cart::CartPlace::Main);
        if (const auto heard = watch.words.find(probe); heard != watch.words.end()) return heard->second;
    }
    return {};
}

Names known_words(const std::string& place) {
    if (place == "logic[].do") return authors::rule_actions();
    if (place != "logic[].when") return vocabulary(place);
    const std::vector<std::string_view> events = text::words(authors::RULE_EVENTS);
    return {events.begin(), events.end()};
}

TEST(CartReference, ListsTheWordsThatTheReaderKnows) {
    for (const DocTable& table : tables_of("also")) {
        Names listed;
        for (const std::vector<std::string>& row : table.rows) {
            for (const std::string& word : names_in(row[0] + row[1])) listed.insert(word);
        }
        for (const std::string& place : table.about) {
            Names known = known_words(place);
            std::erase_if(known, [](const std::string& word) { return word.contains('-'); }); // it is read as '_'
            EXPECT_FALSE(known.empty()) << place << " is in no example";
            std::ranges::copy_if(listed, std::inserter(known, known.end()), authors::is_plain_word);
            expect_listed(listed, known, "words for " + place);
        }
    }
}

TEST(CartReference, HasATableForEveryKeyThatTakesWords) {
    Names explained;
    for (const DocTable& table : tables_of("also")) explained.insert(table.about.begin(), table.about.end());
    for (const DocTable& table : tables_of("type")) {
        for (const std::vector<std::string>& row : table.rows) {
            if (row[1] != "word") continue;
            for (const std::string& name : table.about) {
                const std::string path = path_of(name);
                const std::string place = path.empty() ? names_in(row[0])[0] : path + "." + names_in(row[0])[0];
                EXPECT_TRUE(explained.contains(place) || vocabulary(place).empty()) << place;
            }
        }
    }
}

TEST(CartReference, GivesSizesOfProps) {
    for (const DocTable& table : tables_of("also")) {
        if (table.about[0] != "props[].kind") continue;
        for (const std::vector<std::string>& row : table.rows) {
            const std::string name = names_in(row[0])[0];
            if (row[2].empty()) continue;
            const cart::PropDefaults& usual = cart::defaults_of(cart::prop_kind(name));
            EXPECT_EQ(row[2], text::format("{} × {} × {}", usual.w, usual.d, usual.h)) << name;
            EXPECT_EQ(row[3] == "yes", usual.solid) << name;
        }
    }
}

TEST(CartReference, NamesPatternsOfMaterials) {
    std::set<MaterialPattern> named;
    for (const DocTable& table : tables_of("type")) {
        if (table.about[0] != "scene.materials.*") continue;
        const auto row = std::ranges::find(table.rows, "`pattern`", [](const auto& cells) { return cells[0]; });
        ASSERT_NE(row, table.rows.end());
        for (const std::string& name : names_in(row->back())) {
            const JsonValue scene = JsonObject{{"materials", JsonObject{{"m", JsonObject{{"pattern", name}}}}}};
            const Result<SceneSpec> spec = scene::read_spec(scene, "", 4);
            ASSERT_TRUE(spec) << spec.error();
            named.insert(spec->materials[0].pattern);
        }
    }
    EXPECT_EQ(named.size(), static_cast<size_t>(MaterialPattern::corrugated) + 1);
}

TEST(CartReference, NamesSkins) {
    const auto paragraph = std::ranges::find_if(reference().paragraphs, [](const std::string& text) {
        return text.starts_with("There are ");
    });
    ASSERT_NE(paragraph, reference().paragraphs.end());
    const std::vector<std::string> named = names_in(*paragraph);
    for (const std::string& name : named) EXPECT_TRUE(skin::builtin_skin_text(name)) << name;
    for (const std::string_view name : skin::builtin_skin_names()) {
        EXPECT_NE(std::ranges::find(named, name), named.end()) << name;
    }
}

TEST(CartReference, SaysWhatLevelsHaveForThemselves) {
    const JsonValue outer = JsonObject{{"title", "Outer"}};
    const JsonValue level = JsonObject{{"entities", JsonArray{JsonObject{{"role", "unit"}}}}};
    ReaderWatch watch;
    (void)cart::read_cart(level, outer, cart::CartPlace::Level);
    Names own;
    for (const auto& [name, key] : watch.objects[&level]) {
        if (!watch.objects[&outer].contains(name)) own.insert(name);
    }
    const auto paragraph = std::ranges::find_if(reference().paragraphs, [](const std::string& text) {
        return text.contains("has for itself: ");
    });
    ASSERT_NE(paragraph, reference().paragraphs.end());
    const size_t start = paragraph->find("has for itself: ");
    const std::vector<std::string> named =
        names_in(std::string_view(*paragraph).substr(start, paragraph->find('.', start) - start));
    EXPECT_EQ(Names(named.begin(), named.end()), own);
}

// --- Examples ---

void expect_no_complaint(const std::string& cart, int frames) {
    for (const std::string& complaint : authors::check_cart(cart, frames)) {
        ADD_FAILURE() << complaint << "\nin\n" << cart;
    }
}

TEST(CartCheck, NamesTheLineOfAMissingComma) {
    const std::string cart = "{\n\"title\": \"A\"\n\"author\": \"B\"\n}";
    EXPECT_EQ(authors::check_cart(cart, 0).at(0), "line 3: expected , or } at byte 15");
    EXPECT_EQ(authors::check_cart("// The first\n\n" + cart, 0).at(0), "line 5: expected , or } at byte 15");
}

TEST(CartCheck, TellsWhatTheConsoleMisreads) {
    constexpr std::string_view CART = R"({
        "arena": {"half_w": 12}, "arena": {"half_w": 14},
        "player": {"lives": "five", "skin": "none"},
        "entities": [{"name": "Ann", "points": 500, "color": "orange", "at": [2, 3], "skin": "tigre", "count": 25}],
        "rules": ["Grüße aus\u00a0Köln!"],
        "goal": "reach", "props": [{"kind": "doorway", "room": 1, "ink_strength": 2}, "tree"], "interiors": [{}],
        "levels": {"title": "Night"}, "sprites": "fish", "world": "canal_town", "weather": ["snow"], "share_id": "k7",
        "script_mode": "costum", "decor": 12,
        "logic": [{"when": "every", "do": "spawn", "what": "Ann"}, {"when": "collect", "of": "Anna", "do": "win"}],
        "script": "function update(dt) if px() > 99 then spwan('Ann', 0, 0) spawn('Anne', 0, 0) end end"
    })";
    const std::vector<std::string> complaints = {
        "arena: stands here twice, and only the first one counts",
        "player.lives: \"five\" is no number",
        "entities[0].points: 500 is beyond 0 to 100",
        "entities[0].color: this is no colour",
        "entities[0].at: a list of places, as in [[2, 3]]",
        "entities[0].skin: there is no such skin",
        "entities[0].count: 25 is beyond 0 to 24",
        "goal: an object, as in {...}",
        "props[0].ink_strength: 2 is beyond 0 to 1",
        "props[1]: an object, as in {...}",
        "levels: a list, as in [...]",
        "sprites: an object, as in {...}",
        "world: nobody reads this text",
        "weather: an object, as in {...}",
        "script_mode: nobody knows the word \"costum\"",
        "decor: an object, as in {...}",
        "rules[0]: the console can't write \"üßö\"",
        "logic: no entity is called \"anna\"",
        "a doorway leads to room 1, which isn't there: they count from 0",
        "there is no function \"spwan\"",
        "spawn: no entity is called \"Anne\"",
    };
    EXPECT_EQ(authors::check_cart(CART, 0), complaints);
}

TEST(CartCheck, NamesThePlaceOfAMistakeInAScript) {
    const std::pair<std::string_view, std::string_view> cases[] = {
        {R"("script": "x = 1\ny = x + nobody")", "script: line 2: can't do arithmetic on a number and a nil"},
        {R"("script": "function update(dt)\nf() end", "modules": {"a": "b = 2", "m": "function f()\ng.x = 1 end"})",
         "script: modules.m: line 2: can't set field x of a nil value"},
        {R"("kit": true, "script": "function update(dt)\nchoice({'Bread'}, 1, 10, 10) end")",
         "script: in the kit's \"choice\": ui_rect: expected finite number at 3"},
        {R"("script_mode": "custom", "script": "function update(dt) end\nfunction draw(t) ball() end")",
         "script: line 2: ball: missing argument 1"},
        {R"("script": "function update(dt) if px() > 99 then emit({}, 0, 0, 5, 1, 1) end end")",
         "the function \"emit\" belongs to the kit, which this script lacks"},
        {R"("kit": true, "script": "function sign(x) end function update(dt) sign(1) end")",
         "the kit has its own \"sign\", which is called instead"},
        {R"("kit": true, "levels": [{}, {"script": "function update(dt)\nchoice({'Bread'}, 1, 10, 10) end"}])",
         "levels[1]: script: in the kit's \"choice\": ui_rect: expected finite number at 3"},
        {R"("script": "function draw(t) end")", "nobody calls the function \"draw\""},
        {R"("levels": [{}, {"goal": {"kind": "survive", "text": "Hold out"}}])",
         "levels[1]: goal.text: the console says \"Survive for 45 seconds\" instead"},
        {R"("interiors": [{}, {}, {}, {}, {"title": "Attic"}])", "interiors: only the first 4 count"},
        {R"("entities": [{}, {}, {}, {}, {}, {}, {}, {}, {"look": "coin"}])", "entities: only the first 8 count"},
        {R"("rules": ["a", "b", "c", "d", "e", "f"])", "rules: only the first 5 count"},
        {R"("entities": [{"at": [[0,0],[0,1],[0,2],[0,3],[0,4],[1,0],[1,1],[1,2],[1,3],[1,4],[2,0],[2,1],[2,2],[2,3],[2,4],)"
         R"([3,0],[3,1],[3,2],[3,3],[3,4],[4,0],[4,1],[4,2],[4,3],[4,4]]}])",
         "entities[0].at: only the first 24 count"},
        {R"("entities": [{"name": "Clue", "at": [[2, 3]]}])",
         "entities[0].at: 7 of 8 stand elsewhere: say \"count\": 1"},
        {R"("interiors": [{"entities": [{"role": "foe", "at": [[2, 3], [1, 0]]}]}])",
         "interiors[0].entities[0].at: 1 of 3 stand elsewhere: say \"count\": 2"},
        {R"("type": "loop", "scene": {"script": ["x = 1", "y = 2"]})",
         "scene.script: one text, not a list of lines"},
    };
    for (const auto& [script, complaint] : cases) {
        EXPECT_EQ(authors::check_cart("{" + std::string(script) + "}", 1).at(0), complaint) << script;
    }
}

TEST(CartCheck, AcceptsWhatWorksInSomeStageOrIsTheAuthorsOwn) {
    expect_no_complaint(R"({"entities": [{"name": "Ant"}], "modules": {"m": "function buzz() end function crawl() end"},
        "script": "function update(dt) crawl() if px() > 99 then each('Bee') end end",
        "levels": [{"entities": [{"name": "Bee"}], "script": "function update(dt) buzz() end"}]})", 1);
    expect_no_complaint(R"({"interiors": [{"entities": [{"name": "Key"}]}],
        "script": "function update(dt) hud(#each('Key')) end"})", 1);
    expect_no_complaint(R"({"script": "function spawn(x) hud(x) end pool = {}
        function update(dt) spawn('a') pool.each = hud pool.each('b') end"})", 1);
    expect_no_complaint(R"({"wave_mode": "arcade", "entities": [{"role": "foe", "at": [[2, 3]]}]})", 0); // they come later
    // Battles have no mode, and only the studio reads its edits.
    expect_no_complaint(R"({"mode": "none", "entities": [{"role": "unit"}], "edits": ["Make it night"]})", 0);
}

TEST(CartReference, ShowsExamplesThatWork) {
    for (const authors::DocCode& code : reference().codes) {
        if (code.language == "json") expect_no_complaint(as_cart(code.text), 31);
    }
}

// The guide, and the games that it shows.
TEST(CartGuide, HasNoMistakes) {
    const Document guide = authors::read_document(file::read_text(KEPLOW_DOCS "/carts.md").value());
    JsonValue game = JsonObject(); // as a reader has it after each piece
    for (const authors::DocCode& code : guide.codes) {
        if (code.language != "json") continue;
        const JsonValue piece = json::parse(as_cart(code.text)).value();
        for (const JsonEntry& entry : piece.entries()) {
            std::erase_if(game.make_object(), [&](const JsonEntry& old) { return old.key == entry.key; });
            game.make_object().push_back(entry);
        }
        expect_no_complaint(json::write(game), 0);
    }
    size_t games = 0;
    for (const auto& entry : file::fs::directory_iterator(KEPLOW_DOCS "/carts")) {
        expect_no_complaint(file::read_text(entry.path()).value(), 0);
        ++games;
    }
    EXPECT_GT(games, 0u);
}

} // namespace
