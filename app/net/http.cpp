#include "app/net/http.h"

#include "engine/base/file.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <cstdlib>
#include <cstring>
#include <thread>
#include <utility>

#include <fcntl.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {

std::atomic<HttpTransport*> INSTALLED = nullptr;
std::atomic<uint32_t> REQUEST_COUNTER = 0;

constexpr std::array<const char*, 5> CURL_PLACES = {"/mnt/SDCARD/.tmp_update/bin/curl", "/mnt/SDCARD/miyoo/app/curl",
                                                    "/usr/bin/curl", "/bin/curl", "/usr/local/bin/curl"};

bool is_file(const fs::path& path) {
    std::error_code ignored;
    return fs::is_regular_file(path, ignored);
}

std::optional<std::string> environment(const char* name) {
    const char* value = std::getenv(name);
    return value && text::is_utf8(value) ? std::optional<std::string>(value) : std::nullopt;
}

// --- One run of curl ---

// Read as JSON, a reply takes up to 23 times its size, and the handheld has 128 MB.
constexpr size_t REPLY_LIMIT = 2'000'000; // bytes

constexpr std::string_view BODY_PREFIX = ".request-";

// Curl reads the body from a file of its own, however large it is.
struct BodyFile {
    fs::path path;

    BodyFile() : path(ai::ai_dir() / text::format("{}{}.json", BODY_PREFIX, REQUEST_COUNTER++)) {
        (void)file::create_folders(ai::ai_dir()); // writing the file will tell
    }
    BodyFile(const BodyFile&) = delete;
    BodyFile& operator=(const BodyFile&) = delete;
    ~BodyFile() { (void)file::remove(path); }

    Result<> write(std::string_view body) const {
        Result<> written = ai::create_private_file(path);
        if (written) written = file::write(path, body);
        if (!written) return fail("write request: {}", written.error());
        return {};
    }
};

std::string curl_settings(const HttpRequest& request, const fs::path& body_file) {
    using http::quote_config_value;
    std::string lines;
    text::append(lines, "url = {}\n", quote_config_value(request.url));
    text::append(lines, "request = {}\n", quote_config_value(request.method));
    if (request.body) lines += "header = \"Content-Type: application/json\"\n";
    for (const HttpHeader& header : request.headers) {
        text::append(lines, "header = {}\n", quote_config_value(header.name + ": " + header.value));
    }
    if (request.body) text::append(lines, "data-binary = {}\n", quote_config_value("@" + body_file.string()));
    text::append(lines, "max-time = {}\n", request.max_time);
    lines += "connect-timeout = 20\n"
             "silent\n"
             "show-error\n"
             "write-out = \"\\n%{http_code}\"\n";
    if (const std::optional<fs::path> certificates = http::find_cacert()) {
        text::append(lines, "cacert = {}\n", quote_config_value(certificates->string()));
    }
    return lines;
}

// The reply's body, and in a last line the status.
HttpResponse read_response(std::string_view output) {
    if (!text::is_utf8(output)) output = {};
    const size_t line_end = output.rfind('\n');
    const bool has_body = line_end != output.npos;
    const std::string_view status = has_body ? output.substr(line_end + 1) : output;
    const uint64_t code = text::read_u64(text::trim(status)).value_or(0);
    return {.status = std::in_range<uint32_t>(code) ? static_cast<uint32_t>(code) : 0,
            .body = std::string(has_body ? output.substr(0, line_end) : "")};
}

std::string shorten_error(std::string_view error, size_t count) {
    const std::string_view start = text::first_chars(error, count);
    return std::string(start) + (start.size() < error.size() ? ".." : "");
}

std::string explain_failure(std::string_view errors) {
    const std::string_view error = text::is_utf8(errors) ? text::trim(errors) : "";
    if (const std::string_view common = http::explain_common_error(error); !common.empty()) return std::string(common);
    if (error.contains("certificate") || error.contains("SSL")) {
        return text::format("TLS error: {} (add cacert.pem next to the app)", shorten_error(error, 80));
    }
    return text::format("Network error: {}", error.empty() ? "curl failed" : shorten_error(error, 100));
}

} // namespace

CurlTransport::CurlTransport() {
    std::error_code error;
    for (fs::directory_iterator entry(ai::ai_dir(), error), end; !error && entry != end; entry.increment(error)) {
        if (entry->path().filename().native().starts_with(BODY_PREFIX)) (void)file::remove(entry->path());
    }
}

