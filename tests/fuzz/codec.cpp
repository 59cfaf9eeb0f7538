#include "tests/fuzz/targets.h"

#include "engine/codec/inflate.h"
#include "engine/codec/json.h"
#include "engine/codec/png_dec.h"
#include "engine/codec/png_enc.h"

#include <cstring>

// What was read is written so that it reads as the same again.
void fuzz_json(std::string_view input) {
    const Result<JsonValue> value = json::parse(input);
    if (!value || (!value->is_array() && !value->is_object())) return;
    const std::string written = json::write(*value);
    const Result<JsonValue> again = json::parse(written);
    if (!again) stop_program(again.error());
    if (json::write(*again) != written) stop_program("json: reads as something else when written again");
}

// As above, for pictures that are quickly written.
void fuzz_png(std::string_view input) {
    const Result<DecodedImage> image = png::decode(input);
    if (!image) return;
    if (image->pixels.size() != uint64_t{image->width} * image->height * 4) stop_program("png: wrong number of pixels");
    if (image->pixels.empty() || image->pixels.size() > 10000) return;
    std::vector<uint32_t> pixels(image->pixels.size() / 4);
    std::memcpy(pixels.data(), image->pixels.data(), image->pixels.size());
    const std::string written = png::encode_truecolor(image->width, image->height, pixels, true);
    if (png::decode(written)->pixels != image->pixels) stop_program("png: reads as something else when written again");
}

void fuzz_inflate(std::string_view input) {
    constexpr size_t LIMIT = 1 << 20;
    const Result<std::string> bytes = png::inflate(input, LIMIT);
    if (bytes && bytes->size() > LIMIT) stop_program("inflate: more than was asked for");
}
