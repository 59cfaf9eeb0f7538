// A Studio on which creations are made, with an account and folders of its own.
#pragma once

#include "app/studio/state.h"
#include "engine/base/file.h"
#include "engine/synth/synth.h"
#include "tests/app/net/fake_server.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>
#include <unistd.h>

struct CreatorFixture : testing::Test {
    const file::fs::path folder = file::fs::temp_directory_path() / text::format("keplow-creator-{}", ::getpid());
    const file::fs::path carts = folder / "carts";
    StudioState studio{folder / "ai", carts, folder / "themes"};
    Synth synth;

    CreatorFixture() {
        fake_server().reset(HttpResponse{.status = 200, .body = "{}"});
        studio.platform = PlatformKind::Desktop;
        studio.identity = {
            .server = "https://share.example", .secret = "s3", .handle = "", .email = "a@b.c", .user_id = ""};
        studio.drafts.fetched = true;
    }
    ~CreatorFixture() override { file::fs::remove_all(folder); }

    void put(std::string_view name, std::string_view json) {
        file::fs::create_directories(carts);
        ASSERT_TRUE(file::write(carts / name, json));
    }
    std::string content(std::string_view name) const { return file::read(carts / name).value_or("(none)"); }
    size_t cart_count() const {
        size_t count = 0;
        std::error_code error;
        for (const auto& entry : file::fs::directory_iterator(carts, error)) count += entry.is_regular_file();
        return count;
    }

    // Calls that nobody waits for arrive late: a test names how many it has made.
    static std::vector<HttpRequest> sent(size_t count) {
        for (int i = 0; i < 2000 && fake_server().requests().size() < count; ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        std::vector<HttpRequest> requests = fake_server().requests();
        EXPECT_EQ(requests.size(), count);
        requests.resize(count);
        return requests;
    }
};
