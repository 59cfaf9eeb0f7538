// One picture of a sprite-stack cart without a board: everything that stands in its world, seen from behind the player.
#include "engine/cart/stack/frame.h"

#include "engine/cart/cart_game.h"
#include "engine/cart/modes/modes.h"
#include "engine/cart/stage/marks.h"
#include "engine/cart/stage/stage.h"
#include "engine/stack_engine/plot.h"
#include "engine/ui/draw.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace stack_cart {

namespace {

enum ItemKind : uint8_t {
    Player, House, Tower, Wall, Boat, Mountain, Tree, Crate, Rock, Lamp, Pickup, Enemy, Hazard, Goal, Npc, Nothing,
};

constexpr float QUARTER_TURN = math::PI / 2;

struct Scene {
    const CartGame& game;
    const StackCart& cart;
    Canvas& canvas;

    Vec2 project(float x, float y) const { return cart.camera.project(UNIT * x, UNIT * y); }
    void draw(const RotationSet& sprites, const DrawItem& item) const {
        draw_turned(canvas, sprites, item.angle, item.x, item.y, cart.light.shadow_shade);
    }
};

void draw_lamp_glows(const Scene& scene) {
    if (scene.cart.palette_style == TimeOfDay::day) return;
    for (const CartProp& prop : scene.game.record.props) {
        if (prop.kind != PropKind::lamp && prop.kind != PropKind::lantern_post) continue;
        const Vec2 at = scene.project(prop.x, prop.y);
        stack_engine::add_glow_ellipse(scene.canvas, num::to_i32(at.x), num::to_i32(at.y), 0.35F, 34, 24,
                                       colour::rgb(255, 198, 96));
    }
}

// --- What stands in the world ---

ItemKind item_kind(PropKind kind) {
    switch (kind) {
    case PropKind::tree:
    case PropKind::pine:
    case PropKind::willow:
    case PropKind::banyan:
    case PropKind::palm:
    case PropKind::bush: return Tree;
    case PropKind::rock:
    case PropKind::mine: return Rock;
    case PropKind::wall:
    case PropKind::arch: return Wall;
    case PropKind::house: return House;
    case PropKind::lamp:
    case PropKind::lantern_post: return Lamp;
    case PropKind::tower:
    case PropKind::chhatri:
    case PropKind::windmill: return Tower;
    case PropKind::boat: return Boat;
    case PropKind::mountain: return Mountain;
    case PropKind::pond:
    case PropKind::flower:
    case PropKind::bridge:
    case PropKind::doorway:
    case PropKind::spawn_gap:
    case PropKind::smoke:
    case PropKind::wheat:
    case PropKind::hill:
    case PropKind::bath_pool: return Nothing;
    default: return Crate;
    }
}

// Whether a thing shows that stands up to `margin` pixels beside the picture, or up to `below` its lower edge.
bool is_near_view(const DrawItem& item, float margin, float below) {
    return !(item.y > FRAME_HEIGHT + below || item.y < -margin || item.x < -margin || item.x > FRAME_WIDTH + margin);
}

// How far apart the models of a kind stand that may be larger than one. It is in the way from end to end, and has to be
// seen there.
float width_of_pieces(PropKind kind) {
    if (is_kit_kind(kind) || kind == PropKind::arch) return 0; // one model, whatever the size
    switch (item_kind(kind)) {
    case Wall: return 2;
    case Tree: return 1.6F;
    case Crate: return 1;
    case Rock: return 1.2F;
    case Mountain: return 2.6F;
    default: return 0;
    }
}

// A screen holds a thousand pieces side by side, and the largest arena twelve thousand. Carts may pile up more.
constexpr size_t MOST_IN_VIEW = 1500;
constexpr uint32_t MOST_PLACES = 50000;

bool is_row(PropKind kind) { return kind == PropKind::wall || kind == PropKind::fence; }

// A cart's own model is a whole thing, but for a piece of a row, which is as wide as its author made it.
float width_of_pieces(const Scene& scene, PropKind kind, std::optional<uint32_t> own_model) {
    if (!own_model) return width_of_pieces(kind);
    const CustomModel* const model = scene.game.record.find_model(scene.cart.custom_sprites[*own_model].name);
    return is_row(kind) && model ? static_cast<float>(model->size[0]) / UNIT : 0;
}

struct Pieces {
    const Scene& scene;
    const CartProp& prop;
    DrawItem model;
    std::vector<DrawItem>& items;
    uint32_t& places_left; // to look at, for all props

