// The handheld's 14 buttons, held now and in the frame before.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

struct HeldButtons {
    bool up = false;
    bool down = false;
    bool left = false;
    bool right = false;
    bool a = false;
    bool b = false;
    bool x = false;
    bool y = false;
    bool l1 = false;
    bool r1 = false;
    bool l2 = false;
    bool r2 = false;
    bool start = false;
    bool select = false;
};

using Button = bool HeldButtons::*;

struct Buttons {
    HeldButtons held;
    HeldButtons previous;
    bool hasty = false; // it is too soon to have read what the last press asked

    // Down now and not in the frame before.
    bool pressed(Button button) const { return held.*button && !(previous.*button); }
    bool released(Button button) const { return !(held.*button) && previous.*button; }
    // Pressed as the answer to a question about something that can't be taken back: one that follows at once is none.
    bool answers(Button button) const { return pressed(button) && !hasty; }
};

struct NamedButton {
    std::string_view name;
    Button button;
};

inline constexpr std::array<NamedButton, 14> BUTTON_NAMES = {{
    {"up", &HeldButtons::up},
    {"down", &HeldButtons::down},
    {"left", &HeldButtons::left},
    {"right", &HeldButtons::right},
    {"a", &HeldButtons::a},
    {"b", &HeldButtons::b},
    {"x", &HeldButtons::x},
    {"y", &HeldButtons::y},
    {"l1", &HeldButtons::l1},
    {"r1", &HeldButtons::r1},
    {"l2", &HeldButtons::l2},
    {"r2", &HeldButtons::r2},
    {"start", &HeldButtons::start},
    {"select", &HeldButtons::select},
}};
