#include "engine/theme/pack/wav.h"

#include "engine/base/file.h"
#include "engine/synth/synth.h"
#include "engine/theme/pack/writer.h"

#include <array>
#include <bit>

namespace theme_pack {

namespace {

using Tag = std::array<char, 4>;

// The start of a WAV file, byte for byte.
struct WavHeader {
    Tag riff = {'R', 'I', 'F', 'F'};
    uint32_t riff_size = 36;
    Tag wave = {'W', 'A', 'V', 'E'};
    Tag format = {'f', 'm', 't', ' '};
    uint32_t format_size = 16;
    uint16_t encoding = 1; // PCM
    uint16_t channels = 2;
    uint32_t SAMPLE_RATE = synth::SAMPLE_RATE;
    uint32_t bytes_per_second = 4 * synth::SAMPLE_RATE;
    uint16_t bytes_per_frame = 4;
    uint16_t bits_per_sample = 16;
    Tag data = {'d', 'a', 't', 'a'};
    uint32_t data_size = 0;
};
static_assert(sizeof(WavHeader) == 44 && std::endian::native == std::endian::little);

} // namespace

Result<> write_wav(const std::filesystem::path& path, std::span<const int16_t> samples) {
    TRY(file::create_folders(path.parent_path()));
    WavHeader header;
    header.data_size = static_cast<uint32_t>(samples.size_bytes());
    header.riff_size += header.data_size;
    std::string bytes(reinterpret_cast<const char*>(&header), sizeof header);
    bytes.append(reinterpret_cast<const char*>(samples.data()), samples.size_bytes());
    return file::write(path, bytes);
}

// The firmware plays it when another entry of a menu is chosen.
Result<> write_click(const PackJob& job) {
    Synth synth;
    synth.music_on = false;
    synth.push_tone(ToneWave::Triangle, 660, 990, 0.06F, 0.14F);
    std::array<int16_t, 6400> samples{};
    synth.render(samples.data(), samples.size());
    return write_wav(job.sound / "change.wav", samples);
}

} // namespace theme_pack
