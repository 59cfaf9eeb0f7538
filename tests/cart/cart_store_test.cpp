#include "engine/cart/cart_store.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <unistd.h>

namespace {

namespace fs = std::filesystem;

class CartStore : public testing::Test {
protected:
    const fs::path folder = fs::temp_directory_path() / text::format("keplow-carts-{}", ::getpid()) / "carts";
    const fs::path history = folder / ".history";

    ~CartStore() override { fs::remove_all(folder.parent_path()); }

    void put_backup(std::string_view name) {
        fs::create_directories(history);
        ASSERT_TRUE(file::write(history / name, "old"));
    }
    std::string backup(int number) {
        return file::read(history / text::format("castle-run-{}.json", number)).value_or("none");
    }
};

TEST_F(CartStore, KeepsWhatItReplaces) {
    const fs::path path = cart_store::save_cart(folder, "Castle Run!", "first").value();
    EXPECT_EQ(path, folder / "castle-run.json");
    EXPECT_FALSE(fs::exists(history));
    put_backup("castle-run-x.json");
    put_backup("castle-run-2-9.json"); // of another cart
    ASSERT_TRUE(cart_store::save_cart(folder, "castle-run", "second"));
    EXPECT_EQ(file::read(path), "second");
    EXPECT_EQ(backup(1), "first");
    EXPECT_FALSE(fs::exists(folder / ".castle-run.tmp"));

    put_backup("castle-run-7.json");
    put_backup("castle-run-9.tmp"); // the program ended while it was written
    ASSERT_TRUE(cart_store::save_cart(folder, "castle-run", "third"));
    EXPECT_EQ(backup(8), "second");
}

TEST_F(CartStore, KeepsTwentyVersions) {
    for (int i = 1; i <= 20; ++i) put_backup(text::format("castle-run-{}.json", i));
    ASSERT_TRUE(cart_store::save_cart(folder, "castle-run", "new"));
    EXPECT_EQ(backup(1), "old"); // there was nothing to replace
    ASSERT_TRUE(cart_store::save_cart(folder, "castle-run", "newer"));
    EXPECT_EQ(backup(1), "none");
    EXPECT_EQ(backup(2), "old");
    EXPECT_EQ(backup(21), "new");
}

TEST_F(CartStore, ReplacesAFileUnderItsOwnName) {
    fs::create_directories(folder);
    ASSERT_TRUE(file::write(folder / "My Game.json", "old"));
    EXPECT_EQ(cart_store::save_file(folder, "My Game", "new").value(), folder / "My Game.json");
    EXPECT_EQ(file::read(folder / "My Game.json"), "new");
    EXPECT_EQ(file::read(history / "My Game-1.json"), "old");
}

TEST_F(CartStore, SaysWhatWentWrong) {
    const auto save = [&] {
        const Result<fs::path> saved = cart_store::save_cart(folder, "a", "new");
        return saved ? "saved" : saved.error();
    };
    fs::create_directories(folder.parent_path());
    ASSERT_TRUE(file::write(folder, "in the way"));
    EXPECT_EQ(save(), text::format("mkdir {}: Not a directory", folder.string()));
    fs::remove(folder);

    fs::create_directories(folder / ".a.tmp");
    EXPECT_EQ(save(), text::format("write {}: Is a directory", (folder / ".a.tmp").string()));
    fs::create_directories(folder / "a.json");
    EXPECT_TRUE(save().starts_with(text::format("backup {}: ", (folder / "a.json").string()))) << save();
    fs::remove(folder / "a.json");

    ASSERT_TRUE(file::write(folder / "a.json", "old"));
    fs::remove(history);
    ASSERT_TRUE(file::write(history, "in the way"));
    EXPECT_EQ(save(), text::format("mkdir {}: Not a directory", history.string()));
    EXPECT_EQ(file::read(folder / "a.json"), "old");
}

TEST_F(CartStore, ListsJsonFiles) {
    fs::create_directories(folder / "folder.json");
    for (const char* name : {"a.json", "A.JSON", ".x.json", "._a.json", ".json", "b.txt"}) {
        ASSERT_TRUE(file::write(folder / name, ""));
    }
    std::vector<std::string> names;
    fs::directory_iterator listing(folder);
    while (const auto path = cart_store::next_json_file(listing)) names.push_back(path->filename());
    std::ranges::sort(names);
    EXPECT_EQ(names, (std::vector<std::string>{".x.json", "a.json", "folder.json"}));
}

TEST_F(CartStore, LiesWhereTheEnvironmentSays) {
    const std::pair<const char*, const char*> cases[] = {{"/mnt/my carts ", "/mnt/my carts "}, {" ", "carts"},
                                                         {"\xFF", "carts"}};
    for (const auto& [value, expected] : cases) {
        ::setenv("KEPLOW_CARTS_DIR", value, 1);
        EXPECT_EQ(cart_store::carts_dir(), expected);
    }
    ::unsetenv("KEPLOW_CARTS_DIR");
    EXPECT_EQ(cart_store::carts_dir(), "carts");
}

} // namespace
