/*
 * Draws the small sprites from rows of letters. Each Drawing pairs its rows with a key that gives
 * a palette slot to each letter, and its place in DRAWINGS is its number in the Sprite enum.
 * build_art runs through them in that order; sprite_of cuts off the unused rows and adds the face
 * colours for heads, and sprite_from_rows turns letters into slots. The order of the enum
 * therefore matters twice: for finding a sprite, and for telling heads from the rest.
 */
#include "games/grellmoor/view/art.h"

#include <algorithm>
#include <string>

namespace grellmoor {
namespace {

// Arrays of fixed size let the whole table be a constant. The sizes are those of the largest
// drawings: MountHead uses all seven pairs, LargeMurk1 all thirteen rows. A bigger drawing doesn't
// compile until they are raised.
struct Drawing {
    // A letter means something only within its own drawing: 'k' is slot 79 in MountHead and 68 in
    // SmallMurk1.
    std::array<KeyColour, 7> key; // what is left over stays transparent
    // Rows that are not given are empty views, and the first empty one ends the drawing. A blank
    // line within a sprite therefore has to be spelled out in dots, as at the top of MountBody.
    std::array<std::string_view, 13> rows;
};

// In the order of Sprite.
constexpr std::array<Drawing, SPRITE_COUNT> DRAWINGS = {{
    // VagrantHead
    {{{{'h', 16}}},
     {{
         ".hhh.",
         "hhhsh",
         "hsske",
         "hsssk",
         ".SSs.",
     }}},
    // VillagerHead
    {{{{'r', 43}, {'R', 42}}},
     {{
         ".rrr.",
         "rrrrr",
         "rRsse",
         "rRsss",
         "rrSs.",
     }}},
    // ArcherHead
    {{{{'c', 47}}},
     {{
         "..cc.",
         ".cccc",
         "ccsse",
         ".ssss",
         ".SSs.",
     }}},
    // BuilderHead
    {{{{'g', 10}, {'G', 9}, {'f', 49}}},
     {{
         "f....",
         ".ggg.",
         "ggggg",
         "gGsse",
         "gssss",
         ".SSs.",
     }}},
    // FarmerHead
    {{{{'y', 82}}},
     {{
         ".yyy.",
         "yyyyyy",
         ".ssse",
         ".ssss",
         ".SSs.",
     }}},
    // MonarchHead
    {{{{'h', 15}, {'b', 16}}},
     {{
         ".hhh.",
         "hhssh",
         "hsske",
         "bssss",
         "bbSs.",
     }}},
    // Crown
    {{{{'g', 36}, {'G', 35}}},
     {{
         "g.g.g",
         "ggGgg",
         "GgggG",
     }}},
    // VagrantBody
    {{{{'r', 44}, {'R', 43}}},
     {{
         ".rr.",
         "rRrr",
         "rrRr",
         "rRrr",
         "rrrR",
         ".rr.",
     }}},
    // VillagerBody
    {{{{'t', 18}, {'T', 17}, {'b', 22}}},
     {{
         ".tt.",
         "tttt",
         "tTtt",
         "bbbb",
         "tttt",
         "tttt",
     }}},
    // ArcherBody
    {{{{'g', 11}, {'G', 10}, {'b', 22}}},
     {{
         ".gg.",
         "gggg",
         "gGgg",
         "bbbb",
         "gggg",
         "gGgg",
     }}},
    // BuilderBody
    {{{{'o', 52}, {'O', 51}, {'b', 22}, {'a', 17}, {'A', 16}}},
     {{
         ".oo.",
         "oooo",
         "oOoo",
         "bbbb",
         "aaaa",
         "aAaa",
     }}},
    // FarmerBody
    {{{{'w', 45}, {'W', 44}, {'b', 22}}},
     {{
         ".ww.",
         "wwww",
         "wWww",
         "bbbb",
         "wwww",
         "wwww",
     }}},
    // MonarchBody
    {{{{'r', 40}, {'R', 39}, {'G', 35}}},
     {{
         "..rr..",
         ".rRRr.",
         "rrRRrr",
         "rrGGrr",
         "rrRRrr",
         "rrRRrr",
         "rrrrrr",
     }}},
    // MountBody
    {{{{'h', 62}, {'H', 61}, {'L', 63}, {'m', 65}}},
     {{
         ".....................",
         "...hhhhhhhhhhhhhhh...",
         ".hhhhhhhhhhhhhhhhhh..",
         "hhHHhhhhhhhhhhhhhhhh.",
         "hHHHhhhhhhhhhhhhhhhhh",
         "hHHhhhhhhhhhhhhhhhhhh",
         ".HhhhLLLLLLLLLLhhhhh.",
         "..HHLL........LLhhh..",
     }}},
    // MountHead
    {{{{'h', 62}, {'H', 61}, {'L', 63}, {'m', 65}, {'k', 79}, {'e', 61}, {'n', 60}}},
     {{
         "..ee....",
         ".mhhh...",
         "mmhhhh..",
         "mhhhkhhh",
         "hhhhhhhH",
         ".hhhhhLL",
         "..hhLLLn",
     }}},
    // MountHeadEating
    {{{{'h', 62}, {'H', 61}, {'L', 63}, {'m', 65}, {'k', 79}, {'n', 60}}},
     {{
         "mmhh....",
         "mhhhh...",
         "hhhhkh..",
         ".hhhhhh.",
         "..hhhhhH",
         "...hhLLL",
         "....LLLn",
     }}},
    // SmallMurk1
    {{{{'k', 68}, {'M', 70}, {'m', 71}, {'e', 72}}},
     {{
         "..kkk..",
         ".kkkkk.",
         "kMMMMk.",
         "kMeMeMk",
         "kMMMMMk",
         ".kMmMk.",
         ".kkkkk.",
         "..k.k..",
     }}},
    // SmallMurk2
    {{{{'k', 68}, {'M', 70}, {'m', 71}, {'e', 72}}},
     {{
         "..kkk..",
         ".kkkkk.",
         "kMMMMk.",
         "kMeMeMk",
         "kMMMMMk",
         ".kMmMk.",
         "kkkkkkk",
         "k.....k",
     }}},
    // SmallMurk3
    {{{{'k', 68}, {'M', 70}, {'m', 71}, {'e', 72}}},
     {{
         ".kkkkk.",
         "kkMMMMk",
         "kMeMeMk",
         "kMMMMMk",
         "kkMmMkk",
         "kkkkkkk",
         ".k...k.",
     }}},
    // LargeMurk1
    {{{{'k', 68}, {'K', 67}, {'M', 70}, {'m', 71}, {'e', 72}}},
     {{
         "....kkkkkk....",
         "..kkkkkkkkkk..",
         ".kkMMMMMMMMkk.",
         "kkMMeMMMMeMMkk",
         "kkMMMMMMMMMMkk",
         "kkkMMmmmmMMkkk",
         "kKkkMMMMMMkkKk",
         "kKKkkkkkkkkKKk",
         "kKKKkkkkkkKKKk",
         ".kKKKkkkkKKKk.",
         "..kkKKKKKKkk..",
         "..kkk....kkk..",
         "..kk......kk..",
     }}},
    // LargeMurk2
    {{{{'k', 68}, {'K', 67}, {'M', 70}, {'m', 71}, {'e', 72}}},
     {{
         "..............",
         "....kkkkkk....",
         "..kkkkkkkkkk..",
         ".kkMMMMMMMMkk.",
         "kkMMeMMMMeMMkk",
         "kkMMMMMMMMMMkk",
         "kkkMMmmmmMMkkk",
         "kKkkMMMMMMkkKk",
         "kKKKkkkkkkKKKk",
         ".kKKKkkkkKKKk.",
         "..kkKKKKKKkk..",
         ".kkk......kkk.",
         "kk..........kk",
     }}},
    // RabbitResting
    {{{{'r', 45}, {'e', 44}, {'w', 78}}},
     {{
         "..ee..",
         "..ee..",
         ".rrrr.",
         "rrrrrw",
         ".rrrr.",
         ".r..r.",
     }}},
    // RabbitHopping
    {{{{'r', 45}, {'e', 44}, {'w', 78}}},
     {{
         "...ee.",
         "..ee..",
         ".rrrrr",
         "rrrrrw",
         "r....r",
     }}},
    // DeerBody
    {{{{'d', 18}, {'D', 17}, {'L', 19}}},
     {{
         "..........",
         "dddddddddd",
         "dDdddddddd",
         "dDDddddddd",
         ".dLLLLLLd.",
         ".d......d.",
     }}},
    // DeerHead
    {{{{'a', 16}, {'d', 18}, {'D', 17}, {'k', 79}}},
     {{
         "a.a...",
         ".aa...",
         ".dddd.",
         "dddkdd",
         "..dddD",
     }}},
    // Coin1
    {{{{'g', 35}, {'G', 36}}},
     {{
         ".gg.",
         "gGGg",
         "gGGg",
         ".gg.",
     }}},
    // Coin2
    {{{{'g', 35}, {'G', 36}}},
     {{
         ".g.",
         "gGg",
         "gGg",
         ".g.",
     }}},
    // Coin3
    {{{{'g', 35}, {'G', 36}}},
     {{
         "g",
         "G",
         "G",
         "g",
     }}},
    // Coin4
    {{{{'g', 35}, {'G', 36}}},
     {{
         ".g.",
         "gGg",
         "gGg",
         ".g.",
     }}},
    // RingSlot
    {{{{'d', 31}}},
     {{
         ".dd.",
         "d..d",
         "d..d",
         ".dd.",
     }}},
    // Bow
    {{{{'b', 24}, {'s', 88}}},
     {{
         ".b.",
         "b.s",
         "b.s",
         "b.s",
         "b.s",
         ".b.",
     }}},
    // Hammer
    {{{{'s', 80}, {'h', 24}}},
     {{
         "ss",
         "ss",
         ".h",
         ".h",
         ".h",
     }}},
    // Scythe
    {{{{'s', 80}, {'h', 24}}},
     {{
         "sss.",
         "...h",
         "...h",
         "...h",
         "...h",
     }}},
    // Mark
    {{{{'x', 78}}},
     {{
         "x.x",
         ".x.",
         "x.x",
     }}},
    // ChestClosed
    {{{{'b', 22}, {'B', 23}, {'g', 35}, {'G', 36}, {'k', 79}}},
     {{
         ".bbbbbb.",
         "bBBBBBBb",
         "bggGGggb",
         "bbbbbbbb",
         "bBBkBBBb",
         "bBBBBBBb",
     }}},
    // ChestOpen
    {{{{'b', 22}, {'B', 23}, {'g', 35}, {'G', 37}, {'k', 79}}},
     {{
         "bBBBBBBb",
         ".bbbbbb.",
         "gGGGGGGg",
         "bGGGGGGb",
         "bBBkBBBb",
         "bBBBBBBb",
     }}},
    // Purse
    {{{{'t', 16}, {'T', 35}, {'p', 17}, {'P', 18}}},
     {{
         "..tt..",
         ".tTTt.",
         "pppppp",
         "pPpppp",
         "pPPppp",
         ".pppp.",
     }}},
}};

// Brings a drawing into the form that sprite_from_rows takes. Only heads get the shared face
// letters; for anything else the key of the drawing is all there is.
CoreSprite sprite_of(const Drawing& drawing, bool is_head) {
    // VagrantHead has five rows, so this finds entry 5 and the span below covers rows 0 to 4. With
    // all thirteen in use nothing is empty, and the end of the array is the right answer too.
    const auto end = std::ranges::find_if(drawing.rows, &std::string_view::empty);
    const std::span rows(drawing.rows.begin(), end);
    // The key that head_key returns is a temporary. It lives until the end of this statement, long
    // enough for the span that looks into it.
    return is_head ? sprite_from_rows(rows, head_key(drawing.key)) : sprite_from_rows(rows, drawing.key);
}

} // namespace

// Works in two passes: the letters first become places in the key, counted from 1, and these
// places are then replaced by slots. In between, the sprite holds numbers that are not colours
// yet.
CoreSprite sprite_from_rows(std::span<const std::string_view> rows, std::span<const KeyColour> key) {
    std::string letters;
    // Keeps the order of the key, unused pairs included, so that a place in `letters` is the same
    // place in `key`.
    for (const KeyColour& colour : key) letters += colour.letter;
    CoreSprite sprite = CoreSprite::from_ascii(rows, letters);
    for (uint8_t& slot : sprite.indices) {
        // 0 already means transparent and has no place in the key. In VillagerBody 'b' is the
        // third letter, so its pixels come in as 3 and take key[2], slot 22. A dot that matched an
        // unused pair takes slot 0 and is transparent as well.
        if (slot != 0) slot = key[slot - 1U].slot;
    }
    sprite.bake_normals(); // again: a letter may have been transparent
    return sprite;
}

// Puts the shared letters in front. As the first pair that fits holds, a head can't give 's', 'S',
// 'k' or 'e' another colour; its own key has to use other letters, such as 'h' for hair.
std::vector<KeyColour> head_key(std::span<const KeyColour> extra) {
    std::vector<KeyColour> key = {{'s', 58}, {'S', 57}, {'k', 59}, {'e', 79}}; // skin, its shade and light; the eye
    // With the 7 pairs of a Drawing this makes 11. The 'h' of VagrantHead moves from first to
    // fifth place, and its slot 16 moves along with it.
    key.insert(key.end(), extra.begin(), extra.end());
    return key;
}

// Makes the sprites in the order of the enum, so that ArtSet can use a Sprite directly as an
// index. A new sprite needs its drawing at the same place in DRAWINGS and a higher SPRITE_COUNT.
// If the drawing is forgotten the table still compiles, and its last entry is left without rows.
std::array<CoreSprite, SPRITE_COUNT> build_art() {
    std::array<CoreSprite, SPRITE_COUNT> sprites;
    for (size_t i = 0; i < SPRITE_COUNT; ++i) {
        // The heads are the first six values of Sprite, 0 to 5, with MonarchHead as the last. A
        // head added after it, or another sprite put among them, would get the wrong key.
        sprites[i] = sprite_of(DRAWINGS[i], i <= static_cast<size_t>(Sprite::MonarchHead));
    }
    return sprites;
}

} // namespace grellmoor
