#include "tests/fuzz/targets.h"

#include "engine/cart/read/load.h"

#include <algorithm>
#include <cmath>


namespace {

bool are_finite(std::initializer_list<float> numbers) {
    return std::ranges::all_of(numbers, [](float number) { return std::isfinite(number); });
}

void check(bool kept, const char* promise) {
    if (!kept) stop_program(text::format("cart: {}", promise));
}

// What the game, the renderers and the tools count on in every record.
void check_record(const CartRecord& cart) {
    check(!cart.title.empty() && text::char_count(cart.title) <= 56, "a title");
    check(!cart.id.empty(), "an id");
    check(are_finite({cart.arena.half_w, cart.arena.half_h, cart.player.x, cart.player.y}), "a place for the player");
    for (const CartProp& prop : cart.props) {
        check(are_finite({prop.x, prop.y, prop.z, prop.x2, prop.y2, prop.w, prop.d, prop.h}), "finite props");
        check(prop.skin <= cart.skins.size(), "skins for the props");
    }
    for (const CartEntity& entity : cart.entities) {
        for (const Vec3 place : entity.positions) check(are_finite({place.x, place.y, place.z}), "finite places");
        check(entity.skin <= cart.skins.size(), "skins for the entities");
        check(entity.positions.size() <= entity.count, "an actor for each place");
    }
    for (const CartRecord& level : cart.levels) check_record(level);
    for (const CartRecord& interior : cart.interiors) {
        check(!interior.tactics, "no board in a room");
        check_record(interior);
    }
}

} // namespace

void fuzz_cart(std::string_view input) {
    if (const Result<CartRecord> game = cart::load_cart(input)) check_record(*game);
    if (const Result<CartRecord> loop = cart::load_zumlet(input)) check_record(*loop);
}
