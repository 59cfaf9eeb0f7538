// Where releases lie, and how their files are fetched.
#pragma once

#include "app/update/manifest.h"
#include "engine/base/function_ref.h"

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace ota {

// The address in "share.txt" without a slash at its end; may be empty.
std::string share_server();
// KEPLOW_UPDATE_URLS, else the maker's folder and then the share server.
std::vector<std::string> manifest_urls(std::string_view server);
std::vector<std::string> zip_urls(std::string_view server, const UpdateManifest& manifest);

constexpr std::string_view CANT_WRITE = "Can't write to the card. Is it full?"; // an error of curl_download

// Fetches a file with curl, and tells its size. One that is larger than `max_size` isn't whole: no more is taken of it.
// `progress` hears every 200 ms how many bytes there are.
Result<uint64_t> curl_download(std::string_view address, const std::filesystem::path& output, uint64_t max_size,
                               uint32_t max_seconds, FunctionRef<void(uint64_t)> progress);

} // namespace ota
