#include "app/studio/json_text.h"

#include "app/carts/catalogue.h"
#include "app/net/identity.h"
#include "app/studio/creations.h"

#include <algorithm>
#include <array>

namespace json_text {

namespace {

// The text after `edit` has changed the object's members.
template <class Edit>
std::string edited(std::string_view json, Edit edit) {
    Result<JsonValue> value = json::parse(json);
    if (!value || !value->is_object()) return std::string(json);
    edit(value->make_object());
    return json::write(*value);
}

void remove_member(JsonObject& members, std::string_view key) {
    std::erase_if(members, [key](const JsonEntry& entry) { return entry.key == key; });
}

bool is_title(const JsonEntry& entry) { return text::equal_ignoring_case(entry.key, "title"); }

// A creation that got a title of its own while it was remixed keeps it.
void retitle(JsonObject& members, std::string_view list_title) {
    const std::string_view origin = text::trim(list_title);
    const auto title = std::ranges::find_if(members, is_title);
    const std::string_view current = title == members.end() ? "" : text::trim(title->value.text());
    if (!current.empty() && !text::equal_ignoring_case(current, origin)) return;
    std::erase_if(members, is_title);
    members.insert(members.begin(), {"title", text::first_chars(text::format("{} Remix", origin), 22)});
}

} // namespace

std::string remove_key(std::string_view json, std::string_view key) {
    return edited(json, [key](JsonObject& members) { remove_member(members, key); });
}

std::string set_key(std::string_view json, std::string_view key, JsonValue value) {
    return edited(json, [&](JsonObject& members) {
        remove_member(members, key);
        members.push_back({std::string(key), std::move(value)});
    });
}

bool has_share_id(std::string_view json) {
    const Result<JsonValue> value = json::parse(json);
    return value && !json::get(*value, "share_id").text().empty();
}

bool keep_on_remix(std::string_view key) {
    constexpr std::array<std::string_view, 3> ORIGIN = {"remix_of", "share_id", "remix_of_id"};
    return !text::equal_ignoring_case(key, "author") && std::ranges::find(ORIGIN, key) == ORIGIN.end();
}

std::string mark_as_remix(std::string_view json, std::string_view list_title, std::string_view origin_id) {
    return edited(json, [&](JsonObject& members) {
        retitle(members, list_title);
        std::erase_if(members, [](const JsonEntry& entry) { return !keep_on_remix(entry.key); });
        members.push_back({"remix_of", list_title});
        if (!origin_id.empty()) members.push_back({"remix_of_id", origin_id});
        members.push_back({"author", text::first_chars(text::format("Remix of {}", list_title), 24)});
    });
}

} // namespace json_text

namespace studio {

std::string remix_as_copy(std::string_view json, const CreationEntry& entry) {
    const std::string_view origin_id = catalogue::play_code(entry.id ? std::string_view(*entry.id) : "");
    return json_text::edited(json_text::mark_as_remix(json, entry.title, origin_id), [](JsonObject& members) {
        // Readers take the first "id" in any letter case: an old "ID" would put the copy in its original's place.
        std::erase_if(members, [](const JsonEntry& member) { return text::equal_ignoring_case(member.key, "id"); });
        members.push_back({"id", "loop-" + random_token(16)});
    });
}

} // namespace studio
