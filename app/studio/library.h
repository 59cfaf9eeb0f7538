// The Online Library: its pages, the download of one entry, and which entries are on this device.
#pragma once

#include "app/net/reply.h"
#include "app/net/server.h"

#include <cstdint>
#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

enum class LibraryView : uint8_t; // app/menus/library.h
struct PreviewReply;              // app/net/previews.h
struct StudioState;

enum class LibrarySort : uint8_t { New, Played, Rated, Stars };

struct OnlineLibrary {
    std::vector<CartSummary> entries;
    std::optional<uint32_t> next; // where the next page begins
    bool answered = false;        // a page or a failure has come
    bool failed = false;          // the last page could not be loaded
    bool refused = false;         // a first page could not be asked for: the slot was pending
    uint32_t cursor = 0;
    uint32_t scroll = 0; // the first entry shown
    LibraryView view{1}; // the grid

    // What the player wants to see, and what the entries were asked for.
    std::string search;
    LibrarySort sort = LibrarySort::New;
    std::string asked_search;
    LibrarySort asked_sort = LibrarySort::New;
    bool outdated = false; // the entries are still those of another search or order

    std::unordered_set<std::string> local_ids; // entries that are on this device
    std::string reported_id;                   // the game whose report was sent
    // By entry: 164 x 128 pixels, or none for an entry without a picture.
    std::unordered_map<std::string, std::vector<uint32_t>> previews;
    ReplySlot<PreviewReply> preview_request;
};

namespace server {

constexpr uint32_t LIBRARY_PAGE = 20; // entries

// Asks for the page at `offset`: 0 (re)loads the list. A first page that finds the slot pending is remembered in
// `refused`, and the Studio asks again.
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
