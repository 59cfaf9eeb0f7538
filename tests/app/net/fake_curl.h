// A shell script in curl's place. It stands beside the test program, where http::find_curl looks first, and test
// programs that run at the same time take turns with it.
//
//     FakeCurl curl;
//     curl.play(R"(cat > "$dir/settings"; printf 'the reply\n200')");
#pragma once

#include "engine/base/file.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

class FakeCurl {
public:
    // The test's own; $dir in the script. KEPLOW_AI_DIR is its folder "ai".
    const file::fs::path folder = file::fs::temp_directory_path() / text::format("keplow-curl-{}", ::getpid());

    FakeCurl() {
        ::flock(turn_, LOCK_EX);
        file::fs::create_directories(folder / "ai");
        ::setenv("KEPLOW_AI_DIR", (folder / "ai").c_str(), 1);
    }
    FakeCurl(const FakeCurl&) = delete;
    FakeCurl& operator=(const FakeCurl&) = delete;
    ~FakeCurl() {
        ::unsetenv("KEPLOW_AI_DIR");
        file::fs::remove(program_);
        file::fs::remove_all(folder);
        ::close(turn_);
    }

    void play(std::string_view script) const {
        EXPECT_TRUE(file::write(program_, text::format("#!/bin/sh\ndir='{}'\n{}\n", folder.string(), script)));
        file::fs::permissions(program_, file::fs::perms::owner_all);
    }

private:
    const file::fs::path program_ = file::program_folder() / "curl";
    const int turn_ = ::open((file::program_folder() / "curl.turn").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
};
