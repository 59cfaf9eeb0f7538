#include "app/shell/library_list.h"

#include "app/menus/menu_sounds.h"

#include <algorithm>
#include <array>
#include <map>
#include <unordered_set>

namespace app {

namespace {

// Parts of a genre line that tell how to play.
constexpr std::array<std::string_view, 7> CONTROL_HINTS{"d-pad", "a/b", "+ a", "a to ", "b to ", "to bat", "hold "};
// Words that say nothing about a game.
constexpr std::array<std::string_view, 12> STOP_WORDS{"the",  "and",  "for",  "360",  "with",  "game",
                                                      "mode", "your", "from", "into", "3-act", "cartridge"};
constexpr size_t MOST_DERIVED_TAGS = 4;

template <class List, class Value>
bool contains(const List& list, const Value& value) {
    return std::ranges::find(list, value) != std::ranges::end(list);
}

// --- Tags ---

std::string_view without_dashes(std::string_view word) {
    while (word.starts_with('-')) word.remove_prefix(1);
    while (word.ends_with('-')) word.remove_suffix(1);
    return word;
}

bool is_tag(std::string_view word) {
    return word.size() > 2 && !contains(STOP_WORDS, word) && !std::ranges::all_of(word, text::is_digit);
}

std::vector<std::string> tags_of_genre(std::string_view genre) {
    std::string line = text::lower(strip_control_hints(genre));
    std::ranges::replace_if(line, [](char c) { return c != '-' && !text::is_digit(c) && !text::is_letter(c); }, ' ');
    std::vector<std::string> tags;
    for (const std::string_view part : text::words(line)) {
        const std::string_view word = without_dashes(part);
        if (tags.size() < MOST_DERIVED_TAGS && is_tag(word) && !contains(tags, word)) tags.emplace_back(word);
    }
    return tags;
}

// The most common ones first.
std::vector<std::string> tags_of_catalogue(const catalogue::Games& games) {
    std::map<std::string, size_t> counts;
    for (const auto& game : games) {
        std::vector<std::string> tags = game_tags(*game);
        std::ranges::sort(tags);
        tags.erase(std::ranges::unique(tags).begin(), tags.end());
        for (std::string& tag : tags) ++counts[std::move(tag)];
    }
    std::vector<std::string> tags;
    for (const auto& [tag, count] : counts) tags.push_back(tag);
    std::ranges::stable_sort(tags, std::ranges::greater(), [&](const std::string& tag) { return counts[tag]; });
    return tags;
}

// --- Filters ---

std::string_view engine_name(const Game& game) { return ENGINE_NAMES[static_cast<size_t>(game.render_engine())]; }

bool matches_word(std::string_view word, std::string_view haystack, const std::vector<std::string>& tags) {
    if (!word.starts_with('#')) return haystack.contains(word);
    return std::ranges::any_of(tags, [&](const std::string& tag) { return tag.starts_with(word.substr(1)); });
}

// `words` in lower case.
bool passes(const Game& game, const LibraryFilter& filter, const std::vector<std::string_view>& words) {
    if (filter.engine != 0 && static_cast<uint32_t>(game.render_engine()) != filter.engine - 1) return false;
    if (!filter.tag && words.empty()) return true;

    const std::vector<std::string> tags = game_tags(game);
    if (filter.tag && !contains(tags, *filter.tag)) return false;
    if (words.empty()) return true;
    const std::string texts = text::format("{} {} {} {} {} {}", game.title(), game.subtitle(), game.author(), game.id(),
                                           engine_name(game), text::join(tags, " "));
    const std::string haystack = text::lower(texts);
    return std::ranges::all_of(words, [&](std::string_view word) { return matches_word(word, haystack, tags); });
}

// Without copies: the library sorts its games in every frame.
bool title_before(const Game& a, const Game& b) {
    const auto folded = [](char c) { return static_cast<uint8_t>(text::lower(c)); };
    return std::ranges::lexicographical_compare(a.title(), b.title(), {}, folded, folded);
}

// The place after a step through `count` values that wraps at both ends.
size_t wrapped(size_t place, int step, size_t count) { return (place + (step < 0 ? count - 1 : 1)) % count; }

void cycle_tag(LibraryFilter& filter, int step, const catalogue::Games& games) {
    std::vector<std::string> tags = tags_of_catalogue(games);
    // Place 0 stands for no tag.
    const auto now = filter.tag ? std::ranges::find(tags, *filter.tag) : tags.end();
    const size_t place = now == tags.end() ? 0 : static_cast<size_t>(now - tags.begin()) + 1;
    const size_t next = wrapped(place, step, tags.size() + 1);
    filter.tag.reset();
    if (next > 0) filter.tag = std::move(tags[next - 1]);
}

// --- Selection ---

// Where a button leads from a position among `count` cards.
struct Move {
    LibraryView view;
    std::array<Button, 2> buttons;
    size_t (*target)(size_t position, size_t count);
};

size_t previous(size_t position, size_t count) { return wrapped(position, -1, count); }
size_t next(size_t position, size_t count) { return wrapped(position, 1, count); }
template <size_t STEP>
size_t back(size_t position, size_t) {
    return position - std::min(position, STEP);
}
template <size_t STEP>
size_t ahead(size_t position, size_t count) {
    return std::min(position + STEP, count - 1);
}
size_t row_below(size_t position, size_t count) {
    constexpr size_t COLUMNS = 3;
    const bool in_last_row = position / COLUMNS >= (count - 1) / COLUMNS;
    return in_last_row ? position : ahead<COLUMNS>(position, count);
}

using H = HeldButtons;
// The first that fits counts.
constexpr std::array<Move, 12> MOVES{{
    {LibraryView::Enlarged, {&H::left, &H::l1}, previous},
    {LibraryView::Enlarged, {&H::right, &H::r1}, next},
    {LibraryView::Grid, {&H::left, &H::left}, previous},
    {LibraryView::Grid, {&H::right, &H::right}, next},
    {LibraryView::Grid, {&H::up, &H::up}, back<3>},
    {LibraryView::Grid, {&H::down, &H::down}, row_below},
    {LibraryView::Grid, {&H::l1, &H::l1}, back<6>},
    {LibraryView::Grid, {&H::r1, &H::r1}, ahead<6>},
    {LibraryView::List, {&H::up, &H::up}, previous},
    {LibraryView::List, {&H::down, &H::down}, next},
    {LibraryView::List, {&H::left, &H::l1}, back<10>},
    {LibraryView::List, {&H::right, &H::r1}, ahead<10>},
}};

} // namespace

std::vector<size_t> visible_games(const catalogue::Games& games, std::span<const std::string> favourites,
                                  const LibraryFilter& filter) {
    const std::string query = text::lower(filter.search_text);
    const std::vector<std::string_view> words = text::words(query);
    std::unordered_set<std::string_view> starred;
    if (filter.starred_only) starred.insert(favourites.begin(), favourites.end());
    std::vector<size_t> visible;
    for (size_t i = 0; i < games.size(); ++i) {
        if (filter.starred_only && !starred.contains(games[i]->id())) continue;
        if (passes(*games[i], filter, words)) visible.push_back(i);
    }
    if (filter.a_to_z) {
        std::ranges::stable_sort(visible, [&](size_t a, size_t b) { return title_before(*games[a], *games[b]); });
    }
    return visible;
}

std::vector<std::string> game_tags(const Game& game) {
    if (game.tags().empty()) return tags_of_genre(game.subtitle());
    std::vector<std::string> tags;
    for (const std::string& tag : game.tags()) tags.push_back(text::lower(tag));
    return tags;
}

std::string strip_control_hints(std::string_view text) {
    constexpr std::string_view SEPARATOR = "\x1F";
    const std::string marked = text::replace_all(text::replace_all(text, "·", SEPARATOR), " - ", SEPARATOR);
    std::vector<std::string> parts;
    for (const std::string_view piece : text::split(marked, SEPARATOR[0])) {
        const std::string_view part = text::trim(piece);
        const std::string lower = text::lower(part);
        const bool is_hint = std::ranges::any_of(CONTROL_HINTS, [&](auto hint) { return lower.contains(hint); });
        if (!part.empty() && !is_hint) parts.emplace_back(part);
    }
    return parts.empty() ? std::string(text::trim(text)) : text::join(parts, " · ");
}

void cycle_library_option(LibraryFilter& filter, LibraryOption option, int step, const catalogue::Games& games) {
    switch (option) {
    case LibraryOption::Engine:
        filter.engine = static_cast<uint32_t>(wrapped(filter.engine, step, ENGINE_NAMES.size() + 1));
        break;
    case LibraryOption::Tag: cycle_tag(filter, step, games); break;
    case LibraryOption::StarredOnly: filter.starred_only = !filter.starred_only; break;
    case LibraryOption::Order: filter.a_to_z = !filter.a_to_z; break;
    default: {
        LibraryFilter cleared;
        cleared.search_text = std::move(filter.search_text);
        filter = std::move(cleared);
    }
    }
}

size_t move_library_selection(const Buttons& buttons, LibraryView view, size_t position, size_t count, Synth& synth) {
    if (count == 0) return position;
    const auto move = std::ranges::find_if(MOVES, [&](const Move& m) {
        return m.view == view && (buttons.pressed(m.buttons[0]) || buttons.pressed(m.buttons[1]));
    });
    if (move == MOVES.end()) return position;
    const size_t target = move->target(position, count);
    if (target != position) menu_sounds::play(synth, {ToneWave::Triangle, 440, 560, 0.04F, 0.07F});
    return target;
}

} // namespace app
