// The rivals' innings: the player bowls an over to a rival batter and sets the field after the ball.
#include "engine/cart/modes/cricket.h"

#include "engine/base/text.h"
#include "engine/cart/modes/modes.h"
#include "engine/cart/modes/tables.h"
#include "engine/cart/stage/stage.h"

#include <algorithm>
#include <cmath>

namespace modes {

namespace {

constexpr float RUN_UP = 2.2F;        // how far behind the stumps the bowler starts
constexpr float SWING_TIME = 0.28F;
constexpr float REACHES_BAT = 0.96F;  // fraction of the flight

std::string_view aimed_delivery(const CricketMatch& match) {
    return match.pitch.y <= 1.2F ? "BOUNCER" : match.pitch.y <= 3.6F ? "GOOD LENGTH" : "YORKER";
}

Actor* find_bowler(CartGame& game) {
    const auto bowler =
        std::ranges::find_if(game.actors, [&](const Actor& actor) { return is_bowler(game.record, actor); });
    return bowler == game.actors.end() ? nullptr : &*bowler;
}

// Between balls the batter and the bowler go back to their places.
void take_places(CricketStep& step) {
    CartGame& game = step.game;
    const CricketMatch& match = step.match();
    const auto toward = [](float from, float to, float most) { return from + num::clamp(to - from, -most, most); };
    game.player.at.x = toward(game.player.at.x, match.crease.x, 3 * step.dt);
    if (Actor* bowler = find_bowler(game)) {
        const float before = bowler->at.y;
        bowler->at.x = match.bowl.x;
        bowler->at.y = toward(bowler->at.y, match.bowl.y - RUN_UP, 4 * step.dt);
        cart::walk_step(*bowler, step.dt, {0, (bowler->at.y - before) / std::fmax(step.dt, 0.001F)}, CRICKET_PACE);
    }
}

void update_clocks(CricketStep& step) {
    CricketMatch& match = step.match();
    if (match.innings_timer == BOWLING_BANNER) step.synth.push_tone(ToneWave::Triangle, 392, 784, 0.22F, 0.1F);
    num::count_down(match.innings_timer, step.dt);
    num::count_down(match.rival_swing_time, step.dt);
    step.game.player.swing_timer = match.rival_swing_time / 2;
}

// --- Aiming ---

void choose_spot(CricketStep& step) {
    CricketMatch& match = step.match();
    if (match.innings_timer > 2.1F) return; // an A meant for the last ball would lock the spot
    const Vec2 pad = cricket_pad(step.buttons);
    match.pitch.x = num::clamp(match.pitch.x + pad.x * 4.5F * step.dt, -1.35F, 1.35F);
    match.pitch.y = num::clamp(match.pitch.y + pad.y * 5 * step.dt, -1.8F, 4.4F);
    step.game.message = text::format("BOWL: D-Pad spot [{}] · A lock", aimed_delivery(match));
    if (!step.buttons.pressed(&HeldButtons::a)) return;
    match.state = CricketState::PowerMeter;
    match.meter = 0;
    match.meter_dir = 1;
    step.game.message = "Press A in the green zone to bowl!";
    step.synth.push_tone(ToneWave::Triangle, 520, 660, 0.05F, 0.06F);
}

void sweep_meter(CricketStep& step) {
    CricketMatch& match = step.match();
    match.meter = num::clamp(match.meter + match.meter_dir * 2.1F * step.dt, 0.0F, 1.0F);
    if (match.meter >= 1) match.meter_dir = -1;
    if (match.meter <= 0) match.meter_dir = 1;
    if (!step.buttons.pressed(&HeldButtons::a)) return;

    Actor& ball = step.ball;
    match.bowl_quality = 1 - 2 * std::fabs(match.meter - 0.5F);
    match.run_up = 0;
    match.state = CricketState::Bowled;
    ball.alive = false;
    ball.flight.struck = false;
    ball.at = match.bowl;
    ball.height = RELEASE_HEIGHT;
    ball.flight.progress = 0;
    ball.flight.duration = flight_time(match, {match.pitch.x, match.crease.y}, 5.5F + 2.8F * match.bowl_quality);
    step.game.message = text::format("Bowling {}! Watch the delivery...", aimed_delivery(match));
    step.synth.push_tone(ToneWave::Triangle, 320, 560, 0.08F, 0.07F);
}

// --- The delivery ---

void run_in(CricketStep& step) {
    CricketMatch& match = step.match();
    match.run_up = std::fmin(match.run_up + 2.6F * step.dt, 1.0F);
    if (Actor* bowler = find_bowler(step.game)) {
        bowler->at.y = match.bowl.y - RUN_UP * (1 - match.run_up);
        if (bowler->countdown <= 0) bowler->countdown = 0.65F;
        cart::walk_step(*bowler, step.dt, {0, 6}, CRICKET_PACE);
        bowler->look_angle = 1.57F;
    }
    if (match.run_up < 1) return;
    step.ball.alive = true;
    step.synth.push_noise_burst(NoiseFilter::HighPass, 1800, 0.8F, 0.07F, 0.09F);
}

StageState clean_bowled(CricketStep& step) {
    CartGame& game = step.game;
    CricketMatch& match = step.match();
    ++match.rival_wickets;
    cart::add_points(game, 60);
    cart::record_high_score(game);
    cart::spawn_particles(game, 0xFF84CEEC, 18, {match.crease.x, match.crease.y + 0.7F}, 0.8F);
    cart::push_popup(game, "CLEAN BOWLED! +60", 0xFFA8F288, match.crease, 2.4F);
    cart::shake_screen(game, 0.2F, 2);
    step.synth.push_tone(ToneWave::Square, 720, 1140, 0.15F, 0.12F);
    match.state = CricketState::ChooseSpot;
    return check_match_end(game, step.synth);
}

void rival_strikes(CricketStep& step) {
    CartGame& game = step.game;
    CricketMatch& match = step.match();
    Actor& ball = step.ball;
    const float heading = -1.57F + (2.1F * game.rng.unit() - 1.05F);
    float speed = 6.2F;
    ball.flight.fall_speed = 1.4F;
    if (match.bowl_quality < 0.32F) {
        speed = 14 + 5 * game.rng.unit();
        ball.flight.fall_speed = 5.5F + 3.3F * game.rng.unit();
    } else if (match.bowl_quality <= 0.48F) {
        speed = 11.2F;
        ball.flight.fall_speed = 4.8F;
    }
    ball.flight.velocity.x = std::cos(heading) * speed;
    ball.flight.velocity.y = std::sin(heading) * speed;
    ball.flight.since_struck = 0;
    match.state = CricketState::RivalStroke;
    game.message = "Rivals driving into the field!";
    step.synth.push_tone(ToneWave::Square, 480, 720, 0.08F, 0.1F);
}

StageState fly_bowled_ball(CricketStep& step) {
    CartGame& game = step.game;
    CricketMatch& match = step.match();
    Actor& ball = step.ball;
    if (match.run_up < 1) {
        run_in(step);
        return StageState::GoesOn;
    }
    if (Actor* bowler = find_bowler(game)) cart::walk_step(*bowler, step.dt, {}, CRICKET_PACE);

    const float flight = std::fmax(ball.flight.duration, 0.1F);
    ball.flight.progress += step.dt / flight;
    const float progress = ball.flight.progress;
    const float bounce_at = num::clamp((match.pitch.y - match.bowl.y) / std::fmax(match.crease.y - match.bowl.y, 1.0F),
                                       0.32F, 0.94F);
    const float rebound = bounce_at < 0.55F ? 0.88F : bounce_at > 0.85F ? 0.28F : 0.58F;
    ball.at.x = mix(match.bowl.x, match.pitch.x, std::fmin(progress, 1.0F));
    ball.at.y = mix(match.bowl.y, match.crease.y, progress);
    ball.height = delivery_height(progress * flight, bounce_at * flight, 17, rebound);

    const float part = num::clamp((progress - 0.38F) / 0.54F, 0.0F, 1.0F);
    game.player.at.x = mix(match.crease.x, match.pitch.x - 0.22F, smoothstep(part));
    const float left = flight * std::fmax(REACHES_BAT - progress, 0.0F);
    if (left < SWING_TIME) match.rival_swing_time = left + SWING_TIME;
    game.player.swing_timer = match.rival_swing_time / 2;
    if (progress < REACHES_BAT) return StageState::GoesOn;

    ++match.balls;
    if (std::fabs(match.pitch.x) < 0.55F && match.bowl_quality > 0.76F) return clean_bowled(step);
    rival_strikes(step);
    return StageState::GoesOn;
}

// --- The rivals' ball in the field ---

bool field_ball(CricketStep& step) {
    std::vector<Fielder>& fielders = step.match().fielders;
    const Vec2 ball = step.ball.at;
    const auto distance = [&](const Fielder& fielder) { return length(ball - fielder.at); };
    const auto nearest = std::ranges::min_element(fielders, {}, distance);
    for (Fielder& fielder : fielders) {
        if (&fielder == &*nearest) {
            run_fielder(fielder, ball, 4.4F, step.dt);
        } else {
            cart::walk_step(fielder.walk, step.dt, 0, 0, CRICKET_PACE);
            fielder.walk.heading = facing_of(fielder.at, ball);
        }
    }
    return nearest != fielders.end() && distance(*nearest) < 0.9F && step.ball.height <= 1.8F;
}

StageState end_rival_ball(CricketStep& step, std::string_view words, uint32_t runs, uint32_t colour) {
    CricketMatch& match = step.match();
    match.rival_runs += runs;
    match.state = CricketState::ChooseSpot;
    cart::push_popup(step.game, std::string(words), colour, match.crease, 2.3F);
    return check_match_end(step.game, step.synth);
}

StageState play_rival_stroke(CricketStep& step) {
    Actor& ball = step.ball;
    ball.flight.since_struck += step.dt;
    fly_ball(ball, step.dt, 0.82F, 0.45F);
    const bool fielded = field_ball(step);
    if (beyond_boundary(step.game.record, ball)) {
        const bool six = ball.height > 0.7F;
        return end_rival_ball(step, six ? "RIVAL SIX!" : "RIVAL FOUR!", six ? 6 : 4, 0xFF5260F4);
    }
    if (!fielded && ball.flight.since_struck <= 2.4F) return StageState::GoesOn;
    const bool stopped = ball.flight.since_struck <= 1.2F;
    return end_rival_ball(step, stopped ? "GREAT STOP! DOT!" : "FIELDED! 1 RUN", stopped ? 0 : 1, 0xFFA8F288);
}

} // namespace

StageState step_bowling(CricketStep& step) {
    CartGame& game = step.game;
    const CricketMatch& match = step.match();
    game.player.walk.heading = facing_of(game.player.at, match.bowl);
    cart::walk_step(game.player.walk, step.dt, 0, 0, CRICKET_PACE);
    update_clocks(step);
    if (match.state != CricketState::Bowled) take_places(step);
    switch (match.state) {
    case CricketState::ChooseSpot: choose_spot(step); break;
    case CricketState::PowerMeter: sweep_meter(step); break;
    case CricketState::Bowled: return fly_bowled_ball(step);
    case CricketState::RivalStroke: return play_rival_stroke(step);
    default: break;
    }
    return StageState::GoesOn;
}

} // namespace modes
