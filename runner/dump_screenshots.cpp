#include "runner/dump_screenshots.h"

#include "app/export/png_file.h"
#include "app/menus/hub_menu.h"
#include "app/menus/pause.h"
#include "app/menus/rules.h"
#include "app/menus/theme_browser.h"
#include "engine/cutscene/clash.h"
#include "engine/cutscene/models.h"
#include "engine/portrait/dialogue.h"
#include "engine/theme/catalogue.h"
#include "engine/theme/pack/writer.h"
#include "engine/theme/pellago/scene.h"
#include "engine/ui/buttons.h"
#include "engine/ui/colours.h"
#include "engine/ui/draw.h"
#include "engine/ui/font.h"
#include "engine/ui/text_fit.h"
#include "games/native_games.h"
#include "runner/tools.h"

#include <algorithm>
#include <cstdio>
#include <vector>

namespace runner {
namespace {

namespace fs = file::fs;

constexpr int WARM_UP = 45; // frames

struct Album {
    fs::path folder;
    RenderContext context{0, 1.3F, -0.12F};
    Synth synth{};
    std::string recording{}; // 16-bit samples, left and right

    Canvas& canvas() { return context.frame_colour; }
    Result<> save(std::string_view name, const Canvas& picture) const {
        return write_frame(folder / text::format("{}.png", name), picture);
    }
};

void play(Album& album, Game& game) {
    game.update(album.context, {}, album.synth, 1 / 60.0F);
}

// --- Themes ---

constexpr const ThemeDef& FIRST_THEME = BUILT_IN_THEMES[0];

void animate(Album& album, const ThemeDef& theme, float time) {
    theme_pellago::redraw_animated(album.context, theme.scene_style, theme.particle_kind, time);
}

// The browser over the theme itself, and over the preview of every pack that has one.
Result<> show_theme_packs(const Album& album, const Canvas& scene) {
    const std::vector<ThemePackInfo> packs = theme::list_theme_packs(theme::theme_packs_dir());
    const std::string message = "Copied to Themes/" + FIRST_THEME.pack_folder;
    const auto draw = [&](Canvas& canvas, size_t pack) {
        ui::draw_theme_pack_browser(canvas, packs[pack],
                                    {.index = static_cast<uint32_t>(pack),
                                     .count = static_cast<uint32_t>(packs.size()),
                                     .installed = true,
                                     .message = message});
    };
    const auto first = std::ranges::find(packs, std::optional<size_t>(0), &ThemePackInfo::builtin);
    if (first != packs.end()) {
        Canvas picture = scene;
        draw(picture, static_cast<size_t>(first - packs.begin()));
        TRY(album.save("theme_carousel_360x280", picture));
    }
    for (size_t pack = 0; pack < packs.size(); ++pack) {
        std::optional<Canvas> preview = theme::load_pack_preview(packs[pack], ui::PAPERS.front().colour);
        if (!preview) continue;
        draw(*preview, pack);
        TRY(album.save(text::format("theme_pack_carousel_{}", pack), *preview));
    }
    return {};
}

Result<> show_home_menu(const Album& album, std::string_view name, uint32_t row) {
    Canvas picture = album.context.frame_colour;
    ui::draw_hub_menu_standard(picture, row, SignStyle::Plaza, 0);
    return album.save(name, picture);
}

Result<> show_animation(Album& album, const ThemeDef& theme) {
    for (int frame = 0; frame < 10; ++frame) {
        animate(album, theme, static_cast<float>(frame) * 0.25F);
        if (frame == 0) TRY(show_theme_packs(album, album.canvas()));
        if (frame == 4) TRY(show_home_menu(album, "hub_title_games_themes_360x280", 1));
        TRY(album.save(text::format("theme_anim_f{:02}", frame), album.canvas()));
    }
    return {};
}

Result<> show_themes(Album& album) {
    // Beside the folder of the pictures, whether its name ends in a slash or not.
    const fs::path packs = (album.folder / "").parent_path().parent_path() / "demo_onion_themes";
    for (size_t i = 0; i < BUILT_IN_THEMES.size(); ++i) {
        const ThemeDef& theme = BUILT_IN_THEMES[i];
        (void)theme_pack::write_theme_pack(album.context, theme, packs); // first, for it needs the context
        theme_pellago::render(album.context, theme);
        animate(album, theme, 0.45F);
        TRY(album.save(text::format("theme_{}_{}_360x280", i, theme.id), album.canvas()));
        if (i == 0) TRY(show_animation(album, theme));
    }
    return {};
}

// --- Cut-ins ---

Result<> show_clash(Album& album, std::string_view name, int frames, float step, ClashCutin cutin) {
    Synth unheard;
    for (int frame = 0; frame < frames; ++frame) {
        ui::clash_cutin_sounds(cutin, unheard, step);
        ui::draw_clash_cutin(cutin, album.context);
        TRY(album.save(text::format("cutscene_{}_f{:02}", name, frame), album.canvas()));
    }
    return {};
}

Result<> show_clashes(Album& album) {
    const auto kind = [](cutscene::UnitKind unit) { return static_cast<uint8_t>(unit); };
    using enum cutscene::UnitKind;
    TRY(show_clash(album, "tank", 24, 0.095F,
                   {.title = "CLASH AT THE FORD",
                    .left_name = "Iron Badger",
                    .right_name = "River Guard",
                    .left_hp_before = 12,
                    .left_hp_after = 9,
                    .right_hp_before = 10,
                    .right_hp_after = 3,
                    .max_hp = 12,
                    .left_color = {72, 140, 214},
                    .right_color = {206, 74, 66},
                    .left_kind = kind(Tank),
                    .right_kind = kind(RifleSquad),
                    .counter = 1,
                    .duration = 2.25F}));
    return show_clash(album, "boss", 22, 0.1F,
                      {.title = "THE LAST GATE",
                       .left_name = "Captain Vira",
                       .right_name = "Gate Warden",
                       .left_hp_before = 8,
                       .left_hp_after = 8,
                       .right_hp_before = 6,
                       .right_hp_after = 0,
                       .max_hp = 14,
                       .left_color = {96, 168, 92},
                       .right_color = {128, 82, 170},
                       .left_kind = kind(Lancer),
                       .right_kind = kind(Hoverer),
                       .left_scene = 2,
                       .right_scene = 3,
                       .counter = 1,
                       .duration = 2.25F});
}

// --- Portraits and menus, over the first game ---

Result<> show_portraits(const Album& album) {
    Canvas gallery(ui::WHITE);
    portrait::draw_gallery(gallery);
    TRY(album.save("portrait_showcase_features_360x280", gallery));

    Canvas picture = album.context.frame_colour;
    constexpr std::string_view LINE = "The bridge is out, but the old mill road still holds. Take a lantern with you";
    portrait::draw_dialogue(picture, {.text = std::string(LINE),
                                      .name = "Sir Aldwin",
                                      .t = 10, // the whole line
                                      .style = PortraitStyle::knight,
                                      .expression = PortraitExpression::determined,
                                      .shirt = {70, 98, 150},
                                      .trim = {200, 62, 52}, // the plume
                                      .hair = {122, 132, 148}, // the helmet
                                      .skin = {232, 184, 148}});
    return album.save("portrait_knight_dialog_360x280", picture);
}

Result<> show_menus(const Album& album, const Game& game) {
    TRY(show_home_menu(album, "hub_title_screen_360x280", 0));

    Canvas menu = album.context.frame_colour;
    ui::draw_game_menu(menu, game.pause_items(), 0);
    TRY(album.save("hub_select_menu_360x280", menu));

    Canvas states = album.context.frame_colour;
    const std::array<SaveSlot, 4> slots{{{.label = "Stg1 ♥6 R:12", .size = 2048, .number = 1, .present = true},
                                         {.label = "", .number = 2},
                                         {.label = "", .number = 3},
                                         {.label = "", .number = 4}}};
    ui::draw_save_slots(states, game.title(), slots, 0, "Snapshot saves exact position & world state");
    return album.save("hub_save_states_360x280", states);
}

Result<> show_everything_else(Album& album, Game& game) {
    TRY(show_themes(album));
    TRY(show_clashes(album));
    game.reset(album.context);
    for (int frame = 0; frame < WARM_UP; ++frame) play(album, game);
    game.render(album.context);
    TRY(show_portraits(album));
    return show_menus(album, game);
}

// --- A card to leaf through the games ---

Result<> show_carousel(const Album& album, const Game& game, size_t number, size_t count) {
    Canvas picture = album.context.frame_colour;
    ui::draw_panel(picture, 12, 8, 336, 48, 3, 2, ui::PANEL);
    const std::string title = text::format("◂  {}/{} · {}  ▸", number, count, game.title());
    const int x = ui::centred(0, FRAME_WIDTH, title);
    for (const int shift : {0, 1}) font::draw_text(picture, x + shift, 16, title, ui::INK);
    const std::string origin = text::format("by {} · {}", game.author(), game.subtitle());
    ui::draw_centred_text(picture, 0, FRAME_WIDTH, 30, text::fit_width(origin, 311), ui::RED);
    if (!game.help_lines().empty()) {
        const std::string help = text::fit_width(game.help_lines().front(), 299);
        ui::draw_centred_text(picture, 0, FRAME_WIDTH, 42, help, ui::GREY);
    }

    constexpr std::array<ButtonHint, 4> HINTS{
        {{U'A', 28, 42, "Play"}, {U'X', 79, 93, "Random"}, {U'Y', 142, 156, "Rules"}, {U'B', 199, 213, "Title"}}};
    ui::draw_panel(picture, 18, 254, 324, 20, 3, 2, ui::PANEL);
    ui::draw_button_hints(picture, 260, HINTS, ui::INK);
    return album.save("hub_carousel_360x280", picture);
}

// --- The games ---

void warm_up(Album& album, Game& game) {
    album.synth.play_game_music(game.music_mood());
    game.reset(album.context);
    std::array<int16_t, synth::SAMPLE_RATE / 60 * 2> sound;
    for (int frame = 0; frame < WARM_UP; ++frame) {
        play(album, game);
        album.synth.render(sound.data(), sound.size());
        for (const int16_t sample : sound) write_value(album.recording, sample);
    }
    game.render(album.context);
}

// As large as the handheld's screen.
Result<> save_enlarged(const Album& album, std::string_view name) {
    constexpr int WIDTH = 640, HEIGHT = 480;
    std::vector<uint32_t> pixels;
    pixels.reserve(size_t{WIDTH} * HEIGHT);
    for (int y = 0; y < HEIGHT; ++y) {
        for (int x = 0; x < WIDTH; ++x) {
            pixels.push_back(album.context.frame_colour.at(x * FRAME_WIDTH / WIDTH, y * FRAME_HEIGHT / HEIGHT));
        }
    }
    return exports::write_png_file(album.folder / text::format("{}.png", name), WIDTH, HEIGHT, pixels);
}

void draw_status(Album& album, const Game& game) {
    ui::draw_rules_overlay(album.context, game);
}

Result<> show_game(Album& album, Game& game) {
    draw_status(album, game);
    TRY(album.save(text::format("{}_ready_360x280", game.id()), album.canvas()));
    TRY(save_enlarged(album, text::format("{}_ready_640x480", game.id())));
    game.render(album.context);
    draw_status(album, game);
    return album.save(text::format("{}_action_360x280", game.id()), album.canvas());
}

// The recording as a WAVE file.
std::string wave_file(std::string_view samples) {
    constexpr uint16_t PCM = 1, CHANNELS = 2, SAMPLE_BITS = 16, FRAME_SIZE = CHANNELS * SAMPLE_BITS / 8;
    const auto size = static_cast<uint32_t>(samples.size());
    std::string wave = "RIFF";
    write_value(wave, 36 + size);
    wave += "WAVEfmt ";
    write_value(wave, uint32_t{16}); // the size of the format that follows
    write_value(wave, PCM);
    write_value(wave, CHANNELS);
    write_value(wave, synth::SAMPLE_RATE);
    write_value(wave, synth::SAMPLE_RATE * FRAME_SIZE);
    write_value(wave, FRAME_SIZE);
    write_value(wave, SAMPLE_BITS);
    wave += "data";
    write_value(wave, size);
    return wave.append(samples);
}

} // namespace

Result<> dump_screenshots(const fs::path& folder) {
    TRY(file::create_folders(folder));
    const std::vector<std::unique_ptr<Game>> games = games::native_games();
    Album album{.folder = folder};
    album.context.set_clear_colour(ui::PAPERS.front().colour);
    for (size_t i = 0; i < games.size(); ++i) {
        Game& game = *games[i];
        warm_up(album, game);
        if (i == 0) TRY(show_everything_else(album, game));
        if (i == 1) TRY(show_carousel(album, game, i + 1, games.size()));
        TRY(show_game(album, game));
    }
    TRY(file::write(folder / "synth_test.wav", wave_file(album.recording)));
    constexpr text::Pattern<std::string> DONE = "Exported verification screenshots and synth_test.wav to {}\n";
    print(stdout, DONE, folder.string());
    return {};
}

} // namespace runner
