#include "app/update/boot.h"

#include "engine/base/file.h"
#include "tests/app/full_card.h"
#include "version.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include <unistd.h>

namespace {

using State = OtaStatus::State;

struct TrialBoot : testing::Test {
    const file::fs::path program = file::fs::temp_directory_path() / text::format("keplow-boot-{}", ::getpid());
    const file::fs::path folder = program / ".update";

    TrialBoot() { ::setenv("KEPLOW_OTA", "1", 1); }
    ~TrialBoot() override {
        ::unsetenv("KEPLOW_OTA");
        file::fs::remove_all(program);
    }

    void write(std::string_view name, std::string_view text) { EXPECT_TRUE(file::write_atomic(folder / name, text)); }
    std::string read(std::string_view name) { return file::read(folder / name).value_or("none"); }
    OtaHandle open() { return ota::open_updates(program).value(); }
};

} // namespace

TEST_F(TrialBoot, NeedsALauncherOrAWish) {
    for (const char* off : {"0", "", "11"}) {
        ::setenv("KEPLOW_OTA", off, 1);
        EXPECT_FALSE(ota::open_updates(program)) << off;
        EXPECT_FALSE(file::fs::exists(program));
    }
    ::setenv("KEPLOW_OTA", "1", 1);
    const OtaHandle handle = open();
    EXPECT_TRUE(file::fs::is_directory(folder));
    EXPECT_FALSE(handle.skipped || handle.rolled_back || handle.updated);
    EXPECT_EQ(ota::status_snapshot(*handle.shared).state, State::Idle);
}

TEST_F(TrialBoot, TellsOfARollbackOnce) {
    write("skip", "8.0.0\n");
    EXPECT_EQ(open().skipped, "8.0.0");
    write("rolled-back", "9.0.0\n");
    OtaHandle handle = open();
    EXPECT_EQ(handle.skipped, "9.0.0");
    EXPECT_EQ(handle.rolled_back, "9.0.0");
    handle = open();
    EXPECT_EQ(handle.skipped, "9.0.0");
    EXPECT_FALSE(handle.rolled_back);
}

TEST_F(TrialBoot, OffersWhatIsStagedAndNewer) {
    write("pending", " 9.0.0\n");
    EXPECT_EQ(open().shared->status.state, State::Idle); // the program is missing
    write("pending", " 9.0.0\n");
    file::fs::create_directories(folder / "staged");
    const OtaHandle handle = open();
    EXPECT_EQ(handle.shared->status.state, State::Staged);
    EXPECT_EQ(handle.shared->status.text, "9.0.0");
    ota::request_restart(handle);
    EXPECT_EQ(read("restart"), "1");
    write("pending", KEPLOW_VERSION); // installed by hand meanwhile
    EXPECT_EQ(open().shared->status.state, State::Idle);
    EXPECT_FALSE(file::fs::exists(folder / "staged"));
}

TEST_F(TrialBoot, RestartsIntoAnUpdateFromAFullCard) {
    const OtaHandle handle = open();
    const FullCard full;
    ota::request_restart(handle);
    EXPECT_TRUE(file::fs::exists(folder / "restart"));
}

TEST_F(TrialBoot, FreesTheCardOfBrokenOffWork) {
    const char* const broken_off[] = {"staged/keplow", "staged.new/keplow", "download.part", "manifest.part"};
    for (const char* name : broken_off) write(name, "x");
    write("new/keplow", "x");
    open();
    for (const char* name : broken_off) EXPECT_FALSE(file::fs::exists(folder / name)) << name;
    EXPECT_EQ(read("new/keplow"), "x"); // the launcher's
}

TEST_F(TrialBoot, TheVersionThatWorkedIsCopiedOverTheOldOne) {
    for (const char* name : {"../keplow", "../saves/a", "../themes/b/config.json"}) write(name, "old");
    for (const char* name : {"new/keplow", "new/themes/b/config.json", "new/themes/c/config.json"}) write(name, "new");
    write("trial", "9.0.0");
    file::fs::permissions(folder / "new/keplow", file::fs::perms::owner_all);
    {
        const FullCard full;
        EXPECT_FALSE(ota::install_update(program));
        EXPECT_EQ(read("../keplow"), "old");
    }
    ASSERT_TRUE(ota::install_update(program));
    for (const char* name : {"../keplow", "../themes/b/config.json", "../themes/c/config.json"}) {
        EXPECT_EQ(read(name), "new") << name;
    }
    EXPECT_EQ(read("../saves/a"), "old");
    EXPECT_EQ(::access((program / "keplow").c_str(), X_OK), 0);
    EXPECT_FALSE(file::fs::exists(folder / "new") || file::fs::exists(folder / "trial"));
}

TEST_F(TrialBoot, IsConfirmedOnlyDuringATrial) {
    OtaHandle handle = open();
    ota::confirm_trial_boot(handle);
    EXPECT_TRUE(handle.trial_confirmed);
    EXPECT_EQ(read("boot-ok"), "none");
    write("trial", "");
    write("new/launch.sh", "new");
    write("../launch.sh", "old");
    handle = open();
    EXPECT_TRUE(handle.updated);
    EXPECT_EQ(read("boot-ok"), "none");
    ota::confirm_trial_boot(handle);
    EXPECT_EQ(read("boot-ok"), KEPLOW_VERSION);
    EXPECT_EQ(read("../launch.sh"), "new"); // which puts the rest in place
}
