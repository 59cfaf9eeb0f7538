// The player's innings: deliveries, strokes, runs, and what the field makes of them.
#include "engine/cart/modes/cricket.h"

#include "engine/base/text.h"
#include "engine/cart/modes/modes.h"
#include "engine/cart/modes/tables.h"
#include "engine/cart/stage/stage.h"

#include <cmath>

namespace modes {

namespace {

constexpr float GRAVITY = 16.5F;  // of a delivery
constexpr float JUDGED_AT = 1.04F; // fraction of the flight at which a missed ball counts
constexpr float DEAD_AT = 1.25F;

const BatterProfile& batter_of(const CricketMatch& match) { return BATTERS[match.batter % BATTERS.size()]; }

// The last wicket has started the other innings already, and with it a state of its own.
void end_ball(CricketStep& step, float pause) {
    if (!step.match().batting) return;
    step.match().state = CricketState::Waiting;
    step.ball.flight.pause = pause;
}

void add_runs(CartGame& game, uint32_t runs) {
    CricketMatch& match = game.cricket;
    match.runs += runs;
    match.batter_runs[match.batter % BATTERS.size()] += runs;
    cart::add_points(game, runs * 10);
    cart::record_high_score(game);
}

// --- The delivery ---

void deliver(CricketStep& step) {
    CartGame& game = step.game;
    CricketMatch& match = step.match();
    match.lofted = match.missed = match.running = match.throwing = false;
    match.run_end = 0;
    match.run_progress = 0;
    match.runs_this_ball = 0;
    for (Fielder& fielder : match.fielders) fielder.has_ball = false;
    game.rng.step();
    match.delivery = game.rng.state & 3;
    match.state = CricketState::Delivery;
    for (Actor& actor : game.actors) {
        if (actor.alive && is_bowler(game.record, actor)) actor.countdown = 0.65F;
    }
    const DeliveryKind& kind = DELIVERIES[match.delivery];
    const BatterProfile& batter = batter_of(match);
    game.message = text::format("{} [{}] · {} · A Drive / B Loft!", batter.name, batter.style, kind.name);

    Actor& ball = step.ball;
    match.ball_speed = game.record.entities[ball.entity].speed * kind.speed;
    ball.alive = true;
    ball.flight.landing = {match.crease.x + 0.9F * game.rng.unit() - 0.45F, match.crease.y};
    ball.flight.duration = flight_time(match, ball.flight.landing, match.ball_speed);
    ball.at = match.bowl;
    ball.height = RELEASE_HEIGHT;
    ball.flight.progress = 0;
    step.synth.push_tone(ToneWave::Triangle, 290, 510, 0.05F, 0.05F);
}

// --- The stroke ---

struct Contact {
    uint32_t quality = 0; // 3 is the best, 0 a miss
    float error = 0;      // seconds; below 0 too early
    float offset = 0;     // how far the ball passes from the batter
};

Contact meet_ball(const CricketStep& step) {
    const CricketMatch& match = step.match();
    const Actor& ball = step.ball;
    const float error = ball.flight.duration * (ball.flight.progress - DELIVERIES[match.delivery].ideal);
    Contact contact{0, error, step.game.player.at.x - ball.at.x};
    if (std::fabs(contact.offset) >= 1.6F || ball.flight.progress <= 0.35F) return contact;
    const float miss = std::fabs(error) + 0.14F * std::fmax(std::fabs(contact.offset) - 0.45F, 0.0F);
    const float tolerance = batter_of(match).tolerance;
    contact.quality = miss < tolerance + 0.1F ? 3 : miss < tolerance + 0.21F ? 2 : miss < tolerance + 0.34F ? 1 : 0;
    return contact;
}

std::string_view stroke_name(uint32_t quality, bool lofted) {
    if (quality == 3) return lofted ? "LOFTED CRACK!" : "CRISP DRIVE!";
    if (quality == 2) return lofted ? "HIGH LOFT!" : "GROUND DRIVE!";
    return "EDGED";
}

void strike(CricketStep& step, const Contact& contact, bool lofted) {
    CartGame& game = step.game;
    CricketMatch& match = step.match();
    Actor& ball = step.ball;
    const float quality = static_cast<float>(contact.quality);
    const float power = batter_of(match).power;
    const float heading = facing_of(game.player.at, match.bowl) + match.aim - 0.22F * contact.offset +
                          0.9F * contact.error;
    const float speed = (3.1F * quality + 6.8F) * power * num::clamp(match.ball_speed / 5.4F, 0.85F, 1.25F);
    const float loft = contact.quality == 3 ? 7 * power : contact.quality == 2 ? 4.6F : 3.2F;
    ball.flight.velocity.x = std::cos(heading) * speed;
    ball.flight.velocity.y = std::sin(heading) * speed;
    ball.flight.fall_speed = lofted ? loft : 0.75F + 0.22F * quality;
    ball.flight.since_struck = 0;
    match.last_shot = stroke_name(contact.quality, lofted);
    match.lofted = lofted;
    match.state = CricketState::InPlay;
    ++match.balls;

    const bool crisp = contact.quality == 3;
    game.flash = 1;
    cart::spawn_particles(game, 0xFF0AD6FF, 8 + 4 * contact.quality, ball.at, ball.height + 0.2F);
    cart::push_popup(game, match.last_shot, crisp ? 0xFF48E0FF : 0xFFDAF0F2, ball.at, ball.height + 1.3F);
    if (crisp) {
        game.freeze_timer = std::fmax(game.freeze_timer, 0.04F);
        cart::shake_screen(game, 0.1F, 1.2F);
    }
    step.synth.push_tone(ToneWave::Square, 520 + 180 * quality, 960, 0.09F, 0.13F);
    game.message = "Press A to RUN between wickets! Fielders chasing!";
}

// True when the bat met the ball.
bool swing(CricketStep& step, bool judged) {
    const bool drive = step.buttons.pressed(&HeldButtons::a);
    const bool loft = step.buttons.pressed(&HeldButtons::b);
    if (!(drive || loft) || step.game.player.swing_timer > 0 || step.match().missed) return false;
    step.game.player.swing_timer = 0.28F;
    step.synth.push_noise_burst(NoiseFilter::HighPass, 2200, 0.8F, 0.09F, 0.1F);
    if (judged) return false;
    const Contact contact = meet_ball(step);
    step.match().missed = contact.quality == 0;
    if (step.match().missed) return false;
    strike(step, contact, loft && !drive);
    return true;
}

void judge_missed_ball(CricketStep& step) {
    CartGame& game = step.game;
    CricketMatch& match = step.match();
    ++match.balls;
    const bool straight = std::fabs(step.ball.flight.landing.x - match.crease.x) < 0.5F;
    if (straight && DELIVERIES[match.delivery].name != "BOUNCER") return batter_out(game, "BOWLED", step.synth);
    cart::push_popup(game, "DOT BALL", 0xFFB2C4CC, game.player.at, 2);
    game.message = "Dot ball! Watch the bounce ring · A Drive / B Loft";
}

void fly_delivery(CricketStep& step) {
    const CricketMatch& match = step.match();
    const DeliveryKind& kind = DELIVERIES[match.delivery];
    Actor& ball = step.ball;
    const float flight = std::fmax(ball.flight.duration, 0.1F);
    const bool judged = ball.flight.progress >= JUDGED_AT;
    ball.flight.progress += step.dt / flight;
    ball.at.x = mix(match.bowl.x, ball.flight.landing.x, ball.flight.progress);
    ball.at.y = mix(match.bowl.y, match.crease.y, ball.flight.progress);
    ball.height = delivery_height(ball.flight.progress * flight, flight * kind.bounce_at, GRAVITY, kind.rebound);
    if (swing(step, judged)) return;
    if (!judged && ball.flight.progress >= JUDGED_AT) judge_missed_ball(step);
    if (ball.flight.progress > DEAD_AT) end_ball(step, NEXT_BALL);
}

// --- The ball in play ---

const CartProp* window_hit(const CartRecord& record, const Actor& ball) {
    if (ball.height <= 1.4F) return nullptr;
    for (const CartProp& prop : record.props) {
        if (prop.kind != PropKind::house) continue;
        const bool inside = std::fabs(ball.at.x - prop.x) < 0.52F * prop.w &&
                            std::fabs(ball.at.y - prop.y) < 0.52F * prop.d + 0.4F;
        if (inside) return &prop;
    }
    return nullptr;
}

void break_window(CricketStep& step) {
    CartGame& game = step.game;
    const Actor& ball = step.ball;
    ++step.match().windows_broken;
    add_runs(game, 6);
    cart::spawn_particles(game, 0xFFFFEED4, 22, ball.at, ball.height);
    cart::shake_screen(game, 0.2F, 2);
    step.synth.push_noise_burst(NoiseFilter::HighPass, 3200, 0.9F, 0.22F, 0.2F);
    if (step.match().windows_broken == 1) {
        cart::push_popup(game, "GLASS SHATTER! +6!", 0xFF5CE2FF, ball.at, ball.height + 1.2F);
        game.message = "AUNTIE: MERA SHEESHA! +6  Last window!";
    } else {
        cart::push_popup(game, "MERA SHEESHA!! OUT!", 0xFF5870FF, ball.at, ball.height + 1);
        batter_out(game, "GLASS OUT", step.synth);
    }
    end_ball(step, 1.8F);
}

void score_boundary(CricketStep& step) {
    CartGame& game = step.game;
    const CartArena& arena = game.record.arena;
    const bool six = step.ball.height > 0.7F && step.match().lofted;
    add_runs(game, six ? 6 : 4);
    game.flash = 1.4F;
    game.message = six ? "MASSIVE SIX! +6" : "BOUNDARY FOUR! +4";
    const float right = std::fmax(arena.half_w - 2, 0.0F);
    const float bottom = std::fmax(arena.half_h - 2, 0.0F);
    cart::push_popup(game, game.message, 0xFF48E0FF,
                     {num::clamp(step.ball.at.x, -right, right), num::clamp(step.ball.at.y, -bottom, bottom)}, 2.2F);
    step.synth.push_tone(ToneWave::Square, 784, 1175, 0.16F, 0.12F);
    end_ball(step, NEXT_BALL);
}

void run_between_wickets(CricketStep& step) {
    CartGame& game = step.game;
    CricketMatch& match = step.match();
    if (!match.running) {
        cart::walk_step(game.player.walk, step.dt, 0, 0, CRICKET_PACE);
        if (!step.buttons.pressed(&HeldButtons::a)) return;
        match.running = true;
        match.run_progress = 0;
    }
    const float distance = std::fmax(std::fabs(match.crease.y - match.bowl.y), 4.0F);
    const float speed = batter_of(match).run_speed;
    match.run_progress += step.dt * speed / distance;
    const float near = match.crease.y, far = match.bowl.y + 0.8F;
    const float from = match.run_end == 0 ? near : far, to = match.run_end == 0 ? far : near;
    game.player.at.x = match.crease.x + 0.55F;
    game.player.at.y = mix(from, to, std::fmin(match.run_progress, 1.0F));
    cart::walk_step(game.player.walk, step.dt, 0, std::copysign(speed, to - from), CRICKET_PACE);
    if (match.run_progress < 1) return;

    match.running = false;
    match.run_end ^= 1;
    ++match.runs_this_ball;
    add_runs(game, 1);
    cart::push_popup(game, text::format("{} RUN!", match.runs_this_ball), 0xFFA8F288, game.player.at, 2);
    step.synth.push_tone(ToneWave::Square, 660, 880, 0.08F, 0.09F);
}

// The whole field runs for the ball; the first to reach it catches it or throws it in.
void chase_ball(CricketStep& step) {
    CricketMatch& match = step.match();
    const Actor& ball = step.ball;
    Fielder* taker = nullptr;
    for (Fielder& fielder : match.fielders) {
        run_fielder(fielder, ball.at, 3.5F, step.dt);
        const float distance = length(fielder.at - ball.at);
        if (taker == nullptr && distance < 0.85F) taker = &fielder;
    }
    if (taker == nullptr) return;
    taker->has_ball = true;
    if (ball.height > 0.85F && match.lofted && ball.flight.since_struck > 0.24F) {
        batter_out(step.game, "CAUGHT", step.synth);
        return end_ball(step, NEXT_BALL);
    }
    match.throwing = true;
    match.throw_progress = 0;
    match.throw_from = taker->at;
    step.synth.push_tone(ToneWave::Triangle, 420, 620, 0.06F, 0.06F);
}

void throw_in(CricketStep& step) {
    CricketMatch& match = step.match();
    match.throw_progress += 1.45F * step.dt;
    const float part = std::fmin(match.throw_progress, 1.0F);
    step.ball.at.x = mix(match.throw_from.x, match.crease.x, part);
    step.ball.at.y = mix(match.throw_from.y, match.crease.y, part);
    step.ball.height = 1.1F + 5.2F * part * (1 - part);
    for (Fielder& fielder : match.fielders) cart::walk_step(fielder.walk, step.dt, 0, 0, CRICKET_PACE);
    if (match.throw_progress < 1) return;
    if (match.running && match.run_progress > 0.14F && match.run_progress < 0.88F) {
        batter_out(step.game, "RUN OUT", step.synth);
    } else {
        step.game.message = "Ball returned  |  SELECT Scorecard";
    }
    end_ball(step, NEXT_BALL);
}

void play_struck_ball(CricketStep& step) {
    CricketMatch& match = step.match();
    Actor& ball = step.ball;
    ball.flight.since_struck += step.dt;
    if (!match.throwing) {
        fly_ball(ball, step.dt, 0.86F, 0.42F);
        if (window_hit(step.game.record, ball) != nullptr) return break_window(step);
        if (beyond_boundary(step.game.record, ball)) return score_boundary(step);
    }
    run_between_wickets(step);
    if (match.throwing) return throw_in(step);
    chase_ball(step);
    const bool in_play = match.state == CricketState::InPlay && !match.throwing;
    if (in_play && ball.flight.since_struck > 4.2F) end_ball(step, 1.6F);
}

} // namespace

void move_batter(CricketStep& step) {
    CartGame& game = step.game;
    CricketMatch& match = step.match();
    if (match.state == CricketState::InPlay) return;
    const Vec2 pad = cricket_pad(step.buttons);
    const Vec2 before = game.player.at;
    match.aim = num::clamp(match.aim + pad.x * 2.1F * step.dt, -1.3F, 1.3F);
    game.player.at.x = num::clamp(before.x + pad.x * 2.8F * step.dt, match.crease.x - 1.45F, match.crease.x + 1.45F);
    game.player.at.y = num::clamp(before.y + pad.y * 2.2F * step.dt, match.crease.y - 0.95F, match.crease.y + 0.65F);
    const Vec2 velocity = (game.player.at - before) * (1 / std::fmax(step.dt, 0.001F));
    cart::walk_step(game.player.walk, step.dt, velocity.x, velocity.y, CRICKET_PACE);
    game.player.walk.heading = facing_of(game.player.at, match.bowl);
}

void step_batting(CricketStep& step) {
    switch (step.match().state) {
    case CricketState::Waiting:
        step.ball.flight.pause -= step.dt;
        if (step.ball.flight.pause <= 0 && step.match().balls < step.match().balls_allowed) deliver(step);
        break;
    case CricketState::Delivery: fly_delivery(step); break;
    case CricketState::InPlay: play_struck_ball(step); break;
    default: break;
    }
}

} // namespace modes
