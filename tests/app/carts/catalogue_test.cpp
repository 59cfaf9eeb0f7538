#include "app/carts/catalogue.h"
#include "engine/cart/cart_game.h"
#include "engine/render/render_context.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <unistd.h>

namespace {

namespace fs = file::fs;
using Ids = std::vector<std::string>;

constexpr catalogue::BuiltinCarts BUILTINS{R"({"id": "tarnwick", "title": "Built in"})",
                                           R"({"id": "querlin-championship"})"};

struct Catalogue : testing::Test {
    const fs::path folder = fs::temp_directory_path() / text::format("keplow-catalogue-{}", ::getpid());
    const fs::path carts = folder / "carts", data = folder / "data";
    catalogue::Games games;

    Catalogue() { ::setenv("KEPLOW_CARTS_DIR", carts.c_str(), 1); }
    ~Catalogue() override {
        ::unsetenv("KEPLOW_CARTS_DIR");
        fs::remove_all(folder);
    }

    void put_file(const fs::path& path, std::string_view text) {
        fs::create_directories(path.parent_path());
        ASSERT_TRUE(file::write(path, text));
    }
    void put_cart(std::string_view name) { put_file(carts / name, R"({"id": "other", "title": "From the folder"})"); }
    void add_games(const Ids& ids) {
        for (const std::string& id : ids) {
            CartRecord record;
            record.id = id;
            catalogue::upsert_cart_game(games, std::move(record));
        }
    }
    Ids ids() const {
        Ids ids;
        for (const auto& game : games) ids.push_back(game->id());
        return ids;
    }
};

} // namespace

TEST_F(Catalogue, TakesCartsByTheNamesOfTheirFiles) {
    for (const char* name : {"b.json", "a.json", "Two words!.json", "Tarnwick.json", "B.json", "a.txt"}) put_cart(name);
    put_file(carts / "broken.json", "{");
    put_file(carts / "torn.json", "{\"title\": \"\xFF\"}");
    testing::internal::CaptureStderr();
    games = catalogue::load_games(BUILTINS);
    const std::string log = testing::internal::GetCapturedStderr();
    for (const char* left_out : {"broken.json", "torn.json", "Tarnwick.json", "b.json"}) {
        EXPECT_TRUE(log.contains(text::format("[carts] skip {}: ", (carts / left_out).string()))) << log;
    }

    Ids found = ids();
    std::erase(found, "grellmoor");
    std::erase(found, "kurvane-drift");
    EXPECT_EQ(found, (Ids{"tarnwick", "querlin-championship", "b", "two-words", "a"}));
    EXPECT_EQ(games[*catalogue::ensure_builtin_game(games, "tarnwick", BUILTINS)]->title(), "Built in");
}

TEST_F(Catalogue, PutsBuiltinGamesBackInTheirPlaces) {
    struct Case {
        Ids before;
        std::string_view id;
        std::optional<size_t> place;
    };
    for (const Case& c : std::initializer_list<Case>{{{"grellmoor", "kurvane-drift", "x"}, "tarnwick", 1},
                                                     {{"grellmoor", "tarnwick", "x", "y"}, "querlin-championship", 2},
                                                     {{"x", "grellmoor"}, "tarnwick", 0},
                                                     {{"x", "tarnwick"}, "tarnwick", 1},
                                                     {{"x"}, "y", std::nullopt}}) {
        games.clear();
        add_games(c.before);
        EXPECT_EQ(catalogue::ensure_builtin_game(games, c.id, BUILTINS), c.place) << c.id;
        if (c.place) {
            EXPECT_EQ(games[*c.place]->id(), c.id);
        }
    }
    EXPECT_FALSE(catalogue::ensure_builtin_game(games, "tarnwick", {"{", "{"}));
    EXPECT_FALSE(catalogue::ensure_builtin_game(games, "tarnwick", {BUILTINS.querlin_championship, "{"}));
}

TEST_F(Catalogue, ReplacesAGameInItsPlace) {
    add_games({"a", "b", "c"});
    CartRecord record;
    record.id = "b";
    record.title = "New";
    EXPECT_EQ(catalogue::upsert_cart_game(games, std::move(record)), 1U);
    EXPECT_EQ(ids(), (Ids{"a", "b", "c"}));
    EXPECT_EQ(games[1]->title(), "New");
}

