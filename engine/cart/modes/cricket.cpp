// A match of street cricket: its set-up, what lives around the pitch, wickets, and the change of innings.
#include "engine/cart/modes/cricket.h"

#include "engine/base/text.h"
#include "engine/cart/modes/modes.h"
#include "engine/cart/modes/tables.h"
#include "engine/cart/stage/stage.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace modes {

namespace {

constexpr float FIRST_BALL = 1.4F; // seconds
constexpr float HOMEWARD_PACE = 6.8F;
constexpr float AT_HOME = 0.12F;

struct FielderStart {
    Vec2 home;
    float facing;
    RGB shirt;
    RGB skin;
};
constexpr std::array<FielderStart, 5> FIELDERS = {{
    {{-7.2F, 0.6F}, 1.57F, {76, 136, 192}, {204, 152, 114}},
    {{7.4F, 0.8F}, 1.77F, {76, 136, 192}, {196, 146, 109}},
    {{-5.4F, -4.4F}, 1.97F, {68, 128, 184}, {188, 140, 104}},
    {{5.6F, -4.2F}, 2.17F, {68, 128, 184}, {180, 134, 99}},
    {{8.2F, 5.4F}, 2.37F, {82, 142, 198}, {172, 128, 94}},
}};

constexpr std::string_view BATTING_SHOUTS[] = {
    "OYE SIXER MAAR!",  "GAP MEIN KHEL!", "BHAG BHAG!",       "WATCH THE YORKER!",
    "A = GROUND DRIVE!", "B = LOFT IT!",   "SHABASH CAPTAIN!",
};
constexpr std::string_view BOWLING_SHOUTS[] = {"HIT THE STUMPS!", "GO FOR A YORKER!", "SAVE THE FOUR!"};
constexpr std::string_view NEIGHBOUR_SHOUTS[] = {"SHABASH!", "WATCH MY WINDOW!", "GOOD SHOT!"};

template <class List> auto any_of(CartGame& game, const List& list) {
    return list[game.rng.below(static_cast<uint32_t>(std::size(list)))];
}

Actor* find_ball(CartGame& game) {
    const auto ball = std::ranges::find_if(game.actors, [&](const Actor& actor) {
        return game.record.entities[actor.entity].role == EntityRole::ball;
    });
    return ball == game.actors.end() ? nullptr : &*ball;
}

// --- Street life ---

void pace(Actor& cat, CartGame& game, float dt) {
    cat.kind_timer -= dt;
    if (cat.kind_timer <= 0) {
        const bool rests = cat.dir.x == 0;
        const float heading = 6.283F * game.rng.unit();
        cat.kind_timer = rests ? 1.8F + 1.4F * game.rng.unit() : 2.6F + 1.8F * game.rng.unit();
        cat.dir.x = !rests ? 0 : std::cos(heading) < 0 ? -1.0F : 1.0F;
    }
    const float before = cat.at.x;
    const float way = cat.dir.x == 0 ? 0 : std::copysign(0.95F * dt, cat.dir.x);
    cat.at.x = num::clamp(cat.at.x + way, cat.home.x - 1.6F, cat.home.x + 1.6F);
    cart::walk_step(cat, dt, {(cat.at.x - before) / std::fmax(dt, 0.001F), 0}, 1.3F);
}

void stroll(Actor& dog, CartGame& game, float dt) {
    dog.wander_timer -= dt;
    if (dog.wander_timer <= 0) {
        dog.wander_timer = 2.2F + 2 * game.rng.unit();
        if (game.rng.unit() < 0.25F) {
            dog.dir.x = 0;
        } else if (std::fabs(dog.at.x - dog.home.x) > 3) {
            dog.dir.x = dog.at.x > dog.home.x ? -1.0F : 1.0F;
        } else {
            dog.dir.x = game.rng.unit() < 0.5F ? 1.0F : -1.0F;
        }
    }
    const float before = dog.at.x;
    const float edge = std::fmax(game.record.arena.half_w - 2.5F, 0.0F);
    const float way = dog.dir.x == 0 ? 0 : std::copysign(1.8F * dt, dog.dir.x);
    dog.at.x = num::clamp(dog.at.x + way, -edge, edge);
    cart::walk_step(dog, dt, {(dog.at.x - before) / std::fmax(dt, 0.001F), 0}, 2);
}

void update_actors(CartGame& game, float dt) {
    for (Actor& actor : game.actors) {
        const CartEntity& entity = game.record.entities[actor.entity];
        if (actor.alive && entity.role == EntityRole::npc) {
            if (entity.is(CreatureKind::cat)) pace(actor, game, dt);
            if (entity.is(CreatureKind::dog)) stroll(actor, game, dt);
        }
        num::count_down(actor.countdown, dt);
    }
}

void send_fielders_home(CartGame& game, float dt) {
    for (Fielder& fielder : game.cricket.fielders) {
        const Vec2 home = fielder.home;
        if (length(home - fielder.at) > AT_HOME) {
            run_fielder(fielder, home, HOMEWARD_PACE, dt);
            continue;
        }
        fielder.at = home;
        fielder.has_ball = false;
        cart::walk_step(fielder.walk, dt, 0, 0, CRICKET_PACE);
        fielder.walk.heading = facing_of(home, game.player.at);
    }
}

// --- Shouts ---

void shout_from_the_crowd(CartGame& game, float dt) {
    CricketMatch& match = game.cricket;
    match.crowd_shout_timer -= dt;
    if (match.crowd_shout_timer > 0) return;
    match.crowd_shout_timer = 3.2F + 2 * game.rng.unit();
    const float y = match.crease.y - 2.6F + 3.2F * game.rng.unit();
    const std::string_view shout = match.batting ? any_of(game, BATTING_SHOUTS) : any_of(game, BOWLING_SHOUTS);
    cart::push_popup(game, std::string(shout), 0xFFB2F29E, {1.9F - game.record.arena.half_w, y}, 2.2F);
}

std::string_view neighbour_line(CartGame& game, const CartEntity& neighbour) {
    if (neighbour.say.find('|') == std::string::npos) return any_of(game, NEIGHBOUR_SHOUTS);
    return text::trim(any_of(game, text::split(neighbour.say, '|')));
}

void shout_from_a_balcony(CartGame& game, float dt) {
    CricketMatch& match = game.cricket;
    match.window_shout_timer -= dt;
    if (match.window_shout_timer > 0) return;
    match.window_shout_timer = 4.5F + 2.7F * game.rng.unit();
    std::vector<uint32_t> neighbours;
    for (uint32_t i = 0; i < game.actors.size(); ++i) {
        const Actor& actor = game.actors[i];
        const CartEntity& entity = game.record.entities[actor.entity];
        const bool upstairs = entity.role == EntityRole::npc && entity.look == EntityLook::figure &&
                              actor.height > 1.5F;
        if (actor.alive && upstairs) neighbours.push_back(i);
    }
    if (neighbours.empty()) return;
    const Actor& actor = game.actors[any_of(game, neighbours)];
    const std::string line(neighbour_line(game, game.record.entities[actor.entity]));
    cart::push_popup(game, line, 0xFFBAF2FF, actor.at, actor.height + 2.4F);
}

void dress_batter(CartGame& game) {
    game.record.player.palette.shirt = BATTERS[game.cricket.batter % BATTERS.size()].colour;
}

} // namespace

