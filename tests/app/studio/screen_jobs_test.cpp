#include "app/studio/actions.h"

#include "app/studio/update.h"
#include "engine/theme/pack/theme_cart.h"
#include "engine/ui/colours.h"
#include "tests/app/studio/creator_fixture.h"
#include "tests/ui/shown.h"

namespace {

struct StudioJobs : CreatorFixture {
    ui::ThemeScope theme;

    // A plan of parts of two credits each, none of them chosen. It costs half a credit itself.
    void plan(size_t count) {
        studio.screen = StudioScreen::BigIdea;
        studio.big_idea.parts.clear();
        BigIdea& idea = studio.big_idea.offer.emplace();
        idea.plan.plan_credits = 0.5F;
        for (size_t i = 1; i <= count; ++i) {
            idea.plan.parts.push_back(
                {.title = text::format("Part {}", i), .ask = text::format("Make {}", i), .credits = 2});
            studio.big_idea.parts.push_back({.number = static_cast<uint32_t>(i), .chosen = false});
        }
    }
    void press(Button button) {
        Buttons buttons;
        buttons.held.*button = true;
        studio::input_big_idea(studio, {buttons, synth, 0});
    }
    std::string part_order() const {
        std::string order;
        for (const PlanChoice& choice : studio.big_idea.parts) text::append(order, "{} ", choice.number);
        return order;
    }
};

} // namespace

TEST_F(StudioJobs, CreatingNeedsAServerAnAccountAndCredits) {
    struct Case {
        std::string_view server, email;
        float credits;
        PlatformKind platform;
        std::string_view notice; // empty: allowed
        StudioScreen screen;
    };
    using enum StudioScreen;
    constexpr auto DESKTOP = PlatformKind::Desktop, HANDHELD = PlatformKind::Handheld;
    constexpr std::string_view BROKE = "Out of credits · Pick a pack to keep making";
    const std::initializer_list<Case> cases = {
        {"", "a@b.c", 5, DESKTOP, "Cloud server not configured", Account},
        {"ftp://x", "", 5, DESKTOP, "Cloud server not configured", Account},
        {"http://", "", 5, DESKTOP, "Sign up (free credits) or sign in to create", SignIn},
        {"http://", "a@b.c", 0.5F, DESKTOP, "", Creations},
        {"http://", "a@b.c", 0.49F, DESKTOP, BROKE, CreditShop},
        {"http://", "a@b.c", 0.49F, HANDHELD, BROKE, Creations},
    };
    for (const Case& c : cases) {
        studio.identity.server = c.server;
        studio.identity.email = c.email;
        studio.ai_config.credits = c.credits;
        studio.platform = c.platform;
        studio.screen = Creations;
        studio.notice.clear();
        synth.tones.clear();
        EXPECT_EQ(studio::ensure_can_create(studio, synth), c.notice.empty()) << c.notice;
        EXPECT_EQ(studio.notice, c.notice);
        EXPECT_EQ(studio.screen, c.screen) << c.notice;
        EXPECT_EQ(synth.tones.size(), c.notice.empty() ? 0U : 1U) << c.notice;
    }
    EXPECT_EQ(studio.return_screen, Creations);
}

TEST_F(StudioJobs, OnlyOneThingCooksAtATime) {
    for (const std::string_view status : {"plan", "Queued", "done"}) studio.jobs.list.emplace_back().status = status;
    EXPECT_FALSE(studio::refuse_if_cooking(studio, synth));
    studio.work.theme_request.start(make_channel<Result<PaintedTheme>>().second);
    EXPECT_TRUE(studio::refuse_if_cooking(studio, synth));
    studio.work.theme_request.clear();
    studio.jobs.list.emplace_back().status = "queued";
    EXPECT_TRUE(studio::refuse_if_cooking(studio, synth));
}

