// What the two innings of street cricket share.
#pragma once

#include "engine/base/vec.h"
#include "engine/cart/stage/stage.h"

#include <string_view>

struct Buttons;

namespace modes {

inline constexpr float CRICKET_PACE = 4;       // a full stride of players and fielders
inline constexpr float RELEASE_HEIGHT = 1.55F; // of the ball in the bowler's hand
inline constexpr float NEXT_BALL = 1.85F;      // seconds
inline constexpr float BOWLING_BANNER = 2.8F;   // seconds of "your turn to bowl"

// What one frame of an innings works with.
struct CricketStep {
    CartGame& game;
    Actor& ball;
    const Buttons& buttons;
    Synth& synth;
    float dt;

    CricketMatch& match() const { return game.cricket; }
};

void move_batter(CricketStep& step);
void step_batting(CricketStep& step);
StageState step_bowling(CricketStep& step);

bool is_bowler(const CartRecord& record, const Actor& actor);
// Left and right, up and down on the d-pad as -1, 0 or 1.
Vec2 cricket_pad(const Buttons& buttons);
float facing_of(Vec2 from, Vec2 to);
// Never shorter than a real pitch; a speed that is no number counts as the slowest.
float flight_time(const CricketMatch& match, Vec2 target, float speed);
// The height of a delivery after `time` seconds: thrown so that it bounces at `bounce_time`, then keeping a part of its
// speed.
float delivery_height(float time, float bounce_time, float gravity, float rebound);

// A struck ball in the air: `roll` and `bounce` are what it keeps of its speeds when it touches the ground.
void fly_ball(Actor& ball, float dt, float roll, float bounce);
bool beyond_boundary(const CartRecord& record, const Actor& ball);
// Runs at most as far as the target.
void run_fielder(Fielder& fielder, Vec2 target, float speed, float dt);

} // namespace modes
