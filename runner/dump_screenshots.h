// Pictures of games, themes, menus and cut-ins, to be looked at after a change; and the music that the games played.
#pragma once

#include "engine/base/file.h"

namespace runner {

Result<> dump_screenshots(const file::fs::path& folder);

} // namespace runner
