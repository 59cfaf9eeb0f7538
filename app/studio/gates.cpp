// What a request needs before it may start, and the ways to the screens where the player gets it.
#include "app/studio/actions.h"

#include "app/menus/menu_sounds.h"
#include "app/share/site.h"
#include "app/studio/account.h"
#include "app/studio/tones.h"
#include "engine/base/text.h"

#include <algorithm>

namespace studio {

bool refuse(StudioState& studio, Synth& synth, std::string reason) {
    studio.notice = std::move(reason);
    menu_sounds::play(synth, REFUSAL_TONE);
    return false;
}

uint32_t active_jobs(const StudioState& studio) {
    const auto is_active = [](const AiJob& job) { return job.status == "queued" || job.status == "running"; };
    const auto jobs = static_cast<uint32_t>(std::ranges::count_if(studio.jobs.list, is_active));
    return jobs + (studio.work.request.pending() ? 1 : 0);
}

bool refuse_if_cooking(StudioState& studio, Synth& synth) {
    if (active_jobs(studio) == 0 && !studio.work.theme_request.pending()) return false;
    refuse(studio, synth, "Something is already cooking in your oven");
    return true;
}

bool ensure_can_create(StudioState& studio, Synth& synth) {
    constexpr float LOWEST_PRICE = 0.5F; // credits
    if (!studio.identity.has_server()) {
        studio.selection = 0;
        studio.screen = StudioScreen::Account;
        return refuse(studio, synth, "Cloud server not configured");
    }
    if (!studio.identity.linked()) {
        open_sign_up(studio);
        return refuse(studio, synth, "Sign up (free credits) or sign in to create");
    }
    if (studio.ai_config.credits >= LOWEST_PRICE) return true;
    if (studio.creation_enabled()) open_credit_shop(studio);
    return refuse(studio, synth, "Out of credits · Pick a pack to keep making");
}

bool request_busy(StudioState& studio) {
    if (!studio.server_request.pending()) return false;
    studio.notice = server::BUSY;
    return true;
}

namespace {

void open_code_entry(StudioState& studio, std::string notice) {
    studio.code_entry.digits.fill(0);
    studio.code_entry.cursor = 0;
    studio.code_entry.refused = false;
    studio.code_entry.to_reviews = studio.screen == StudioScreen::GameReviews;
    studio.screen = StudioScreen::PairThisHandheld;
    studio.notice = std::move(notice);
}

} // namespace

bool require_account(StudioState& studio, std::string_view action) {
    if (studio.identity.linked()) return false;
    if (studio.creation_enabled()) {
        studio.notice = text::format("Sign in (Account) to {}", action);
    } else {
        open_code_entry(studio, text::format("Pair this handheld to {}", action));
    }
    return true;
}

// --- Ways to other screens ---

void open_credit_shop(StudioState& studio) {
    if (!studio.creation_enabled()) {
        studio.notice = text::format("Buy credits at {} on a phone or computer", SITE_HOST);
        return;
    }
    if (studio.screen != StudioScreen::CreditShop) studio.return_screen = studio.screen;
    studio.notice.clear();
    studio.screen = StudioScreen::CreditShop;
    server::refresh_account(studio);
}

void open_sign_up(StudioState& studio) {
    studio.form.sign_up = true;
    studio.selection = 1;
    studio.screen = StudioScreen::SignIn;
    studio.notice = "Sign up for free credits · ◂ ▸ on Mode to sign in instead";
}

void pair_to_rate(StudioState& studio) { open_code_entry(studio, "Pair this handheld to rate games"); }

} // namespace studio
