/*
 * Runs the update download with a scripted curl and checks what it leaves behind: the shared
 * status, the log on stderr and the files in the update folder. The fixture begins with an older
 * staged program, so a test can tell a failure that keeps it from one that drops it. The first
 * three tests stay on their own thread and go through download and staged; the last one starts the
 * download in the background and steers its script with a file.
 */
#include "app/update/download.h"

#include "app/update/releases.h"
#include "app/update/sha256.h"
#include "tests/app/update/update_fixture.h"

namespace {

using State = OtaStatus::State;

// Size and digest come from the given bytes, so the manifest fits them until a test changes a
// field. Even bytes that are no zip pass both checks this way.
UpdateManifest release(std::string_view zip) {
    UpdateManifest manifest;
    manifest.version = "9.0.0";
    manifest.tag = "v9";
    manifest.zip = "a.zip";
    manifest.size = zip.size();
    manifest.sha256 = sha256::digest(zip);
    return manifest;
}

struct UpdateDownload : UpdateFixture {
    const std::string zip = make_zip({{"App/Keplow/keplow", "new"}, {"App/Keplow/launch.sh", "#!/bin/sh"}});

    UpdateDownload() {
        ::setenv("KEPLOW_UPDATE_URLS", "x/manifest,y/manifest", 1);
        serve("x/a.zip", zip);
        // An update that was staged earlier.
        file::fs::create_directories(folder / "staged");
        EXPECT_TRUE(file::write(folder / "staged/keplow", "old"));
        EXPECT_TRUE(file::write(folder / "pending", "8.0.0"));
    }
    // The error, or nothing.
    std::string download(const UpdateManifest& manifest) {
        testing::internal::CaptureStderr();
        ota::download_and_stage(manifest, shared, folder);
        log = testing::internal::GetCapturedStderr();
        // Partial files have to be gone after success and failure alike.
        EXPECT_FALSE(file::fs::exists(folder / "download.part"));
        EXPECT_FALSE(file::fs::exists(folder / "staged.new"));
        // The install line is in the log exactly when the state is Failed. The status outlives the
        // call, so a second download in one test begins with the state that the first one left.
        EXPECT_EQ(shared.status.state == State::Failed, log.contains("[ota] install: " + shared.status.text + "\n"));
        return shared.status.state == State::Failed ? shared.status.text : "";
    }
    std::string staged() const {
        return file::read(folder / "staged/keplow").value_or("none") + " " +
               file::read(folder / "pending").value_or("none");
    }
    std::string log;
};

} // namespace

TEST_F(UpdateDownload, StagesTheProgramForTheLauncher) {
    UpdateManifest manifest = release(zip);
    EXPECT_EQ(download(manifest), "");
    EXPECT_EQ(shared.status.state, State::Staged);
    EXPECT_EQ(shared.status.text, "9.0.0");
    EXPECT_EQ(staged(), "new 9.0.0");
    std::string digest;
    for (size_t i = 0; i < 6; ++i) text::append(digest, "{:02X}", manifest.sha256[i]);
    EXPECT_EQ(log, text::format("[ota] staged 9.0.0 ({})\n", text::lower(digest)));
}

TEST_F(UpdateDownload, KeepsTheStagedProgramWhenTheNewOneIsNoGood) {
    UpdateManifest manifest = release(zip);
    // One byte more than is served; the error names the size that arrived.
    ++manifest.size;
    EXPECT_EQ(download(manifest), text::format("download has the wrong size ({} bytes)", zip.size()));
    manifest = release(zip);
    ++manifest.sha256[31];
    EXPECT_EQ(download(manifest), "download doesn't match the signed checksum");
    const std::string no_zip = "no zip";
    serve("x/a.zip", no_zip);
    EXPECT_EQ(download(release(no_zip)), "zip: no directory");
    // The script succeeds but writes no file. The manifest still has the changed checksum, yet
    // reading fails before that could matter.
    curl.play("exit 0"); // without a file
    EXPECT_EQ(download(manifest), "read download: No such file or directory");
    EXPECT_EQ(staged(), "old 8.0.0");
}

TEST_F(UpdateDownload, LeavesNothingThatCannotBeOffered) {
    // A folder of this name makes writing the version fail. Unlike the failures above, this one
    // has to drop the old program too.
    file::fs::create_directories(folder / "pending.tmp"); // in the way
    EXPECT_EQ(download(release(zip)), "Is a directory");
    EXPECT_EQ(staged(), "none none");
}

TEST_F(UpdateDownload, TriesEveryAddress) {
    ::unsetenv("KEPLOW_UPDATE_URLS");
    ::setenv("KEPLOW_SHARE_URL", "https://s", 1);
    const std::vector<std::string> urls = ota::zip_urls("https://s", release(zip));
    ASSERT_EQ(urls.size(), 2U);
    // Nothing is served yet, so cp, which takes the shell's place through exec, ends with 1.
    const std::string failed = "download failed (exit status: 1)";
    EXPECT_EQ(download(release(zip)), failed);
    EXPECT_EQ(take_asked(), urls[0] + "\n" + urls[1] + "\n");
    EXPECT_EQ(log, text::format("[ota] download {}: {}\n[ota] download {}: {}\n[ota] install: {}\n", urls[0], failed,
                                urls[1], failed, failed));
    serve(urls[1], zip);
    EXPECT_EQ(download(release(zip)), "");
}

TEST_F(UpdateDownload, TellsHowFarItIsAndStopsBehindTheSignedSize) {
    OtaHandle handle{.folder = folder};
    UpdateManifest manifest = release(zip);
    // The script writes 2 bytes, within the limit of 3, and waits for the file "go". Then 3 more
    // make 5, which is over it, so the download ends instead of sitting out the script's long
    // sleep.
    manifest.size = 3;
    curl.play(R"sh(printf 12 > "$dir/.update/download.part"; while [ ! -e "$dir/go" ]; do sleep 0.01; done
printf 345 >> "$dir/.update/download.part"; exec sleep 30)sh");
    testing::internal::CaptureStderr();
    ota::start_download(handle, manifest);
    OtaStatus status;
    while (status.bytes == 0) {
        status = ota::status_snapshot(*handle.shared);
        // This holds from the first snapshot on, so start_download has to set state and manifest
        // before it returns.
        ASSERT_EQ(status.state, State::Downloading);
        ASSERT_EQ(status.manifest, manifest);
    }
    EXPECT_EQ(status.bytes, 2U);
    ASSERT_TRUE(file::write(curl.folder / "go", ""));
    EXPECT_EQ(wait_for_end(*handle.shared).text, "download has the wrong size (5 bytes)");
    testing::internal::GetCapturedStderr();
}
