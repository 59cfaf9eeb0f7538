#include "app/update/check.h"

#include "app/update/releases.h"
#include "tests/app/update/update_fixture.h"
#include "version.h"

#include <algorithm>

#include <pthread.h>

namespace {

using State = OtaStatus::State;

std::string manifest(std::string_view version, std::string_view notes = "") {
    return signed_manifest(text::format(
        R"({{"app":"keplow","platform":"miyoo-mini","version":"{}","tag":"t","zip":"a.zip","size":1,"sha256":"{}",)"
        R"("notes":"{}"}})",
        version, std::string(64, '0'), notes));
}

struct UpdateCheck : UpdateFixture {
    OtaStatus check(const char* urls) {
        ::setenv("KEPLOW_UPDATE_URLS", urls, 1);
        testing::internal::CaptureStderr();
        ota::check_worker(folder / "manifest.part", shared, std::span(&ANY_TEXT_KEY, 1));
        log = testing::internal::GetCapturedStderr();
        EXPECT_TRUE(file::fs::is_empty(folder));
        return shared.status;
    }
    std::string log;
};

} // namespace

TEST_F(UpdateCheck, TakesTheNewestOfAllManifests) {
    serve("x/old", manifest("0.9.0"));
    serve("x/new", manifest("0.10.0", "first"));
    serve("x/same", manifest("0.10.0", "second"));
    serve("x/huge", manifest("9.0.0") + std::string(1 << 20, '\n'));
    const OtaStatus status = check("x/old, ,x/new,x/same ,x/missing,x/huge,");
    EXPECT_EQ(status.state, State::Available);
    EXPECT_EQ(status.manifest.version, "0.10.0");
    EXPECT_EQ(status.manifest.notes, "first");
    EXPECT_EQ(log, "[ota] check: download failed (exit status: 1)\n[ota] check: not an update manifest\n");
    EXPECT_EQ(take_asked(), "x/old\nx/new\nx/same\nx/missing\nx/huge\n");
}

TEST_F(UpdateCheck, TellsWhenThereIsNothingNew) {
    serve("x/this", manifest(KEPLOW_VERSION));
    serve("x/beta", manifest(KEPLOW_VERSION "-beta"));
    EXPECT_EQ(check("x/this").state, State::UpToDate);
    EXPECT_EQ(check("x/beta").state, State::UpToDate);

    serve("x/bytes", "\xFF");
    OtaStatus status = check("x/missing,x/bytes");
    EXPECT_EQ(status.state, State::CheckFailed);
    EXPECT_EQ(status.text, "not UTF-8 text");

    take_asked();
    status = check(" , ");
    EXPECT_EQ(status.state, State::CheckFailed);
    EXPECT_EQ(status.text + log + take_asked(), "");
}

TEST_F(UpdateCheck, StartsOnlyWhenNothingElseGoesOn) {
    ::setenv("KEPLOW_UPDATE_URLS", "", 1);
    const struct {
        State state;
        bool starts;
    } rows[] = {{State::Idle, true},         {State::Checking, false},   {State::UpToDate, true},
                {State::CheckFailed, true},  {State::Available, false},  {State::Downloading, false},
                {State::Installing, false},  {State::Staged, false},     {State::Failed, true}};
    for (const auto& row : rows) {
        OtaHandle handle{.folder = folder, .update_announced = true};
        ota::set_status(*handle.shared, {.state = row.state, .text = "before"});
        ota::poll(handle);
        EXPECT_TRUE(handle.update_screen_open && !handle.update_announced);
        if (row.starts) {
            EXPECT_EQ(wait_for_end(*handle.shared).state, State::CheckFailed);
        }
        EXPECT_EQ(ota::status_snapshot(*handle.shared).text, row.starts ? "" : "before") << int(row.state);
    }
}

TEST_F(UpdateCheck, EndsAlsoWithoutThreadOrMemory) {
    const auto shared = std::make_shared<SharedOtaStatus>();
    shared->status.state = State::Checking;
    ota::start_worker(shared, State::CheckFailed, [](SharedOtaStatus&) { throw std::bad_alloc(); });
    EXPECT_EQ(wait_for_end(*shared).text, "out of memory");

    pthread_attr_t usual;
    pthread_getattr_default_np(&usual);
    pthread_attr_t impossible = usual;
    pthread_attr_setstacksize(&impossible, SIZE_MAX / 8 * 7);
    ASSERT_EQ(pthread_setattr_default_np(&impossible), 0);
    ota::start_worker(shared, State::Failed, [](SharedOtaStatus&) {});
    pthread_setattr_default_np(&usual);
    pthread_attr_destroy(&usual);
    EXPECT_EQ(shared->status.state, State::Failed);
    EXPECT_EQ(shared->status.text, "failed to spawn thread");
}

