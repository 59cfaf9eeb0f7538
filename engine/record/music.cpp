// The words that carts use for music.
#include "engine/record/fields.h"
#include "engine/synth/synth.h"

namespace cart {

MusicMood music_preset(std::string_view word) {
    constexpr Words<MusicMood> MOODS[] = {
        {MusicMood::silence, "off none"},
        {MusicMood::waltz, "waltz quay harbor mediterranean"},
        {MusicMood::balkan, "balkan"},
        {MusicMood::storm, "stormy pizzicato"},
        {MusicMood::groove, "groove upbeat playful courtyard energetic"},
        {MusicMood::bossa, "bossa sunny"},
        {MusicMood::heist, "heist jazz midnight"},
        {MusicMood::quest, "quest heroic emerald adventure"},
        {MusicMood::raga, "raga bazaar indian jaipur"},
        {MusicMood::barcarolle, "boat canal venice barcarolle"},
        {MusicMood::battle, "fort siege battle action survivor"},
        {MusicMood::chant, "chant stealth himalaya monastery mysterious"},
        {MusicMood::street, "querlin street cricket"},
        {MusicMood::synthwave, "neon drift outrun racing synthwave"},
        {MusicMood::dawn, "dawn morning"},
        {MusicMood::lofi, "lofi lo-fi chill lantern"},
        {MusicMood::stars, "stars dreamy starlight"},
    };
    return find_word(word, MOODS).value_or(MusicMood::hub);
}

} // namespace cart
