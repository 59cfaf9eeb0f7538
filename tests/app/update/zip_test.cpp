/*
 * Builds zips in memory, installs them into a temporary staging folder and checks the files, their
 * modes or the error. The tests follow the installer's stages: which entries are taken and under
 * which path, what is refused before the staging folder is touched, and what is cleaned up when
 * writing fails. The fixture creates no folder itself, so the installer has to make the path
 * unless a test has done so.
 */
#include "app/update/zip.h"
#include "engine/base/file.h"
#include "tests/app/update/release.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <unistd.h>

namespace {

namespace fs = file::fs;

// These two are the least that an update needs; taking away either gives the error about the
// missing app.
const ZipFile PROGRAM{"App/Keplow/keplow", "program"};
const ZipFile LAUNCHER{"App/Keplow/launch.sh", "#!/bin/sh"};

struct UpdateZip : testing::Test {
    // The process id keeps test processes that run at the same time apart. staging is built from
    // this path and has to be declared after it.
    const fs::path folder = fs::temp_directory_path() / text::format("keplow-zip-{}", ::getpid());
    const fs::path staging = folder / ".update" / "staged.new";

    ~UpdateZip() override { fs::remove_all(folder); }

    // The error, or nothing.
    std::string install(std::string_view zip) {
        const Result<> done = ota::install_zip(zip, staging);
        return done ? "" : done.error();
    }
    // "path mode contents" of every file.
    std::vector<std::string> staged() {
        std::vector<std::string> files;
        for (const fs::directory_entry& entry : fs::recursive_directory_iterator(staging)) {
            if (!entry.is_regular_file()) continue;
            // The mode is printed as octal digits. The first number isn't masked, so a set-user-ID
            // bit would show: 04644 >> 6 is 38, not 6.
            const int mode = static_cast<int>(entry.status().permissions());
            files.push_back(text::format("{} {}{}{} {}", fs::relative(entry.path(), staging).string(), mode >> 6,
                                         mode >> 3 & 7, mode & 7, file::read(entry.path()).value()));
        }
        // The iterator gives no fixed order.
        std::ranges::sort(files);
        return files;
    }
};

} // namespace

TEST_F(UpdateZip, InstallsTheProgramAndNothingElse) {
    const std::string long_text(100000, 'z');
    // Two roots lead to the same staged path, and the later entry wins, so keplow ends up as
    // "new". Modes are set by rule, not copied: programs at the top and in bin get 755 even from
    // 0600, and files in res get 644 unless a Unix entry is executable. That is why tool gets 755
    // but dos, with the same mode from another system, gets 644. The player's folders are skipped
    // at the top only; res/saves is installed.
    const std::string zip = make_zip(
        {
            {"App/", ""},
            {"README", "outside"},
            {"app/keplow/other", "outside"},
            {"App/Keplow/keplow", "old"},
            {"App/Keplow/launch.sh", "#!/bin/sh", 0, false, 0},
            {"Roms/PORTS/Games/Keplow/keplow", "new", 0100644, true},
            {"App/Keplow/keplow-audio", "", 0100600},
            {"App/Keplow/bin/curl", "curl", 0100644},
            {"App/Keplow/res/notes.txt", "notes", 0104600},
            {"App/Keplow/res/tool", "tool", 0100755},
            {"App/Keplow/res/dos", "dos", 0100755, false, 0},
            {"App/Keplow/res/saves/a", "a save that comes along"},
            {"App/Keplow/res/long", long_text, 0100644, true},
            // The player's own.
            {"App/Keplow/saves/1", "x"},
            {"App/Keplow/ai/share.txt", "x"},
            {"App/Keplow/carts/a.json", "x"},
            {"App/Keplow/thumbs/a", "x"},
            {"App/Keplow/wallpapers/a", "x"},
            {"App/Keplow/.update/pending", "x"},
            {"App/Keplow/keplow.log", "x"},
            // Ways out of the folder.
            {"App/Keplow/../../escaped", "x"},
            {"App/Keplow/res/../../../escaped", "x"},
            {"App/Keplow//escaped", "x"},
            {"App/Keplow/./escaped", "x"},
            {"App/Keplow/res//escaped", "x"},
            {"App/Keplow/..\\escaped", "x"},
            {std::string("App/Keplow/..\0/escaped", 22), "x"},
            {"/App/Keplow/escaped", "x"},
        },
        std::string(65535, 'c'));
    // Leftovers must not be mixed into the new program, so this file is missing from the list
    // below.
    fs::create_directories(staging / "left");
    ASSERT_TRUE(file::write(staging / "left" / "over", "from the last time"));
    EXPECT_EQ(install(zip), "");
    EXPECT_EQ(staged(), (std::vector<std::string>{
                            "bin/curl 755 curl",
                            "keplow 755 new",
                            "keplow-audio 755 ",
                            "launch.sh 755 #!/bin/sh",
                            "res/dos 644 dos",
                            "res/long 644 " + long_text,
                            "res/notes.txt 644 notes",
                            "res/saves/a 644 a save that comes along",
                            "res/tool 755 tool",
                        }));
    // A path that climbs two levels out of the staging folder would land here, beside .update.
    EXPECT_EQ(std::distance(fs::directory_iterator(folder), {}), 1);
    EXPECT_EQ(std::distance(fs::directory_iterator(staging.parent_path()), {}), 1);
    // The comment already has 65535 bytes, the most its 2-byte length can state. One more byte
    // puts the end record out of reach.
    EXPECT_EQ(install(zip + "c"), "zip: no directory");
}

