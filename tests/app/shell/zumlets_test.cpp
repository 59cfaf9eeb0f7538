#include "tests/app/shell/app_fixture.h"

#include "app/carts/carts.h"
#include "app/share/post.h"
#include "engine/cart/read/load.h"
#include "engine/render/render_context.h"
#include "engine/scene/scene.h"
#include "engine/ui/draw.h"
#include "tests/ui/shown.h"

#include <chrono>
#include <thread>

namespace {

// A host that takes files and reports when it is told to.
struct FakeHost : HostHooks {
    std::string shared;
    std::optional<Result<std::string>> report;

    bool share_file(const std::filesystem::path&, std::string_view name, std::string_view type) override {
        shared = text::format("{} {}", name, type);
        return true;
    }
    bool share_text(std::string_view, std::string_view text) override {
        shared = text;
        return true;
    }
    std::optional<Result<std::string>> poll_share() override { return std::exchange(report, std::nullopt); }
};

struct Zumlets : AppFixture {
    ZumletViewer& viewer = app.viewer;

    Zumlets() {
        viewer.folder = folder;
        file::fs::create_directories(folder);
    }

    static std::string loop_text(std::string_view title) {
        return text::format(R"({{"title": "{}", "scene": {{"script": "function draw() end"}}}})", title);
    }
    void add_loop(std::string_view id) {
        CartRecord record = *cart::load_zumlet(loop_text("Pond"));
        record.id = id;
        viewer.add_or_replace(std::move(record));
    }
    // An export that ended like this.
    void finish(std::optional<ExportResult> result) {
        auto [sender, receiver] = make_channel<ExportResult>();
        if (result) sender.send(std::move(*result));
        viewer.job = std::move(receiver);
    }
    void await_export() {
        for (int i = 0; i < 1000 && viewer.job; ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
            wait();
        }
    }
};

TEST_F(Zumlets, LoadsItsOwnLoopsAndStoredOnes) {
    ASSERT_TRUE(file::write(folder / "b.json", loop_text("Later")));
    ASSERT_TRUE(file::write(folder / "a.json", loop_text("Sooner")));
    ASSERT_TRUE(file::write(folder / "broken.json", "{"));
    ASSERT_TRUE(file::write(folder / "later.json", loop_text("Later")));
    ASSERT_TRUE(file::write(folder / "notes.txt", loop_text("Notes")));
    ASSERT_TRUE(file::write(folder / "shared-abc.json", loop_text("Downloaded")));
    const std::string again = text::format("shared-{}.json", app::BUILTIN_LOOP_CODES[1].code);
    ASSERT_TRUE(file::write(folder / again, loop_text("Rain again")));
    viewer.selected = 99;
    testing::internal::CaptureStderr();
    viewer.load_loops();
    const std::string log = testing::internal::GetCapturedStderr();
    EXPECT_TRUE(log.contains("later.json replaces another with the id ai-later")) << log;
    EXPECT_FALSE(log.contains(again));

    std::vector<std::string> ids;
    for (const CartRecord& loop : viewer.loops) ids.push_back(loop.id);
    std::vector<std::string> expected;
    for (const app::LoopCode& loop : app::BUILTIN_LOOP_CODES) expected.emplace_back(loop.id);
    expected.insert(expected.end(), {"ai-sooner", "ai-later", "shared-abc"});
    EXPECT_EQ(ids, expected);
    EXPECT_EQ(viewer.loops[1].title, "Rain again") << "a downloaded copy takes the place of the program's own";
    EXPECT_EQ(viewer.selected, 6);
    viewer.select_by_id(again.substr(0, again.size() - 5));
    EXPECT_EQ(viewer.selected, 1);
}

TEST_F(Zumlets, SayWhyASceneCannotBeSeenAndSaveNoPictureOfIt) {
    viewer.add_or_replace(*cart::load_zumlet(R"({"title": "Torn", "scene": {"script": "function draw( end"}})"));
    viewer.selected = 0;
    viewer.load_selected(app.ctx);
    EXPECT_TRUE(viewer.status.starts_with("Scene error: ")) << viewer.status;
    viewer.status.clear();
    EXPECT_FALSE(zumlet::start_export(viewer, ExportKind::Picture));
    EXPECT_FALSE(viewer.job);
    EXPECT_TRUE(viewer.status.starts_with("Scene error: "));
}

TEST_F(Zumlets, SayWhatIsWrongInAFrameAndSaveNoPictureOfIt) {
    constexpr std::string_view TORN = R"({"title": "Torn", "scene": {"script": "function draw() bal(1) end"}})";
    viewer.add_or_replace(*cart::load_zumlet(TORN));
    app::enter_zumlets(app);
    app::draw_zumlets(app);
    wait();
    EXPECT_TRUE(viewer.status.starts_with("Scene error: ")) << viewer.status;
    press(&HeldButtons::a);
    EXPECT_FALSE(viewer.job);
}

TEST_F(Zumlets, AnExportGetsTheRoomOfTheGameBehindTheMenu) {
    add_loop("one");
    app::show_current_game(app);
    app::enter_zumlets(app);
    EXPECT_TRUE(app.shown_game);
    auto [sender, receiver] = make_channel<ExportResult>();
    viewer.job = std::move(receiver);
    wait();
    EXPECT_FALSE(app.shown_game);
    press(&HeldButtons::b);
    EXPECT_EQ(app.shown_game, app.games[app.current].get());
}

TEST_F(Zumlets, ALongTitleLeavesRoomForTheArrows) {
    add_loop("a");
    app::enter_zumlets(app);
    viewer.loops[viewer.selected].title = std::string(60, 'H');
    app::draw_zumlets(app);
    const std::string line = text::format("<  ZUMLET 1/{} · {}..  >", viewer.loops.size(), std::string(31, 'H'));
    EXPECT_TRUE(shows(app.ctx.frame_colour, ui::centred(0, FRAME_WIDTH, line) + 1, 12, line, ui::INK));
}

TEST_F(Zumlets, ALongMessageStaysInItsPanel) {
    add_loop("a");
    app::enter_zumlets(app);
    const auto beside_the_text = [&](std::string_view status) {
        viewer.status = status;
        app::draw_zumlets(app);
        std::vector<uint32_t> pixels;
        for (int x = 347; x < FRAME_WIDTH; ++x) pixels.push_back(app.ctx.frame_colour.at(x, 243));
        return pixels;
    };
    EXPECT_EQ(beside_the_text("Saved " + std::string(60, 'H')), beside_the_text("Saved"));
}

TEST_F(Zumlets, BuiltInScenesDraw) {
    RenderContext context(0, 1.3F, -0.12F);
    for (const std::string_view text : carts::ZUMLETS) {
        CartGame game(*cart::load_zumlet(text));
        game.reset(context);
        for (int step = 0; step < 4; ++step) {
            game.advance_and_render(context, game.record.loop_secs / 4);
            game.render(context);
            ASSERT_TRUE(game.scene) << game.title();
            EXPECT_EQ(game.scene->last_error, std::nullopt) << game.title();
        }
    }
}

TEST_F(Zumlets, KnowsPlayLinks) {
    const app::LoopCode& own = app::BUILTIN_LOOP_CODES[0];
    EXPECT_EQ(zumlet::play_link(own.id), share_post::play_link(own.code));
    EXPECT_EQ(zumlet::play_link(text::format("shared-{}", own.code)), share_post::play_link(own.code));
    EXPECT_EQ(zumlet::play_link("shared-x"), share_post::play_link("x"));
    EXPECT_EQ(zumlet::play_link("shared-"), std::nullopt);
    EXPECT_EQ(zumlet::play_link("ai-pond"), std::nullopt);
}

TEST_F(Zumlets, StepsThroughTheLoops) {
    for (const std::string_view id : {"one", "two", "three"}) add_loop(id);
    app::enter_zumlets(app);
    press(&HeldButtons::left);
    EXPECT_EQ(viewer.selected, 2);
    wait();
    Buttons both;
    both.held.right = both.held.a = true;
    app.step(both, 0.016F);
    EXPECT_EQ(viewer.selected, 0);
    EXPECT_FALSE(viewer.job) << "stepping comes before exports";
    press(&HeldButtons::start);
    EXPECT_EQ(viewer.status, "") << "there is no link to share";

    const int resets = game(0).resets;
    press(&HeldButtons::b);
    EXPECT_EQ(app.mode, AppMode::Home);
    EXPECT_EQ(game(0).resets, resets + 1);
    EXPECT_FALSE(viewer.game) << "it would hold its world's memory";
}

TEST_F(Zumlets, ChoosesTheTag) {
    add_loop("one");
    app::enter_zumlets(app);
    press(&HeldButtons::select);
    EXPECT_TRUE(viewer.status.starts_with("Tag: "));
    press(&HeldButtons::select);
    EXPECT_EQ(viewer.status, "No tag: saved loops carry no tag");
    wait(5);
    EXPECT_EQ(viewer.status, "");
}

TEST_F(Zumlets, ExportsAgainAndAgain) {
    add_loop("one");
    app::enter_zumlets(app);
    struct Case {
        Button button;
        std::string_view rendering;
        std::string_view name;
    };
    for (const Case& c : {Case{&HeldButtons::a, "Rendering..", "Zumlet-pond-640x480.png"},
                          Case{&HeldButtons::x, "Rendering the Zumlet..", "Zumlet-pond-360x280.gif"}}) {
        press(c.button);
        EXPECT_EQ(viewer.status, c.rendering);
        await_export();
        EXPECT_EQ(viewer.status, text::format("Saved {}", c.name));
        EXPECT_TRUE(file::fs::exists(folder / "out" / c.name));
    }
}

TEST_F(Zumlets, KeepThePicturesOfOthersWithTheSameTitle) {
    add_loop("one");
    add_loop("two");
    app::enter_zumlets(app);
    for (const std::string_view id : {"one", "two"}) {
        viewer.select_by_id(id);
        press(&HeldButtons::a);
        await_export();
        EXPECT_EQ(viewer.status, text::format("Saved Zumlet-{}-640x480.png", id));
    }
}

TEST_F(Zumlets, TellsHowAnExportEnded) {
    add_loop("one");
    app::enter_zumlets(app);
    finish(std::nullopt);
    viewer.idle = 9; // the player only waits
    wait();
    EXPECT_EQ(viewer.status, "Rendering stopped");
    finish(std::unexpected("No space left on device"));
    wait();
    EXPECT_EQ(viewer.status, "Failed: No space left on device");
    EXPECT_FALSE(viewer.job);
}

TEST_F(Zumlets, WaitsForTheHost) {
    auto owned = std::make_unique<FakeHost>();
    FakeHost& host = *owned;
    viewer.host = std::move(owned);
    add_loop("shared-x");
    app::enter_zumlets(app);
    const file::fs::path path = folder / "pond.gif";
    ASSERT_TRUE(file::write(path, "GIF"));
    finish(FinishedExport{path, "pond.gif"});
    wait();
    EXPECT_EQ(host.shared, "pond.gif image/gif");
    EXPECT_EQ(viewer.status, "Saving..");
    press(&HeldButtons::x);
    EXPECT_FALSE(viewer.job) << "one after the other";

    host.report = "In your gallery";
    viewer.idle = 9;
    wait();
    EXPECT_EQ(viewer.status, "In your gallery");
    EXPECT_FALSE(file::fs::exists(path));
    EXPECT_FALSE(viewer.pending);

    press(&HeldButtons::start);
    EXPECT_EQ(host.shared, text::format("Pond — Zumlet on Keplow: {}", share_post::play_link("x")));
    EXPECT_EQ(viewer.status, "Share link ready!");
    viewer.host = std::make_unique<HostHooks>();
    press(&HeldButtons::start);
    EXPECT_EQ(viewer.status, share_post::play_link("x")) << "nobody took it";
}

} // namespace
