#include "tests/fuzz/json_changes.h"

#include "engine/codec/json.h"

#include <vector>

namespace {

// The value and everything in it.
void collect(JsonValue& value, std::vector<JsonValue*>& all) {
    all.push_back(&value);
    for (JsonValue& item : value.items()) collect(item, all);
    for (JsonEntry& entry : value.entries()) collect(entry.value, all);
}

JsonValue& any_value(JsonValue& root, Chooser& random) {
    std::vector<JsonValue*> all;
    collect(root, all);
    return *all[random.below(all.size())];
}

JsonValue odd_value(Chooser& random) {
    const JsonValue values[] = {
        {}, true, false, 0, -1, 0.5, 7, 1e9, -1e300, 4e-320, 2147483648.0, 18446744073709551616.0, "", " ", "-0", "nan",
        "1e999", "yes", "#FF8000", std::string(300, 'w'), "\u00e9\u20ac\U0001F3EE", JsonArray(), JsonObject(),
        JsonArray(300, JsonObject()), JsonArray{1, "2", -3},
    };
    return values[random.below(std::size(values))];
}

void change(JsonValue& root, JsonValue& other, Chooser& random) {
    JsonValue& value = any_value(root, random);
    const size_t size = value.items().size() + value.entries().size();
    const size_t at = random.below(size);
    switch (random.below(5)) {
    case 0: value = odd_value(random); return;
    case 1: value = JsonValue(any_value(other, random)); return;
    default: break;
    }
    if (size == 0) return;
    if (value.is_array()) { // an element less, or one many times
        JsonArray& items = value.make_array();
        const auto item = items.begin() + static_cast<ptrdiff_t>(at);
        if (random.below(2) == 0) {
            items.erase(item);
        } else {
            items.insert(item, 80, JsonValue(*item));
        }
    } else { // an entry less, or one under the name of another
        JsonObject& entries = value.make_object();
        if (random.below(2) == 0) {
            entries.erase(entries.begin() + static_cast<ptrdiff_t>(at));
        } else {
            entries[at].key = entries[random.below(size)].key;
        }
    }
}

} // namespace

std::string change_json(std::span<const std::string> samples, Chooser& random) {
    const auto any_sample = [&] {
        return json::parse(samples[random.below(samples.size())]).value();
    };
    JsonValue root = any_sample();
    for (size_t changes = 1 + random.below(6); changes > 0; --changes) {
        JsonValue other = any_sample();
        change(root, other, random);
    }
    return json::write(root);
}
