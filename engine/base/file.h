// Whole files, read and written.
#pragma once

#include "engine/base/result.h"

#include <filesystem>
#include <string>
#include <string_view>

namespace file {

namespace fs = std::filesystem;

// Fails with TOO_LARGE above 16 MB: a damaged card can show a file of any size.
inline constexpr std::string_view TOO_LARGE = "file too large";
Result<std::string> read(const fs::path& path);
// As read, but the bytes must be UTF-8.
Result<std::string> read_text(const fs::path& path);

// Writes in place: for files that may be lost. Fails when the card is full.
Result<> write(const fs::path& path, std::string_view bytes);
// The same, and has flushed to the card when it returns.
Result<> write_flushed(const fs::path& path, std::string_view bytes);
// A file or folder, with those in which it lies.
void flush(const fs::path& path);

// Writes beside the file (its extension replaced by ".tmp"), flushes to the card and renames, so that the file
// is the old or the new one whatever happens in between. Creates missing folders.
Result<> write_atomic(const fs::path& path, std::string_view bytes);
// Its last step: puts a flushed file from the same folder in the place of the one at `path`. A folder takes only the
// place of an empty one, or of none.
Result<> replace(const fs::path& path, const fs::path& flushed);
// No power cut brings the file back, or leaves half of it.
Result<> remove(const fs::path& path);
// The same for a folder with all that is in it, or whatever else lies there. What can't be removed stays.
void remove_folder(const fs::path& folder);

// Makes a folder and all that are missing above it.
Result<> create_folders(const fs::path& folder);
// The same, but the failure names the folder: "mkdir /data/saves: No space left on device".
Result<> make_folder(const fs::path& folder);

// The folder of the running program; empty when it is not known.
fs::path program_folder();

} // namespace file
