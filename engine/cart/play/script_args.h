// What the functions of a cart's script read their arguments with. Positions count from 1, as in the messages.
#pragma once

#include "engine/cart/play/script_host.h"

#include <array>
#include <span>
#include <string>
#include <string_view>

struct ScriptArgs {
    std::string_view function; // for the messages
    std::span<const ScriptValue> values;

    size_t count() const { return values.size(); }
    // Nil when it is missing.
    const ScriptValue& at(size_t position) const;
    // Finite, and not above 10^15.
    Result<double> number(size_t position) const;
    Result<float> float32(size_t position) const;
    // The low 24 bits, 0xRRGGBB, from "#RRGGBB" or a number.
    Result<uint32_t> colour(size_t position) const;
    // Any value as text, cut to so many characters.
    std::string text(size_t position, size_t limit) const;
    // An actor of the game.
    Result<uint32_t> handle(const CartGame& game) const;
    template <size_t Count>
    Result<std::array<double, Count>> numbers() const {
        std::array<double, Count> all;
        for (size_t i = 0; i < Count; ++i) all[i] = TRY(number(i + 1));
        return all;
    }
};

namespace script_api {

using Function = Result<ScriptValue>(CartScriptHost& host, const ScriptArgs& args);

ScriptValue pair_table(double a, double b);

// The tools that have nothing to do with the stage: memory, overlay, sounds, geometry, ways (creative.cpp).
Function remember, recall;
Function ui_rect, ui_text, ui_bar, ui_panel;
Function tone, sweep;
Function rotate, spline, spring, steer, overlap, ik2;
Function grid_step;

} // namespace script_api
