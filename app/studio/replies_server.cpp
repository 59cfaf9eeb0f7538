#include "app/carts/catalogue.h"
#include "app/share/site.h"
#include "app/studio/account.h"
#include "app/studio/actions.h"
#include "app/studio/library.h"
#include "app/studio/pairing.h"
#include "app/studio/share_upload.h"
#include "app/studio/tones.h"
#include "app/studio/update.h"
#include "engine/cart/read/load.h"

#include <algorithm>

namespace studio {

namespace {

// --- Failures ---

void handle(StudioState& studio, reply::Failed reply, Synth& synth) {
    OnlineLibrary& library = studio.library;
    studio.sharing.after_download = false;
    library.answered = true;
    library.failed |= reply.library_page;
    if (reply.library_page && library.outdated) library.entries.clear(); // it would pass for what was found
    studio.reviews.failed |= reply.reviews;
    const bool old = (reply.library_page && library.refused) || (reply.reviews && studio.reviews.refused);
    if (old) return; // the player wants another list by now, which follows
    studio.report_target.reset(); // its question gives way
    studio.notice = std::move(reply.text);
    menu_sounds::play(synth, ERROR_TONE);
}

// --- Account ---

void handle(StudioState& studio, reply::Registered reply, Synth&) {
    std::string welcome = text::format("You're {} on Keplow (beta)", reply.identity.handle);
    studio.identity = std::move(reply.identity);
    if (!save_identity(studio, std::move(welcome))) return; // the player tries again
    if (studio.screen == keyboard_screen(TextField::RegisterNickname)) studio.screen = StudioScreen::Creations;
    if (std::optional<std::string> cart = std::exchange(studio.sharing.unnamed_cart, std::nullopt)) {
        server::share_game(studio, std::move(*cart));
    }
}

std::string account_notice(const reply::Account& reply) {
    if (!reply.promo_allowed) return "Free trial unavailable. Sign in to your original account or buy credits.";
    if (!(reply.pending_credits > 0)) return text::format("Signed in as {}", reply.identity.handle);
    return text::format("Check your email: confirm it to unlock {} free credits", reply.pending_credits);
}

void set_balance(StudioState& studio, float credits) {
    studio.ai_config.credits = credits;
    save_ai_config(studio);
}

void handle(StudioState& studio, reply::Account reply, Synth& synth) {
    std::string notice = account_notice(reply);
    studio.identity = std::move(reply.identity);
    save_identity(studio, std::move(notice));
    set_balance(studio, reply.credits);
    studio.form.password.clear();
    studio.screen = StudioScreen::Account;
    studio.selection = 0;
    menu_sounds::play(synth, SUCCESS_TONE);
}

void handle(StudioState& studio, reply::SignedOut, Synth&) {
    studio.identity.email.clear();
    studio.identity.user_id.clear();
    save_identity(studio, "Signed out");
}

void handle(StudioState& studio, reply::AccountDeleted, Synth&) {
    studio.identity = {.server = studio.identity.server, .secret = {}, .handle = {}, .email = {}, .user_id = {}};
    save_identity(studio, "Account permanently deleted");
    set_balance(studio, 0);
    studio.delete_games = false;
    studio.screen = StudioScreen::Account;
    studio.selection = 0;
}

// --- Credits ---

void handle(StudioState& studio, reply::Checkout reply, Synth&) {
    if (!studio.creation_enabled()) {
        studio.notice = text::format("Buy credits at {} (beta) on your phone or computer", SITE_HOST);
        return;
    }
    studio.shop.checkout_url = std::move(reply.url);
    studio.notice = "Finish paying in your browser. New credits show up here a few seconds later";
    studio.shop.refreshes_left = 60;
    studio.shop.refresh_in = 5;
}

void handle(StudioState& studio, reply::NothingNew reply, Synth& synth) {
    if (!reply.credits) return;
    const float added = *reply.credits - studio.ai_config.credits;
    if (added > 0 && studio.shop.refreshes_left > 0) {
        studio.notice = text::format("Thanks! {} credits added", added);
        studio.shop.refreshes_left = 0;
        menu_sounds::play(synth, SUCCESS_TONE);
    }
    if (*reply.credits != studio.ai_config.credits) set_balance(studio, *reply.credits);
}

void handle(StudioState& studio, reply::Balance reply, Synth&) {
    set_balance(studio, reply.credits);
    studio.notice = std::move(reply.notice);
}

// --- Pairing ---

void handle(StudioState& studio, reply::PairCode reply, Synth&) {
    studio.pairing.code = std::move(reply.code);
    studio.pairing.code_left = static_cast<float>(reply.expires_in);
    studio.pairing.poll_in = 0.5F;
    studio.pairing.devices_before_code = true;
}

void handle(StudioState& studio, reply::Paired reply, Synth& synth) {
    if (!reply.identity.linked()) return handle(studio, reply::Failed{"The server named no account. Try again"}, synth);
    std::string notice = paired_as(reply.identity.handle) + " · you can rate games now";
    studio.identity = std::move(reply.identity);
    save_identity(studio, std::move(notice));
    studio.code_entry.refused = false; // another one isn't needed any more
    menu_sounds::play(synth, SUCCESS_TONE);
    studio.screen = studio.code_entry.to_reviews ? StudioScreen::GameReviews : StudioScreen::OnlineLibrary;
    studio.library.answered = false; // a refused code counted as an answer
    studio.back_to_app = false; // the app had opened the pairing, not this screen
}

void handle(StudioState& studio, reply::Devices reply, Synth& synth) {
    PairingState& pairing = studio.pairing;
    const bool has_new_device = reply.devices.size() > pairing.devices.size() && !pairing.devices_before_code;
    if (has_new_device && !pairing.code.empty() && studio.screen == StudioScreen::PairHandheld) {
        pairing.code.clear();
        pairing.code_left = 0;
        studio.notice = text::format("{} paired!", reply.devices.front().label);
        menu_sounds::play(synth, SUCCESS_TONE);
    }
    pairing.devices_before_code = false;
    pairing.devices = std::move(reply.devices);
    fit_cursor(pairing.cursor, pairing.devices.size());
}

void handle(StudioState& studio, reply::Unpaired reply, Synth&) {
    std::erase_if(studio.pairing.devices, [&](const PairedDevice& device) { return device.id == reply.id; });
    fit_cursor(studio.pairing.cursor, studio.pairing.devices.size());
    studio.notice = "Handheld unpaired";
}

// --- Online Library ---

void handle(StudioState& studio, reply::LibraryPage reply, Synth&) {
    OnlineLibrary& library = studio.library;
    if (!reply.appended) {
        library.outdated = false;
        library.entries.clear();
        std::erase_if(library.previews, [](const auto& preview) { return preview.second.empty(); }); // tried once more
    }
    std::ranges::move(reply.items, std::back_inserter(library.entries));
    if (!studio.creation_enabled()) {
        refresh_local_ids(library.local_ids, library.entries, studio.carts_dir, studio.zumlet_dir);
    }
    library.answered = true;
    library.failed = false;
    library.next = reply.next;
    fit_cursor(library.cursor, library.entries.size());
    follow_library_selection(library);
}

void handle(StudioState& studio, reply::Reported reply, Synth&) {
    OnlineLibrary& library = studio.library;
    studio.notice =
        reply.hidden ? "Reported. That game is now hidden." : "Reported. Thanks for keeping it friendly.";
    const std::string id = std::exchange(library.reported_id, {});
    if (id.empty()) return;
    std::erase_if(library.entries, [&](const CartSummary& entry) { return entry.id == id; });
    fit_cursor(library.cursor, library.entries.size());
    follow_library_selection(library);
}

void handle(StudioState& studio, reply::Starred reply, Synth&) {
    if (CartSummary* const entry = find_library_entry(studio.library, reply.cart_id)) entry->stars = reply.stars;
    studio.notice = reply.starred ? "Starred. Thanks!" : "Star removed";
}

// --- Reviews ---

// True when the reviews of this game are on the screen. It may be those of another by now.
template <class Reply>
bool update_rating(StudioState& studio, const Reply& reply) {
    const bool is_reviewed = studio.reviews.game && studio.reviews.game->id == reply.cart_id;
    for (CartSummary* const game :
         {is_reviewed ? &*studio.reviews.game : nullptr, find_library_entry(studio.library, reply.cart_id)}) {
        if (!game) continue;
        game->rating_avg = reply.rating_avg;
        game->rating_count = reply.rating_count;
    }
    return is_reviewed;
}

void handle(StudioState& studio, reply::Reviews reply, Synth&) {
    if (!update_rating(studio, reply)) return;
    studio.reviews.list = std::move(reply.reviews);
    studio.reviews.scroll = 0;
}

void handle(StudioState& studio, reply::ReviewPosted reply, Synth&) {
    GameReviews& reviews = studio.reviews;
    studio.notice = "Rating & review saved!";
    if (reply.commented) reviews.unsent.erase(reply.cart_id);
    if (!update_rating(studio, reply)) return;
    std::erase_if(reviews.list, [&](const Review& review) { return review.author == reply.review.author; });
    reviews.list.insert(reviews.list.begin(), std::move(reply.review));
    reviews.scroll = 0;
    if (reply.commented) {
        reviews.text.clear();
    } else if (!text::trim(reviews.text).empty()) { // an earlier attempt to send it failed
        studio.notice = "Rating saved! X and START send your comment";
    }
}

// --- Sharing ---

void handle(StudioState& studio, reply::Shared reply, Synth& synth) {
    play(synth, SHARED_CHIME);
    studio.notice = text::format("Shared \"{}\" · code {}", reply.title, reply.id);
    std::optional<std::string> cart = std::exchange(studio.sharing.uploaded_cart, std::nullopt);
    if (!cart) return;
    Result<SharePost> post = share_post::create(std::move(*cart), reply.title, studio.identity.handle, reply.id,
                                                studio.sharing.choices);
    if (!post) {
        studio.notice = text::format("Shared, but the post picture failed: {}", post.error());
        return;
    }
    studio.notice = text::format("Shared! Link: {}", share_post::play_link(reply.id));
    show_share_post(studio, std::move(*post));
}

// Many carts load as both. Then it is what the library calls it.
std::optional<CartRecord> load_if_zumlet(const reply::CartDownloaded& reply) {
    if (!reply.summary.is_loop && cart::load_cart(reply.cart)) return std::nullopt;
    Result<CartRecord> zumlet = cart::load_zumlet(reply.cart);
    return zumlet ? std::optional(std::move(*zumlet)) : std::nullopt;
}

void share_download(StudioState& studio, reply::CartDownloaded reply) {
    if (load_if_zumlet(reply)) {
        studio.notice = "Open this Zumlet to save a PNG or GIF from it";
        return;
    }
    const CartSummary& game = reply.summary;
    Result<SharePost> post = share_post::create(std::move(reply.cart), game.title, game.author, game.id,
                                                studio.sharing.choices);
    if (!post) {
        studio.notice = text::format("Couldn't build share card: {}", post.error());
        return;
    }
    studio.notice.clear();
    show_share_post(studio, std::move(*post));
}

// --- Downloads: played at once, or opened for a remix ---

void begin_remix(StudioState& studio, reply::CartDownloaded reply, std::string id) {
    std::string detail = text::format("by {}", reply.summary.author);
    begin_change_request(studio,
                         {std::move(reply.summary.title), std::move(detail), std::move(reply.cart), std::move(id)},
                         true);
}

std::optional<StudioExit> open_game(StudioState& studio, reply::CartDownloaded reply) {
    Result<std::string> id = store_shared_cart(studio.carts_dir, reply.summary.id, reply.cart);
    if (!id) {
        studio.notice = std::move(id).error();
        return std::nullopt;
    }
    if (reply.remix) {
        begin_remix(studio, std::move(reply), std::move(*id));
        return std::nullopt;
    }
    Result<CartRecord> game = cart::load_cart(reply.cart);
    if (!game) return std::nullopt;
    game->id = std::move(*id);
    studio.notice = text::format("\"{}\" is in your Games list", game->title);
    return StudioExit{
        .kind = StudioExit::Kind::PlayCart, .cart = std::make_unique<CartRecord>(std::move(*game)), .id = {}};
}

std::optional<StudioExit> open_zumlet(StudioState& studio, reply::CartDownloaded reply, CartRecord zumlet) {
    zumlet.id = catalogue::shared_id(reply.summary.id);
    if (!studio.zumlet_dir.empty()) {
        if (const Result<> stored = store_loop_file(studio.zumlet_dir, zumlet.id, reply.cart); !stored) {
            studio.notice = text::format("Download failed: {}", stored.error());
            return std::nullopt;
        }
    }
    if (reply.remix) {
        begin_remix(studio, std::move(reply), std::move(zumlet.id));
        studio.idea.kind = CreationKind::Zumlet;
        return std::nullopt;
    }
    studio.notice = text::format("\"{}\" is in your Zumlets", zumlet.title);
    return StudioExit{
        .kind = StudioExit::Kind::ShowLoop, .cart = std::make_unique<CartRecord>(std::move(zumlet)), .id = {}};
}

bool is_typing(const StudioState& studio) {
    return keyboard_field(studio.screen) || studio.screen == StudioScreen::PairThisHandheld;
}

std::optional<StudioExit> handle(StudioState& studio, reply::CartDownloaded reply, Synth&) {
    if (std::exchange(studio.sharing.after_download, false)) {
        share_download(studio, std::move(reply));
        return std::nullopt;
    }
    const bool typing = is_typing(studio);
    std::optional<CartRecord> zumlet = load_if_zumlet(reply);
    std::optional<StudioExit> exit =
        zumlet ? open_zumlet(studio, std::move(reply), std::move(*zumlet)) : open_game(studio, std::move(reply));
    if (exit && typing) { // the next letters would go into the game: it only joins its list
        exit->kind = zumlet ? StudioExit::Kind::OpenSaved : StudioExit::Kind::AddCart;
    }
    return exit;
}

} // namespace

std::optional<StudioExit> handle_reply(StudioState& studio, ServerReply reply, Synth& synth) {
    studio.status.clear();
    return std::visit(
        [&]<class Reply>(Reply&& message) -> std::optional<StudioExit> {
            if constexpr (std::is_same_v<Reply, reply::CartDownloaded>) {
                return handle(studio, std::move(message), synth);
            } else {
                handle(studio, std::move(message), synth);
                return std::nullopt;
            }
        },
        std::move(reply));
}

std::optional<StudioExit> poll_server(StudioState& studio, Synth& synth) {
    if (!studio.server_request.pending()) return std::nullopt;
    std::optional<ServerReply> reply = studio.server_request.poll();
    if (studio.server_request.pending()) return std::nullopt;
    studio.downloading = false;
    const bool pressed_twice = std::exchange(studio.code_entry.claimed, std::nullopt) == studio.code_entry.digits;
    if (pressed_twice) studio.code_entry.refused = false; // else it was corrected, and the new one follows
    return handle_reply(studio, reply ? std::move(*reply) : reply::Failed{"share request stopped"}, synth);
}

} // namespace studio
