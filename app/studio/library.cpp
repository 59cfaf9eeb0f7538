#include "app/studio/library.h"

#include "app/carts/carts.h"
#include "app/carts/catalogue.h"
#include "app/menus/loading_screen.h"
#include "app/studio/actions.h"
#include "engine/base/table.h"
#include "engine/cart/read/load.h"
#include "engine/record/fields.h"
#include "engine/save/files.h"

#include <algorithm>

namespace fs = std::filesystem;

namespace server {

// --- Pages ---

namespace {

constexpr auto SORT_WORDS = table_by_kind<LibrarySort::Stars, std::string_view>({
    {LibrarySort::New, "new"}, {LibrarySort::Played, "top"}, {LibrarySort::Rated, "rated"},
    {LibrarySort::Stars, "stars"},
});

std::string library_path(const StudioState& studio, uint32_t offset) {
    std::string path = text::format("/v1/carts?sort={}&offset={}&limit={}&builtins=1",
                                    SORT_WORDS[static_cast<size_t>(studio.library.sort)], offset, LIBRARY_PAGE);
    const std::string& device = studio.device_profile.device_class;
    if (!device.empty()) path += "&class=" + url::percent_encode(device);
    const std::string_view search = text::trim(studio.library.search);
    if (!search.empty()) path += "&q=" + url::percent_encode(search);
    return path;
}

} // namespace

void fetch_library_page(StudioState& studio, uint32_t offset) {
    OnlineLibrary& library = studio.library;
    const bool first_page = offset == 0;
    if (first_page) library.refused = false;
    if (!studio.identity.has_server()) {
        studio.notice = NO_SERVER;
        library.answered = true;
        return;
    }
    if (studio::request_busy(studio)) {
        library.refused |= first_page;
        return;
    }
    if (first_page) {
        library.cursor = 0;
        library.scroll = 0;
        const std::string_view search = text::trim(library.search);
        library.outdated |= search != library.asked_search || library.sort != library.asked_sort;
        library.asked_search = search;
        library.asked_sort = library.sort;
        library.next.reset(); // of the old list
    }
    studio.status = "Loading..";
    studio.logo_variant = logo::next_variant();
    device::detect_if_unknown(studio.device_profile, studio.platform);

    // Everybody may look: the player isn't named.
    ServerCall call{.path = library_path(studio, offset), .bearer = false};
    studio.server_request.start(ask<ServerReply>(studio.identity, std::move(call), [offset](const CallResult& result) {
        return parse_library_page(offset, result);
    }));
}

CartSummary parse_cart_summary(const JsonValue& json) {
    const auto text_of = [&](std::string_view key) { return std::string(json::get(json, key).text()); };
    const JsonValue& engine = json::get(json, "engine");
    const JsonValue& perf = json::get(json, "perf");
    return {
        .id = text_of("id"),
        .title = text_of("title"),
        .genre = text_of("genre"),
        .engine = std::string(engine.is_string() ? engine.text() : "dovrel"),
        .author = text_of("author"),
        .remix_of = text_of("remix_of"),
        .builtin = text_of("builtin"),
        .is_loop = json::get(json, "kind").text() == "zumlet",
        .downloads = number_of<uint32_t>(json, "downloads"),
        .remixes = number_of<uint32_t>(json, "remixes"),
        .stars = number_of<uint32_t>(json, "stars"),
        .rating_avg = number_of<float>(json, "rating_avg"),
        .rating_count = number_of<uint32_t>(json, "rating_count"),
        .verdict = std::string(json::get(perf, "verdict").text()),
        .p95_ms = number_of<float>(perf, "p95_ms"),
        .devices = number_of<uint32_t>(perf, "devices"),
    };
}

ServerReply parse_library_page(uint32_t offset, const CallResult& result) {
    if (!result) return reply::Failed{.text = result.error(), .library_page = true};
    reply::LibraryPage page;
    page.appended = offset != 0;
    for (const JsonValue& item : list_of(*result, "items")) page.items.push_back(parse_cart_summary(item));
    if (json::lenient_f64(json::get(*result, "next"))) page.next = number_of<uint32_t>(*result, "next");
    return page;
}

// --- One entry ---

Receiver<ServerReply> download_cart(const ShareIdentity& identity, std::string_view id, bool remix) {
    return ask<ServerReply>(identity, {.path = "/v1/carts/" + url::encode_part(id)},
                            [remix](const CallResult& result) { return parse_cart_download(remix, result); });
}

ServerReply parse_cart_download(bool remix, const CallResult& result) {
    if (!result) return reply::Failed{result.error()};
    std::string text = json::write(json::get(*result, "cart"));
    if (!cart::load_cart(text)) {
        const Result<CartRecord> loop = cart::load_zumlet(text);
        if (!loop) return reply::Failed{"That game doesn't load: " + loop.error()};
    }
    return reply::CartDownloaded{parse_cart_summary(json::get(*result, "item")), std::move(text), remix};
}

} // namespace server

namespace studio {

void open_shared_link(StudioState& studio, std::string_view id, bool remix) {
    studio.report_target.reset();
    studio.selection = 0;
    studio.notice.clear();
    studio.screen = StudioScreen::OnlineLibrary;
    if (!studio.identity.has_server()) return server::fetch_library_page(studio, 0); // tells the player
    if (studio.server_request.pending()) return;
    studio.library.refused = true; // the list follows if the game doesn't come
    studio.status = "Opening shared game..";
    studio.downloading = true;
    studio.server_request.start(server::download_cart(studio.identity, id, remix));
}

// --- What is on this device ---

namespace {

bool has_download(const fs::path& folder, const CartSummary& entry) {
    std::error_code error; // can't be looked at: not there
    return fs::exists(folder / text::format("{}.json", catalogue::shared_id(cart::slug(entry.id))), error);
}

bool is_builtin_loop(std::string_view play_code) {
    return std::ranges::find(app::BUILTIN_LOOP_CODES, play_code, &app::LoopCode::code) != app::BUILTIN_LOOP_CODES.end();
}

} // namespace

void refresh_local_ids(std::unordered_set<std::string>& local_ids, std::span<const CartSummary> entries,
                       const fs::path& carts_dir, const fs::path& zumlet_dir) {
    const std::vector<std::string> hidden = catalogue::read_hidden_builtins(save::save_dir());
    const auto is_local = [&](const CartSummary& entry) {
        if (!entry.builtin.empty()) {
            return catalogue::is_builtin(entry.builtin) && std::ranges::find(hidden, entry.builtin) == hidden.end();
        }
        if (!entry.is_loop) return has_download(carts_dir, entry);
        return is_builtin_loop(entry.id) || (!zumlet_dir.empty() && has_download(zumlet_dir, entry));
    };
    local_ids.clear();
    for (const CartSummary& entry : entries) {
        if (is_local(entry)) local_ids.insert(entry.id);
    }
}

} // namespace studio
