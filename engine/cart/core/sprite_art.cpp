#include "engine/cart/core/sprite_art.h"

#include <array>
#include <span>

namespace core_cart {
namespace {

using Rows = std::string_view[];

constexpr Rows PLAYER_STAND = {
    "....hhhhh.....", //
    "...hhhhhhh....", //
    "..h#sssss#h...", //
    "...#s#s#s#....", //
    "...#sssss#....", //
    "..##fffff##...", //
    ".#ddcccccdd#..", //
    ".#dclccclcd#..", //
    ".#dcccccccd#..", //
    ".#ddcccccdd#..", //
    "..#dfffffd#...", //
    "..#dcccccd#...", //
    "..#ddcccdd#...", //
    "...#pp#pp#....", //
    "...#pp#pp#....", //
    "...#pp#pp#....", //
    "...###.###....", //
};

constexpr Rows PLAYER_STEP_A = {
    "....hhhhh.....", //
    "...hhhhhhh....", //
    "..h#sssss#h...", //
    "...#s#s#s#....", //
    "...#sssss#....", //
    "..##fffff##...", //
    ".#ddcccccdd#..", //
    ".#dclccclcd#..", //
    ".#dcccccccd#..", //
    ".#ddcccccdd#..", //
    "..#dfffffd#...", //
    "..#dcccccd#...", //
    "..#ddcccdd#...", //
    "..#pp#..#pp#..", //
    ".#pp#....#pp#.", //
    ".###......###.", //
};

constexpr Rows PLAYER_STEP_B = {
    "....hhhhh.....", //
    "...hhhhhhh....", //
    "..h#sssss#h...", //
    "...#s#s#s#....", //
    "...#sssss#....", //
    "..##fffff##...", //
    ".#ddcccccdd#..", //
    ".#dclccclcd#..", //
    ".#dcccccccd#..", //
    ".#ddcccccdd#..", //
    "..#dfffffd#...", //
    "..#dcccccd#...", //
    "..#ddcccdd#...", //
    "....#pp#pp#...", //
    "...#pp#..#pp#.", //
    "...###....###.", //
};

constexpr Rows FIGURE = {
    "...hhhhhh...", //
    "..hhhhhhhh..", //
    "...#ssss#...", //
    "...#s#s##...", //
    "...#ssss#...", //
    "..#dddddd#..", //
    ".#dccccccd#.", //
    ".#dclcccld#.", //
    ".#dccccccd#.", //
    ".#dccccccd#.", //
    ".#ddccccdd#.", //
    "..#dccccd#..", //
    "..#ddccdd#..", //
    "..#dd..dd#..", //
    "..###..###..", //
};

constexpr Rows GEM = {
    "....#....", //
    "...#l#...", //
    "..#lgl#..", //
    ".#lcccl#.", //
    "#dclglcd#", //
    "#dccclcd#", //
    ".#dcccd#.", //
    "..#dcd#..", //
    "...#d#...", //
    "....#....", //
};

constexpr Rows COIN = {
    "..####..", //
    ".#llll#.", //
    "#lcllcl#", //
    "#lcggcl#", //
    "#lcggcl#", //
    "#dccccd#", //
    ".#dddd#.", //
    "..####..", //
};

constexpr Rows ORB = {
    "..#####..", //
    ".#clllc#.", //
    "#clggglc#", //
    "#cgglggc#", //
    "#cclllcc#", //
    "#dccclcd#", //
    ".#ddddd#.", //
    "..#####..", //
};

constexpr Rows STAR = {
    "....g....", //
    "...lgl...", //
    "##clglc##", //
    ".#cgggc#.", //
    "..#lgl#..", //
    ".#cl#lc#.", //
    ".#d#.#d#.", //
};

constexpr Rows HEART = {
    ".###.###.", //
    "#cll#llc#", //
    "#lglcllc#", //
    "#ccccccd#", //
    ".#ccccd#.", //
    "..#ccd#..", //
    "...#d#...", //
    "....#....", //
};

constexpr Rows CHEST = {
    ".##########.", //
    "#llccccccdd#", //
    "#ccccggcccc#", //
    "#####gg#####", //
    "#ddccccccdd#", //
    "#ddccccccdd#", //
    "#dddddddddd#", //
    ".##########.", //
};

constexpr Rows FLAG = {
    ".g........", //
    ".#llcccc..", //
    ".#lcccccc.", //
    ".#ccccccd.", //
    ".#ddddcc..", //
    ".#........", //
    ".#........", //
    ".#........", //
    ".#........", //
    "###.......", //
};

constexpr Rows MUSHROOM = {
    "...######...", //
    ".##clllcc##.", //
    "#clggccggcd#", //
    "#cccccccccd#", //
    "#dddddddddd#", //
    "...#gggg#...", //
    "...#gllg#...", //
    "...#gggg#...", //
    "..########..", //
};

constexpr Rows SLIME = {
    "....######....", //
    "..##llllcc##..", //
    ".#llgccccccc#.", //
    "#llcccccccccc#", //
    "#cc#e#cc#e#cc#", //
    "#cc#e#cc#e#cc#", //
    "#dccccccccccd#", //
    "#dddddddddddd#", //
    ".############.", //
};

constexpr Rows SPIKES = {
    ".....l.....", //
    "....#l#....", //
    ".l..#c#..l.", //
    "#l#.#c#.#l#", //
    "#c###c###c#", //
    "#d#d#d#d#d#", //
    "###########", //
};

constexpr Rows MONSTER = {
    "...######...", //
    "..#dddddd#..", //
    ".#d#e##e#d#.", //
    ".#dddddddd#.", //
    "..##cccc##..", //
    ".#ddccccdd#.", //
    "#dccccccccd#", //
    "#d#cccccc#d#", //
    ".#ddccccdd#.", //
    "..#dd##dd#..", //
    "..#dd..dd#..", //
    "..###..###..", //
};

constexpr Rows BAT_WINGS_UP = {
    "#...........#", //
    "##..#####..##", //
    "###dcccccd###", //
    ".##d#e#e#d##.", //
    "..##ddddd##..", //
    "....#d#d#....", //
};

constexpr Rows BAT_WINGS_DOWN = {
    "....#####....", //
    "...dcccccd...", //
    "..#d#e#e#d#..", //
    ".###ddddd###.", //
    "###..#d#..###", //
    "#...........#", //
};

constexpr Rows CRAB = {
    ".##.......##.", //
    "#ll#.#e#.#ll#", //
    ".#c#######c#.", //
    ".#lcccccccd#.", //
    "#d#ddddddd#d#", //
    "#..#.#.#.#..#", //
};

constexpr Rows BIRD = {
    "....####...", //
    "...#lccc#..", //
    "..#lccc#e#.", //
    ".#dcccccll#", //
    "##ddddddd..", //
    "....#.#....", //
};

constexpr Rows BEAST = {
    "........###..", //
    ".......#lcc#.", //
    ".######l#e#c#", //
    "#dccccccccdd#", //
    "#dccccccccdd#", //
    ".#dd#####dd#.", //
    ".#d#.....#d#.", //
};

constexpr Rows SNAKE = {
    ".......###..", //
    "......#l#e#.", //
    "..####lccc#.", //
    ".#lcccdddd..", //
    "#dcccdd.....", //
    ".#####......", //
};

constexpr Rows GHOST = {
    "...######...", //
    "..#llllll#..", //
    ".#llcccccl#.", //
    ".#l#e##e#l#.", //
    ".#lccccccd#.", //
    ".#lccccccd#.", //
    ".#lc#cc#cd#.", //
    ".#d..##..d#.", //
};

constexpr Rows KEY = {
    "..###.....", //
    ".#lgl#....", //
    ".#g#g####.", //
    ".#lgl#c#c#", //
    "..###..#.#", //
};

constexpr Rows POTION = {
    "..###..", //
    "..#g#..", //
    ".#lcl#.", //
    "#lcccd#", //
    "#lcggd#", //
    "#dddd#.", //
    ".####..", //
};

constexpr Rows SCROLL = {
    "#######", //
    "#glllg#", //
    ".#ccc#.", //
    ".#clc#.", //
    ".#ccc#.", //
    "#gdddg#", //
    "#######", //
};

constexpr Rows DISC = {
    "..###..", //
    ".#ddd#.", //
    "#dgggd#", //
    "#dglgd#", //
    "#dgggd#", //
    ".#ddd#.", //
    "..###..", //
};

struct SpriteArt {
    std::string_view key;
    std::span<const std::string_view> rows;
};

// By art::Index.
constexpr std::array<SpriteArt, art::COUNT> SPRITES = {{
    {PLAYER_KEY, PLAYER_STAND},
    {PLAYER_KEY, PLAYER_STEP_A},
    {PLAYER_KEY, PLAYER_STEP_B},
    {FIGURE_KEY, FIGURE},
    {ITEM_KEY, GEM},
    {ITEM_KEY, COIN},
    {ITEM_KEY, ORB},
    {ITEM_KEY, STAR},
    {ITEM_KEY, HEART},
    {ITEM_KEY, CHEST},
    {ITEM_KEY, FLAG},
    {ITEM_KEY, MUSHROOM},
    {CREATURE_KEY, SLIME},
    {CREATURE_KEY, SPIKES},
    {CREATURE_KEY, MONSTER},
    {CREATURE_KEY, BAT_WINGS_UP},
    {CREATURE_KEY, BAT_WINGS_DOWN},
    {CREATURE_KEY, CRAB},
    {CREATURE_KEY, BIRD},
    {CREATURE_KEY, BEAST},
    {CREATURE_KEY, SNAKE},
    {CREATURE_KEY, GHOST},
    {ITEM_KEY, KEY},
    {ITEM_KEY, POTION},
    {ITEM_KEY, SCROLL},
    {ITEM_KEY, DISC},
}};

} // namespace

std::vector<CoreSprite> built_in_sprites() {
    std::vector<CoreSprite> sprites;
    sprites.reserve(art::COUNT);
    for (const SpriteArt& sprite : SPRITES) sprites.push_back(CoreSprite::from_ascii(sprite.rows, sprite.key));
    return sprites;
}

} // namespace core_cart
