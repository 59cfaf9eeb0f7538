// The way to the share server: each request is one run of the curl program, which knows HTTP and TLS.
// Everything here may be called from any thread.
#pragma once

#include "engine/base/function_ref.h"
#include "engine/base/process.h"

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct HttpHeader {
    std::string name;
    std::string value;

    bool operator==(const HttpHeader&) const = default;
};

struct HttpRequest {
    std::string method; // "GET", "POST" or "PUT"
    std::string url;
    std::vector<HttpHeader> headers = {}; // in sending order
    std::optional<std::string> body = {};  // JSON
    uint32_t max_time = 30;                // seconds for the whole transfer
};

struct HttpResponse {
    uint32_t status = 0; // 0 when curl reported none
    std::string body = {};
    std::string transfer_error = {}; // why the transfer broke off behind the status; else empty
};

class HttpTransport {
public:
    virtual ~HttpTransport() = default;
    // Any status is a success; a failure is a text for the player.
    virtual Result<HttpResponse> request(const HttpRequest& request) = 0;
};

class CurlTransport : public HttpTransport {
public:
    // Removes the request bodies that an earlier run has left: they may hold secrets.
    CurlTransport();
    Result<HttpResponse> request(const HttpRequest& request) override;
};

namespace http {

// The transport of the whole program: a CurlTransport, unless a test installed another.
// Neither is ever destroyed, for workers may outlive main.
HttpTransport& transport();
void install_transport(HttpTransport& transport);

// --- For whoever runs curl with settings of his own ---

std::optional<std::filesystem::path> find_curl();
// The bundle of certificates, "cacert.pem".
std::optional<std::filesystem::path> find_cacert();
// What the commonest of curl's errors mean, in words that fit a line of the screen. Empty for all others.
std::string_view explain_common_error(std::string_view error);
// The value in quotes, for a line of curl's settings. Line breaks are dropped: behind one, curl would read further
// settings.
std::string quote_config_value(std::string_view value);
// Waits for a curl that writes a file, and ends it when the file grows beyond `max_size`: a server need not say how
// much it sends. `progress` hears every 200 ms how many bytes there are.
Result<ExitStatus> await_download(Process& curl, const std::filesystem::path& file, uint64_t max_size,
                                  FunctionRef<void(uint64_t)> progress);

} // namespace http

namespace ai {

// The folder of the identity, the AI settings, request bodies and certificates. It need not exist yet.
std::filesystem::path ai_dir();
// Every file there may hold a secret. This makes an empty one, in place of an older one, that only its owner may read;
// whoever writes into it leaves it that way.
Result<> create_private_file(const std::filesystem::path& path);

} // namespace ai