TEST_F(UpdateCheck, KnowsWhereReleasesLie) {
    UpdateManifest release;
    release.tag = "v1";
    release.zip = "a.zip";
    const std::string maker = ota::manifest_urls("").front();
    EXPECT_TRUE(maker.starts_with("https://") && maker.ends_with("/keplow-update.txt")) << maker;
    const std::string maker_zip = maker.substr(0, maker.rfind('/')) + "/a.zip";

    ::setenv("KEPLOW_SHARE_URL", "https://s.example//", 1);
    EXPECT_EQ(ota::share_server(), "https://s.example");
    using Urls = std::vector<std::string>;
    EXPECT_EQ(ota::manifest_urls("https://s//"), (Urls{maker, "https://s/v1/updates/miyoo/manifest"}));
    EXPECT_EQ(ota::zip_urls("", release), Urls{maker_zip});
    EXPECT_EQ(ota::zip_urls("https://s//", release), (Urls{maker_zip, "https://s/v1/updates/miyoo/file/v1/a.zip"}));

    for (const auto& [listed, zip] : {std::pair{" ,https://a/b/m.txt,https://c/m.txt", "https://a/b/a.zip"},
                                      std::pair{"m.txt", "/a.zip"}, std::pair{"", "/a.zip"}}) {
        ::setenv("KEPLOW_UPDATE_URLS", listed, 1);
        EXPECT_EQ(ota::zip_urls("https://s", release), Urls{zip}) << listed;
    }
}

TEST_F(UpdateCheck, TellsCurlWhatToDo) {
    ASSERT_TRUE(file::write(curl.folder / "ai/cacert.pem", ""));
    ASSERT_TRUE(file::write(folder / "a \"b\"", "from an earlier download"));
    curl.play(R"sh(echo "$@" > "$dir/settings"; cat >> "$dir/settings"
printf 12345 > "$dir/.update/a \"b\"")sh");
    std::vector<uint64_t> sizes;
    EXPECT_EQ(ota::curl_download("https://x/\"a\"\nurl = evil", folder / "a \"b\"", 5, 25,
                                 [&](uint64_t size) { sizes.push_back(size); }),
              5U);
    ASSERT_FALSE(sizes.empty());
    EXPECT_TRUE(std::ranges::is_sorted(sizes) && sizes.back() <= 5);
    const std::string settings = text::format(R"sh(-K -
url = "https://x/\"a\"url = evil"
output = "{}/a \"b\""
max-time = 25
connect-timeout = 15
speed-limit = 1
speed-time = 60
location
fail
silent
show-error
user-agent = "Keplow/{} (miyoo-mini)"
cacert = "{}/ai/cacert.pem"
)sh",
                                              folder.string(), KEPLOW_VERSION, curl.folder.string());
    EXPECT_EQ(file::read(curl.folder / "settings"), settings);
}

TEST_F(UpdateCheck, ExplainsFailedDownloads) {
    const std::string long_error = "é" + std::string(100, 'e');
    const std::pair<std::string, std::string> rows[] = {
        {"echo; echo ' " + long_error + "' >&2; exit 22", long_error.substr(0, 91)},
        {"echo ignored; exit 22", "download failed (exit status: 22)"},
        {"kill -KILL $$", "download failed (signal: 9)"},
        {"echo 'curl: (23) Failure writing output' >&2; exit 23", "Can't write to the card. Is it full?"},
        {"echo 'curl: (28) Operation too slow' >&2; exit 28", "No answer in time. Is Wi-Fi on?"},
    };
    for (const auto& [script, error] : rows) {
        curl.play("echo half > \"$dir/.update/part\"; " + script);
        const Result<uint64_t> done = ota::curl_download("x", folder / "part", 5, 1, [](uint64_t) {});
        ASSERT_FALSE(done);
        EXPECT_EQ(done.error(), error);
        EXPECT_TRUE(file::fs::is_empty(folder));
    }
}
