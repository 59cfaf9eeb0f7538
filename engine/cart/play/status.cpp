// The line that the shell draws over a running cart: chips, footer and speech.
#include "engine/cart/play/play.h"

#include "engine/base/number.h"
#include "engine/base/table.h"
#include "engine/cart/modes/modes.h"
#include "engine/cart/modes/rooms.h"
#include "engine/cart/roguelike/roguelike.h"
#include "engine/game/status_layout.h"
#include "engine/ui/colours.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr uint32_t BLUE = 0xFF6D4927;
constexpr uint32_t RED = 0xFF2B39B5;
constexpr uint32_t STAGE_CHIP = 0xFF609848;
constexpr uint32_t BEST_CHIP = 0xFF3E5C76;

constexpr auto PHASES = table_by_kind<CartPhase::Lost, std::string_view>({
    {CartPhase::Camp, "Camp"}, {CartPhase::Intro, "Intro"}, {CartPhase::Play, "Play"}, {CartPhase::Draft, "Draft"},
    {CartPhase::Won, "Won"}, {CartPhase::Lost, "Lost"},
});

StatusChip chip(std::string text, uint32_t colour) {
    return {.text = std::move(text), .sub_text = {}, .colour = colour};
}

std::string progress_text(const CartGame& game) {
    const CartRecord& record = cart::goal_record(game);
    if (record.mode == CartMode::boat) return text::format("Ch {}", modes::courier_chapter(game));
    if (record.mode == CartMode::cricket) return text::format("{}/{}", game.cricket.runs, game.cricket.wickets);
    if (record.mode == CartMode::heist) return text::format("${}", cart::stage_points(game));
    if (record.wave_mode != WaveMode::none) return text::format("{}", game.score);
    if (record.goal_kind == GoalKind::collect) {
        return text::format("{}/{}", std::min(game.collected, record.goal_target), record.goal_target);
    }
    if (record.goal_kind == GoalKind::defeat) {
        return game.tactics ? text::format("Turn {}", game.tactics->turn)
                            : text::format("{}/{}", std::min(game.defeated, record.goal_target), record.goal_target);
    }
    return text::format("{}", game.score);
}

std::vector<StatusChip> chips_of(const CartGame& game) {
    const CartRecord& record = cart::goal_record(game);
    std::vector<StatusChip> chips;
    if (game.record.has_scoreboard()) return chips;

    chips.push_back(chip(progress_text(game), RED));
    if (record.mode != CartMode::boat) {
        chips.back().pips = std::max(record.player.lives, game.lives); // a run gives more
        chips.back().filled_pips = game.lives;
        if (record.time_limit > 0 && cart::goal_ends_stage(record)) {
            const float left = std::ceil(std::fmax(record.time_limit - game.play_time, 0.0F));
            chips.push_back(chip(text::format("{}s", num::to_u32(left)), BLUE));
        }
    }
    if (record.mode == CartMode::cricket && !game.cricket.batting) {
        chips.push_back(chip(text::format("AI {}/{}", game.cricket.rival_runs, game.cricket.rival_wickets), BLUE));
    }
    if (record.wave_mode != WaveMode::none) {
        const uint32_t percent = game.wave_state.wave_points;
        const bool raised = record.wave_mode == WaveMode::arcade && percent > 100;
        const std::string wave = text::format("WAVE {}", game.wave);
        chips.push_back(chip(raised ? text::format("{} {}%", wave, percent) : wave, ui::BROWN));
    } else if (game.stages.size() >= 2) {
        chips.push_back(chip(text::format("S{}/{}", game.stage + 1, game.stages.size()), STAGE_CHIP));
    }
    if (record.high_score) {
        chips.push_back(chip(text::format("HI {}", std::max(game.score, game.best_score)), BEST_CHIP));
    }
    return chips;
}

