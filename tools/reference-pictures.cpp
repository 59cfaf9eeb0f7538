// Draws the pictures of the authors' documents: what the words in their tables and the verbs in their examples mean.
//   scripts/build release reference-pictures && build/release/reference-pictures docs [PICTURE...]
// Names and examples come from the documents, so a new row has its place in the picture.
#include "engine/base/file.h"
#include "engine/base/text.h"
#include "engine/cart/cart_game.h"
#include "engine/cart/read/load.h"
#include "engine/cart/read/prop_kinds.h"
#include "engine/codec/json.h"
#include "engine/codec/png_enc.h"
#include "engine/render/render_context.h"
#include "engine/render/render_settings.h"
#include "engine/scene/scene.h"
#include "engine/skin/spec.h"
#include "engine/ui/font.h"
#include "tools/authors/verb_examples.h"

#include <algorithm>
#include <cstdio>
#include <functional>
#include <memory>

namespace {

using authors::Document;

struct Size {
    int width = 0;
    int height = 0;
};

using Draw = std::function<Result<>(RenderContext&)>;

struct Cell {
    std::string label;
    Draw draw;
    int zoom = 1;
};

struct Sheet {
    std::string name;
    int columns = 1;
    Size cut;     // what a cell shows of the picture
    Size middle;  // around this place
    int scale = 1;
    std::vector<Cell> cells;
    Draw background = {}; // what the cells have in common, and is left out
};

// --- What is drawn ---

Result<> draw_loop(RenderContext& context, const std::string& members) {
    CartGame game(TRY(cart::load_zumlet("{\"type\": \"loop\", \"camera\": \"still\", " + members + "}")));
    game.reset(context);
    for (int frame = 0; frame < 20; ++frame) game.advance_and_render(context, 0.05F);
    game.render(context);
    return {};
}

Result<> draw_scene(RenderContext& context, const SceneSpec& spec) {
    CompiledScene scene = TRY(scene::compile_scene(spec));
    TRY(scene::bake(scene, context, true));
    return scene::draw_frame(scene, context, 0.25F);
}

Draw loop(std::string members) {
    return [members = std::move(members)](RenderContext& context) { return draw_loop(context, members); };
}

// --- Words ---

// The first word of each row that tells what a key means.
std::vector<std::string> words_for(const Document& reference, std::string_view key) {
    std::vector<std::string> words;
    for (const authors::DocTable& table : reference.tables) {
        if (table.second != "also" || std::ranges::find(table.about, key) == table.about.end()) continue;
        for (const std::vector<std::string>& row : table.rows) words.push_back(authors::names_in(row[0])[0]);
    }
    return words;
}

// A cell for each word, in a cart where it stands for "@".
void add_words(Sheet& sheet, const Document& reference, std::string_view key, std::string_view members) {
    for (const std::string& word : words_for(reference, key)) {
        sheet.cells.push_back({word, loop(text::replace_all(members, "@", word))});
    }
}

// --- The sheets ---

// Where somebody looks is left to chance, which goes by the length of the cart's id.
constexpr std::string_view FACING_US = "facing-the-view";
constexpr std::string_view FACING_LEFT = "facing-left-in-the-view";
static_assert(FACING_US.size() == 15 && FACING_LEFT.size() == 23);

// A few things on an empty floor.
std::string on_stage(std::string_view members, std::string_view id = FACING_US) {
    return text::format(R"("id": "{}", "auto_scene": false, "decor": {{"count": 0}},
        "arena": {{"half_w": 8, "half_h": 8, "ground": "tile"}}, {})", id, members);
}

const Draw EMPTY_STAGE = loop(on_stage(""));

Sheet grounds(const Document& reference) {
    Sheet sheet{"grounds", 4, {150, 90}, {180, 152}, 1, {}};
    add_words(sheet, reference, "arena.ground",
              R"("auto_scene": false, "decor": {"count": 0}, "arena": {"half_w": 8, "half_h": 8, "ground": "@"})");
    return sheet;
}

Sheet buildings(const Document& reference) {
    Sheet sheet{"buildings", 8, {84, 112}, {182, 122}, 1, {}, EMPTY_STAGE};
    const std::pair<std::string_view, std::string_view> looks[] = {
        {"props[].roof", R"("roof": "@")"},
        {"props[].material", R"("material": "@")"},
        {"props[].style", R"("style": "@", "floors": 2)"},
        {"props[].condition", R"("condition": "@")"}};
    for (const auto& [key, members] : looks) {
        add_words(sheet, reference, key, on_stage(text::format(R"("props": [{{"kind": "house", {}}}])", members)));
    }
    return sheet;
}

Sheet props(const Document& reference) {
    Sheet sheet{"props", 10, {92, 96}, {180, 128}, 1, {}, EMPTY_STAGE};
    for (const std::string& word : words_for(reference, "props[].kind")) {
        if (word == "npc") continue;
        const std::string_view size = word == "mountain" ? R"(, "w": 6, "d": 4.5, "h": 4)" : "";
        const bool is_small = is_kit_kind(cart::prop_kind(word));
        sheet.cells.push_back({word, loop(on_stage(text::format(R"("props": [{{"kind": "{}"{}}}])", word, size))),
                               is_small ? 2 : 1});
    }
    return sheet;
}

Sheet looks(const Document& reference) {
    Sheet sheet{"looks", 10, {36, 40}, {180, 142}, 2, {}, EMPTY_STAGE};
    add_words(sheet, reference, "entities[].look", on_stage(
        R"("entities": [{"name": "x", "role": "npc", "look": "@", "count": 1, "at": [[0, 0]], "size": 0.7,
            "color": [220, 140, 72]}])"));
    return sheet;
}

