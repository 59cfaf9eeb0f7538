#include "app/studio/jobs.h"

#include "app/menus/loading_screen.h"
#include "app/studio/actions.h"
#include "app/studio/json_text.h"
#include "app/studio/state.h"
#include "app/studio/store.h"
#include "app/studio/tones.h"
#include "engine/cart/read/load.h"
#include "engine/record/fields.h"
#include "engine/ui/text_fit.h"

#include <algorithm>

namespace server {

// --- Calls ---

HttpRequest account_request(const ShareIdentity& identity, ServerCall call) {
    return {.method = std::string(call.method),
            .url = identity.server + call.path,
            .headers = {{"Authorization", "Bearer " + identity.secret}},
            .body = std::move(call.body),
            .max_time = call.max_time};
}

namespace {

Receiver<JobsReply> fetch_jobs(const ShareIdentity& identity) {
    auto [sender, receiver] = make_channel<JobsReply>();
    run_in_background(
        account_request(identity, {.path = "/v1/ai/jobs"}),
        [sender = std::move(sender)](const Result<HttpResponse>& response) { sender.send(parse_jobs(response)); });
    return std::move(receiver);
}

std::string job_path(std::string_view job_id, std::string_view action) {
    return text::format("/v1/ai/jobs/{}/{}", url::encode_part(job_id), action);
}

} // namespace

void claim_job_result(const ShareIdentity& identity, std::string_view job_id) {
    run_call(account_request(
        identity, {.method = "POST", .path = job_path(job_id, "claim"), .body = "{}", .max_time = 20}));
}

void cancel_plan(StudioState& studio) {
    const std::optional<BigIdea> dropped = std::exchange(studio.big_idea.offer, std::nullopt);
    if (dropped && studio.identity.has_server()) {
        HttpRequest request = account_request(studio.identity, {.method = "POST",
                                                                .path = job_path(dropped->job_id, "plan"),
                                                                .body = R"({"action":"cancel"})",
                                                                .max_time = 60});
        request.headers.push_back({"Content-Type", "application/json"});
        run_call(std::move(request));
    }
    studio.selection = 0;
    studio.screen = StudioScreen::Home;
    studio.notice = "Plan dropped. Nothing was charged";
}

// --- The list ---

namespace {

std::optional<float> optional_f32(const JsonValue& value) {
    const std::optional<double> number = json::lenient_f64(value);
    if (!number) return std::nullopt;
    return static_cast<float>(*number);
}

std::string text_of(const JsonValue& value, std::string_view key) { return std::string(json::get(value, key).text()); }

PlanPart parse_part(const JsonValue& json) {
    PlanPart part{.title = text_of(json, "title"), .ask = text_of(json, "ask")};
    if (const JsonValue& size = json::get(json, "size"); size.is_string()) part.size = size.text();
    part.credits = number_of<float>(json, "credits", part.credits);
    return part;
}

AiJob parse_job(const JsonValue& json) {
    AiJob job{.id = text_of(json, "id"),
              .status = text_of(json, "status"),
              .prompt = text_of(json, "prompt"),
              .text = text_of(json, "text"),
              .error = text_of(json, "error"),
              .note = text_of(json, "note"),
              .plan = std::nullopt};
    if (job.status == "plan") job.plan = parse_job_plan(json::get(json, "plan"));
    return job;
}

} // namespace

JobPlan parse_job_plan(const JsonValue& json) {
    JobPlan plan{.why = text_of(json, "why"),
                 .parts = {},
                 .one_shot_credits = optional_f32(json::get(json, "one_shot_credits")),
                 .too_big_for_one_go = json::is_true(json::get(json, "too_big_for_one_go")),
                 .balance = number_of<float>(json, "balance"),
                 .plan_credits = number_of<float>(json, "plan_credits"),
                 .checks_left = number_of<uint32_t>(json, "checks_left")};
    for (const JsonValue& part : json::get(json, "parts").items()) plan.parts.push_back(parse_part(part));
    return plan;
}

JobsReply parse_jobs(const Result<HttpResponse>& response) {
    if (!response || response->status != 200) return {};
    const Result<JsonValue> json = json::parse(response->body);
    if (!json) return {};
    JobsReply reply{.jobs = {}, .credits = optional_f32(json::get(*json, "credits"))};
    for (const JsonValue& job : json::get(*json, "jobs").items()) reply.jobs.push_back(parse_job(job));
    return reply;
}

} // namespace server

