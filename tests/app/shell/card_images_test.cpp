#include "app/shell/card_images.h"
#include "engine/codec/png_enc.h"

#include <gtest/gtest.h>

#include <chrono>
#include <utility>

#include <unistd.h>

namespace {

namespace fs = file::fs;

struct CardPictures : testing::Test {
    const fs::path data = fs::temp_directory_path() / text::format("keplow-cards-{}", ::getpid());
    ~CardPictures() override { fs::remove_all(data); }
};

catalogue::Games games_called(std::initializer_list<std::string_view> ids) {
    catalogue::Games games;
    for (const std::string_view id : ids) {
        CartRecord record;
        record.id = id;
        catalogue::upsert_cart_game(games, std::move(record));
    }
    return games;
}

} // namespace

TEST_F(CardPictures, AreKeptOnTheDevice) {
    EXPECT_EQ(app::thumb_path(data, "my game/1"), data / "thumbs" / "my_game_1.png");
    EXPECT_FALSE(app::load_card_images(data, "toy", {}));

    Canvas frame(0xFF102030);
    std::fill(frame.begin(), frame.begin() + FRAME_PIXELS / 2, 0xFF405060);
    const CardImages images = previews::card_images_from_frame(frame);
    ASSERT_EQ(images.large.size(), size_t{LARGE_CARD_WIDTH} * LARGE_CARD_HEIGHT);
    ASSERT_EQ(images.small.size(), size_t{SMALL_CARD_WIDTH} * SMALL_CARD_HEIGHT);
    app::save_card_thumbnail(images, data, "toy", {});
    const std::optional<CardImages> loaded = app::load_card_images(data, "toy", {});
    ASSERT_TRUE(loaded);
    EXPECT_EQ(loaded->large, images.large);
    EXPECT_EQ(loaded->small.size(), images.small.size());

    // A picture of another size is nobody's card.
    const std::string whole_frame = png::encode(FRAME_WIDTH, FRAME_HEIGHT, {frame.data(), FRAME_PIXELS});
    ASSERT_TRUE(file::write(app::thumb_path(data, "toy"), whole_frame));
    EXPECT_FALSE(app::load_card_images(data, "toy", {}));
}

TEST_F(CardPictures, AreMadeAnewForACartThatWasReplaced) {
    using namespace std::chrono_literals;
    const fs::path cart = data / "My toy.json";
    ASSERT_TRUE(file::create_folders(data) && file::write(cart, "{}"));
    const fs::file_time_type long_ago = fs::last_write_time(cart) - 9000h;
    fs::last_write_time(cart, long_ago);
    const catalogue::FileTimes times = catalogue::file_times(data);
    fs::last_write_time(cart, long_ago + 1h); // the game that is offered is still the old one
    app::save_card_thumbnail(previews::card_images_from_frame(Canvas(0xFF102030)), data, "my-toy", times);
    // What a card's file system makes of one time, and files from a PC whose clock goes otherwise.
    for (const auto& [change, outdated] : {std::pair{0s, false}, {1s, false}, {-1s, false}, {9h, true}, {-9h, true}}) {
        fs::last_write_time(cart, long_ago + change);
        const std::optional<CardImages> loaded = app::load_card_images(data, "my-toy", catalogue::file_times(data));
        EXPECT_EQ(loaded.value().outdated, outdated) << change.count();
    }
}

TEST_F(CardPictures, LeaveMemoryWhenThePlayerGoesOnThroughManyGames) {
    const catalogue::Games games = games_called({"a", "b", "c"});
    CardImageCache cache{{"a", CardImages{}}, {"b", CardImages{}}, {"c", CardImages{}}};
    app::forget_unseen_cards(std::vector<size_t>{1, 2}, cache, games);
    EXPECT_EQ(cache.size(), 3U); // a few may stay
    for (int i = 0; i < 100; ++i) cache[text::format("old-{}", i)] = CardImages{};
    app::forget_unseen_cards(std::vector<size_t>{1, 2}, cache, games);
    EXPECT_EQ(cache.size(), 2U);
    EXPECT_TRUE(cache.contains("b") && cache.contains("c"));
}

TEST_F(CardPictures, AreMadeOneAfterTheOther) {
    const catalogue::Games games = games_called({"a", "b", "c"});
    const std::vector<size_t> seen{2, 0, 1};
    CardImageCache cache;
    EXPECT_EQ(app::next_uncached_card(seen, cache, games), 2U);
    cache["c"] = CardImages{};
    EXPECT_EQ(app::next_uncached_card(seen, cache, games), 0U);
    EXPECT_EQ(app::card_render_due(seen, cache, games, true, 0, 0), std::nullopt);
    cache["a"] = cache["b"] = std::nullopt;
    EXPECT_EQ(app::next_uncached_card(seen, cache, games), std::nullopt);

    EXPECT_EQ(app::card_render_due(seen, cache, games, true, 1, 0), 0U);
    EXPECT_EQ(app::card_render_due(seen, cache, games, false, 1, 0.6F), std::nullopt);
    EXPECT_EQ(app::card_render_due(seen, cache, games, false, 1, 0.7F), 1U);
    EXPECT_EQ(app::card_render_due(seen, cache, games, false, 2, 9), std::nullopt);
    cache["c"]->outdated = true;
    EXPECT_EQ(app::card_render_due(seen, cache, games, false, 2, 9), 2U);
}
