// Edits the top level of carts that are kept as JSON text. A text that isn't a JSON object comes back as it is.
#pragma once

#include "engine/codec/json.h"

#include <string>
#include <string_view>

struct CreationEntry;

namespace json_text {

// These two match the key exactly; a new member goes to the end.
std::string remove_key(std::string_view json, std::string_view key);
std::string set_key(std::string_view json, std::string_view key, JsonValue value);

// Downloaded from the Online Library: it has a "share_id".
bool has_share_id(std::string_view json);

// Names the creation that this one comes from, in place of its author and its own share id. `origin_id` may be empty.
std::string mark_as_remix(std::string_view json, std::string_view list_title, std::string_view origin_id);
// False for the keys that say who made a creation and where it comes from.
bool keep_on_remix(std::string_view key);

} // namespace json_text

namespace studio {

// Marked as a remix of the entry, and with a fresh id.
std::string remix_as_copy(std::string_view json, const CreationEntry& entry);

} // namespace studio