namespace studio {

namespace {

constexpr float POLL_INTERVAL = 10; // seconds

// --- What becomes of a job ---

// It came as a cloud draft, or it was stored before and the claim got lost.
bool is_on_device(StudioState& studio, const std::string& json) {
    scan_creations(studio);
    const std::string plain = json_text::without_cloud_keys(json);
    const std::optional<std::string> cloud_id = json_text::cloud_id(json);
    return std::ranges::any_of(studio.creations, [&](const CreationEntry& entry) {
        if (cloud_id && json_text::cloud_id(entry.json) == cloud_id) return true;
        return json_text::without_cloud_keys(entry.json) == plain;
    });
}

bool is_theme(std::string_view json) {
    const Result<JsonValue> cart = json::parse(json);
    return cart && cart::keyword(json::get(*cart, "type")) == "theme";
}

// A job that could not be stored is not claimed, so that the next list has it again.
void take_finished(StudioState& studio, const AiJob& job) {
    if (is_theme(job.text)) return; // for the client that ordered it
    if (!is_on_device(studio, job.text)) {
        const bool is_zumlet = !studio.zumlet_dir.empty() && cart::load_zumlet(job.text);
        const Result<SavedCreation> saved = is_zumlet ? save_finished_loop(studio.zumlet_dir, job.text)
                                                      : save_finished_cart(studio.carts_dir, job.text);
        if (!saved) {
            studio.notice =
                text::format("Couldn't save a finished game: {}", text::ellipsize(saved.error(), 50));
            return;
        }
        studio.notice = text::format("Ready: \"{}\" is in {}", text::ellipsize(saved->title, 22),
                                     is_zumlet ? "Zumlets" : "Your Games");
        if (studio.screen == StudioScreen::Creations) scan_creations(studio);
    }
    server::claim_job_result(studio.identity, job.id);
}

void take_failed(StudioState& studio, const AiJob& job) {
    if (studio.screen != StudioScreen::Failed) studio.notice = text::ellipsize(job.error, 180);
    server::claim_job_result(studio.identity, job.id);
}

void take_plan(StudioState& studio, AiJob job) {
    if (studio.big_idea.offer && studio.big_idea.offer->job_id == job.id) {
        studio.jobs.list.push_back(std::move(job));
    } else if (studio.screen == StudioScreen::Home) {
        open_big_idea_plan(studio, std::move(job.id), std::move(job.plan).value_or(JobPlan()));
    } else {
        studio.notice = "A game plan is waiting for you on Studio home";
    }
}

void take_jobs(StudioState& studio, JobsReply reply) {
    if (reply.credits) studio.ai_config.credits = *reply.credits;
    studio.jobs.list.clear();
    for (AiJob& job : reply.jobs) {
        if (job.status == "done") {
            take_finished(studio, job);
        } else if (job.status == "failed") {
            take_failed(studio, job);
        } else if (job.status == "plan") {
            take_plan(studio, std::move(job));
        } else {
            studio.jobs.list.push_back(std::move(job));
        }
    }
}

void poll_drafts(StudioState& studio) {
    if (const std::optional<DraftsReply> drafts = studio.drafts.request.poll()) receive_drafts(studio, *drafts);
    if (studio.drafts.request.pending() || studio.work.request.pending() || studio.drafts.fetched) return;
    if (studio.drafts.upload) return; // the list might still have the text from before it
    if (syncs_creations(studio)) studio.drafts.request.start(server::fetch_drafts(studio.identity));
}

} // namespace

void poll_jobs(StudioState& studio) {
    JobList& jobs = studio.jobs;
    if (jobs.request.pending()) {
        if (std::optional<JobsReply> reply = jobs.request.poll()) take_jobs(studio, std::move(*reply));
        return;
    }
    if (studio.work.request.pending()) jobs.last_poll = studio.clock;
    poll_drafts(studio);
    if (studio.clock - jobs.last_poll > POLL_INTERVAL && syncs_creations(studio)) {
        jobs.last_poll = studio.clock;
        jobs.request.start(server::fetch_jobs(studio.identity));
    }
}

// --- A plan on the screen ---

namespace {

// The first part is chosen whatever it costs, each later one while the credits last.
std::vector<PlanChoice> choose_parts(const JobPlan& plan) {
    std::vector<PlanChoice> choices;
    float budget = plan.balance - plan.plan_credits;
    for (const PlanPart& part : plan.parts) {
        const bool chosen = part.size != "XL" && (choices.empty() || part.credits <= budget);
        if (chosen) budget -= part.credits;
        choices.push_back({.number = static_cast<uint32_t>(choices.size() + 1), .chosen = chosen});
    }
    return choices;
}

} // namespace

void open_big_idea_plan(StudioState& studio, std::string job_id, JobPlan plan) {
    studio.big_idea.parts = choose_parts(plan);
    studio.big_idea.cursor = 0;
    studio.ai_config.credits = plan.balance;
    studio.big_idea.offer = BigIdea{std::move(job_id), std::move(plan)};
    studio.big_idea.check_request.clear();
    studio.notice.clear();
    studio.screen = StudioScreen::BigIdea;
}

// --- A creation that this device asks for ---

namespace {

// A change of the player's own game goes on under the game's trace.
std::string choose_trace_id(const CreationIdea& idea) {
    constexpr size_t SHORTEST = 8;
    if (idea.change_target && !idea.is_remix && !json_text::has_share_id(idea.change_target->json)) {
        const Result<JsonValue> cart = json::parse(idea.change_target->json);
        const std::string_view trace = cart ? json::get(*cart, "trace_id").text() : "";
        if (trace.size() >= SHORTEST) return std::string(trace);
    }
    return "t_" + random_token(20);
}

} // namespace

void start_creation(StudioState& studio, CreationKind kind, std::string prompt, Synth& synth) {
    if (!studio.creation_enabled()) {
        studio.notice = "Create games on Keplow (beta) Desktop, Web, or Android";
        return;
    }
    if (refuse_if_cooking(studio, synth) || !ensure_can_create(studio, synth)) return;
    studio.idea.kind = kind;
    studio.idea.text = std::move(prompt);
    studio.idea.trace_id = choose_trace_id(studio.idea);
    request_creation(studio, studio.idea.text);
    menu_sounds::play(synth, menu_sounds::CONFIRM);
}

void request_creation(StudioState& studio, std::string title) {
    studio.work.title = std::move(title);
    studio.work.waiting_time = 0;
    studio.logo_variant = logo::next_variant();
    studio.work.request.start(server::ready_reply<CreationReply>(std::unexpected(std::string(CREATE_ELSEWHERE))));
    studio.screen = StudioScreen::Working;
}

} // namespace studio
