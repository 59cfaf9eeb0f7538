#include "tests/fuzz/play/commands.h"
#include "tests/fuzz/play/trial.h"

#include "engine/base/text.h"
#include "engine/codec/json.h"

#include <cstdio>

namespace {

struct Shrinker {
    uint64_t seed = 0;
    bool mixed = true;
    std::string rule;
    JsonValue cart;

    bool still_breaks() const {
        const Verdict verdict = Trial({json::write(cart), mixed}, seed).wait();
        return verdict && verdict->rule == rule;
    }

    // Leaves out what it can of a list's elements or an object's entries. They lie in the cart.
    template <class List>
    bool leave_out(List& list) {
        bool smaller = false;
        for (size_t i = list.size(); i-- > 0;) {
            const auto place = list.begin() + static_cast<ptrdiff_t>(i);
            auto taken = std::move(*place);
            list.erase(place);
            if (still_breaks()) {
                smaller = true;
            } else {
                list.insert(list.begin() + static_cast<ptrdiff_t>(i), std::move(taken));
            }
        }
        return smaller;
    }

    // Leaves out what it can, here and in all that is left.
    bool shrink(JsonValue& part) {
        bool smaller = false;
        if (part.is_object()) smaller |= leave_out(part.make_object());
        if (part.is_array()) smaller |= leave_out(part.make_array());
        for (JsonValue& item : part.items()) smaller |= shrink(item);
        for (JsonEntry& entry : part.entries()) smaller |= shrink(entry.value);
        return smaller;
    }
};

} // namespace

int shrink_cart(uint64_t seed) {
    const TestCart cart = make_test_cart(seed);
    const Verdict verdict = Trial(cart, seed).wait();
    if (!verdict) {
        std::puts("this cart breaks no rule");
        return 0;
    }
    Shrinker shrinker{seed, cart.mixed, verdict->rule, json::parse(cart.text).value_or(JsonValue())};
    if (shrinker.still_breaks()) {
        while (shrinker.shrink(shrinker.cart)) {}
    }
    std::puts(json::write(shrinker.cart).c_str());
    std::puts(text::format("{}: {}", verdict->rule, verdict->what).c_str());
    return 1;
}