// One wrong value in the directory's last header, that of a file which would not even be installed.
TEST_F(UpdateZip, RefusesWrongFilesBeforeItWrites) {
    using namespace std::literals;
    // The comment of 50 bytes matters when the entry count is raised to 4. The reader then takes
    // the end record for a header of 46 bytes: here 22 + 50 bytes are left and its mark is wrong,
    // while the packed zip has just 22 and is cut short.
    const std::string stored = make_zip({PROGRAM, LAUNCHER, {"README", "read me"}}, std::string(50, '\0'));
    const std::string packed = make_zip({PROGRAM, LAUNCHER, {"README", std::string(100000, 'r'), 0100644, true}});
    // Offsets count from the last directory header. Its 46 bytes, the name (6), the extra field
    // (3) and the comment (1) put the end record at 56. At 41 is the high byte of the Unix mode,
    // where 0x81 is a plain file and 0xA1 a link.
    const struct {
        size_t offset;
        std::string_view bytes, error;
        const std::string& zip;
    } cases[] = {
        {0, "pk", "zip: bad directory entry", stored},
        {8, "\x09", "zip: encrypted", stored},
        {10, "\x0C", "zip: unsupported method 12", stored},
        {10, "\x08", "inflate: unexpected end", stored},
        {16, "0000", "zip: README is damaged", stored},
        {16, "0000", "zip: README is damaged", packed},
        {20, "\x06", "zip: README is damaged", stored},
        {20, "\x06", "inflate: unexpected end", packed},
        {20, "\xFF\xFF\xFF\xFF", "zip: truncated data", stored},
        {24, "\x08", "zip: README is damaged", stored},
        {24, "\x08\0\0\0"sv, "zip: README is damaged", packed},
        {24, "\xFF\xFF\xFF\xFF", "zip: README is damaged", packed},
        {28, "\xFF\xFF", "zip: truncated", stored},
        {41, "\xA1", "zip: links are not allowed", stored},
        {42, "\x01\0"sv, "zip: bad local header", stored},
        {42, "\xFF\xFF\xFF\xFF", "zip: truncated", stored},
        {46, "\xFF", "zip: bad name", stored},
        {46, "READ\xFF/", "zip: bad name", stored},
        // In the end record, behind the name, the extra field and the comment.
        {56 + 10, "\x04", "zip: bad directory entry", stored},
        {56 + 10, "\x04", "zip: truncated", packed},
        {56 + 16, "\xFF\xFF\xFF\xFF", "zip: truncated", stored},
    };
    // Marks the old contents: it survives only if the whole zip is checked before the staging
    // folder is emptied.
    fs::create_directories(staging / "as it was");
    for (const auto& [offset, bytes, error, zip] : cases) {
        std::string wrong = zip;
        // The new bytes replace as many old ones, so nothing behind them moves.
        wrong.replace(wrong.rfind("PK\1\2") + offset, bytes.size(), bytes);
        EXPECT_EQ(install(wrong), error) << offset;
        EXPECT_TRUE(fs::exists(staging / "as it was"));
    }
    // The last one loses the comment and one byte of the end record, which leaves 21 of its 22
    // bytes.
    for (const std::string_view zip : {""sv, "PK\5\6"sv, std::string_view(stored).substr(0, stored.size() - 51)}) {
        EXPECT_EQ(install(zip), "zip: no directory");
    }
}

TEST_F(UpdateZip, LeavesNoFolderBehindAFailure) {
    const std::string missing = "the update is missing the app";
    // Folders with the right names don't count as the program, nor do files of that name
    // elsewhere. The last two cases have both needed files and fail while writing, because one
    // path is wanted as a file and as a folder.
    const std::pair<std::vector<ZipFile>, std::string> cases[] = {
        {{}, missing},
        {{{"App/Keplow/keplow/", ""}, {"App/Keplow/launch.sh/", ""}}, missing},
        {{PROGRAM, {"launch.sh", ""}}, missing},
        {{LAUNCHER, {"App/Keplow/bin/keplow", ""}}, missing},
        {{PROGRAM, LAUNCHER, {"App/Keplow/keplow/part", ""}}, "Not a directory"},
        {{PROGRAM, LAUNCHER, {"App/Keplow/res/a", ""}, {"App/Keplow/res", ""}}, "write res: Is a directory"},
    };
    for (const auto& [files, error] : cases) {
        EXPECT_EQ(install(make_zip(files)), error);
        EXPECT_FALSE(fs::exists(staging));
    }

    fs::remove_all(folder);
    // With a file in the folder's place, the staging path can't be made at all, and the error
    // names it.
    ASSERT_TRUE(file::write(folder, "a file is in the way"));
    EXPECT_EQ(install(make_zip({PROGRAM, LAUNCHER})), text::format("make {}: Not a directory", staging.string()));
}
