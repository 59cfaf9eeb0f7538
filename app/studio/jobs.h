// The account's AI jobs. They are ordered on its other clients; this installation asks for the list every ten seconds,
// stores what is finished and claims it, and shows a plan that waits for the player's choice.
#pragma once

#include "app/net/server.h"
#include "app/studio/editor/choices.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct StudioState;
struct Synth;

// --- A big idea, offered in parts ---

struct PlanPart {
    std::string title;
    std::string ask;        // the request that makes it
    std::string size = "M"; // an "XL" part is never chosen beforehand
    float credits = 0.5F;
};

struct JobPlan {
    std::string why;
    std::vector<PlanPart> parts;
    std::optional<float> one_shot_credits; // the price of making it in one go
    bool too_big_for_one_go = false;
    float balance = 0;      // that the plan was made against
    float plan_credits = 0; // that the plan itself costs
    uint32_t checks_left = 0;
};

struct PlanChoice {
    uint32_t number = 0; // the part's place, from 1
    bool chosen = false;
};

struct BigIdea {
    std::string job_id;
    JobPlan plan;
};

using PlanCheckReply = std::string; // a notice

struct BigIdeaScreen {
    std::optional<BigIdea> offer;
    std::vector<PlanChoice> parts;
    uint32_t cursor = 0; // behind the parts stands the row that makes them
    ReplySlot<PlanCheckReply> check_request;
};

// --- The list ---

struct AiJob {
    std::string id;
    std::string status; // "queued", "running", "plan", "done", "failed", ...
    std::string prompt;
    std::string text;  // the finished cart
    std::string error; // of a failed job
    std::string note;
    std::optional<JobPlan> plan; // while the status is "plan"
};

struct JobsReply {
    std::vector<AiJob> jobs;
    std::optional<float> credits;
};

struct JobList {
    std::vector<AiJob> list; // those that are not finished
    float last_poll = 0;     // on the Studio's clock
    ReplySlot<JobsReply> request;
};

// --- A creation that this device asks for ---

// The creation's text, or a notice. This device makes none itself: the answer is always CREATE_ELSEWHERE.
using CreationReply = Result<std::string>;
constexpr std::string_view CREATE_ELSEWHERE = "Make games on Keplow (beta) Desktop, Web, or Android";

namespace studio {

// Once per frame, whether the Studio is shown or not. Also fetches the cloud drafts, once.
void poll_jobs(StudioState& studio);
void open_big_idea_plan(StudioState& studio, std::string job_id, JobPlan plan);
void start_creation(StudioState& studio, CreationKind kind, std::string prompt, Synth& synth);
// Sends the request and waits for it on the Working screen.
void request_creation(StudioState& studio, std::string title);

} // namespace studio

namespace server {

// Carries the bearer in any case, as the calls for jobs and the list of drafts do, and no other header.
HttpRequest account_request(const ShareIdentity& identity, ServerCall call);

// Drops the plan on the screen.
void cancel_plan(StudioState& studio);
// Tells the server that this device has stored the result.
void claim_job_result(const ShareIdentity& identity, std::string_view job_id);

JobsReply parse_jobs(const Result<HttpResponse>& response);
JobPlan parse_job_plan(const JsonValue& json);

} // namespace server
