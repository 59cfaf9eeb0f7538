// The card pictures of the games on this device, kept in memory and in the data folder's "thumbs".
#pragma once

#include "app/carts/catalogue.h"
#include "app/net/previews.h"

#include <map>

// By game id. An entry without pictures: there is no file, and the game has to be rendered.
using CardImageCache = std::map<std::string, std::optional<CardImages>, std::less<>>;

namespace app {

file::fs::path thumb_path(const file::fs::path& data, std::string_view id);
// From the stored picture, else from the program's preview of that name. The times tell which cart a stored one shows.
std::optional<CardImages> load_card_images(const file::fs::path& data, std::string_view id,
                                           const catalogue::FileTimes& cart_times);
void save_card_thumbnail(const CardImages& images, const file::fs::path& data, std::string_view id,
                         const catalogue::FileTimes& cart_times);

// Makes room for the next picture: drops those of cards that aren't seen once there are many. The files stay.
void forget_unseen_cards(std::span<const size_t> seen, CardImageCache& cache, const catalogue::Games& games);
// Of the games whose cards are seen, the first that nobody has looked up.
std::optional<size_t> next_uncached_card(std::span<const size_t> seen, const CardImageCache& cache,
                                         const catalogue::Games& games);
// The first that has to be rendered: all in their turn, or only the selected game once the selection has rested.
std::optional<size_t> card_render_due(std::span<const size_t> seen, const CardImageCache& cache,
                                      const catalogue::Games& games, bool render_all, size_t selected,
                                      float rest_seconds);

} // namespace app
