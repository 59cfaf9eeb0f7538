// A kingdom as the bytes of a save: its fields one after the other, without names, sizes or gaps.
#pragma once

#include "engine/game/snapshot.h"

#include <cstdint>
#include <string>

namespace grellmoor {

struct Kingdom;

inline constexpr uint32_t SAVE_SCHEMA = 1;

void write_snapshot(const Kingdom& kingdom, std::string& out);

// Bytes that cannot be read leave the kingdom as it was. Those that can but make no sense start a new reign.
SaveResult<> read_snapshot(Kingdom& kingdom, LoadedSave& save);

} // namespace grellmoor
