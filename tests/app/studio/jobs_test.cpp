#include "app/studio/jobs.h"

#include "tests/app/studio/creator_fixture.h"

namespace {

constexpr std::string_view GAME = R"({"type":"game","title":"Castle Run"})";

struct Jobs : CreatorFixture {
    void receive(JobsReply reply) {
        studio.jobs.request.start(server::ready_reply(std::move(reply)));
        studio::poll_jobs(studio);
    }
    static AiJob job(std::string_view status, std::string_view text = "") {
        AiJob job;
        job.id = "j 1";
        job.status = status;
        job.text = text;
        return job;
    }
};

JobsReply parse(uint32_t status, std::string_view body) {
    return server::parse_jobs(HttpResponse{.status = status, .body = std::string(body)});
}

} // namespace

TEST(JobList, ReadsOnlyAGoodAnswer) {
    EXPECT_TRUE(server::parse_jobs(fail("no route")).jobs.empty());
    for (const auto& [status, body] : std::initializer_list<std::pair<uint32_t, std::string_view>>{
             {201, R"({"credits":3,"jobs":[{"id":"a"}]})"}, {200, "<html>"}, {200, R"({"credits":true,"jobs":{}})"}}) {
        const JobsReply reply = parse(status, body);
        EXPECT_TRUE(reply.jobs.empty()) << body;
        EXPECT_FALSE(reply.credits) << body;
    }
    const JobsReply reply = parse(200, R"({"credits":"12.5","jobs":[{"id":7,"STATUS":"done","text":"{}"},3]})");
    EXPECT_EQ(reply.credits, 12.5F);
    ASSERT_EQ(reply.jobs.size(), 2U);
    EXPECT_EQ(reply.jobs[0].id, "");
    EXPECT_EQ(reply.jobs[0].status, "done");
    EXPECT_FALSE(reply.jobs[0].plan);
}

TEST(JobList, ReadsPlans) {
    const JobsReply reply = parse(200, R"({"jobs":[{"status":"plan"},{"status":"plan","plan":{"why":"big",
        "balance":"3","one_shot_credits":4,"checks_left":-2,"too_big_for_one_go":"yes",
        "parts":[{"title":"A","ask":"a","size":""},{"size":"XL","credits":2}]}}]})");
    ASSERT_EQ(reply.jobs.size(), 2U);
    ASSERT_TRUE(reply.jobs[0].plan);
    EXPECT_FALSE(reply.jobs[0].plan->one_shot_credits);
    const JobPlan plan = reply.jobs[1].plan.value();
    EXPECT_EQ(plan.why, "big");
    EXPECT_EQ(plan.balance, 3);
    EXPECT_EQ(plan.one_shot_credits, 4);
    EXPECT_EQ(plan.checks_left, 0U);
    EXPECT_TRUE(plan.too_big_for_one_go);
    ASSERT_EQ(plan.parts.size(), 2U);
    EXPECT_EQ(plan.parts[0].size, "");
    EXPECT_EQ(plan.parts[0].credits, 0.5F);
    EXPECT_EQ(plan.parts[1].size, "XL");
}

TEST_F(Jobs, AreAskedForEveryTenSeconds) {
    studio.clock = 10;
    studio::poll_jobs(studio);
    EXPECT_FALSE(studio.jobs.request.pending());
    studio.clock = 11;
    studio.work.request.start(server::ready_reply(CreationReply("")));
    studio::poll_jobs(studio);
    studio.work.request.clear();
    studio.clock = 21;
    studio::poll_jobs(studio);
    EXPECT_FALSE(studio.jobs.request.pending()); // ten seconds after the creation, too
    studio.clock = 21.5F;
    studio.identity.secret.clear();
    studio::poll_jobs(studio);
    EXPECT_TRUE(studio.jobs.request.pending());
    const HttpRequest request = sent(1)[0];
    EXPECT_EQ(request.url, "https://share.example/v1/ai/jobs");
    EXPECT_EQ(request.headers, (std::vector<HttpHeader>{{"Authorization", "Bearer "}}));
}

TEST_F(Jobs, AreNotAskedForWhereNothingIsMade) {
    studio.clock = 100;
    studio.drafts.fetched = false;
    studio.platform = PlatformKind::Handheld;
    studio::poll_jobs(studio);
    studio.platform = PlatformKind::Desktop;
    studio.identity.email.clear();
    studio::poll_jobs(studio);
    EXPECT_FALSE(studio.jobs.request.pending() || studio.drafts.request.pending());
}

