// Makes releases to try the updates on: signed manifests and zip files.
#pragma once

#include "app/update/manifest.h"
#include "engine/codec/checksum.h"
#include "engine/codec/deflate.h"

// The curve's neutral point. As a key it has one signature that fits every text, so that tests need no signing code.
inline constexpr ota::PublicKey ANY_TEXT_KEY = {1};

inline std::string signed_manifest(std::string_view payload) {
    return text::format("keplow-update 1\n{}\ned25519 01{}\n", payload, std::string(126, '0'));
}

struct ZipFile {
    std::string name;
    std::string contents;
    uint16_t mode = 0100644;
    bool packed = false;
    uint8_t system = 3; // that it was made on: 3 is Unix
};

// The local headers leave out sizes and checksums, as those of streamed zips do.
inline std::string make_zip(const std::vector<ZipFile>& files, std::string_view comment = {}) {
    std::string zip, directory;
    const auto put = [](std::string& out, uint64_t value, int size) {
        for (int i = 0; i < size; ++i) out += static_cast<char>(value >> 8 * i);
    };
    for (const ZipFile& file : files) {
        std::string data = file.contents;
        if (file.packed) {
            data = png::deflate(file.contents); // between a header of 2 bytes and a checksum of 4
            data = data.substr(2, data.size() - 6);
        }
        directory += "PK\1\2";
        put(directory, 20, 1);
        put(directory, file.system, 1);
        put(directory, 20, 2);
        put(directory, 8, 2);
        put(directory, file.packed ? 8 : 0, 2);
        put(directory, 0, 4);
        put(directory, checksum::crc32(file.contents), 4);
        put(directory, data.size(), 4);
        put(directory, file.contents.size(), 4);
        put(directory, file.name.size(), 2);
        put(directory, 3, 2); // extra field
        put(directory, 1, 2); // comment
        put(directory, 0, 4);
        put(directory, uint64_t{file.mode} << 16, 4);
        put(directory, zip.size(), 4);
        directory += file.name + "extc";

        zip += "PK\3\4";
        zip.append(22, 0);
        put(zip, file.name.size(), 2);
        put(zip, 2, 2); // extra field, of another size than in the directory
        zip += file.name + "ex" + data;
    }
    const size_t start = zip.size();
    zip += directory + "PK\5\6";
    put(zip, 0, 4);
    put(zip, files.size(), 2);
    put(zip, files.size(), 2);
    put(zip, directory.size(), 4);
    put(zip, start, 4);
    put(zip, comment.size(), 2);
    zip += comment;
    return zip;
}
