// Places inside a JSON value: "entities", 2, "name". Reading ignores the letter case of keys, as the cart reader does;
// writing and removing match them exactly.
#pragma once

#include "engine/codec/json.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

// An object's key or an array's position.
using PathStep = std::variant<std::string, uint32_t>;
using FieldPath = std::vector<PathStep>;

namespace editor {

// "entities.2.name": a piece of digits is a position. Only for paths that the editor writes itself: a name that a cart
// chose may hold dots and digits, so put it in as a step.
FieldPath parse_field_path(std::string_view text);
// The steps of the text behind those of the prefix.
FieldPath field_path(const FieldPath& prefix, std::string_view text);

// Null where the path leads nowhere.
const JsonValue& json_get_path(const JsonValue& root, const FieldPath& path);
// Makes the objects and elements that are missing, in place of values of another kind.
void json_set_path(JsonValue& root, const FieldPath& path, JsonValue value);
void json_remove_path(JsonValue& root, const FieldPath& path);

// The path with each key spelled as the value spells it. Every edit of a cart goes through it, or a cart with "Title"
// would get a second entry "title".
FieldPath spelled_as_in(const JsonValue& root, FieldPath path);
// Edits of a cart: these write and remove what json_get_path reads.
void edit_value(JsonValue& cart, const FieldPath& path, JsonValue value);
void remove_value(JsonValue& cart, const FieldPath& path);

} // namespace editor
