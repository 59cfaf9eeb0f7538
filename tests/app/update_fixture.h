// An update folder, and a web that a script in curl's place serves from the folder "web": each address is the name of a
// file there, with "_" for its slashes.
#pragma once

#include "app/update/check.h"
#include "tests/app/fake_curl.h"
#include "tests/app/release.h"

#include <algorithm>
#include <chrono>
#include <thread>

struct UpdateFixture : testing::Test {
    const FakeCurl curl;
    const file::fs::path folder = curl.folder / ".update";
    SharedOtaStatus shared;

    UpdateFixture() {
        file::fs::create_directories(folder);
        file::fs::create_directories(curl.folder / "web");
        curl.play(R"sh(cat > "$dir/settings"
url=$(sed -n 's/^url = "\(.*\)"/\1/p' "$dir/settings")
output=$(sed -n 's/^output = "\(.*\)"/\1/p' "$dir/settings")
echo "$url" >> "$dir/asked"
exec cp "$dir/web/$(echo "$url" | tr / _)" "$output" 2>/dev/null)sh");
    }
    ~UpdateFixture() override {
        ::unsetenv("KEPLOW_UPDATE_URLS");
        ::unsetenv("KEPLOW_SHARE_URL");
    }

    void serve(std::string address, std::string_view contents) const {
        std::ranges::replace(address, '/', '_');
        EXPECT_TRUE(file::write(curl.folder / "web" / address, contents));
    }
    // The addresses since the last time, one a line.
    std::string take_asked() const {
        const std::string asked = file::read(curl.folder / "asked").value_or("");
        file::fs::remove(curl.folder / "asked");
        return asked;
    }
};

// The status that a thread of the updates ends with.
inline OtaStatus wait_for_end(SharedOtaStatus& shared) {
    for (;;) {
        const OtaStatus status = ota::status_snapshot(shared);
        using enum OtaStatus::State;
        if (status.state != Checking && status.state != Downloading && status.state != Installing) return status;
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
}
