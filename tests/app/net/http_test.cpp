#include "app/net/http.h"

#include "tests/app/net/fake_curl.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace {

Result<HttpResponse> ask(const FakeCurl& curl, std::string_view script,
                         const HttpRequest& request = {.method = "GET", .url = "http://x"}) {
    curl.play(script);
    return CurlTransport().request(request);
}

} // namespace

TEST(CurlTransport, GetsEverythingInItsSettings) {
    constexpr std::string_view SCRIPT = R"sh(echo "$@" > "$dir/seen"; cat >> "$dir/seen"
body=$(sed -n 's/^data-binary = "@\(.*\)"/\1/p' "$dir/seen")
[ -n "$body" ] && stat -c %a "$body" && cat "$body"
printf '\n201')sh";
    const FakeCurl curl;
    ASSERT_TRUE(file::write(curl.folder / "ai/cacert.pem", ""));
    const HttpRequest request{.method = "POST",
                              .url = "https://x/v1/a?q=\"b\"",
                              .headers = {{"Authorization", "Bearer a\\b\r\nurl = evil"}},
                              .body = "{\"é\": 1}\n",
                              .max_time = 12};
    const Result<HttpResponse> response = ask(curl, SCRIPT, request);
    ASSERT_TRUE(response) << response.error();
    EXPECT_EQ(response->status, 201U);
    EXPECT_EQ(response->body, "600\n{\"é\": 1}\n"); // its own line end stays
    EXPECT_EQ(response->transfer_error, "");

    std::string seen = file::read(curl.folder / "seen").value();
    const size_t number = seen.find(".request-") + 9;
    seen.erase(number, seen.find(".json") - number);
    EXPECT_EQ(seen, text::format(R"(-K -
url = "https://x/v1/a?q=\"b\""
request = "POST"
header = "Content-Type: application/json"
header = "Authorization: Bearer a\\burl = evil"
data-binary = "@{}/ai/.request-.json"
max-time = 12
connect-timeout = 20
silent
show-error
write-out = "\n%{{http_code}}"
cacert = "{}/ai/cacert.pem"
)",
                                 curl.folder.string(), curl.folder.string()));

    file::fs::remove(curl.folder / "ai/cacert.pem");
    ASSERT_TRUE(ask(curl, SCRIPT));
    seen = file::read(curl.folder / "seen").value();
    EXPECT_FALSE(seen.contains("Content-Type") || seen.contains("data-binary") || seen.contains("cacert")) << seen;
    EXPECT_TRUE(file::fs::is_empty(curl.folder / "ai"));
}

TEST(CurlTransport, TellsStatusAndFailureApart) {
    const FakeCurl curl;
    const std::string long_error(100, 'e');
    struct Row {
        std::string script;
        uint32_t status;
        std::string body;
        std::string error; // of the whole request, or of a transfer that brought a status
    };
    const Row rows[] = {
        {R"(printf 'a\nb\n\n404')", 404, "a\nb\n", ""},
        {R"(printf '\n204')", 204, "", ""},
        {"printf ' +200 '", 200, "", ""},
        {R"(printf 'a\n2x0')", 0, "a", ""},
        {R"(printf 'a\n4294967496')", 0, "a", ""},
        {R"(printf '\377\n200')", 0, "", ""},
        {R"(printf 'half\n200'; echo 'curl: (18) cut' >&2; exit 18)", 200, "half",
         "The connection broke off. Try again."},
        {"echo 'curl: (92) HTTP/2 stream 1 was not closed cleanly: INTERNAL_ERROR (err 2)' >&2; exit 92", 0, "",
         "The connection broke off. Try again."},
        {"echo 'curl: (35) OpenSSL SSL_connect: SSL_ERROR_SYSCALL' >&2; exit 35", 0, "",
         "The connection broke off. Try again."},
        {R"(printf '\n000'; exit 7)", 0, "", "Network error: curl failed"},
        {"kill -KILL $$", 0, "", "Network error: curl failed"},
        {"echo " + long_error + " >&2; exit 7", 0, "", "Network error: " + long_error},
        {"echo é" + long_error + " >&2; exit 7", 0, "", "Network error: é" + long_error.substr(1) + ".."},
        {"echo 'curl: (6) Could not resolve host: (7)' >&2; exit 6", 0, "", "No connection. Is Wi-Fi on?"},
        {"echo 'curl: (28) Operation timed out after 20001 ms' >&2; exit 28", 0, "", "No answer in time. Is Wi-Fi on?"},
        {"echo 'curl: (60) SSL: certificate is not yet valid' >&2; exit 60", 0, "",
         "Is the clock right? It is before the server's."},
        {"echo 'curl: (60) SSL certificate problem: certificate has expired' >&2; exit 60", 0, "",
         "Is the clock right? It is after the server's."},
        {"echo 'curl: (60) SSL: no alternative certificate subject name matches target host name' >&2; exit 60", 0, "",
         "Does this Wi-Fi ask for a login? Try another."},
        {"echo 'curl: (60) SSL certificate problem: self-signed certificate' >&2; exit 60", 0, "",
         "Does this Wi-Fi ask for a login? Try another."},
        {"echo ssl Certificate >&2; exit 7", 0, "", "Network error: ssl Certificate"},
        {"echo SSL >&2; exit 7", 0, "", "TLS error: SSL (add cacert.pem next to the app)"},
        {"echo certificate" + long_error + " >&2; exit 60", 0, "",
         "TLS error: certificate" + long_error.substr(31) + ".. (add cacert.pem next to the app)"},
    };
    for (const Row& row : rows) {
        const Result<HttpResponse> response = ask(curl, row.script);
        const bool failed = row.status == 0 && !row.error.empty();
        ASSERT_EQ(response.has_value(), !failed) << row.script;
        if (failed) {
            EXPECT_EQ(response.error(), row.error);
            continue;
        }
        EXPECT_EQ(response->status, row.status) << row.script;
        EXPECT_EQ(response->body, row.body) << row.script;
        EXPECT_EQ(response->transfer_error, row.error) << row.script;
    }
}

TEST(CurlTransport, GivesUpAnAnswerWithoutEnd) {
    const FakeCurl curl;
    EXPECT_EQ(ask(curl, "yes 200").error(), "The share server's answer is too long");
    EXPECT_TRUE(ask(curl, "head -c 1999990 /dev/zero; printf '\\n200'"));
}

TEST(CurlTransport, RemovesTheBodiesOfAnEarlierRun) {
    const FakeCurl curl;
    for (const char* name : {".request-7.json", "share.txt"}) ASSERT_TRUE(file::write(curl.folder / "ai" / name, "s3"));
    const CurlTransport transport;
    EXPECT_FALSE(file::fs::exists(curl.folder / "ai/.request-7.json"));
    EXPECT_TRUE(file::fs::exists(curl.folder / "ai/share.txt"));
}

TEST(CurlTransport, NeedsAPlaceForTheBody) {
    const FakeCurl curl;
    file::fs::remove(curl.folder / "ai");
    ASSERT_TRUE(file::write(curl.folder / "ai", "a file"));
    const Result<HttpResponse> response = ask(curl, "exit 1", {.method = "POST", .url = "http://x", .body = ""});
    ASSERT_FALSE(response);
    EXPECT_EQ(response.error(), "write request: Not a directory");
}

TEST(AiFolder, IsWhatTheEnvironmentSays) {
    ::setenv("KEPLOW_AI_DIR", "", 1);
    EXPECT_EQ(ai::ai_dir() / "share.txt", "share.txt");
    ::unsetenv("KEPLOW_AI_DIR");
    EXPECT_EQ(ai::ai_dir().filename(), "ai");
}
