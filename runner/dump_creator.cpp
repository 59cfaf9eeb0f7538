#include "runner/dump_creator.h"

#include "app/menus/hub_menu.h"
#include "app/menus/rules.h"
#include "app/studio/keyboard.h"
#include "app/studio/library.h"
#include "app/studio/state.h"
#include "engine/base/text.h"
#include "engine/cart/cart_game.h"
#include "engine/ui/colours.h"
#include "games/native_games.h"
#include "runner/bench/play.h"
#include "runner/tools.h"

#include <chrono>
#include <cstdio>
#include <thread>

namespace runner {
namespace {

namespace fs = file::fs;

// --- The Studio's screens ---

constexpr std::string_view IDEA =
    "A lighthouse keeper rows between tiny islands at dusk, lights the beacons by hand and brings lost boats home";

void show_keyboard(StudioState& studio, TextField field, std::string_view text, uint32_t row, uint32_t column) {
    studio.screen = keyboard_screen(field);
    studio::field_text(studio, field) = text;
    studio.keyboard.caret = KeyboardState::CARET_AT_END;
    studio.keyboard.row = row;
    studio.keyboard.col = column;
}

void show_working(StudioState& studio) {
    studio.screen = StudioScreen::Working;
    studio.work.title = text::first_chars(IDEA, 81);
    studio.work.waiting_time = 0.7F;
}

void show_done(StudioState& studio) {
    studio.screen = StudioScreen::Done;
    studio.work.saved_title = "Beacon Isles";
    studio.notice = text::format("Saved to carts/{}.json", "ai-beacon-isles");
}

void show_failed(StudioState& studio) {
    studio.screen = StudioScreen::Failed;
    studio.notice = "HTTP 401: invalid x-api-key (check the API key)";
}

void show_creations(StudioState& studio) {
    studio::scan_creations(studio);
    studio.screen = StudioScreen::Creations;
    studio.creations_cursor = 0;
}

void show_change(StudioState& studio) {
    studio::scan_creations(studio);
    studio::begin_change_request(studio, studio.creations.front(), false);
    studio.notice.clear();
    show_keyboard(studio, TextField::Idea, "Add a storm on the third night and a faster rowboat", 1, 3);
}

void show_shared(StudioState& studio) {
    show_creations(studio);
    studio.notice = text::format("\"{}\" is shared! Code: {}", "Beacon Isles", "k7m2x9qa");
}

void show_library(StudioState& studio) {
    studio.screen = StudioScreen::OnlineLibrary;
    server::fetch_library_page(studio, 0);
    studio.server_request.clear(); // the picture is the same whatever the server has
}

void show_brief(StudioState& studio) {
    studio.screen = StudioScreen::NewCreation;
    studio.wizard.genres = {7, 8};
    studio.wizard.inspired_by = "Mountain passes, old vans!";
}

void show_genres(StudioState& studio) {
    studio.screen = StudioScreen::Genres;
    studio.wizard.genres = {0, 3, 7, 14};
    studio.wizard.genre_cursor = 3;
}

void show_sign_in(StudioState& studio) {
    studio.screen = StudioScreen::SignIn;
    studio.form.sign_up = true; // only that form asks for a nickname
    studio.form.email = "mira@mail.example";
    studio.form.nickname = "mira-makes";
}

void show_reviews(StudioState& studio) {
    studio.screen = StudioScreen::GameReviews;
    CartSummary& game = studio.reviews.game.emplace();
    game.id = "p4s7drft";
    game.title = "Pass Drifters";
    game.genre = "Racing, Drift";
    game.engine = "pixel_stack";
    game.author = "otto";
    game.rating_avg = 4.7F;
    game.rating_count = 2;
    studio.reviews.list = {{.author = "mira-makes", .comment = "The hairpins at night are the best part.", .rating = 5},
                           {.author = "fenn", .comment = "Great drifting. One more track, please!", .rating = 4}};
}

struct StudioShot {
    std::string_view name; // of its file
    void (*show)(StudioState&);
};

constexpr std::array<StudioShot, 15> STUDIO_SHOTS{{
    {"01_creator_home", [](StudioState& studio) { studio.screen = StudioScreen::Home; }},
    {"02_account", [](StudioState& studio) { studio.screen = StudioScreen::Account; }},
    {"03_keyboard",
     [](StudioState& studio) { show_keyboard(studio, TextField::Idea, text::first_chars(IDEA, 73), 2, 4); }},
    {"04_working", show_working},
    {"05_done", show_done},
    {"06_failed", show_failed},
    {"07_pick", show_creations},
    {"08_change_keyboard", show_change},
    {"09_nickname", [](StudioState& studio) { show_keyboard(studio, TextField::Nickname, "mira-makes", 3, 0); }},
    {"10_share_done", show_shared},
    {"11_community", show_library},
    {"12_brief", show_brief},
    {"13_genres", show_genres},
    {"14_auth", show_sign_in},
    {"15_reviews", show_reviews},
}};

// A carts folder of its own, with the AI's carts among those given.
Result<fs::path> make_demo_folder(std::span<const std::string_view> carts) {
    const fs::path demo = fs::temp_directory_path() / "qz-creator-demo";
    std::error_code error;
    fs::remove_all(demo, error);
    TRY(file::create_folders(demo / "carts"));
    for (const fs::path cart : carts) {
        if (!cart.filename().string().starts_with("ai-")) continue;
        fs::copy_file(cart, demo / "carts" / cart.filename(), fs::copy_options::overwrite_existing, error);
        if (error) return fail("{}: {}", cart.string(), error.message());
        std::this_thread::sleep_for(std::chrono::milliseconds(20)); // the Studio lists them by their age
    }
    return demo;
}

Result<> shoot_studio(const fs::path& folder, const fs::path& demo, const Canvas& background) {
    StudioState studio(demo / "ai", demo / "carts", demo / "themes");
    studio.platform = PlatformKind::Desktop; // where creations are made
    studio.ai_config.provider = AiProvider::Anthropic;
    studio.ai_config.dev_byok = true;
    studio.ai_config.key = "mock-cred-hub-thumbnails";
    studio::enter(studio);
    for (uint32_t screen = 0; screen < STUDIO_SHOTS.size(); ++screen) {
        studio.notice.clear();
        STUDIO_SHOTS[screen].show(studio);
        Canvas picture = background;
        studio.draw(picture);
        TRY(write_frame(folder / text::format("{}.png", STUDIO_SHOTS[screen].name), picture));
    }
    return {};
}

// --- Carts at play ---

struct NamedCart {
    std::string name;
    std::string json;
};

Result<std::vector<NamedCart>> read_carts(std::span<const std::string_view> paths) {
    std::vector<NamedCart> carts{{"sample", std::string(studio::SAMPLE_CREATION)}};
    for (const fs::path path : paths) carts.push_back({path.stem().string(), TRY(file::read_text(path))});
    return carts;
}

// Walks a square, a direction for 70 frames, and presses A now and then.
HeldButtons held_on(int frame) {
    HeldButtons held;
    if (frame < 0) return held;
    constexpr std::array<Button, 4> WALK{&HeldButtons::up, &HeldButtons::right, &HeldButtons::down, &HeldButtons::left};
    held.*WALK[static_cast<size_t>(frame / 70 % 4)] = true;
    held.b = frame < 2;
    held.a = frame >= 11 && frame % 37 == 0;
    return held;
}

Result<> shoot_cart(const fs::path& folder, std::string_view name, CartGame& game, RenderContext& context,
                    std::string_view suffix) {
    game.render(context);
    ui::draw_rules_overlay(context, game);
    return write_frame(folder / text::format("cart_{}_{}.png", name, suffix), context.frame_colour);
}

Result<> play_cart(const fs::path& folder, std::string_view name, CartGame& game, RenderContext& context,
                   Synth& synth) {
    constexpr int FRAMES = 900;
    constexpr float STEP = 1 / 60.0F;
    const double bake_time = bench::milliseconds([&] { game.reset(context); });
    for (int frame = 0; frame < 50; ++frame) game.update(context, {}, synth, STEP);
    TRY(shoot_cart(folder, name, game, context, "1_intro"));

    double frame_time = 0;
    for (int frame = 0; frame < FRAMES; ++frame) {
        const Buttons buttons{held_on(frame), held_on(frame - 1)};
        frame_time += bench::milliseconds([&] {
            game.update(context, buttons, synth, STEP);
            game.render(context);
        });
        if (frame == 300) TRY(shoot_cart(folder, name, game, context, "2_play"));
    }
    TRY(shoot_cart(folder, name, game, context, "3_later"));
    print(stdout, "{}: bake {:.1} ms, update+draw {:.2} ms/frame\n", name, bake_time, frame_time / FRAMES);
    return {};
}

} // namespace

Result<> dump_creator(const fs::path& folder, std::span<const std::string_view> carts) {
    TRY(file::create_folders(folder));

    RenderContext context(0, 1.3F, -0.12F);
    context.set_clear_colour(ui::PAPERS.front().colour);
    Synth synth;
    const std::vector<std::unique_ptr<Game>> games = games::native_games();
    Game& behind = *games[std::min<size_t>(games.size() - 1, 6)];
    behind.reset(context);
    for (int frame = 0; frame < 30; ++frame) behind.update(context, {}, synth, 1 / 60.0F);
    behind.render(context);
    const Canvas background = context.frame_colour;
    ui::draw_hub_menu_standard(context.frame_colour, 2, SignStyle::Plaza, 0);
    TRY(write_frame(folder / "00_title_menu.png", context.frame_colour));

    TRY(shoot_studio(folder, TRY(make_demo_folder(carts)), background));

    const std::vector<NamedCart> played = TRY(read_carts(carts));
    for (const NamedCart& cart : played) {
        const Result<std::unique_ptr<CartGame>> game = cart::game_from_json(cart.json);
        if (game) {
            TRY(play_cart(folder, cart.name, **game, context, synth));
        } else {
            print(stderr, "{}: {}\n", cart.name, game.error());
        }
    }
    print(stdout, "Wrote creator screenshots to {}\n", folder.string());
    return {};
}

} // namespace runner
