// The documents on scripts name every function and verb, and their examples run.
#include "engine/base/file.h"
#include "engine/cart/read/prelude.h"
#include "engine/cart/script_names.h"
#include "engine/codec/json.h"
#include "engine/render/render_context.h"
#include "engine/scene/scene.h"
#include "engine/scene/verb_names.h"
#include "engine/script/interpreter.h"
#include "engine/script/parser.h"
#include "tests/docs/names.h"
#include "tools/authors/cart_check.h"
#include "tools/authors/reader_watch.h"
#include "tools/authors/verb_examples.h"

#include <gtest/gtest.h>

#include <memory>

namespace {

using authors::DocTable;
using authors::Document;
using authors::names_in;

const Document& scripts() {
    static const Document document = authors::read_document(file::read_text(KEPLOW_DOCS "/scripts.md").value());
    return document;
}

// --- Names ---

// Of all tables whose head starts with these words: "math.floor" for a row "`math.floor(x)`".
std::map<std::string, std::vector<std::string>> rows_of(std::string_view head) {
    std::map<std::string, std::vector<std::string>> rows;
    for (const DocTable& table : scripts().tables) {
        if (table.first != head) continue;
        for (const std::vector<std::string>& row : table.rows) {
            const std::string name = names_in(row[0]).at(0);
            // Without a parenthesis, find gives npos and the whole name stays; a later row of the
            // same name wins.
            rows[name.substr(0, name.find('('))] = row;
        }
    }
    return rows;
}

Names names_of(std::string_view head) {
    Names names;
    for (const auto& [name, row] : rows_of(head)) names.insert(name);
    return names;
}

// An empty script still has the globals that compiling brings along. One that holds a table gives
// a name for each entry, such as "math.floor"; any other gives its own.
Names builtins() {
    const ScriptProgram program = script::compile("", {}).value();
    Names names;
    for (const auto& [name, slot] : program.globals) {
        const ScriptTable* const library = program.global_values[slot].table();
        if (!library) names.insert(name);
        for (size_t i = 0; library && i < library->entries.size(); ++i) {
            names.insert(name + "." + script::to_display_string(library->entries[i].key.value()));
        }
    }
    return names;
}

Names kit_functions() {
    Names names;
    for (const std::string_view line : text::lines(cart::SCRIPT_PRELUDE)) {
        // Looks at lines that start with the keyword, so an indented or local function isn't
        // counted. In "function lerp(a, b)" the parenthesis is at 13, and 13 - 9 leaves the four
        // letters of the name.
        if (line.starts_with("function ")) names.emplace(line.substr(9, line.find('(') - 9));
    }
    return names;
}

TEST(ScriptDocument, NamesEveryFunctionAndVerb) {
    expect_listed(names_of("verb"), {std::begin(scene::VERB_NAMES), std::end(scene::VERB_NAMES)}, "verbs");
    expect_listed(names_of("game function"), {std::begin(cart::SCRIPT_FUNCTIONS), std::end(cart::SCRIPT_FUNCTIONS)},
                  "functions of the game");
    expect_listed(names_of("built in"), builtins(), "built-in functions");
    expect_listed(names_of("kit function"), kit_functions(), "functions of the kit");
}

// --- Examples ---

Result<> run(const SceneSpec& spec) {
    CompiledScene scene = TRY(scene::compile_scene(spec));
    const auto context = std::make_unique<RenderContext>(12.0F, 1.05F, -0.32F);
    TRY(scene::bake(scene, *context, true));
    return scene::draw_frame(scene, *context, 0.25F);
}

// The verbs that a line calls.
Names verbs_in(std::string_view line) {
    Names verbs;
    for (const std::string_view verb : scene::VERB_NAMES) {
        const size_t at = line.find(std::string(verb) + "(");
        // A letter in front means the verb is just the tail of a longer name, as "part(" in
        // "depart(". At 0 there is nothing in front to look at, so that is tested first.
        if (at != line.npos && (at == 0 || !text::is_letter(line[at - 1]))) verbs.emplace(verb);
    }
    return verbs;
}

// Beside options, a row may name values in quotes, and functions.
Names options_in(const std::vector<std::string>& row) {
    Names options;
    for (const std::string& name : names_in(row[1])) {
        if (!name.starts_with('\'') && !name.ends_with(')')) options.insert(name);
    }
    return options;
}

// Checks the rows against what the verbs look for as they run. An option that an example looks for
// must be in the row of a verb on its line, and whatever a row lists must be looked for in some
// example with that verb. A verb that lists options but has no example therefore fails.
TEST(ScriptDocument, NamesTheOptionsOfVerbs) {
    auto rows = rows_of("verb");
    rows.at("vehicle")[1] = rows.at("part")[1]; // it refers to them
    std::map<std::string, Names> unused;
    for (const auto& [verb, row] : rows) unused[verb] = options_in(row);
    const std::vector<authors::VerbExample> examples = authors::verb_examples(scripts()).value();
    for (const authors::VerbExample& example : examples) {
        // New for each example and made before the run, or the options of one example would count
        // for another.
        ReaderWatch watch;
        const Result<> ran = run(example.spec);
        EXPECT_TRUE(ran) << ran.error() << " in " << example.line;
        Names listed;
        for (const std::string& verb : verbs_in(example.line)) {
            // Without the check, rows[verb] would add an empty row, and options_in would read a
            // second cell that isn't there.
            if (rows.contains(verb)) listed.merge(options_in(rows[verb]));
            unused[verb] = without(unused[verb], watch.options);
        }
        EXPECT_EQ(without(watch.options, listed), Names()) << "options that no row lists, in " << example.line;
    }
    for (const auto& [verb, options] : unused) EXPECT_EQ(options, Names()) << verb << " looks for no such options";
}

TEST(ScriptDocument, ShowsExamplesThatWork) {
    for (const authors::DocCode& code : scripts().codes) {
        // A json example shows members without the braces around them. A lua example becomes the
        // script of a cart, and json::write escapes its quotes and line ends. Code in other
        // languages is left alone.
        std::string cart = "{" + code.text + "}";
        if (code.language == "lua") cart = json::write(JsonObject{{"script", code.text}});
        if (code.language != "json" && code.language != "lua") continue;
        for (const std::string& complaint : authors::check_cart(cart, 31)) {
            ADD_FAILURE() << complaint << "\nin\n" << code.text;
        }
    }
}

} // namespace
