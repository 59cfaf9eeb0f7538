#include "app/studio/creations.h"

#include "app/carts/catalogue.h"
#include "app/share/logo.h"
#include "app/studio/actions.h"
#include "app/studio/json_text.h"
#include "app/studio/keyboard.h"
#include "app/studio/screens.h"
#include "engine/cart/cart_store.h"
#include "engine/cart/read/load.h"
#include "engine/record/fields.h"
#include "engine/ui/buttons.h"
#include "engine/ui/font.h"
#include "engine/ui/text_fit.h"

#include <algorithm>
#include <chrono>

namespace studio {

namespace fs = std::filesystem;

// --- The list ---

namespace {

struct DatedCreation {
    fs::file_time_type changed;
    CreationEntry entry;
};

// A file without a time counts as the oldest.
fs::file_time_type change_time(const fs::path& path) {
    std::error_code error;
    const fs::file_time_type time = fs::last_write_time(path, error);
    return error ? std::chrono::file_clock::from_sys(std::chrono::sys_seconds{}) : time;
}

std::string describe(const CartRecord& cart, std::string_view json) {
    std::string by_line = cart.prompt.empty() ? cart.genre : cart.prompt;
    if (json_text::has_share_id(json)) by_line = text::format("Downloaded · by {}", cart.author);
    const Result<JsonValue> value = json::parse(json);
    const size_t edits = value ? json::get(*value, "edits").items().size() : 0;
    if (edits == 0) return by_line;
    return text::format("{} change{} · {}", edits, edits == 1 ? "" : "s", by_line);
}

// Nothing for a file that is no game.
std::optional<CreationEntry> read_creation(const fs::path& path) {
    std::string id = path.stem().string();
    if (!text::is_utf8(id)) return std::nullopt;
    Result<std::string> json = file::read_text(path);
    if (!json) return std::nullopt;
    const Result<CartRecord> cart = cart::load_cart(*json);
    if (!cart) return std::nullopt;
    std::string detail = describe(*cart, *json);
    return CreationEntry{cart->title, std::move(detail), std::move(*json), std::move(id)};
}

} // namespace

void scan_creations(StudioState& studio) {
    std::vector<DatedCreation> found;
    std::error_code error; // no folder: no files
    fs::directory_iterator listing(studio.carts_dir, error);
    while (const std::optional<fs::path> path = cart_store::next_json_file(listing)) {
        if (std::optional<CreationEntry> entry = read_creation(*path)) {
            found.push_back({change_time(*path), std::move(*entry)});
        }
    }
    std::ranges::stable_sort(found, std::greater(), &DatedCreation::changed);

    studio.creations.clear();
    for (DatedCreation& creation : found) studio.creations.push_back(std::move(creation.entry));
    if (const Result<CartRecord> sample = cart::load_cart(SAMPLE_CREATION)) {
        studio.creations.push_back(
            {sample->title, "Built-in sample · remix it into your own", std::string(SAMPLE_CREATION), std::nullopt});
    }
}

// --- Changes ---

void begin_change_request(StudioState& studio, CreationEntry entry, bool force_remix) {
    studio.idea.is_remix = force_remix || !entry.id || json_text::has_share_id(entry.json);
    const bool is_zumlet = !cart::load_cart(entry.json) && cart::load_zumlet(entry.json);
    studio.idea.kind = is_zumlet ? CreationKind::Zumlet : CreationKind::Game;
    studio.idea.change_target = std::move(entry);
    studio.idea.text.clear();
    studio.notice.clear();
    open_keyboard(studio, TextField::Idea);
}

// --- Files ---

Result<> store_loop_file(const fs::path& folder, std::string_view id, std::string_view json) {
    const auto is_allowed = [](char c) { return text::is_letter(c) || text::is_digit(c) || c == '-' || c == '_'; };
    if (id.empty() || !std::ranges::all_of(id, is_allowed)) return fail("Invalid Zumlet id");
    const fs::path path = folder / text::format("{}.json", id);
    if (file::read(path) == json) return {}; // a full card has no room for a copy
    return file::write_atomic(path, json);
}

Result<std::string> store_shared_cart(const fs::path& carts_dir, std::string_view share_id, std::string_view json) {
    std::string id = catalogue::shared_id(cart::slug(share_id));
    (void)TRY(cart_store::save_file(carts_dir, id, json));
    return id;
}

// --- The screen ---

namespace {

constexpr uint32_t ROWS = 7; // at once
constexpr int TOP = 36;
constexpr int ROW_STEP = 26;

// While something is being made, a row for it stands above the creations.
void draw_working_row(const StudioState& studio, Canvas& canvas, bool selected) {
    logo::draw(canvas, 26, TOP + 2, studio.clock, 18, studio.logo_variant);
    const std::string title = studio.work.title.empty() ? "Cooking your creation.."
                                                        : text::ellipsize(studio.work.title, 34);
    const std::string progress = studio.work.request.pending()
                                     ? text::format("Cooking in oven.. {}s", num::to_u32(studio.work.waiting_time))
                                     : "Cooking on the server.. shows up here when ready";
    font::draw_text(canvas, 48, TOP + 3, text::fit_width(title, 284), selected ? ui::WHITE : ui::INK);
    font::draw_text(canvas, 48, TOP + 13, text::fit_width(progress, 284), selected ? ui::LIGHT_GREY : ui::BLUE);
}

void draw_creation_row(const CreationEntry& entry, Canvas& canvas, int y, bool selected) {
    std::string label = (selected ? "▸ " : "  ") + entry.title;
    if (!entry.id) {
        label += "  (sample)";
    } else if (json_text::has_share_id(entry.json)) {
        label += "  (downloaded)";
    }
    font::draw_text(canvas, 28, y + 3, text::fit_width(label, 304), selected ? ui::WHITE : ui::INK);
    font::draw_text(canvas, 40, y + 13, text::fit_width(entry.detail, 292), selected ? ui::LIGHT_GREY : ui::GREY);
}

void draw_creation_hints(const CreationEntry* entry, Canvas& canvas) {
    if (entry && entry->id && !json_text::has_share_id(entry->json)) {
        draw_hints(canvas, {{{'A', "Play"}, {'X', "Edit"}, {'Y', "Share"}, {'R', "Remix"}, {'B', "Back"}}});
    } else {
        draw_hints(canvas, {{{'A', "Play"}, {'X', "Remix as a copy"}, {'B', "Back"}}});
    }
}

} // namespace

void draw_creations(const StudioState& studio, Canvas& canvas) {
    const size_t working = active_jobs(studio) != 0 ? 1 : 0; // rows
    const size_t total = studio.creations.size() + working;
    const size_t cursor = studio.creations_cursor;
    if (total == 0) font::draw_text(canvas, 28, 44, "No creations yet. Make one with Create a Game.", ui::GREY);

    const size_t first = cursor < ROWS ? 0 : cursor - (ROWS - 1);
    int y = TOP;
    for (size_t row = first; row < std::min(total, first + ROWS); ++row, y += ROW_STEP) {
        const bool selected = row == cursor;
        ui::draw_row_button(canvas, 22, y, 316, 22, selected);
        if (row < working) {
            draw_working_row(studio, canvas, selected);
        } else {
            draw_creation_row(studio.creations[row - working], canvas, y, selected);
        }
    }

    int right = 336;
    if (total > ROWS) {
        const std::string place = text::format("{}/{}", cursor + 1, total);
        right -= font::text_width(place);
        font::draw_text(canvas, right, 244, place, ui::GREY);
        right -= 6; // the message ends before it
    }
    const std::string& message = studio.status.empty() ? studio.notice : studio.status;
    font::draw_text(canvas, 24, 244, text::fit_width(text::ellipsize(message, 50), right - 24), ui::BLUE);

    if (cursor < working) return draw_hints(canvas, {{{'A', "View progress"}, {'B', "Back"}}});
    draw_creation_hints(cursor < total ? &studio.creations[cursor - working] : nullptr, canvas);
}

// --- The sample ---

const std::string_view SAMPLE_CREATION = R"JSON({
"type": "game",
"title": "Firefly Supper",
"genre": "Collect and dodge",
"rules": [
  "Bring ten things to the table: fireflies for light, berries for pudding.",
  "The beetles bite. A: dash out of their way.",
  "Berries score more."
],
"music": "waltz",
"time_of_day": "sunset",
"arena": {"half_w": 10, "half_h": 6.5, "ground": "grass"},
"player": {"x": 0, "y": 3, "action": "dash", "speed": 4.8,
  "palette": {"shirt": "#d8783c", "stripe": "#f2dca0", "legs": "#4a4a62", "hair": "#5a3a28", "skin": "#e0ac86"},
  "outfit": {"hat": "straw", "accent": "#c8483c"}},
"entities": [
  {"name": "Firefly", "role": "pickup", "look": "orb", "color": "#f6e27a", "count": 10, "move": "wander",
   "speed": 1.2, "size": 0.3, "style": "float", "points": 10},
  {"name": "Berry", "role": "pickup", "look": "fruit", "color": "#c8385a", "count": 3, "points": 25},
  {"name": "Beetle", "role": "foe", "look": "beetle", "color": "#5c6c9c", "count": 3, "move": "chase", "speed": 1.5},
  {"name": "Nana Wren", "role": "npc", "look": "figure", "at": [[3.4, -2.2]],
   "outfit": {"hair": "bun", "garment": "apron", "accent": "#e8e0cc"}, "say": "Soup's on. Bring some light!"}
],
"props": [
  {"kind": "house", "x": -5.5, "y": -4, "w": 4, "d": 2.8, "color": "#ead2a4"},
  {"kind": "tree", "x": -9, "y": -1},
  {"kind": "willow", "x": 8.4, "y": -4.2},
  {"kind": "pond", "x": 6.4, "y": 3.2, "w": 4, "d": 2.4},
  {"kind": "table", "x": 2, "y": -2.6},
  {"kind": "lantern_post", "x": 0.4, "y": -3.4},
  {"kind": "bunting", "x": 2, "y": -4.4, "w": 6},
  {"kind": "flower", "x": -6.8, "y": 3.8},
  {"kind": "fence", "x": -2.4, "y": 5.4}
],
"goal": {"kind": "collect", "target": 10, "text": "Bring ten things for supper"},
"intro": {"speaker": "Nana Wren", "style": "bun", "emotion": "happy", "lines": [
  "Supper is ready, and the lamp is out of oil!",
  "Fetch me some fireflies, dear, and berries on the way. Leave the beetles be."
]}
})JSON";

} // namespace studio
