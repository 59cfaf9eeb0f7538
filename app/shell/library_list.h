// Which games the library shows, in which order, and how the selection moves among them.
#pragma once

#include "app/carts/catalogue.h"
#include "app/menus/library.h"

#include <cstdint>

struct LibraryFilter {
    std::optional<std::string> tag;
    uint32_t engine = 0; // 0: all; else a RenderEngine + 1
    bool a_to_z = false; // else in the catalogue's order
    bool starred_only = false;
    std::string search_text;
};

// What the rows of the filters menu change.
enum class LibraryOption : uint32_t { Engine, Tag, StarredOnly, Order, Surprise, Clear, Delete };

namespace app {

// Places in the catalogue.
std::vector<size_t> visible_games(const catalogue::Games& games, std::span<const std::string> favourites,
                                  const LibraryFilter& filter);

// Those that the game declares, else up to four words of its genre line.
std::vector<std::string> game_tags(const Game& game);
// A genre line without the parts that tell the controls.
std::string strip_control_hints(std::string_view text);

// A step of -1 or 1 through an option's values. Clear keeps the search.
void cycle_library_option(LibraryFilter& filter, LibraryOption option, int step, const catalogue::Games& games);

// The new position among `count` cards, of which the last may be the end tile. Clicks when it is another.
size_t move_library_selection(const Buttons& buttons, LibraryView view, size_t position, size_t count, Synth& synth);

} // namespace app
