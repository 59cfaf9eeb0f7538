// Somebody who plays a cart with buttons, and may look into the game to know where to go.
#pragma once

#include "engine/cart/cart_game.h"
#include "tests/fuzz/chooser.h"
#include "tests/fuzz/play/ways.h"

#include <memory>

HeldButtons any_buttons(Chooser& random);

class Player {
public:
    explicit Player(uint64_t seed) : random_{seed} {}

    // What to hold in the next frame.
    HeldButtons next(const CartGame& game, const RenderContext& context);

private:
    struct Aim {
        Vec2 at{};
        float reach = 0.4F;
        bool is_door = false;
    };

    void look_around(const CartGame& game);
    void take_care(const CartGame& game);
    Aim choose_aim(const CartGame& game);
    std::optional<Aim> nearest_actor(const CartGame& game, EntityRole role) const;
    std::optional<Aim> choose_door(const CartGame& game);
    HeldButtons walk(const CartGame& game, const RenderContext& context);
    HeldButtons row(const CartGame& game, const RenderContext& context) const;
    HeldButtons play(const CartGame& game, const RenderContext& context);

    Chooser random_;
    uint32_t frame_ = 0;
    HeldButtons held_;
    uint32_t whim_frames_ = 0; // with any buttons at all

    // Of the place where the player is
    std::unique_ptr<Ways> ways_;
    bool careful_ = false; // they know every narrow gap, and take long to find
    uint32_t arrived_ = 0; // in which frame, outside or in the first room
    Vec2 stood_at_{};      // at the last decision
    uint32_t restarts_ = 0;
    bool inside_ = false;
    uint32_t room_ = 0;
    size_t visits_ = 0; // doors to go through before the goal counts
    std::optional<Aim> aim_;
};
