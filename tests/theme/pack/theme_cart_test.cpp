#include "engine/theme/pack/theme_cart.h"

#include <gtest/gtest.h>

namespace {

ThemeDef read(std::string_view cart) {
    Result<ThemeDef> theme = theme::theme_from_ai_cart(cart);
    EXPECT_TRUE(theme) << cart << ": " << theme.error();
    return theme.value_or(ThemeDef{});
}

} // namespace

TEST(ThemeCart, WhatIsMissingGetsADefault) {
    const ThemeDef theme = read("[]");
    EXPECT_EQ(theme.title, "AI Theme");
    EXPECT_EQ(theme.id, "ai-ai-theme");
    EXPECT_EQ(theme.author, "Made with AI");
    EXPECT_EQ(theme.blurb, "Generated on the Miyoo");
    EXPECT_EQ(theme.pack_folder, "Keplow AI - AI Theme");
    EXPECT_EQ(theme.scene_style, SceneStyle::SnowyShore);
    EXPECT_EQ(theme.particle_kind, ThemeParticles::Fireflies);
    EXPECT_EQ(theme.world_kind, 4);
    EXPECT_TRUE(theme.dark);
    EXPECT_EQ(theme.palette.bg, (RGB{18, 20, 32}));
}

TEST(ThemeCart, ReadsWordsHoweverTheyAreWritten) {
    const ThemeDef theme = read(R"({"Type": " Theme ", "scene": "Cliff Town", "world": "cyber-akiba",
                                    "particles": "Sakura", "dark": "no", "accent": "#102030"})");
    EXPECT_EQ(theme.scene_style, SceneStyle::HarbourHill);
    EXPECT_EQ(theme.world_kind, 0);
    EXPECT_EQ(theme.particle_kind, ThemeParticles::Petals);
    EXPECT_FALSE(theme.dark);
    EXPECT_EQ(theme.palette.accent, (RGB{16, 32, 48}));
    EXPECT_EQ(theme.palette.bg, (RGB{244, 238, 222})) << "the other colours are those of light themes";

    EXPECT_EQ(read(R"({"scene": "snow"})").scene_style, SceneStyle::SnowyShore);
    EXPECT_TRUE(read(R"({"dark": "maybe"})").dark);
}

TEST(ThemeCart, TheFolderIsOnePathComponent) {
    const ThemeDef theme = read(R"({"name": "../a:b\\c"})");
    EXPECT_EQ(theme.title, "../a:b\\c");
    EXPECT_EQ(theme.pack_folder, "Keplow AI - .. a b c");
    // FAT refuses some characters and a blank at the end, and drops dots there.
    EXPECT_EQ(read(R"({"name": "*What* \"now\"?"})").pack_folder, "Keplow AI -  What   now");
    EXPECT_EQ(read(R"({"name": "Sunset over the harbour in May"})").pack_folder, "Keplow AI - Sunset over the harbour");
    EXPECT_EQ(read(R"({"name": "To be..."})").pack_folder, "Keplow AI - To be");
    EXPECT_EQ(read(R"({"name": "To be..."})").title, "To be...");

    EXPECT_EQ(read(R"({"name": " \u0007 "})").title, "AI Theme");
    EXPECT_EQ(read(R"({"name": "ääääääääääääääääääääääääääääää"})").title, "ääääääääääääääääääääääää");
}

TEST(ThemeCart, OtherCartridgesAreRefused) {
    EXPECT_EQ(theme::theme_from_ai_cart(R"({"type": "Game"})").error(),
              "expected a theme cartridge, got type 'game'");
    EXPECT_FALSE(theme::theme_from_ai_cart("no cartridge"));
}

TEST(ThemeApplyWorker, SendsTheWritersFailure) {
    auto [sender, receiver] = make_channel<ThemeApplyReply>();
    theme::theme_apply_worker({read("{}"), "/dev/null/packs", "{}", std::move(sender)});
    const std::optional<ThemeApplyReply> reply = receiver.poll();
    ASSERT_TRUE(reply);
    ASSERT_FALSE(*reply);
    EXPECT_NE(reply->error().find("/dev/null/packs"), std::string::npos) << reply->error();
    EXPECT_TRUE(receiver.closed());
}
