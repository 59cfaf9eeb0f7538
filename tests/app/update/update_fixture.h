// An update folder, and a script in curl's place that finds every address in the folder "web".
#pragma once

#include "app/update/status.h"
#include "tests/app/net/fake_curl.h"
#include "tests/app/update/release.h"

#include <chrono>
#include <thread>

struct UpdateFixture : testing::Test {
    const FakeCurl curl;
    const file::fs::path folder = curl.folder / ".update";
    SharedOtaStatus shared;

    UpdateFixture() {
        file::fs::create_directories(folder);
        curl.play(R"sh(while read -r name equals value; do
    value=${value#\"}
    [ "$name" = url ] && url=${value%\"}
    [ "$name" = output ] && output=${value%\"}
done
echo "$url" >> "$dir/asked"
exec cp "$dir/web/$url" "$output" 2>/dev/null)sh");
    }
    ~UpdateFixture() override {
        ::unsetenv("KEPLOW_UPDATE_URLS");
        ::unsetenv("KEPLOW_SHARE_URL");
    }

    void serve(std::string_view address, std::string_view contents) const {
        EXPECT_TRUE(file::write_atomic(curl.folder / "web" / address, contents));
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