    void add(Vec2 from_middle, bool turned = false) const {
        const Vec2 at = scene.project(prop.x + from_middle.x, prop.y + from_middle.y);
        DrawItem item = model;
        item.depth = at.y;
        item.x = at.x;
        item.y = at.y - 8 * prop.z;
        if (turned) item.angle += QUARTER_TURN;
        if (is_near_view(item, 64, 84)) items.push_back(item);
    }
};

// They stand all over their ground; those of walls and fences lie along its longer side, and are thinner than wide.
void add_pieces(const Pieces& pieces, float width) {
    constexpr float THICKNESS = 1;
    const Vec2 half = cart::object_half_extents(pieces.prop);
    const bool row = is_row(pieces.prop.kind);
    const bool turned = row && half.y > half.x;
    const auto count = [](float reach, float size) { return std::max(num::to_u32(std::round(2 * reach / size)), 1U); };
    const uint32_t columns = count(half.x, turned ? THICKNESS : width);
    const uint32_t rows = count(half.y, row && !turned ? THICKNESS : width);
    const auto place = [](uint32_t i, uint32_t of, float reach) {
        return reach * ((2 * static_cast<float>(i) + 1) / static_cast<float>(of) - 1);
    };
    for (uint32_t i = 0; i < columns * rows; ++i) {
        if (pieces.items.size() >= MOST_IN_VIEW || pieces.places_left == 0) return;
        --pieces.places_left;
        pieces.add({place(i % columns, columns, half.x), place(i / columns, rows, half.y)}, turned);
    }
}

// One walks between them.
void add_gateposts(const Pieces& pieces) {
    const Vec2 half = cart::object_half_extents(pieces.prop);
    const bool along_x = half.x >= half.y;
    const Vec2 post = along_x ? Vec2{half.x, 0} : Vec2{0, half.y};
    for (const float side : {-1.0F, 1.0F}) pieces.add(post * side, along_x);
}

void add_props(const Scene& scene, std::vector<DrawItem>& items) {
    const auto house_variants = std::max(static_cast<uint32_t>(scene.cart.house_sprites.size()), 1U);
    uint32_t houses = 0, places_left = MOST_PLACES;
    for (const CartProp& prop : scene.game.record.props) {
        const ItemKind kind = item_kind(prop.kind);
        if (kind == Nothing) continue;
        DrawItem model = {.angle = scene.cart.camera.yaw, .kind = kind};
        if (kind == House || kind == Tower) model.angle += TO_VIEWER;
        if (kind == House) model.index = houses++ % house_variants;
        const std::optional<uint32_t> own_model = custom_model_of(scene.cart, prop.kind);
        if (own_model) {
            model.kind = CUSTOM_ITEM;
            model.index = *own_model;
            model.angle = scene.cart.camera.yaw + TO_VIEWER;
        }
        const Pieces pieces = {scene, prop, model, items, places_left};
        const float width = width_of_pieces(scene, prop.kind, own_model);
        if (width > 0) {
            add_pieces(pieces, width);
        } else if (prop.kind == PropKind::arch && !own_model) {
            add_gateposts(pieces);
        } else {
            pieces.add({});
        }
    }
}

ItemKind item_kind(const Scene& scene, uint32_t entity) {
    const EntityRole role = scene.game.record.entities[entity].role;
    if (role == EntityRole::foe) return Enemy;
    const auto holds = [entity](const std::vector<bool>& list) { return entity < list.size() && list[entity]; };
    if (holds(scene.cart.entity_builtin) || holds(scene.cart.entity_own)) return Npc;
    switch (role) {
    case EntityRole::hazard: return Hazard;
    case EntityRole::goal: return Goal;
    case EntityRole::npc:
    case EntityRole::unit: return Npc;
    default: return Pickup;
    }
}

// From the direction of x, from which headings count, to that in which a model looks: people, cars and the cart's own
// models look along -y, but the engine's creatures along x.
float turn_of_model(const Scene& scene, uint32_t entity) {
    const StackCart& cart = scene.cart;
    const CartEntity& shown = scene.game.record.entities[entity];
    const bool creature = entity < cart.entity_builtin.size() && cart.entity_builtin[entity] &&
                          shown.look != EntityLook::figure && !(shown.role == EntityRole::foe && cart.vehicle);
    return creature ? 0 : QUARTER_TURN;
}

void add_actors(const Scene& scene, std::vector<DrawItem>& items) {
    const float time = scene.game.clock;
    for (uint32_t i = 0; i < scene.game.actors.size(); ++i) {
        const Actor& actor = scene.game.actors[i];
        if (!cart::is_shown(scene.game, actor)) continue;
        const CartEntity& entity = scene.game.record.entities[actor.entity];
        const bool pickup = entity.role == EntityRole::pickup;
        const bool bobs = pickup || entity.look == EntityLook::star;
        const float lift = bobs ? 2.5F * std::sin(4.2F * time + actor.phase_angle) + 3 : 0;
        const float turned = pickup ? actor.phase_angle + 2.4F * time
                                    : actor.look_angle + turn_of_model(scene, actor.entity);
        const bool striding = std::sin(5.2F * time + actor.phase_angle) > 0 && actor.walk_blend > 0.12F;
        const Vec2 at = scene.project(actor.at.x, actor.at.y);
        const DrawItem item = {at.y,
                               at.x,
                               at.y - (lift + 8 * actor.height),
                               turned + scene.cart.camera.yaw,
                               item_kind(scene, actor.entity),
                               striding,
                               i};
        if (is_near_view(item, 36, 48)) items.push_back(item);
    }
}

// A hurt player blinks.
bool shows_player(const CartGame& game) {
    return !game.record.loop && !cart::blinks_out(game);
}

DrawItem player_part(const Scene& scene, Vec2 offset) {
    const CartGame& game = scene.game;
    const StackCamera& camera = scene.cart.camera;
    const Vec2 at = camera.project(UNIT * game.player.at.x + offset.x, UNIT * game.player.at.y + offset.y);
    return {at.y, at.x, at.y - 10 * game.player.jump_height, game.player.walk.heading + QUARTER_TURN + camera.yaw,
            Player};
}

// --- Sprites ---

void draw_wheeled_player(const Scene& scene) {
    const float heading = scene.game.player.walk.heading;
    const Vec2 ahead = Vec2{std::cos(heading), std::sin(heading)} * 8.5F;
    const Vec2 aside = Vec2{-std::sin(heading), std::cos(heading)} * 7.5F;
    std::array<DrawItem, 5> parts = {
        player_part(scene, {}),
        player_part(scene, ahead + aside),
        player_part(scene, ahead - aside),
        player_part(scene, Vec2{} - ahead + aside),
        player_part(scene, Vec2{} - ahead - aside),
    };
    for (uint32_t i = 0; i < parts.size(); ++i) parts[i].index = i;
    sort_draw_items(parts);
    const RotationSet& wheel = (*scene.cart.wheel_sprites)[num::to_u32(scene.cart.roll_phase) % 4];
    for (const DrawItem& part : parts) scene.draw(part.index == 0 ? scene.cart.player_sprites : wheel, part);
}

void draw_player(const Scene& scene, const DrawItem& item) {
    if (scene.cart.wheel_sprites) return draw_wheeled_player(scene);
    const WalkAnim& walk = scene.game.player.walk;
    const RotationSet& stride = scene.cart.player_stride_sprites;
    const bool striding =
        !scene.cart.vehicle && !stride.frames.empty() && walk.blend > 0.15F && std::sin(2 * walk.phase) > 0;
    scene.draw(striding ? stride : scene.cart.player_sprites, item);
}

// The foes of a driver drive too, and a cart's own model of an enemy is meant for all of them.
bool enemies_look_alike(const Scene& scene) { return scene.cart.vehicle || scene.game.record.find_model("enemy"); }

const RotationSet& actor_sprites(const Scene& scene, const DrawItem& item) {
    const StackCart& cart = scene.cart;
    if (item.kind == Enemy && enemies_look_alike(scene)) return cart.enemy_sprites;
    const RotationSet* own = entity_model(cart, scene.game.actors[item.index].entity, item.pose != 0);
    if (own) return *own;
    return item.kind == Enemy ? cart.enemy_sprites : cart.npc_sprites;
}

const RotationSet& variant_of(const std::vector<RotationSet>& variants, size_t index) {
    static const RotationSet NONE;
    return index < variants.size() ? variants[index] : NONE;
}

const RotationSet& sprites_of(const Scene& scene, const DrawItem& item) {
    const StackCart& cart = scene.cart;
    switch (item.kind) {
    case House: return variant_of(cart.house_sprites, item.index);
    case Tower: return cart.tower_sprites;
    case Wall: return variant_of(cart.wall_sprites, 4);
    case Boat: return variant_of(cart.boat_sprites, 0);
    case Mountain: return cart.mountain_sprites;
    case Tree: return cart.tree_sprites;
    case Crate: return cart.crate_sprites;
    case Rock: return cart.rock_sprites;
    case Lamp: return cart.lamp_sprites;
    case Pickup: return cart.pickup_sprites;
    case Hazard: return cart.hazard_sprites;
    case Goal: return cart.goal_sprites;
    case CUSTOM_ITEM: return cart.custom_sprites[item.index].sprites;
    default: return actor_sprites(scene, item);
    }
}

void draw_things(const Scene& scene) {
    std::vector<DrawItem> items;
    items.reserve(scene.game.record.props.size() + scene.game.actors.size() + 1);
    add_props(scene, items);
    add_actors(scene, items);
    if (shows_player(scene.game)) items.push_back(player_part(scene, {}));
    sort_draw_items(items);
    for (const DrawItem& item : items) {
        if (item.kind == Player) {
            draw_player(scene, item);
        } else {
            scene.draw(sprites_of(scene, item), item);
        }
    }
}

void draw_projectiles(const Scene& scene) {
    for (const Bolt& bolt : scene.game.projectiles) {
        const auto [x, y] = stack_engine::truncated(scene.cart.camera.project(UNIT * bolt.at.x, UNIT * bolt.at.y, 6));
        ui::fill_rect(scene.canvas, x - 2, y - 2, 5, 5, colour::pixel(255, 242, 112));
    }
}

} // namespace

void draw_arcade_frame(const CartGame& game, const StackCart& cart, Canvas& canvas) {
    const Scene scene = {game, cart, canvas};
    cart.ground.render(canvas, cart.camera, game.clock, cart.light);
    draw_lamp_glows(scene);
    draw_things(scene);
    draw_projectiles(scene);
    for (const StackParticle& particle : cart.particles) stack_engine::draw_particle(particle, canvas, cart.camera);
    for (const StackEffect& effect : cart.effects) stack_engine::draw_effect(effect, canvas, cart.camera);
    draw_words(game, cart, canvas);
    stack_engine::draw_weather(canvas, cart.palette_style, game.clock);
    if (!game.record.loop && game.shows_words) draw_end_panel(game, canvas, "TRY AGAIN");
}

} // namespace stack_cart
