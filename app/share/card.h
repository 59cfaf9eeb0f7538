// Share cards: a frame of a game, dressed up for posting, with its title, its author and a tag line.
#pragma once

#include "engine/base/table.h"
#include "engine/render/canvas.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct SharePost;

// Places in the tables below. Values out of range count modulo the table's size.
struct ShareChoices {
    uint32_t style = 0;
    uint32_t look = 0;
    uint32_t moment = 0;
    uint32_t tag = 0;
    uint32_t logo = 0; // the last is none

    bool operator==(const ShareChoices&) const = default;
};

enum class CardStyle : uint32_t { Paper, Handheld, Film, Clean, Edge, Blend };

// Colours are canvas pixels.
struct CardLook {
    std::string_view name;
    uint32_t background;
    uint32_t ink;
    uint32_t accent;
    uint32_t title;
    uint32_t byline;
    uint32_t tag;
};

inline constexpr std::array<std::string_view, 5> SHARE_ROWS = {"Frame", "Look", "Moment", "Tag", "Logo"};
inline constexpr auto SHARE_FRAMES = table_by_kind<CardStyle::Blend, std::string_view>({
    {CardStyle::Paper, "Paper"}, {CardStyle::Handheld, "Handheld"}, {CardStyle::Film, "Film"},
    {CardStyle::Clean, "Clean"}, {CardStyle::Edge, "Edge"}, {CardStyle::Blend, "Blend"},
});
inline constexpr std::array<CardLook, 5> SHARE_LOOKS = {{
    {"Cream", 0xFFC2DDE8, 0xFF191B1C, 0xFF3E4F2F, 0xFF191B1C, 0xFF3E4F2F, 0xFF5F707A},
    {"Forest", 0xFF3E4F2F, 0xFF1E2618, 0xFF28321E, 0xFFD6ECF4, 0xFFA0DEC9, 0xFF96B096},
    {"Night", 0xFF2C1C1E, 0xFF140B0C, 0xFF6E3A46, 0xFFFFE8F0, 0xFF78C4FF, 0xFFA8848C},
    {"Sunset", 0xFF78AAF0, 0xFF30285C, 0xFF5454C4, 0xFF241C46, 0xFF3C2C78, 0xFF465696},
    {"Sky", 0xFFECD6B0, 0xFF603E22, 0xFFB48250, 0xFF482C18, 0xFF8C602E, 0xFF8C745A},
}};
inline constexpr std::array<std::string_view, 4> SHARE_MOMENTS = {"Opening", "Early", "Midway", "Later"};
inline constexpr std::array<std::string_view, 5> SHARE_TAGS = {"Create your own", "Made with", "Play link", "Remix it",
                                                               "No tag"};
inline constexpr std::array<std::string_view, 5> SHARE_LOGOS = {"Globe 1", "Globe 2", "Globe 3", "Globe 4", "None"};

namespace share_card {

// Named in the first tag line.
inline constexpr std::string_view SOCIAL_HANDLE = "@keplow.example";

struct Size {
    uint32_t width;
    uint32_t height;
};
inline constexpr auto SIZES = table_by_kind<CardStyle::Blend, Size>({
    {CardStyle::Paper, {384, 346}}, {CardStyle::Handheld, {384, 346}}, {CardStyle::Film, {384, 346}},
    {CardStyle::Clean, {360, 280}}, {CardStyle::Edge, {360, 310}}, {CardStyle::Blend, {384, 328}},
});

// The card's pixels row by row.
std::vector<uint32_t> render(const Canvas& frame, const ShareChoices& choices, std::string_view title,
                             std::string_view author, std::string_view play_code);
// The tag line of a row of SHARE_TAGS; none for "No tag". Looping scenes pass an empty play code.
std::optional<std::string> footer_lines(uint32_t tag, std::string_view play_code);

// "by Ann"; empty when the author is only blanks.
std::string byline(std::string_view author);

// These queue the file in the post's outbox and say so in its notice; nothing is written to the disk.
void save_png(SharePost& post);
// Plays the cart again, which takes a while. False when that fails; the notice then says why.
bool save_gif(SharePost& post);

} // namespace share_card