// --- Shared by both innings ---

bool is_bowler(const CartRecord& record, const Actor& actor) {
    const CartEntity& entity = record.entities[actor.entity];
    return entity.role == EntityRole::foe || text::lower(entity.name) == "bowler";
}

Vec2 cricket_pad(const Buttons& buttons) {
    const HeldButtons& held = buttons.held;
    return {static_cast<float>(held.right - held.left), static_cast<float>(held.down - held.up)};
}

float facing_of(Vec2 from, Vec2 to) { return std::atan2(to.y - from.y, to.x - from.x); }

float flight_time(const CricketMatch& match, Vec2 target, float speed) {
    return std::fmax(length(target - match.bowl), 4.5F) / std::fmax(speed, 3.0F);
}

float delivery_height(float time, float bounce_time, float gravity, float rebound) {
    const float launch = (gravity / 2 * bounce_time * bounce_time - RELEASE_HEIGHT) / std::fmax(bounce_time, 0.05F);
    if (time < bounce_time) return std::fmax(RELEASE_HEIGHT + launch * time - gravity / 2 * time * time, 0.12F);
    const float since = time - bounce_time;
    return std::fmax(since * rebound * (gravity * bounce_time - launch) - gravity / 2 * since * since, 0.12F);
}

void fly_ball(Actor& ball, float dt, float roll, float bounce) {
    ball.flight.fall_speed -= 15 * dt;
    ball.height += ball.flight.fall_speed * dt;
    if (ball.height < 0.14F) {
        ball.height = 0.14F;
        ball.flight.velocity.x *= roll;
        ball.flight.velocity.y *= roll;
        ball.flight.fall_speed *= -bounce;
    }
    ball.at = ball.at + ball.flight.velocity * dt;
}

bool beyond_boundary(const CartRecord& record, const Actor& ball) {
    return std::fabs(ball.at.x) > record.arena.half_w - 0.6F || std::fabs(ball.at.y) > record.arena.half_h - 0.6F;
}