TEST_F(StudioJobs, ChosenPartsMustBeAffordable) {
    plan(3);
    studio.big_idea.offer->plan.parts[2].size = "XL";
    studio::make_big_idea_parts(studio, synth);
    EXPECT_EQ(studio.notice, "Pick at least one part (A)");

    studio.ai_config.credits = 2.4F;
    studio.big_idea.parts[1].chosen = studio.big_idea.parts[2].chosen = true;
    studio::make_big_idea_parts(studio, synth); // the size comes before the price
    EXPECT_EQ(studio.notice, "A chosen part is too big for one go: rework it (X)");
    studio.big_idea.parts[2].number = 9; // names no part
    studio.notice.clear();
    studio::make_big_idea_parts(studio, synth);
    EXPECT_EQ(studio.notice, "A chosen part is too big for one go: rework it (X)");

    studio.big_idea.parts[2].chosen = false;
    studio::make_big_idea_parts(studio, synth);
    EXPECT_EQ(studio.notice, "These parts need about 2.5 credits and you have 2.4. Pick fewer or top up");
    EXPECT_EQ(studio.screen, StudioScreen::BigIdea);

    studio.ai_config.credits = 2.5F;
    studio::make_big_idea_parts(studio, synth);
    EXPECT_EQ(studio.screen, StudioScreen::Working);
    EXPECT_EQ(studio.work.title, "Part 2");
    EXPECT_FALSE(studio.big_idea.offer);
    EXPECT_EQ(studio.work.request.poll().value().error(), CREATE_ELSEWHERE);

    plan(3);
    studio.ai_config.credits = 5;
    studio.big_idea.parts[0].chosen = studio.big_idea.parts[2].chosen = true;
    studio::make_big_idea_parts(studio, synth);
    EXPECT_EQ(studio.work.title, "2 parts, starting with: Part 1");
}

TEST_F(StudioJobs, PartsChangePlaces) {
    plan(3);
    press(&HeldButtons::left);
    EXPECT_EQ(part_order(), "1 2 3 ");
    press(&HeldButtons::right);
    EXPECT_EQ(part_order(), "2 1 3 ");
    press(&HeldButtons::a);
    EXPECT_TRUE(studio.big_idea.parts[1].chosen);
    press(&HeldButtons::x);
    EXPECT_EQ(studio.keyboard.edit_text, "Make 1");
    EXPECT_EQ(studio.screen, keyboard_screen(TextField::ReworkPart));

    press(&HeldButtons::down);
    press(&HeldButtons::right);
    EXPECT_EQ(part_order(), "2 1 3 ");
    press(&HeldButtons::down);
    for (const Button button : {&HeldButtons::left, &HeldButtons::right, &HeldButtons::x}) press(button);
    EXPECT_EQ(part_order(), "2 1 3 ");
    EXPECT_EQ(studio.big_idea.cursor, 3U);

    studio.big_idea.check_request.start(make_channel<PlanCheckReply>().second);
    press(&HeldButtons::up);
    EXPECT_EQ(studio.big_idea.cursor, 3U);
}

TEST_F(StudioJobs, APlanWithoutPartsHasOnlyTheLastRow) {
    plan(0);
    for (const Button button : {&HeldButtons::up, &HeldButtons::left, &HeldButtons::right, &HeldButtons::a}) {
        press(button);
        EXPECT_EQ(studio.big_idea.cursor, 0U);
    }
    EXPECT_EQ(studio.notice, "Pick at least one part (A)");
}

TEST_F(StudioJobs, ALongPlanScrolls) {
    plan(8);
    for (const uint32_t cursor : {7U, 8U}) {
        studio.big_idea.cursor = cursor;
        Canvas canvas;
        studio.draw(canvas);
        EXPECT_TRUE(shows(canvas, 27, 61, "[ ] 3. Part 3", ui::INK));
        EXPECT_TRUE(shows(canvas, 27, 136, "[ ] 8. Part 8", cursor == 7 ? ui::WHITE : ui::INK));
    }
}
