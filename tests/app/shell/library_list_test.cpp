#include "app/shell/library_list.h"
#include "engine/synth/synth.h"

#include <gtest/gtest.h>

namespace {

using Indices = std::vector<size_t>;
using Tags = std::vector<std::string>;

size_t add_game(catalogue::Games& games, std::string_view id, std::string_view title, std::string_view genre,
                Tags tags = {}, RenderEngine engine = RenderEngine::context) {
    CartRecord record;
    record.id = id;
    record.title = title;
    record.genre = genre;
    record.tags = std::move(tags);
    record.engine = engine;
    return catalogue::upsert_cart_game(games, std::move(record));
}

struct LibraryList : testing::Test {
    catalogue::Games games;
    LibraryFilter filter;
    Tags favourites{"c"};

    LibraryList() {
        add_game(games, "a", "Zebra run", "Racing · D-pad moves", {"Racing", "animals"});
        add_game(games, "b", "apple", "Orchard puzzle", {}, RenderEngine::voxel);
        add_game(games, "c", "Apple", "Hold A to aim", {"racing"}, RenderEngine::voxel);
    }
    Indices visible() const { return app::visible_games(games, favourites, filter); }
    Indices search(std::string_view text) {
        filter.search_text = text;
        return visible();
    }
};

} // namespace

TEST_F(LibraryList, FiltersAndSorts) {
    EXPECT_EQ(visible(), (Indices{0, 1, 2}));
    EXPECT_EQ(search("  RACING  "), (Indices{0, 2}));
    EXPECT_EQ(search("apple orch"), (Indices{1}));
    EXPECT_EQ(search("#rac"), (Indices{0, 2}));
    EXPECT_EQ(search("#ace"), Indices{});
    EXPECT_EQ(search("#"), (Indices{0, 1, 2})); // whatever has a tag
    EXPECT_EQ(search(text::lower(ENGINE_NAMES[static_cast<size_t>(RenderEngine::voxel)])), (Indices{1, 2}));

    filter = {};
    filter.a_to_z = true;
    EXPECT_EQ(visible(), (Indices{1, 2, 0})); // equal titles keep the catalogue's order
    filter.starred_only = true;
    EXPECT_EQ(visible(), (Indices{2}));
    filter.starred_only = false;
    filter.engine = static_cast<uint32_t>(RenderEngine::voxel) + 1;
    EXPECT_EQ(visible(), (Indices{1, 2}));
    filter.tag = "puzzle";
    EXPECT_EQ(visible(), (Indices{1}));
}

TEST_F(LibraryList, DerivesTagsFromTheGenreLine) {
    struct Case {
        std::string_view genre, stripped;
        Tags tags;
    };
    for (const Case& c : std::initializer_list<Case>{
             {"Tower defence · D-pad moves - A to build", "Tower defence", {"tower", "defence"}},
             {" Hold A - a/b: jump ", "Hold A - a/b: jump", {"hold", "jump"}},
             {"3-Act Roguelike - Campfire, Heroes, Class, Builds", "3-Act Roguelike · Campfire, Heroes, Class, Builds",
              {"roguelike", "campfire", "heroes", "class"}},
             {"2048 -solo- solo é go", "2048 -solo- solo é go", {"solo"}},
             {"", "", {}},
         }) {
        EXPECT_EQ(app::strip_control_hints(c.genre), c.stripped);
        const size_t index = add_game(games, "new", "New", c.genre);
        EXPECT_EQ(app::game_tags(*games[index]), c.tags) << c.genre;
    }
}

TEST_F(LibraryList, CyclesThroughItsOptions) {
    const auto cycle = [&](LibraryOption option, int step) { app::cycle_library_option(filter, option, step, games); };
    cycle(LibraryOption::Engine, -1);
    EXPECT_EQ(filter.engine, 4U);
    cycle(LibraryOption::Engine, 1);
    EXPECT_EQ(filter.engine, 0U);

    // The most common tag, then the others by name, then none.
    for (const char* tag : {"racing", "animals", "orchard", "puzzle"}) {
        cycle(LibraryOption::Tag, 1);
        EXPECT_EQ(filter.tag, tag);
    }
    cycle(LibraryOption::Tag, 1);
    EXPECT_EQ(filter.tag, std::nullopt);
    cycle(LibraryOption::Tag, -1);
    EXPECT_EQ(filter.tag, "puzzle");

    cycle(LibraryOption::StarredOnly, 1);
    cycle(LibraryOption::Order, 1);
    EXPECT_TRUE(filter.starred_only && filter.a_to_z);
    filter.search_text = "kept";
    cycle(LibraryOption::Clear, 1);
    EXPECT_TRUE(!filter.tag && !filter.starred_only && !filter.a_to_z);
    EXPECT_EQ(filter.search_text, "kept");
}

TEST(LibrarySelection, MovesByView) {
    using H = HeldButtons;
    using enum LibraryView;
    struct Case {
        LibraryView view;
        Button button;
        size_t position, count, target;
    };
    for (const Case& c : std::initializer_list<Case>{
             {Enlarged, &H::left, 0, 0, 0}, // a search without a hit
             {Enlarged, &H::left, 0, 5, 4}, {Enlarged, &H::r1, 4, 5, 0}, {Enlarged, &H::down, 2, 5, 2},
             {Grid, &H::down, 4, 7, 6}, {Grid, &H::down, 6, 7, 6}, {Grid, &H::down, 1, 7, 4}, {Grid, &H::up, 2, 7, 0},
             {Grid, &H::r1, 3, 7, 6}, {Grid, &H::l1, 6, 7, 0}, {Grid, &H::right, 6, 7, 0},
             {List, &H::right, 20, 25, 24}, {List, &H::l1, 12, 25, 2}, {List, &H::up, 0, 25, 24}}) {
        Buttons buttons;
        buttons.held.*c.button = true;
        Synth synth;
        EXPECT_EQ(app::move_library_selection(buttons, c.view, c.position, c.count, synth), c.target)
            << static_cast<int>(c.view) << " from " << c.position;
        EXPECT_EQ(synth.tones.size(), c.target == c.position ? 0U : 1U);
    }
}
