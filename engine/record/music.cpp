// The words that carts use for music.
#include "engine/record/fields.h"
#include "engine/synth/synth.h"

namespace cart {

MusicMood music_preset(std::string_view word) {
    constexpr Words<MusicMood> MOODS[] = {
        {MusicMood::Silence, "off none"},
        {MusicMood::Waltz, "waltz quay harbor mediterranean"},
        {MusicMood::Balkan, "balkan"},
        {MusicMood::Storm, "stormy pizzicato"},
        {MusicMood::Groove, "groove upbeat playful courtyard energetic"},
        {MusicMood::Bossa, "bossa sunny"},
        {MusicMood::Heist, "heist jazz midnight"},
        {MusicMood::Quest, "quest heroic emerald adventure"},
        {MusicMood::Raga, "raga bazaar indian jaipur"},
        {MusicMood::Barcarolle, "boat canal venice barcarolle"},
        {MusicMood::Battle, "fort siege battle action survivor"},
        {MusicMood::Chant, "chant stealth himalaya monastery mysterious"},
        {MusicMood::Street, "querlin street cricket"},
        {MusicMood::Synthwave, "neon drift outrun racing synthwave"},
        {MusicMood::Dawn, "dawn morning"},
        {MusicMood::Lofi, "lofi lo-fi chill lantern"},
        {MusicMood::Stars, "stars dreamy starlight"},
    };
    return find_word(word, MOODS).value_or(MusicMood::Hub);
}

} // namespace cart
