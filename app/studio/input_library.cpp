// The Online Library and the reviews of one of its games.
#include "app/menus/library.h"
#include "app/net/previews.h"
#include "app/studio/actions.h"
#include "app/studio/library.h"
#include "app/studio/pairing.h"
#include "app/studio/reviews.h"
#include "app/studio/tones.h"
#include "app/studio/update.h"
#include "engine/base/core_worker.h"
#include "engine/ui/text_fit.h"

#include <algorithm>

namespace studio {

namespace {

// --- Preview pictures ---

constexpr size_t MAX_PREVIEWS = 30;

void receive_preview(OnlineLibrary& library) {
    std::optional<PreviewReply> reply = library.preview_request.poll();
    if (!reply) return;
    std::vector<uint32_t>& picture = library.previews[reply->id];
    picture.clear();
    if (reply->images) picture = std::move(reply->images->large);
}

void start_preview(StudioState& studio, const CartSummary& entry) {
    auto [sender, receiver] = make_channel<PreviewReply>();
    PreviewRequest request{entry.id, studio.identity.server, entry.builtin};
    const bool runs = pixel_core::run_detached([request = std::move(request), sender = std::move(sender)]() mutable {
        previews::fetch_preview_worker(std::move(request), std::move(sender));
    });
    if (runs) studio.library.preview_request.start(std::move(receiver)); // else the next frame tries again
}

// One picture at a time, for what is shown. The list shows none.
void fetch_previews(StudioState& studio) {
    OnlineLibrary& library = studio.library;
    receive_preview(library);
    if (library.view == LibraryView::List) return;
    const std::span<const CartSummary> shown = shown_library_entries(library);
    if (library.previews.size() > MAX_PREVIEWS) {
        std::erase_if(library.previews, [&](const auto& preview) {
            return std::ranges::find(shown, preview.first, &CartSummary::id) == shown.end();
        });
    }
    if (library.preview_request.pending()) return;
    const auto missing = std::ranges::find_if(
        shown, [&](const CartSummary& entry) { return !library.previews.contains(entry.id); });
    if (missing != shown.end()) start_preview(studio, *missing);
}

// --- Moving through the library ---

uint32_t entry_count(const OnlineLibrary& library) { return static_cast<uint32_t>(library.entries.size()); }

// What the notice says or asks belongs to the list as it was.
void fetch_page(StudioState& studio, uint32_t offset) {
    studio.notice.clear();
    studio.report_target.reset();
    server::fetch_library_page(studio, offset);
}

void load_more(StudioState& studio) {
    constexpr uint32_t AHEAD = 6; // entries
    if (studio.library.cursor + AHEAD < entry_count(studio.library)) return;
    if (!studio.library.next || studio.server_request.pending()) return;
    fetch_page(studio, *studio.library.next);
}

void select_entry(StudioState& studio, uint32_t cursor, Synth& synth) {
    studio.library.cursor = cursor;
    follow_library_selection(studio.library);
    studio.report_target.reset();
    menu_sounds::play(synth, menu_sounds::MOVE_UP);
}

void move_vertically(StudioState& studio, bool down, Synth& synth) {
    const uint32_t count = entry_count(studio.library), cursor = studio.library.cursor;
    if (count == 0) return;
    if (studio.library.view != LibraryView::Grid) {
        select_entry(studio, stepped(cursor, down ? 1 : -1, count), synth);
    } else {
        select_entry(studio, down ? std::min(cursor + 3, count - 1) : cursor - std::min(cursor, 3U), synth);
    }
    if (down) load_more(studio);
}

void change_sort(StudioState& studio, bool forward, Synth& synth) {
    const auto sort = static_cast<uint32_t>(studio.library.sort);
    studio.library.sort = static_cast<LibrarySort>(stepped(sort, forward ? 1 : -1, 4));
    menu_sounds::play(synth, menu_sounds::MOVE_UP);
    fetch_page(studio, 0);
}

void move_sideways(StudioState& studio, bool right, Synth& synth) {
    const uint32_t count = entry_count(studio.library);
    if (count == 0 || studio.library.view == LibraryView::List) return change_sort(studio, right, synth);
    select_entry(studio, stepped(studio.library.cursor, right ? 1 : -1, count), synth);
    load_more(studio);
}

void change_view(StudioState& studio, Synth& synth) {
    studio.library.view = static_cast<LibraryView>(stepped(static_cast<uint32_t>(studio.library.view), 1, 3));
    follow_library_selection(studio.library);
    menu_sounds::play(synth, menu_sounds::MOVE_UP);
}

// --- One game ---

StudioExit play_builtin(const CartSummary& game, Synth& synth) {
    menu_sounds::play(synth, menu_sounds::MOVE_UP);
    return {.kind = StudioExit::Kind::PlayById, .cart = {}, .id = game.builtin};
}

void download(StudioState& studio, const CartSummary& game, bool remix) {
    if (request_busy(studio)) return;
    studio.report_target.reset(); // its question gives way
    studio.status = "Downloading..";
    studio.downloading = true;
    studio.server_request.start(server::download_cart(studio.identity, game.id, remix));
}

StudioExit play(StudioState& studio, const CartSummary& game, Synth& synth) {
    if (!game.builtin.empty()) return play_builtin(game, synth);
    download(studio, game, false);
    return {};
}

void remix(StudioState& studio, const CartSummary& game, Synth& synth) {
    if (!game.builtin.empty()) {
        studio.report_target.reset(); // its question gives way
        studio.notice = "Built-in game · play only";
    } else if (ensure_can_create(studio, synth)) {
        download(studio, game, true);
    }
}

// The first press asks, the second one on the same game reports it.
void report(StudioState& studio, const CartSummary& game, const Buttons& buttons) {
    const bool is_known = studio.identity.linked() || !studio.identity.handle.empty();
    if (studio.identity.secret.empty() || !is_known) {
        studio.notice = studio.creation_enabled() ? "Sign in or share a game first before reporting"
                                                  : "Pair this handheld first: Settings, Pair Handheld";
    } else if (request_busy(studio)) {
        return; // "Loading.." would stand in the question's place
    } else if (studio.report_target != game.id) {
        studio.report_target = game.id;
        studio.notice = text::format("Report \"{}\"? Press SELECT again", text::ellipsize(game.title, 19));
    } else if (buttons.answers(&HeldButtons::select)) {
        studio.library.reported_id = game.id;
        studio.report_target.reset();
        studio.notice.clear(); // the question is answered
        studio.server_request.start(server::report_game(studio.identity, game.id));
    }
}

StudioExit input_entry(StudioState& studio, const StudioInput& input) {
    const CartSummary& game = studio.library.entries[studio.library.cursor];
    if (input.pressed(&HeldButtons::a)) return play(studio, game, input.synth);
    if (input.pressed(&HeldButtons::x)) remix(studio, game, input.synth);
    if (input.pressed(&HeldButtons::r1)) {
        menu_sounds::play(input.synth, menu_sounds::MOVE_UP);
        server::fetch_reviews(studio, game);
    }
    if (input.pressed(&HeldButtons::select)) report(studio, game, input.buttons);
    return {};
}

// --- Other ways out ---

StudioExit leave_library(StudioState& studio) {
    if (!studio.creation_enabled()) return {.kind = StudioExit::Kind::Leave, .cart = {}, .id = {}};
    studio.selection = 3; // the library's row
    studio.screen = StudioScreen::Home;
    return {};
}

void show_pairing(StudioState& studio) {
    if (!studio.identity.linked()) return pair_to_rate(studio);
    studio.report_target.reset(); // its question gives way
    studio.notice = paired_as(studio.identity.handle) + " · unpair on the web";
}

} // namespace

StudioExit input_library(StudioState& studio, const StudioInput& input) {
    fetch_previews(studio);
    const bool plays_only = !studio.creation_enabled();
    if (plays_only && input.pressed(&HeldButtons::x)) {
        change_view(studio, input.synth);
        return {};
    }
    if (input.pressed(&HeldButtons::up)) move_vertically(studio, false, input.synth);
    if (input.pressed(&HeldButtons::down)) move_vertically(studio, true, input.synth);
    if (input.pressed(&HeldButtons::left)) move_sideways(studio, false, input.synth);
    if (input.pressed(&HeldButtons::right)) move_sideways(studio, true, input.synth);

    if (input.pressed(&HeldButtons::b)) return leave_library(studio);
    if (input.pressed(&HeldButtons::l1)) {
        type_text(studio, TextField::Search);
    } else if (input.pressed(&HeldButtons::y)) {
        fetch_page(studio, 0);
    } else if (plays_only && input.pressed(&HeldButtons::start)) {
        show_pairing(studio);
    } else if (studio.library.cursor < studio.library.entries.size()) {
        return input_entry(studio, input);
    }
    return {};
}

// --- Reviews ---

namespace {

void rate(StudioState& studio, const CartSummary& game) {
    if (require_account(studio, "rate games") || request_busy(studio)) return;
    studio.notice.clear(); // the answer to an earlier one may stand there
    studio.status = "Saving rating..";
    studio.server_request.start(server::post_review(studio.identity, game.id, studio.reviews.rating, ""));
}

void star(StudioState& studio, const CartSummary& game) {
    if (require_account(studio, "star games") || request_busy(studio)) return;
    studio.server_request.start(server::star_game(studio.identity, game.id));
}

void share_link(StudioState& studio, const CartSummary& game, Synth& synth) {
    const std::string link = share_post::play_link(game.id);
    studio.outbox.links.push_back({share_post::play_text(game.title, game.author, game.id), link});
    if (game.builtin.empty()) server::post_shared(studio.identity, game.id);
    studio.notice = "Sharing " + link;
    menu_sounds::play(synth, menu_sounds::MOVE_UP);
}

void change_rating(GameReviews& reviews, bool more, Synth& synth) {
    reviews.rating = static_cast<uint8_t>(1 + stepped(reviews.rating - 1U, more ? 1 : -1, 5));
    menu_sounds::play(synth, menu_sounds::MOVE_UP);
}

void scroll_reviews(GameReviews& reviews, bool down, Synth& synth) {
    uint32_t& first = reviews.scroll;
    if (down && first + 1 < reviews.list.size()) ++first;
    if (!down && first > 0) --first;
    menu_sounds::play(synth, menu_sounds::MOVE_UP);
}

} // namespace

StudioExit input_reviews(StudioState& studio, const StudioInput& input) {
    if (input.pressed(&HeldButtons::b)) {
        studio.notice.clear();
        studio.screen = StudioScreen::OnlineLibrary;
        return {};
    }
    if (input.pressed(&HeldButtons::left)) change_rating(studio.reviews, false, input.synth);
    if (input.pressed(&HeldButtons::right)) change_rating(studio.reviews, true, input.synth);
    if (input.pressed(&HeldButtons::up)) scroll_reviews(studio.reviews, false, input.synth);
    if (input.pressed(&HeldButtons::down)) scroll_reviews(studio.reviews, true, input.synth);

    if (!studio.reviews.game) return {};
    const CartSummary& game = *studio.reviews.game;
    if (input.pressed(&HeldButtons::a)) return play(studio, game, input.synth);
    if (input.pressed(&HeldButtons::x)) {
        if (!require_account(studio, "write reviews")) type_text(studio, TextField::Review);
    } else if (input.pressed(&HeldButtons::r1)) {
        rate(studio, game);
    } else if (input.pressed(&HeldButtons::y)) {
        star(studio, game);
    } else if (studio.creation_enabled() && input.pressed(&HeldButtons::l1)) {
        share_link(studio, game, input.synth);
    }
    return {};
}

} // namespace studio