TEST_F(Jobs, StoreAFinishedGameOnceAndClaimIt) {
    receive({.jobs = {job("done", GAME)}, .credits = 7.5F});
    EXPECT_EQ(studio.notice, "Ready: \"Castle Run\" is in Your Games");
    EXPECT_EQ(studio.ai_config.credits, 7.5F);
    EXPECT_EQ(content("ai-castle-run.json"), GAME);
    const HttpRequest claim = sent(1)[0];
    EXPECT_EQ(claim.method, "POST");
    EXPECT_EQ(claim.url, "https://share.example/v1/ai/jobs/j%201/claim");
    EXPECT_EQ(claim.body, "{}");

    // The claim got lost, and the game went to the cloud; and a second one has come as a draft already.
    put("ai-castle-run.json", R"({"type":"game","title":"Castle Run","cloud_id":"c","unsynced":true})");
    put("cloud-d.json", R"({"title":"Draft","cloud_id":"d"})");
    studio.notice.clear();
    receive({.jobs = {job("done", GAME), job("done", R"({"title":"Other","cloud_id":"d"})")}, .credits = {}});
    EXPECT_EQ(cart_count(), 2U);
    EXPECT_EQ(studio.notice, "");
    EXPECT_EQ(studio.ai_config.credits, 7.5F);
    sent(3);
}

TEST_F(Jobs, StayOnTheServerUntilTheyAreStored) {
    receive({.jobs = {job("done", R"({"type":" Theme "})")}, .credits = {}});
    EXPECT_EQ(studio.notice, "");
    receive({.jobs = {job("done", R"({"type":"song"})")}, .credits = {}});
    EXPECT_TRUE(studio.notice.starts_with("Couldn't save a finished game: expected a game")) << studio.notice;
    EXPECT_EQ(cart_count(), 0U);

    studio.screen = StudioScreen::Failed;
    studio.notice = "why";
    AiJob failed = job("failed");
    failed.error = "too hard";
    receive({.jobs = {failed, job("Done", GAME), job("queued")}, .credits = {}});
    EXPECT_EQ(studio.notice, "why");
    EXPECT_EQ(studio.jobs.list.size(), 2U);
    EXPECT_TRUE(sent(1)[0].url.ends_with("/claim")); // the failed one
}

TEST_F(Jobs, OfferAPlanOnHome) {
    AiJob offer = job("plan");
    offer.plan = JobPlan{.why = "",
                         .parts = {{.title = "", .ask = "", .credits = 1.5F},
                                   {.title = "", .ask = "", .credits = 1},
                                   {.title = "", .ask = "", .credits = 0.5F},
                                   {.title = "", .ask = "", .credits = 0.6F}},
                         .one_shot_credits = {},
                         .balance = 3,
                         .plan_credits = 1};
    studio.screen = StudioScreen::Account;
    receive({.jobs = {offer}, .credits = {}});
    EXPECT_EQ(studio.notice, "A game plan is waiting for you on Studio home");
    EXPECT_FALSE(studio.big_idea.offer);

    studio.screen = StudioScreen::Home;
    receive({.jobs = {offer}, .credits = {}});
    EXPECT_EQ(studio.screen, StudioScreen::BigIdea);
    EXPECT_EQ(studio.ai_config.credits, 3);
    std::string chosen;
    for (const PlanChoice& part : studio.big_idea.parts) chosen += part.chosen ? 'x' : '-';
    EXPECT_EQ(chosen, "x-x-");
    EXPECT_EQ(studio.big_idea.parts.back().number, 4U);
    receive({.jobs = {offer}, .credits = {}});
    EXPECT_EQ(studio.jobs.list.size(), 1U);

    offer.plan->parts[0].size = "XL"; // leaves the whole budget to the others
    studio::open_big_idea_plan(studio, "j 1", *offer.plan);
    EXPECT_FALSE(studio.big_idea.parts[0].chosen);
    EXPECT_TRUE(studio.big_idea.parts[1].chosen && studio.big_idea.parts[2].chosen);

    server::cancel_plan(studio);
    EXPECT_EQ(studio.notice, "Plan dropped. Nothing was charged");
    EXPECT_EQ(studio.screen, StudioScreen::Home);
    const HttpRequest request = sent(1)[0];
    EXPECT_EQ(request.url, "https://share.example/v1/ai/jobs/j%201/plan");
    EXPECT_EQ(request.body, R"({"action":"cancel"})");
    EXPECT_EQ(request.headers,
              (std::vector<HttpHeader>{{"Authorization", "Bearer s3"}, {"Content-Type", "application/json"}}));
}

TEST_F(Jobs, AreMadeElsewhere) {
    studio.ai_config.credits = 5;
    studio.idea.change_target = CreationEntry{"Mine", "", R"({"trace_id":"t_12345678"})", "mine"};
    studio::start_creation(studio, CreationKind::Game, "More coins", synth);
    EXPECT_EQ(studio.screen, StudioScreen::Working);
    EXPECT_EQ(studio.work.title, "More coins");
    EXPECT_EQ(studio.idea.trace_id, "t_12345678");
    const std::optional<CreationReply> reply = studio.work.request.poll();
    ASSERT_TRUE(reply && !*reply);
    EXPECT_EQ(reply->error(), CREATE_ELSEWHERE);

    studio.idea.is_remix = true;
    studio::start_creation(studio, CreationKind::Game, "More coins", synth);
    EXPECT_EQ(studio.idea.trace_id.size(), 22U);

    studio.platform = PlatformKind::Handheld;
    studio.work.request.clear();
    studio::start_creation(studio, CreationKind::Game, "", synth);
    EXPECT_EQ(studio.notice, "Create games on Keplow (beta) Desktop, Web, or Android");
    EXPECT_FALSE(studio.work.request.pending());
}