Sheet clothes(const Document& reference) {
    Sheet sheet{"clothes", 10, {24, 30}, {181, 141}, 3, {}, EMPTY_STAGE};
    for (const std::string_view piece : {"hat", "hair", "garment"}) {
        add_words(sheet, reference, text::format("entities[].outfit.{}", piece),
                  on_stage(text::format(R"("entities": [{{"name": "x", "role": "npc", "look": "figure", "count": 1,
                      "at": [[0, 0]], "palette": {{"hair": [120, 72, 44]}}, "outfit": {{"{}": "@"}}}}])", piece),
                           piece == "hair" ? FACING_LEFT : FACING_US));
    }
    return sheet;
}

Sheet skins() {
    Sheet sheet{"skins", 9, {44, 34}, {180, 140}, 2, {}, EMPTY_STAGE};
    for (const std::string_view name : skin::builtin_skin_names()) {
        sheet.cells.push_back({std::string(name), loop(on_stage(text::format(
            R"("entities": [{{"name": "x", "look": "ball", "count": 1, "at": [[0, 0]], "size": 1.5, "skin": "{}"}}])",
            name)))});
    }
    return sheet;
}

Sheet towns(const Document& reference) {
    Sheet sheet{"towns", 3, {300, 240}, {180, 140}, 1, {}};
    add_words(sheet, reference, "world.preset", R"("arena": {"half_w": 13, "half_h": 13, "scrollable": false},
        "world": {"preset": "@"})");
    return sheet;
}

Sheet styles(const Document& reference) {
    Sheet sheet{"styles", 8, {112, 128}, {216, 84}, 1, {}};
    add_words(sheet, reference, "world.style", R"("arena": {"half_w": 13, "half_h": 13, "scrollable": false},
        "world": {"style": "@", "buildings": [{"purpose": "inn", "x": -4, "y": -8, "floors": 2},
            {"purpose": "tower", "x": 1, "y": -9}, {"purpose": "shop", "x": 5, "y": -8}]})");
    return sheet;
}

