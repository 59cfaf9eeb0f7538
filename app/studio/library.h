// The Online Library: its pages, the download of one entry, and which entries are on this device.
#pragma once

#include "app/net/reply.h"
#include "app/net/server.h"

#include <filesystem>
#include <span>
#include <string_view>
#include <unordered_set>

struct StudioState;

namespace server {

constexpr uint32_t LIBRARY_PAGE = 20; // entries

// Asks for the page at `offset`: 0 (re)loads the list. A first page that finds the slot pending is remembered in
// `library_refused`, and the Studio asks again.
void fetch_library_page(StudioState& studio, uint32_t offset);
// `remix` comes back with the reply.
Receiver<ServerReply> download_cart(const ShareIdentity& identity, std::string_view id, bool remix);

CartSummary parse_cart_summary(const JsonValue& json);
ServerReply parse_library_page(uint32_t offset, const CallResult& result);
// A cart that loads neither as a game nor as a Zumlet is a failure.
ServerReply parse_cart_download(bool remix, const CallResult& result);

} // namespace server

namespace studio {

// Opens the Online Library and fetches the game with this play code.
void open_shared_link(StudioState& studio, std::string_view id, bool remix);
// Fills `local_ids` with the ids of the entries that are on this device. `zumlet_dir` may be empty.
void refresh_local_ids(std::unordered_set<std::string>& local_ids, std::span<const CartSummary> entries,
                       const std::filesystem::path& carts_dir, const std::filesystem::path& zumlet_dir);

} // namespace studio
