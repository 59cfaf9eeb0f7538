// The table of consoles: how each folder's model is drawn. It has a part in each file of models.
#pragma once

#include <span>
#include <string_view>

struct RenderContext;

namespace theme_consoles {

struct ConsoleModel {
    std::string_view tag; // the folder's name
    void (*draw)(RenderContext& context) = nullptr;
};

std::span<const ConsoleModel> handheld_models();
std::span<const ConsoleModel> cartridge_console_models();
std::span<const ConsoleModel> disc_console_models();
std::span<const ConsoleModel> computer_models();
std::span<const ConsoleModel> other_models(); // arcade cabinets, and folders that hold no console's games

} // namespace theme_consoles