Sheet engines(const Document& reference) {
    Sheet sheet{"engines", 2, {290, 184}, {180, 138}, 1, {}};
    add_words(sheet, reference, "engine", R"("engine": "@", "arena": {"half_w": 11, "half_h": 8}, "props": [
        {"kind": "house", "x": -6, "y": -4, "floors": 2, "roof": "hip"}, {"kind": "tower", "x": 0, "y": -5},
        {"kind": "house", "x": 6, "y": -4, "material": "brick"}, {"kind": "tree", "x": -9, "y": 2},
        {"kind": "tree", "x": 9, "y": 1}, {"kind": "lamp", "x": -2, "y": 0}, {"kind": "crate", "x": 4, "y": 1},
        {"kind": "rock", "x": -5, "y": 4}, {"kind": "pond", "x": 5, "y": 5, "w": 5, "d": 3}])");
    return sheet;
}

Result<Sheet> materials(const Document& reference) {
    Sheet sheet{"materials", 8, {76, 62}, {180, 140}, 1, {}};
    for (const authors::DocTable& table : reference.tables) {
        if (table.first != "`scene.materials.*`") continue;
        const auto row = std::ranges::find(table.rows, "`pattern`", [](const auto& cells) { return cells[0]; });
        for (const std::string& pattern : authors::names_in(row->at(4))) {
            const JsonValue scene = TRY(json::parse(text::format(
                R"({{"camera": {{"scale": 15}}, "materials": {{"it": {{"color": [200,150,110], "pattern": "{}"}}}}}})",
                pattern)));
            SceneSpec spec = TRY(scene::read_spec(scene, "function bake() box(-1.3,-1.3,0,1.3,1.3,1.7,'it') end", 4));
            sheet.cells.push_back({pattern, [spec](RenderContext& context) { return draw_scene(context, spec); }});
        }
    }
    return sheet;
}

// The verb that a line shows, or its kind: "oak" for tree('oak', ...).
std::string label_of(std::string_view line) {
    const size_t last = line.rfind(") ") == line.npos ? 0 : line.rfind(") ") + 2;
    const std::string_view call = line.substr(last);
    const std::string_view verb = call.substr(0, call.find('('));
    constexpr std::string_view WITH_KINDS[] = {"tree", "creature", "wear", "vehicle", "part", "cloth"};
    if (std::ranges::find(WITH_KINDS, verb) == std::end(WITH_KINDS)) return std::string(verb);
    const std::vector<std::string_view> pieces = text::split(call, '\'');
    return std::string(pieces[1]);
}

// The examples under each picture.
Result<std::vector<Sheet>> verbs(const Document& scripts) {
    std::vector<Sheet> sheets;
    const std::vector<authors::VerbExample> examples = TRY(authors::verb_examples(scripts));
    for (const authors::VerbExample& example : examples) {
        if (example.picture.empty()) continue;
        const bool whole = example.line.contains('\n');
        auto sheet = std::ranges::find(sheets, example.picture, &Sheet::name);
        if (sheet == sheets.end()) {
            sheets.push_back(whole ? Sheet{example.picture, 1, {250, 156}, {180, 128}, 2, {}}
                                   : Sheet{example.picture, 8, {76, 76}, {180, 136}, 1, {}});
            sheet = sheets.end() - 1;
        }
        sheet->cells.push_back({whole ? "" : label_of(example.line),
                                [spec = example.spec](RenderContext& context) { return draw_scene(context, spec); }});
    }
    return sheets;
}

// --- The pictures ---

constexpr uint32_t PAPER = colour::pixel(250, 246, 236);
constexpr uint32_t INK = colour::pixel(60, 50, 66);
constexpr int LABEL = 12; // pixels below each cell

struct Picture {
    Size size;
    std::vector<uint32_t> pixels;

    uint32_t& at(int x, int y) { return pixels[static_cast<size_t>(y * size.width + x)]; }
};

void write_label(Picture& picture, int x, int y, std::string_view label) {
    for (size_t at = 0; at < label.size(); x += 6) {
        const uint64_t glyph = font::glyph_bits(text::next_char(label, at));
        for (int row = 0; row < 8; ++row) {
            for (int column = 0; column < 5; ++column) {
                if (glyph >> (8 * row + 4 - column) & 1) picture.at(x + column, y + row) = INK;
            }
        }
    }
}

Result<std::unique_ptr<RenderContext>> draw(const Draw& what) {
    auto context = std::make_unique<RenderContext>(12.0F, 1.05F, -0.32F);
    if (what) TRY(what(*context));
    return context;
}

