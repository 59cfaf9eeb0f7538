// A share post: the card of a game that was just shared, and what the player makes of it.
#pragma once

#include "app/share/card.h"
#include "engine/base/result.h"
#include "engine/render/canvas.h"

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct ExportedFile {
    std::string name;
    std::string bytes;
    std::string mime_type; // "image/png" or "image/gif"
};

// A saved card on its way to another program.
struct ShareRequest {
    ExportedFile file;
    std::string text;   // the post that goes with it
    std::string target; // "instagram_story", "tiktok"; anything else is the system's share sheet
};

struct TextShare {
    std::string text;
    std::string link;
};

struct SharePost {
    // The game, as it was shared.
    std::string cart; // JSON
    std::string title;
    std::string author;
    std::string play_code; // its id on the share server; may be empty
    std::vector<Canvas> frames; // one for each of SHARE_MOMENTS

    // What the player chooses; every change draws the card again.
    ShareChoices choices;
    uint32_t post_row = 0;
    std::vector<uint32_t> post_frame; // the card at half size
    uint32_t post_frame_width = 0;

    // What saving and sharing leave behind. The studio takes the three lists and the address after each frame.
    std::string notice;
    std::vector<ExportedFile> outbox;
    std::vector<ShareRequest> share_requests;
    std::vector<TextShare> text_shares;
    std::optional<std::string> open_url;

    bool shared = true;          // false when the game was online before: picks the closing notice
    bool share_reported = false; // the server was told
};

namespace share_post {

// The steps of 1/60 s whose frames are the four moments.
inline constexpr std::array<uint32_t, 4> PREVIEW_STEPS = {100, 280, 460, 640};

// Plays the cart for the frames of its four moments, which takes a while.
Result<SharePost> create(std::string cart, std::string_view title, std::string_view author, std::string_view play_code,
                         const ShareChoices& choices);
// One frame for each step; the steps ascend.
Result<std::vector<Canvas>> render_preview_frames(std::string_view cart, std::span<const uint32_t> steps);
void render_post_frame(SharePost& post);
// `row` is a place in SHARE_ROWS.
void cycle_choice(SharePost& post, uint32_t row, bool forward);
// False when nothing could be saved; the notice then says why.
bool share_to(SharePost& post, std::string_view target, bool as_png);

// "https://" and the game's page, or the site's when there is no play code.
std::string play_link(std::string_view play_code);
std::string post_text(std::string_view title, std::string_view author, std::string_view play_code);
std::string play_text(std::string_view title, std::string_view author, std::string_view play_code);

} // namespace share_post