std::string footer_of(const CartGame& game) {
    const bool won = game.phase == CartPhase::Won;
    if (game.phase == CartPhase::Camp) return {}; // it shows the message itself
    if (!won && game.phase != CartPhase::Lost) return game.message;
    if (game.record.has_scoreboard()) return {};
    if (game.record.wave_mode == WaveMode::survivor) return "Choose Retry or Camp & Armory";
    const uint32_t best = std::max(game.score, game.best_score);
    const bool keeps_best = cart::goal_record(game).high_score;
    const bool new_best = game.new_best && keeps_best; // an earlier stage may have raised it
    if (won && game.score == 0) return "YOU WIN! · A to play again";
    if (won) {
        return new_best ? text::format("YOU WIN! NEW HI {}! · A to play again", best)
                        : text::format("YOU WIN! Score {} · A to play again", game.score);
    }
    if (new_best) return text::format("GAME OVER · NEW HI {}! · A to retry", best);
    if (keeps_best && game.score > 0) {
        return text::format("GAME OVER · Score {} (HI {}) · A to retry", game.score, best);
    }
    return "GAME OVER · A to try again";
}

std::optional<DialogLine> dialog_of(const CartGame& game) {
    if (game.phase == CartPhase::Intro) {
        if (!game.record.intro || game.intro_line >= game.record.intro->lines.size()) return std::nullopt;
        const CartIntro& intro = *game.record.intro;
        return DialogLine{intro.lines[game.intro_line], game.intro_speaker, game.intro_timer, DialogLine::Source::Intro,
                          intro.style, intro.emotion, intro.palette};
    }
    if (!game.say_box) return std::nullopt;
    return DialogLine{game.say_box->text, {}, game.say_timer, DialogLine::Source::Say, 3, 1, game.say_box->look};
}

// The other engines have displays of their own there, and so have cards, the camp and the end.
std::optional<StatusSign> sign_of(const CartGame& game) {
    const bool plays = game.phase == CartPhase::Intro || game.phase == CartPhase::Play;
    if (game.record.engine != RenderEngine::context || !plays || game.survivor_run.build_menu) return std::nullopt;
    std::optional<StatusSign> sign = modes::sign_of(game);
    if (sign && game.record.wave_mode == WaveMode::survivor) sign->top = roguelike::plates_end(game) + 1;
    return sign;
}

// Below what the script shows at the top. Whatever reaches further down leaves no room there.
void move_sign_clear(StatusLine& status, const std::vector<UiEntry>& overlay) {
    constexpr int TOP_END = 70;
    for (;;) {
        const auto [left, top, right, bottom] = place_sign(status).box;
        const UiRect sign{left, top, right - left, bottom - top, 0};
        const auto entry = std::ranges::find_if(overlay, [&](const UiEntry& shown) {
            const UiRect box = modes::box_of(shown);
            return box.y + box.height <= TOP_END && modes::overlap(box, sign);
        });
        if (entry == overlay.end()) return;
        const UiRect above = modes::box_of(*entry);
        status.sign->top = above.y + above.height + 2;
    }
}

} // namespace

StatusLine CartGame::status_line() const {
    if (record.loop) return {};
    if (record.custom) return {.chips = {}, .footer = {}, .dialog = dialog_of(*this)};
    StatusLine status{chips_of(*this), footer_of(*this), dialog_of(*this), sign_of(*this)};
    if (status.sign) move_sign_clear(status, ui_list);
    return status;
}

std::string CartGame::slot_label() const {
    const StatusLine line = status_line();
    return line.chips.empty() || line.chips[0].text.empty() ? title() : line.chips[0].text;
}

std::optional<std::string> CartGame::debug_state() const {
    if (record.custom) {
        if (!custom_error) return std::nullopt;
        return text::format("custom_error={}", *custom_error);
    }
    return text::format("phase={} px={:.2} py={:.2} pz={:.2} score={} lives={} collected={} defeated={} wave={} "
                        "actors_alive={}",
                        PHASES[static_cast<size_t>(phase)], player.at.x, player.at.y, player.jump_height, score, lives,
                        collected, defeated, wave, std::ranges::count(actors, true, &Actor::alive));
}