void run_fielder(Fielder& fielder, Vec2 target, float speed, float dt) {
    const Vec2 way = target - fielder.at;
    const float distance = length(way);
    if (distance < 0.001F) return cart::walk_step(fielder.walk, dt, 0, 0, CRICKET_PACE);
    const Vec2 velocity = way * (speed / distance);
    const float part = std::fmin(speed * dt / distance, 1.0F);
    fielder.at = fielder.at + way * part;
    cart::walk_step(fielder.walk, dt, velocity.x, velocity.y, CRICKET_PACE);
}

// --- The match ---

void set_up_cricket(CartGame& game) {
    game.cricket = {};
    CricketMatch& match = game.cricket;
    match.crease = game.record.player.at();
    const auto entity = std::ranges::find(game.record.entities, EntityRole::ball, &CartEntity::role);
    if (entity != game.record.entities.end() && !entity->positions.empty()) {
        match.bowl = {entity->positions[0].x, entity->positions[0].y};
    }
    for (const FielderStart& start : FIELDERS) {
        const auto [x, y] = start.home;
        const FigurePalette colours{start.shirt, {242, 234, 206}, {56, 58, 72}, {42, 34, 30}, start.skin};
        match.fielders.push_back({x, y, x, y, {0, 0, start.facing}, colours});
    }
    dress_batter(game);
    if (Actor* ball = find_ball(game)) ball->flight.pause = FIRST_BALL;
    game.message = "A Drive  B Loft  X Bowl  SELECT Scorecard";
}

StageState update_cricket(CartGame& game, const Buttons& buttons, Synth& synth, float dt) {
    CricketMatch& match = game.cricket;
    update_actors(game, dt);
    if (match.state != CricketState::InPlay && match.state != CricketState::RivalStroke) send_fielders_home(game, dt);
    shout_from_the_crowd(game, dt);
    shout_from_a_balcony(game, dt);

    const bool can_declare = match.state == CricketState::Waiting || match.state == CricketState::Delivery;
    if (match.batting && can_declare && buttons.pressed(&HeldButtons::x)) {
        game.start_bowling();
        return StageState::GoesOn;
    }

    Actor* ball = find_ball(game);
    Actor nowhere;
    CricketStep step{game, ball != nullptr ? *ball : nowhere, buttons, synth, dt};
    if (match.batting) {
        move_batter(step);
        if (ball != nullptr) step_batting(step);
        if (match.batting && match.state == CricketState::Waiting && match.balls >= match.balls_allowed) {
            cart::record_high_score(game);
            game.start_bowling();
        }
    } else if (ball != nullptr) {
        return step_bowling(step);
    }
    return StageState::GoesOn;
}

void batter_out(CartGame& game, std::string_view how, Synth& synth) {
    CricketMatch& match = game.cricket;
    const BatterProfile& out = BATTERS[match.batter % BATTERS.size()];
    match.out[match.batter % BATTERS.size()] = 1;
    ++match.wickets;
    if (game.lives > 0) --game.lives;
    match.batter = (match.batter + 1) % BATTERS.size();
    const BatterProfile& next = BATTERS[match.batter];
    dress_batter(game);

    game.freeze_timer = std::fmax(game.freeze_timer, 0.06F);
    cart::shake_screen(game, 0.2F, 2);
    cart::push_popup(game, text::format("{}! {} OUT!", how, out.name), 0xFF4C56F4, game.player.at, 2.5F);
    game.message = text::format("{} {}! Next: {} [{}]", out.name, how, next.name, next.style);
    synth.push_tone(ToneWave::Saw, 320, 120, 0.25F, 0.14F);

    if (match.wickets <= 3 && game.lives > 0) return;
    cart::record_high_score(game);
    game.start_bowling();
}

StageState check_match_end(CartGame& game, Synth& synth) {
    const CricketMatch& match = game.cricket;
    if (match.rival_runs > match.runs) {
        return cart::lose_on_points(game, synth);
    }
    if (match.balls < 6 && match.rival_wickets < 3) return StageState::GoesOn;
    cart::add_points(game, 180);
    return cart::advance_stage(game, synth);
}

} // namespace modes

void CartGame::start_bowling() {
    cricket.running = false;
    cricket.throwing = false;
    cricket.batting = false;
    cricket.state = CricketState::ChooseSpot;
    cricket.innings_timer = modes::BOWLING_BANNER;
    cricket.pitch = {0, 2};
    cricket.rival_runs = 0;
    cricket.rival_wickets = 0;
    cricket.balls = 0;
    player.swing_timer = 0;
    player.at = cricket.crease;
    for (Actor& actor : actors) {
        if (record.entities[actor.entity].role == EntityRole::ball) actor.alive = false;
    }
    message = "BOWL: D-Pad pick pitch bounce spot · A lock spot!";
}
