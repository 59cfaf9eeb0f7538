// What the share server answers: its records, and ServerReply, the message of every call that the Studio's one
// `server_request` slot takes.
#pragma once

#include "app/net/identity.h"
#include "engine/base/text.h"

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

// --- Records ---

// A game or Zumlet of the Online Library.
struct CartSummary {
    std::string id;
    std::string title;
    std::string genre;
    std::string engine = "dovrel";
    std::string author;
    std::string remix_of;
    std::string builtin; // the built-in game that the entry stands for, if any
    bool is_loop = false; // a Zumlet
    // The community's marks.
    uint32_t downloads = 0;
    uint32_t remixes = 0;
    uint32_t stars = 0;
    float rating_avg = 0;
    uint32_t rating_count = 0;
    // How it runs on the devices that reported.
    std::string verdict;
    float p95_ms = 0; // 95th percentile of the frame time
    uint32_t devices = 0;
};

// The id of a shared game, as it stands in links.
inline bool is_play_code(std::string_view id) {
    const auto fits = [](char c) { return text::is_digit(c) || (c >= 'a' && c <= 'z'); };
    return id.size() >= 4 && id.size() <= 12 && std::ranges::all_of(id, fits);
}

struct Review {
    std::string author;
    std::string comment;
    uint8_t rating = 0; // 0 to 5
};

struct PairedDevice {
    std::string id;
    std::string label;
    uint64_t paired = 0; // when, as the server counts
};

// An earlier version of a creation.
struct CloudVersion {
    uint32_t n = 0;
    std::string title;
    uint64_t age_s = 0; // seconds
};

// --- Messages ---

namespace reply {

// The identity is complete: it replaces the Studio's.
struct Registered {
    ShareIdentity identity;
};
struct Account {
    ShareIdentity identity;
    float credits = 5.0F;
    float pending_credits = 0;
    bool promo_allowed = true;
};
struct SignedOut {};
struct Shared {
    std::string id; // the play code
    std::string title;
};
struct LibraryPage {
    std::vector<CartSummary> items;
    std::optional<uint32_t> next; // the offset of the following page
    bool appended = false;        // not the first page
};
struct CartDownloaded {
    CartSummary summary;
    std::string cart; // JSON that loads
    bool remix = false;
};
struct Reported {
    bool hidden = false; // the server hid the game
};
struct Starred {
    std::string cart_id;
    uint32_t stars = 0;
    bool starred = false;
};
struct Reviews {
    std::string cart_id;
    std::vector<Review> reviews;
    float rating_avg = 0;
    uint32_t rating_count = 0;
};
struct ReviewPosted {
    std::string cart_id;
    Review review;
    float rating_avg = 0;
    uint32_t rating_count = 0;
    bool commented = true; // else only stars were sent
};
struct Checkout {
    std::string url; // begins with "https://"
};
struct PairCode {
    std::string code;
    uint32_t expires_in = 600; // seconds
};
struct Paired {
    ShareIdentity identity;
};
struct Devices {
    std::vector<PairedDevice> devices;
};
struct Unpaired {
    std::string id;
};
struct NothingNew {
    std::optional<float> credits;
};
struct Balance {
    std::string notice;
    float credits = 0;
};
struct AccountDeleted {};
struct Failed {
    std::string text;
    bool library_page = false; // was asked for
    bool reviews = false;      // were asked for
};

} // namespace reply

using ServerReply =
    std::variant<reply::Registered, reply::Account, reply::SignedOut, reply::Shared, reply::LibraryPage,
                 reply::CartDownloaded, reply::Reported, reply::Starred, reply::Reviews, reply::ReviewPosted,
                 reply::Checkout, reply::PairCode, reply::Paired, reply::Devices, reply::Unpaired, reply::NothingNew,
                 reply::Balance, reply::AccountDeleted, reply::Failed>;
