/*
 * Turns dotted text into steps and follows them through a JSON value to read, write or remove what
 * lies at their end. Writing and removing share one exact lookup of a child, while reading goes
 * through json::get and json::at. The two editing functions bridge that difference: they first
 * respell the path as the value has it, so that an edit lands on the entry which a read of the
 * same path finds.
 */
#include "app/studio/editor/json_path.h"

#include "engine/base/text.h"

#include <algorithm>
#include <limits>

namespace editor {

namespace {

PathStep read_step(std::string_view piece) {
    // A piece with a minus sign stays a key, and so does a number too big for a position, such as
    // 4294967296.
    const std::optional<uint64_t> position = piece.starts_with('-') ? std::nullopt : text::read_u64(piece);
    if (position && *position <= std::numeric_limits<uint32_t>::max()) return static_cast<uint32_t>(*position);
    return std::string(piece);
}

// Where a step leads, by the exact key; null when it leads nowhere.
JsonValue* existing_child(JsonValue& value, const PathStep& step) {
    if (const auto* position = std::get_if<uint32_t>(&step)) {
        const std::span<JsonValue> items = value.items();
        return *position < items.size() ? &items[*position] : nullptr;
    }
    const std::span<JsonEntry> entries = value.entries();
    const auto entry = std::ranges::find(entries, std::get<std::string>(step), &JsonEntry::key);
    return entry == entries.end() ? nullptr : &entry->value;
}

JsonValue& child_to_write(JsonValue& value, const PathStep& step) {
    if (JsonValue* child = existing_child(value, step)) return *child;
    if (const auto* position = std::get_if<uint32_t>(&step)) {
        JsonArray& items = value.make_array();
        // Fills the gap up to the position: writing at 3 in an array of one item makes it four
        // long, with default values at 1 and 2.
        items.resize(size_t{*position} + 1);
        return items.back();
    }
    return value.make_object().emplace_back(std::get<std::string>(step), JsonValue()).value;
}

} // namespace

FieldPath parse_field_path(std::string_view text) { return field_path({}, text); }

FieldPath field_path(const FieldPath& prefix, std::string_view text) {
    FieldPath path = prefix;
    for (const std::string_view piece : text::split(text, '.')) {
        if (!piece.empty()) path.push_back(read_step(piece));
    }
    return path;
}

const JsonValue& json_get_path(const JsonValue& root, const FieldPath& path) {
    const JsonValue* value = &root;
    for (const PathStep& step : path) {
        const auto* position = std::get_if<uint32_t>(&step);
        value = position ? &json::at(*value, *position) : &json::get(*value, std::get<std::string>(step));
    }
    return *value;
}

void json_set_path(JsonValue& root, const FieldPath& path, JsonValue value) {
    JsonValue* place = &root;
    for (const PathStep& step : path) place = &child_to_write(*place, step);
    *place = std::move(value);
}

void json_remove_path(JsonValue& root, const FieldPath& path) {
    // An empty path means the root itself, which has no parent to be removed from.
    if (path.empty()) return;
    JsonValue* parent = &root;
    for (size_t i = 0; i + 1 < path.size(); ++i) {
        parent = existing_child(*parent, path[i]);
        if (parent == nullptr) return;
    }
    // Has to come before the calls below: make_array and make_object could turn a parent of
    // another kind into a container. It also proves that the position is in range for the erase.
    if (existing_child(*parent, path.back()) == nullptr) return;
    if (const auto* position = std::get_if<uint32_t>(&path.back())) {
        JsonArray& items = parent->make_array();
        items.erase(items.begin() + static_cast<ptrdiff_t>(*position));
    } else {
        const std::string& key = std::get<std::string>(path.back());
        // Removes every entry with this key, or a duplicate would show up in its place.
        std::erase_if(parent->make_object(), [&](const JsonEntry& entry) { return entry.key == key; });
    }
}

FieldPath spelled_as_in(const JsonValue& root, FieldPath path) {
    const JsonValue* value = &root;
    for (PathStep& step : path) {
        if (const auto* position = std::get_if<uint32_t>(&step)) {
            value = &json::at(*value, *position);
            continue;
        }
        auto& key = std::get<std::string>(step);
        const std::span<const JsonEntry> entries = value->entries();
        const auto entry = std::ranges::find_if(
            entries, [&](const JsonEntry& known) { return text::equal_ignoring_case(known.key, key); });
        // Nothing below a missing key has a spelling to follow, so the rest stays as given: with
        // only "Scene" there, "scene.camera" becomes "Scene.camera".
        if (entry == entries.end()) break;
        key = entry->key;
        value = &entry->value;
    }
    return path;
}

void edit_value(JsonValue& cart, const FieldPath& path, JsonValue value) {
    json_set_path(cart, spelled_as_in(cart, path), std::move(value));
}

void remove_value(JsonValue& cart, const FieldPath& path) { json_remove_path(cart, spelled_as_in(cart, path)); }

} // namespace editor