TEST_F(Catalogue, DeletesTheFileThatAGameCameFrom) {
    const std::string long_id = "ai-" + std::string(32, 'x'); // its file's name has 32 letters
    for (const std::string& name : {std::string("My Game!"), std::string("my_game"), long_id.substr(0, 32)}) {
        put_cart(name + ".json");
    }
    put_file(carts / "My Game .json", "{"); // comes first, but no game came from it
    put_file(carts / "stuck.json" / "file", "a folder that can't be removed");
    put_file(data / "thumbs" / "my-game.png", "");
    add_games({"tarnwick", "my-game", long_id, "stuck", "lost", "last"});

    const Ids selected{"my-game", "gone", "my-game", "stuck", long_id, "tarnwick", "lost"};
    EXPECT_EQ(catalogue::delete_games(games, selected, data, carts), (Ids{"my-game", long_id, "tarnwick", "lost"}));
    EXPECT_EQ(ids(), (Ids{"stuck", "last"}));
    EXPECT_FALSE(fs::exists(carts / "My Game!.json"));
    EXPECT_TRUE(fs::exists(carts / "My Game .json"));
    EXPECT_TRUE(fs::exists(carts / "my_game.json")) << "another game, which shows up at the next start";
    EXPECT_FALSE(fs::exists(carts / (long_id.substr(0, 32) + ".json")));
    EXPECT_FALSE(fs::exists(data / "thumbs" / "my-game.png"));
    EXPECT_EQ(catalogue::read_hidden_builtins(data), Ids{"tarnwick"});
}

TEST_F(Catalogue, KeepsABuiltInGameThatItCouldNotHide) {
    add_games({"tarnwick", "last"});
    put_file(data / "hidden_builtins.txt" / "file", "the list can't be written");
    EXPECT_EQ(catalogue::delete_games(games, Ids{"tarnwick"}, data, carts), Ids{});
    EXPECT_EQ(ids(), (Ids{"tarnwick", "last"}));
}

TEST_F(Catalogue, AlwaysKeepsOneGame) {
    add_games({"a", "b", "c"});
    EXPECT_EQ(catalogue::delete_games(games, Ids{"c", "a", "c", "b"}, data, carts), (Ids{"c", "a"}));
    EXPECT_EQ(ids(), Ids{"b"});
    EXPECT_EQ(catalogue::delete_games(games, Ids{"b"}, data, carts), Ids{});
    games.clear();
    EXPECT_EQ(catalogue::delete_games(games, Ids{"b"}, data, carts), Ids{});
}

TEST_F(Catalogue, RemembersHiddenGames) {
    const fs::path list = data / "hidden_builtins.txt";
    catalogue::set_builtin_hidden(data, "my-game", true);
    EXPECT_FALSE(fs::exists(list));
    for (const char* id : {"tarnwick", "grellmoor", "tarnwick"}) catalogue::set_builtin_hidden(data, id, true);
    EXPECT_EQ(file::read(list), "tarnwick\ngrellmoor");

    put_file(list, " tarnwick \r\n\n grellmoor\ntarnwick\n\xFF"); // one bad byte loses no other line
    EXPECT_EQ(catalogue::read_hidden_builtins(data), (Ids{"tarnwick", "grellmoor", "tarnwick", "\xFF"}));
    catalogue::set_builtin_hidden(data, "tarnwick", false);
    EXPECT_EQ(file::read(list), "grellmoor\n\xFF");
}

TEST_F(Catalogue, AGameThatNobodyLooksAtHoldsNoScript) {
    put_file(carts / "a.json", R"({"script": "function update(dt) end"})");
    games = catalogue::load_games(BUILTINS);
    auto& game = dynamic_cast<CartGame&>(*games.back());
    EXPECT_FALSE(game.script);
    EXPECT_EQ(game.restarts, 0U); // nor did one run: with thousands of games the console would start late
    RenderContext context(0, 1.3F, -0.12F);
    game.reset(context);
    EXPECT_TRUE(game.script);
    game.drop_world();
    EXPECT_FALSE(game.script);
}

TEST_F(Catalogue, AGameIsReadAnewWhenItIsShown) {
    put_file(carts / "a.json", R"({"engine": "voxel_world", "levels": [{"title": "Two"}]})");
    games = catalogue::load_games(BUILTINS);
    auto& game = dynamic_cast<CartGame&>(*games.back());
    EXPECT_TRUE(game.stages.empty()); // those of thousands of games would fill the memory
    EXPECT_EQ(game.render_engine(), RenderEngine::voxel);
    RenderContext context(0, 1.3F, -0.12F);
    game.reset(context);
    EXPECT_EQ(game.stages.size(), 2U);
    game.drop_world();
    EXPECT_TRUE(game.stages.empty());

    fs::rename(carts / "a.json", carts / "b");
    game.start_over(context);
    EXPECT_TRUE(game.message.contains("can't be read")) << game.message;
    fs::rename(carts / "b", carts / "a.json");
    game.drop_world();
    game.start_over(context);
    EXPECT_EQ(game.stages.size(), 2U);
}
