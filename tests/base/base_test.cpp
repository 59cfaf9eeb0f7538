#include "engine/base/channel.h"
#include "engine/base/file.h"
#include "engine/base/number.h"

#include <gtest/gtest.h>

#include <thread>

TEST(Number, ConvertsEveryFloatToTheNearestInteger) {
    const float nan = std::numeric_limits<float>::quiet_NaN();
    EXPECT_EQ(num::to_i32(nan), 0);
    EXPECT_EQ(num::to_i32(-2.9F), -2);
    EXPECT_EQ(num::to_i32(2147483648.0F), INT32_MAX);
    EXPECT_EQ(num::to_i32(-1e30F), INT32_MIN);
    EXPECT_EQ(num::to_u8(255.9F), 255);
    EXPECT_EQ(num::to_u8(-3.0F), 0);
    EXPECT_EQ(num::to_u32(4294967040.0F), 4294967040U);
    EXPECT_EQ(num::to_i64(1e300), INT64_MAX);
    EXPECT_EQ(num::to_u64(18446744073709551615.0), UINT64_MAX);
}

TEST(Channel, ClosesWhenTheLastSenderIsGone) {
    auto [sender, receiver] = make_channel<int>();
    std::thread worker([out = std::move(sender)] {
        for (int i = 0; i < 1000; ++i) out.send(i);
    });
    int sum = 0;
    while (const std::optional<int> item = receiver.wait()) sum += *item;
    worker.join();
    EXPECT_EQ(sum, 499500);
    EXPECT_TRUE(receiver.closed());
}

TEST(Channel, RefusesItemsWhenTheReceiverIsGone) {
    auto [sender, receiver] = make_channel<int>();
    EXPECT_TRUE(sender.send(1));
    { const Receiver<int> gone = std::move(receiver); }
    EXPECT_FALSE(sender.send(2));
}

TEST(File, ReadsNoFileWithAFalseSize) {
    const std::filesystem::path path = std::filesystem::temp_directory_path() / text::format("keplow-{}.big", ::getpid());
    ASSERT_TRUE(file::write(path, "x"));
    std::filesystem::resize_file(path, 1 << 30);
    EXPECT_EQ(file::read(path).error(), file::TOO_LARGE);
    std::filesystem::remove(path);
    EXPECT_EQ(file::read("/dev/zero").error(), file::TOO_LARGE); // shows no size, and never ends
}

TEST(File, AFailedAtomicWriteKeepsTheOldFile) {
    const std::filesystem::path folder = std::filesystem::temp_directory_path() / text::format("keplow-file-{}", ::getpid());
    std::filesystem::create_directories(folder / "taken.tmp" / "in the way");
    ASSERT_TRUE(file::write(folder / "taken.txt", "old"));
    EXPECT_FALSE(file::write_atomic(folder / "taken.txt", "new"));
    EXPECT_EQ(file::read(folder / "taken.txt").value(), "old");
    ASSERT_TRUE(file::write_atomic(folder / "free.txt", "new"));
    EXPECT_EQ(file::read(folder / "free.txt").value(), "new");
    EXPECT_FALSE(std::filesystem::exists(folder / "free.tmp"));
    EXPECT_FALSE(file::write_atomic(folder / "new" / std::string(300, 'x'), ""));
    EXPECT_FALSE(std::filesystem::exists(folder / "new")); // it would keep room on a full card
    for (const size_t size : {100'000, 1}) { // the longer one in several steps, and then nothing is left of it
        ASSERT_TRUE(file::write(folder / "free.txt", std::string(size, 'x')));
        EXPECT_EQ(file::read(folder / "free.txt").value(), std::string(size, 'x'));
    }
    std::filesystem::remove_all(folder);
}
