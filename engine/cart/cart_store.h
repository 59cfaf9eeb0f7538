// The folder of cart files. A file that is replaced stays in its ".history", which keeps 20 versions of each cart.
#pragma once

#include "engine/base/file.h"

#include <optional>

namespace cart_store {

namespace fs = std::filesystem;

// $KEPLOW_CARTS_DIR, or "carts" in the working folder.
fs::path carts_dir();

// The next path of a listing that ends in ".json", in the file system's order; nothing at its end.
//     fs::directory_iterator listing(cart_store::carts_dir(), error);
//     while (const std::optional<fs::path> path = cart_store::next_json_file(listing)) ...
std::optional<fs::path> next_json_file(fs::directory_iterator& listing);

// Gives back the path of the file, which is named after the slug of the id. What it holds already isn't written again.
Result<fs::path> save_cart(const fs::path& folder, std::string_view id, std::string_view json);
// The same for a file that has its name already, given without ".json".
Result<fs::path> save_file(const fs::path& folder, std::string_view name, std::string_view json);

} // namespace cart_store