// The part of the frame that the cell shows, without the background. What is enlarged stands a little lower.
void copy_cell(const Sheet& sheet, int zoom, const Canvas& frame, const Canvas& background, int left, int top,
               Picture& picture) {
    constexpr uint32_t BACKDROP = colour::pixel(236, 230, 216);
    const int scale = sheet.scale * zoom;
    const int first_x = sheet.middle.width - sheet.cut.width / zoom / 2;
    const int first_y = sheet.middle.height - sheet.cut.height / zoom / 2 + 12 * (zoom - 1);
    for (int y = 0; y < sheet.cut.height * sheet.scale; ++y) {
        for (int x = 0; x < sheet.cut.width * sheet.scale; ++x) {
            const int from_x = first_x + x / scale;
            const int from_y = first_y + y / scale;
            const uint32_t pixel = frame.at(from_x, from_y);
            const bool hidden = sheet.background && pixel == background.at(from_x, from_y);
            picture.at(left + x, top + y) = hidden ? BACKDROP : pixel;
        }
    }
}

Result<Picture> draw(const Sheet& sheet) {
    const int width = sheet.cut.width * sheet.scale;
    const int height = sheet.cut.height * sheet.scale;
    const int rows = (static_cast<int>(sheet.cells.size()) + sheet.columns - 1) / sheet.columns;
    Picture picture{{sheet.columns * (width + 4), rows * (height + LABEL + 4)}, {}};
    picture.pixels.resize(static_cast<size_t>(picture.size.width * picture.size.height), PAPER);
    RENDER_SETTINGS.ao_pct = sheet.background ? 0 : 60; // it reaches into the background
    const std::unique_ptr<RenderContext> background = TRY(draw(sheet.background));
    for (size_t i = 0; i < sheet.cells.size(); ++i) {
        const Cell& cell = sheet.cells[i];
        const std::unique_ptr<RenderContext> context = TRY(draw(cell.draw));
        const int left = static_cast<int>(i) % sheet.columns * (width + 4) + 2;
        const int top = static_cast<int>(i) / sheet.columns * (height + LABEL + 4) + 2;
        copy_cell(sheet, cell.zoom, context->frame_colour, background->frame_colour, left, top, picture);
        const std::string_view label = text::first_chars(cell.label, static_cast<size_t>(width / 6));
        write_label(picture, left + (width - font::text_width(label)) / 2, top + height + 2, label);
    }
    return picture;
}

Result<> run(const file::fs::path& docs, std::span<char*> names) {
    const Document reference = authors::read_document(TRY(file::read_text(docs / "cart-reference.md")));
    const Document scripts = authors::read_document(TRY(file::read_text(docs / "scripts.md")));
    std::vector<Sheet> sheets = {grounds(reference), buildings(reference), props(reference), looks(reference),
                                 clothes(reference), skins(), towns(reference), styles(reference), engines(reference),
                                 TRY(materials(reference))};
    std::ranges::move(TRY(verbs(scripts)), std::back_inserter(sheets));
    for (const Sheet& sheet : sheets) {
        if (!names.empty() && std::ranges::find(names, sheet.name) == names.end()) continue;
        const Picture picture = TRY(draw(sheet));
        const file::fs::path path = docs / "pictures" / (sheet.name + ".png");
        TRY(file::write_atomic(path, png::encode(static_cast<uint32_t>(picture.size.width),
                                                 static_cast<uint32_t>(picture.size.height), picture.pixels)));
        std::puts(path.c_str());
    }
    return {};
}

} // namespace

int main(int argc, char** argv) {
    if (argc < 2) {
        std::fputs("reference-pictures DOCS [PICTURE...]\n", stderr);
        return 2;
    }
    RENDER_SETTINGS.ink_pct = 50; // as the console starts
    const Result<> done = run(argv[1], {argv + 2, argv + argc});
    if (!done) std::fprintf(stderr, "reference-pictures: %s\n", done.error().c_str());
    return !done;
}
