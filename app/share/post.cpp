#include "app/share/post.h"

#include "app/export/cart_run.h"
#include "app/share/site.h"
#include "engine/base/text.h"
#include "engine/render/colour.h"

#include <algorithm>
#include <utility>

namespace share_post {

namespace {

// Walks to and fro, and acts now and then.
HeldButtons preview_buttons(uint32_t step) {
    if (step < PLAY_STEP) return intro_buttons(step);
    HeldButtons held;
    held.right = step % 90 < 50;
    held.left = step % 90 >= 60;
    held.a = step % 30 < 2;
    return held;
}

// " by Ann", or nothing.
std::string spaced_byline(std::string_view author) {
    const std::string byline = share_card::byline(author);
    return byline.empty() ? "" : " " + byline;
}

struct ChoiceRow {
    uint32_t ShareChoices::*choice;
    size_t count;
};
constexpr std::array<ChoiceRow, SHARE_ROWS.size()> CHOICE_ROWS = {{
    {&ShareChoices::style, SHARE_FRAMES.size()},
    {&ShareChoices::look, SHARE_LOOKS.size()},
    {&ShareChoices::moment, SHARE_MOMENTS.size()},
    {&ShareChoices::tag, SHARE_TAGS.size()},
    {&ShareChoices::logo, SHARE_LOGOS.size()},
}};

} // namespace

// --- Pictures ---

Result<SharePost> create(std::string cart, std::string_view title, std::string_view author, std::string_view play_code,
                         const ShareChoices& choices) {
    SharePost post;
    post.frames = TRY(render_preview_frames(cart, PREVIEW_STEPS));
    post.cart = std::move(cart);
    post.title = title;
    post.author = author;
    post.play_code = play_code;
    post.choices = choices;
    render_post_frame(post);
    return post;
}

Result<std::vector<Canvas>> render_preview_frames(std::string_view cart, std::span<const uint32_t> steps) {
    CartRun run(TRY(cart::game_from_json(cart)));
    std::vector<Canvas> frames;
    uint32_t played = 0;
    for (const uint32_t step : steps) {
        for (; played <= step; ++played) run.step(preview_buttons(played));
        frames.push_back(run.draw());
    }
    return frames;
}

void render_post_frame(SharePost& post) {
    const Canvas& frame = post.frames[post.choices.moment % post.frames.size()];
    const std::vector<uint32_t> card =
        share_card::render(frame, post.choices, post.title, post.author, post.play_code);
    const auto [width, height] = share_card::SIZES[post.choices.style % share_card::SIZES.size()];

    post.post_frame_width = width / 2;
    post.post_frame.clear();
    for (size_t y = 0; y < height; y += 2) {
        const uint32_t* upper = card.data() + y * width;
        const uint32_t* lower = upper + width;
        for (size_t x = 0; x < width; x += 2) {
            const auto average = [&](uint32_t (*channel)(uint32_t)) {
                return (channel(upper[x]) + channel(upper[x + 1]) + channel(lower[x]) + channel(lower[x + 1])) >> 2;
            };
            post.post_frame.push_back(
                colour::pixel(average(colour::red), average(colour::green), average(colour::blue)));
        }
    }
}

// --- What the player does ---

void cycle_choice(SharePost& post, uint32_t row, bool forward) {
    const auto [member, size] = CHOICE_ROWS[std::min<size_t>(row, CHOICE_ROWS.size() - 1)];
    const auto count = static_cast<uint32_t>(size);
    uint32_t& choice = post.choices.*member;
    choice = (choice + (forward ? 1 : count - 1)) % count;
    post.notice.clear();
    render_post_frame(post);
}

bool share_to(SharePost& post, std::string_view target, bool as_png) {
    if (as_png) {
        share_card::save_png(post);
    } else if (!share_card::save_gif(post)) {
        return false;
    }
    post.share_requests.push_back({.file = std::move(post.outbox.back()),
                                   .text = post_text(post.title, post.author, post.play_code),
                                   .target = std::string(target)});
    post.outbox.pop_back();
    post.notice = target == "tiktok"            ? "Opening TikTok.."
                  : target == "instagram_story" ? "Opening Instagram Story.."
                                                : "Opening share sheet..";
    return true;
}

// --- Texts ---

std::string play_link(std::string_view play_code) {
    if (play_code.empty()) return text::format("https://{}", SITE_HOST);
    return text::format("https://{}/play/{}", SITE_HOST, play_code);
}

std::string post_text(std::string_view title, std::string_view author, std::string_view play_code) {
    return text::format("{}{} · play it free in your browser: {} #keplow #pixelart #indiegame", text::trim(title),
                        spaced_byline(author), play_code.empty() ? std::string(SITE_HOST) : play_link(play_code));
}

std::string play_text(std::string_view title, std::string_view author, std::string_view play_code) {
    return text::format("Play {}{}: {}", text::trim(title), spaced_byline(author), play_link(play_code));
}

} // namespace share_post
