#include "engine/theme/pack/theme_cart.h"

#include "engine/base/file.h"
#include "engine/codec/json.h"
#include "engine/record/fields.h"
#include "engine/render/render_context.h"
#include "engine/theme/pack/writer.h"

#include <algorithm>
#include <utility>

namespace theme {

namespace {

constexpr cart::Words<SceneStyle> SCENES[] = {
    {SceneStyle::ShrineGarden, "torii japan shrine temple torii_hill"},
    {SceneStyle::DesertRoad, "mesa desert highway mesa_highway"},
    {SceneStyle::NightStreet, "neon city alley cyberpunk neon_backstreet"},
    {SceneStyle::LakeIsland, "lake chapel alpine mountain lake_chapel"},
    {SceneStyle::HarbourHill, "cliff coast harbor harbour cliff_town"},
};

constexpr cart::Words<uint8_t> WORLDS[] = {
    {0, "cyber cyber_akiba"},
    {1, "castle medieval medieval_keep"},
    {2, "kurogane kurogane_shrine"},
    {3, "brass steampunk brass_observatory"},
    {5, "harbor harbour sunset_harbor"},
    {6, "sakura sakura_shrine"},
    {7, "amber tactics amber_tactics"},
    {8, "snow winter snow_cottage"},
};

constexpr cart::Words<ThemeParticles> PARTICLES[] = {
    {ThemeParticles::Rain, "rain neon_rain"},
    {ThemeParticles::Embers, "fire embers torch_embers"},
    {ThemeParticles::Petals, "petals sakura sakura_petals"},
    {ThemeParticles::Steam, "steam clockwork steam_clockwork"},
    {ThemeParticles::Glints, "water glints water_glints"},
    {ThemeParticles::Radar, "radar radar_sweep"},
    {ThemeParticles::Snow, "snow snowfall"},
};

constexpr ThemePalette DARK_PALETTE = {.bg = {18, 20, 32},
                                       .card = {30, 34, 50},
                                       .ink = {236, 236, 228},
                                       .accent = {240, 196, 92},
                                       .muted = {150, 150, 164}};
constexpr ThemePalette LIGHT_PALETTE = {.bg = {244, 238, 222},
                                        .card = {252, 250, 244},
                                        .ink = {36, 32, 30},
                                        .accent = {196, 82, 64},
                                        .muted = {132, 124, 116}};

ThemePalette read_palette(const JsonValue& cartridge, const ThemePalette& other) {
    return {.bg = cart::read_color(json::get(cartridge, "bg"), other.bg),
            .card = cart::read_color(json::get(cartridge, "card"), other.card),
            .ink = cart::read_color(json::get(cartridge, "ink"), other.ink),
            .accent = cart::read_color(json::get(cartridge, "accent"), other.accent),
            .muted = cart::read_color(json::get(cartridge, "muted"), other.muted)};
}

std::string read_title(const JsonValue& cartridge) {
    constexpr std::string_view OTHER = "AI Theme";
    std::string title = cart::clean_text(json::get(cartridge, "name"), 24, OTHER);
    return title.empty() ? std::string(OTHER) : title;
}

// One path component that the card's file system takes as it is, whatever the title holds.
std::string pack_folder_name(std::string_view title) {
    constexpr std::string_view REFUSED = "/\\:*?\"<>|";
    std::string name = "Keplow AI - " + std::string(title);
    std::ranges::replace_if(name, [&](char c) { return REFUSED.contains(c); }, ' ');
    while (name.ends_with(' ') || name.ends_with('.')) name.pop_back();
    return name;
}

} // namespace

Result<ThemeDef> theme_from_ai_cart(std::string_view text) {
    const JsonValue cartridge = TRY(json::parse(text));
    const std::string type = cart::keyword(json::get(cartridge, "type"));
    if (!type.empty() && type != "theme") return fail("expected a theme cartridge, got type '{}'", type);

    const std::string title = read_title(cartridge);
    const bool dark = json::lenient_bool(json::get(cartridge, "dark")).value_or(true);
    return ThemeDef{
        .id = "ai-" + cart::slug(title),
        .title = title,
        .author = cart::clean_text(json::get(cartridge, "author"), 24, "Made with AI"),
        .blurb = cart::clean_text(json::get(cartridge, "subtitle"), 80, "Generated on the Miyoo"),
        .pack_folder = pack_folder_name(title),
        .palette = read_palette(cartridge, dark ? DARK_PALETTE : LIGHT_PALETTE),
        .world_kind = cart::read_word(json::get(cartridge, "world"), WORLDS, uint8_t{4}),
        .scene_style = cart::read_word(json::get(cartridge, "scene"), SCENES, SceneStyle::SnowyShore),
        .particle_kind = cart::read_word(json::get(cartridge, "particles"), PARTICLES, ThemeParticles::Fireflies),
        .dark = dark,
    };
}

void theme_apply_worker(ThemeApplyJob job) {
    RenderContext context(0, 1.3F, -0.12F);
    const Result<std::filesystem::path> pack = theme_pack::write_theme_pack(context, job.theme, job.packs);
    if (!pack) {
        job.reply.send(std::unexpected(pack.error()));
        return;
    }
    (void)file::write(*pack / "ai-theme.json", job.cart); // the pack works without it
    job.reply.send(PaintedTheme{job.theme.title, job.theme.pack_folder});
}

} // namespace theme
