// What any player takes for granted, whatever the cart: asked after every frame.
#pragma once

#include "engine/cart/cart_game.h"

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct Complaint {
    std::string rule;
    std::string what;
};

// What the rules remember of a frame.
struct Moment {
    CartPhase phase = CartPhase::Intro;
    uint32_t stage = 0;
    uint32_t restarts = 0;
    bool inside = false;
    uint32_t room = 0;
    bool speaks = false;
    bool frozen = false; // after a hit
    bool build_menu = false;
    float play_time = 0;
    uint32_t score = 0;
    uint32_t best_score = 0;
    uint32_t lives = 0;
    uint32_t collected = 0;
    uint32_t defeated = 0;
    uint32_t wave = 0;
    double starts = 0; // of the script, and the calls of its update
    double updates = 0;
    std::vector<bool> there; // the actors that are alive
    uint32_t near = 0;       // of them within the player's reach, and bolts on their way
    bool at_exit = false;

    explicit Moment(const CartGame& game);
};

class Referee {
public:
    // `cart` is the text that the game was made from.
    Referee(const CartGame& game, std::string_view cart) : before_(game), cart_(cart) {}

    std::optional<Complaint> after_frame(const CartGame& game);

private:
    std::optional<Complaint> compare_with_lone_stage(const CartGame& game) const;
    std::optional<Complaint> check_things(const CartGame& game, const Moment& now);

    Moment before_;
    std::string cart_;
    std::map<uint32_t, std::vector<bool>> left_; // by place, 0 outside: the actors that were alive at the door
};

// Where two games that should be the same differ.
std::optional<std::string> difference(const CartGame& game, const CartGame& other);