Result<HttpResponse> CurlTransport::request(const HttpRequest& request) {
    const std::optional<fs::path> program = http::find_curl();
    if (!program) return fail("No curl found. Copy a static curl to the app's bin/ folder.");
    const BodyFile body_file;
    if (request.body) TRY(body_file.write(*request.body));

    Result<Process> curl = Process::start(*program, {"-K", "-"});
    if (!curl) return fail("start curl: {}", curl.error());
    curl->send_input(curl_settings(request, body_file.path));
    const std::string output = curl->read_output(REPLY_LIMIT);
    if (output.size() == REPLY_LIMIT) return fail("The share server's answer is too long");
    HttpResponse response = read_response(output);
    const std::string errors = curl->read_errors();
    const ExitStatus status = TRY(curl->wait());

    // A transfer that broke off may still have brought the status and a part of the body.
    if (!status.success()) response.transfer_error = explain_failure(errors);
    if (!status.success() && response.status == 0) return std::unexpected(response.transfer_error);
    return response;
}

namespace http {

HttpTransport& transport() {
    if (HttpTransport* const installed = INSTALLED) return *installed;
    static CurlTransport& curl = *new CurlTransport;
    return curl;
}

void install_transport(HttpTransport& transport) { INSTALLED = &transport; }

std::optional<fs::path> find_curl() {
    const fs::path own = file::program_folder();
    std::vector<fs::path> places;
    if (!own.empty()) places = {own / "bin/curl", own / "curl"};
    places.insert(places.end(), CURL_PLACES.begin(), CURL_PLACES.end());
    if (const std::optional<std::string> folders = environment("PATH")) {
        for (const std::string_view folder : text::split(*folders, ':')) places.push_back(fs::path(folder) / "curl");
    }
    const auto found = std::ranges::find_if(places, is_file);
    return found != places.end() ? std::optional(*found) : std::nullopt;
}

std::optional<fs::path> find_cacert() {
    const fs::path own = ai::ai_dir() / "cacert.pem";
    if (is_file(own)) return own;
    const fs::path folder = file::program_folder();
    const fs::path shipped = folder / "cacert.pem";
    return !folder.empty() && is_file(shipped) ? std::optional(shipped) : std::nullopt;
}

std::string_view explain_common_error(std::string_view error) {
    if (error.contains("curl: (6)") || error.contains("curl: (7)")) return "No connection. Is Wi-Fi on?";
    if (error.contains("curl: (28)")) return "No answer in time. Is Wi-Fi on?";
    // (16) and (92) are those of HTTP/2. The last two come while the encryption is set up.
    for (const std::string_view broken_off : {"curl: (16)", "curl: (18)", "curl: (52)", "curl: (55)", "curl: (56)",
                                              "curl: (92)", "reset by peer", "SSL_ERROR_SYSCALL"}) {
        if (error.contains(broken_off)) return "The connection broke off. Try again.";
    }
    if (error.contains("not yet valid")) return "Is the clock right? It is before the server's.";
    if (error.contains("has expired")) return "Is the clock right? It is after the server's.";
    // The login page of a hotel answers in the place of every server, and the handheld can't show it.
    if (error.contains("subject name") || error.contains("signed certificate")) {
        return "Does this Wi-Fi ask for a login? Try another.";
    }
    return "";
}

std::string quote_config_value(std::string_view value) {
    std::string quoted = "\"";
    for (const char c : value) {
        if (c == '\r' || c == '\n') continue;
        if (c == '"' || c == '\\') quoted += '\\';
        quoted += c;
    }
    return quoted + '"';
}

Result<ExitStatus> await_download(Process& curl, const fs::path& file, uint64_t max_size,
                                  FunctionRef<void(uint64_t)> progress) {
    // Nobody waits long for the end of a small file, and yet the progress comes only every 200 ms.
    constexpr std::chrono::milliseconds TICK{20};
    constexpr int TICKS_PER_REPORT = 10;
    std::optional<ExitStatus> status;
    for (int tick = 0; !(status = TRY(curl.poll())); ++tick) {
        std::error_code missing; // so far
        const uint64_t size = fs::file_size(file, missing);
        if (!missing && size > max_size) curl.kill();
        if (tick % TICKS_PER_REPORT == 0) {
            progress(missing ? 0 : size);
            file::flush(file); // else a game that saves meanwhile would wait until the card has taken several MB
        }
        std::this_thread::sleep_for(TICK);
    }
    return *status;
}

} // namespace http

namespace ai {

fs::path ai_dir() {
    if (std::optional<std::string> folder = environment("KEPLOW_AI_DIR")) return std::move(*folder);
    const fs::path installed = "/mnt/SDCARD/Roms/PORTS/Games/Keplow";
    std::error_code ignored;
    return fs::exists(installed, ignored) ? installed / "ai" : "ai";
}

Result<> create_private_file(const fs::path& path) {
    (void)file::remove(path); // an older file would keep its own permissions
    const int made = ::open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    if (made < 0) return std::unexpected<std::string>(std::strerror(errno));
    ::close(made);
    return {};
}

} // namespace ai
