// Writes every piece of music and sound effect as a WAV file, to listen to, and prints what its numbers say.
//   scripts/build release render-sounds && build/release/render-sounds FOLDER [SECONDS]
#include "engine/record/fields.h"
#include "engine/synth/synth.h"
#include "engine/theme/pack/wav.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <vector>

namespace {

constexpr uint32_t BLOCK = 256; // frames, as on the handheld

std::vector<int16_t> render(Synth& synth, uint32_t frames) {
    std::vector<int16_t> samples(size_t{frames / BLOCK + 1} * BLOCK * 2);
    for (size_t i = 0; i < samples.size(); i += 2 * BLOCK) synth.render(&samples[i], 2 * BLOCK);
    return samples;
}

// Loudness over the whole sound, the highest peak, the samples at the limit, the longest stretch below -60 dB, and
// the largest jump between two neighbours: a click stands out by it.
void report(const std::string& name, const std::vector<int16_t>& samples) {
    double energy = 0;
    int peak = 0, limited = 0, jump = 0;
    size_t quiet = 0, longest_quiet = 0;
    for (size_t i = 0; i < samples.size(); ++i) {
        const int value = std::abs(int{samples[i]});
        energy += static_cast<double>(value) * value;
        peak = std::max(peak, value);
        limited += value >= 31360;
        quiet = value < 33 ? quiet + 1 : 0;
        longest_quiet = std::max(longest_quiet, quiet);
        if (i >= 2) jump = std::max(jump, std::abs(samples[i] - samples[i - 2]));
    }
    const double loudness = std::sqrt(energy / static_cast<double>(samples.size())) / 32768;
    std::printf("%-16s rms %6.4f  peak %5d  limited %d  longest quiet %5.2f s  largest jump %5d\n", name.c_str(),
                loudness, peak, limited, static_cast<double>(longest_quiet) / 2 / synth::SAMPLE_RATE, jump);
}

// By the words of carts. "menu" is none of them, and so the menu's tune.
constexpr const char* MUSIC[] = {"menu",   "waltz",     "balkan", "stormy",     "groove", "bossa",
                                 "heist",  "quest",     "raga",   "barcarolle", "battle", "chant",
                                 "street", "synthwave", "dawn",   "lofi",       "stars"};
static_assert(std::size(MUSIC) == MOOD_COUNT - 1, "all but silence");

struct Effect {
    const char* name;
    void (*play)(Synth& synth);
};

constexpr Effect EFFECTS[] = {
    {"move", [](Synth& synth) { synth.sfx_ui_click(false); }},
    {"confirm", [](Synth& synth) { synth.sfx_ui_click(true); }},
    {"jingle-major", [](Synth& synth) { synth.sfx_jingle(true); }},
    {"jingle-minor", [](Synth& synth) { synth.sfx_jingle(false); }},
    {"hit", [](Synth& synth) { synth.sfx_hit(false); }},
    {"hit-heavy", [](Synth& synth) { synth.sfx_hit(true); }},
    {"arrow", [](Synth& synth) { synth.sfx_arrow(); }},
    {"boom", [](Synth& synth) { synth.sfx_boom(); }},
    {"coin", [](Synth& synth) { synth.sfx_coin(); }},
    {"chime", [](Synth& synth) { synth.sfx_chime(); }},
    {"thump", [](Synth& synth) { synth.sfx_thump(); }},
    {"hurt", [](Synth& synth) { synth.sfx_hurt(); }},
    {"slash", [](Synth& synth) { synth.sfx_slash(false); }},
    {"slash-heavy", [](Synth& synth) { synth.sfx_slash(true); }},
    {"jump", [](Synth& synth) { synth.sfx_named("jump"); }},
    {"other-word", [](Synth& synth) { synth.sfx_named(""); }},
    {"pluck", [](Synth& synth) { synth.pluck(523.3f, 0.2f, 0.992f); }},
};

} // namespace

int main(int argc, char** argv) {
    if (argc < 2) {
        std::fputs("usage: render-sounds FOLDER [SECONDS]\n", stderr);
        return 2;
    }
    const std::filesystem::path folder = argv[1];
    const uint32_t seconds = argc > 2 ? static_cast<uint32_t>(std::atoi(argv[2])) : 40;

    const auto keep = [&](const std::string& name, Synth& synth, uint32_t frames) {
        const std::vector<int16_t> samples = render(synth, frames);
        report(name, samples);
        if (const auto written = theme_pack::write_wav(folder / (name + ".wav"), samples); !written) {
            std::fprintf(stderr, "%s\n", written.error().c_str());
            std::exit(1);
        }
    };
    for (const char* word : MUSIC) {
        Synth synth;
        synth::switch_mood(synth.music, cart::music_preset(word));
        keep(std::string("music-") + word, synth, seconds * synth::SAMPLE_RATE);
    }
    for (const Effect& effect : EFFECTS) {
        Synth synth;
        synth.music_on = false;
        effect.play(synth);
        keep(effect.name, synth, synth::SAMPLE_RATE / 2);
    }
}
