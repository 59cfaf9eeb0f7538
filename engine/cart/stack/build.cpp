#include "engine/cart/stack/build.h"

#include "engine/base/result.h"
#include "engine/base/table.h"
#include "engine/base/text.h"
#include "engine/cart/stack/painters.h"
#include "engine/record/record.h"
#include "engine/stack_engine/cars.h"
#include "engine/stack_engine/sky_lights.h"

#include <algorithm>
#include <array>

namespace stack_cart {

namespace {

// --- What is built ---

namespace tag {
enum : uint8_t {
    player, player_stride, house, tower, tree, crate, rock, mountain, lamp, pickup, enemy, hazard, goal, npc,
    boat, wall, roof, stairs, barrel, ally_flag, enemy_flag, entity, custom,
};
} // namespace tag

constexpr uint32_t CASTLE_WALL = 4; // the variant of a wall

struct StepKind {
    // By variant: a model of the cart's own with this name takes the place of the engine's.
    std::array<std::string_view, 7> names;
    uint32_t frames = 32; // sides from which it is baked
    bool covered = false; // by the cart's snow or moss
    // Where its sprites go: one set, or a list by variant.
    RotationSet StackCart::*sprites = nullptr;
    std::vector<RotationSet> StackCart::*variants = nullptr;
    bool turned = false;     // shown turned to the viewer (TO_VIEWER)
    uint32_t in_battles = 0; // how many variants only battles have
};

// By tag.
constexpr StepKind STEP_KINDS[] = {
    {{"player"}, 40, false, &StackCart::player_sprites},
    {{"player"}, 40, false, &StackCart::player_stride_sprites},
    {{"house", "house_2", "house_3", "house_4", "house_5", "house_6", "house_7"}, 32, true, nullptr,
     &StackCart::house_sprites, true},
    {{"tower"}, 32, true, &StackCart::tower_sprites, nullptr, true},
    {{"tree"}, 32, true, &StackCart::tree_sprites},
    {{"crate"}, 32, true, &StackCart::crate_sprites},
    {{"rock"}, 32, true, &StackCart::rock_sprites},
    {{"mountain"}, 32, true, &StackCart::mountain_sprites},
    {{"lamp"}, 32, true, &StackCart::lamp_sprites},
    {{"pickup"}, 32, false, &StackCart::pickup_sprites},
    {{"enemy"}, 32, false, &StackCart::enemy_sprites},
    {{"hazard"}, 32, false, &StackCart::hazard_sprites},
    {{"goal"}, 32, false, &StackCart::goal_sprites},
    {{"npc"}, 32, false, &StackCart::npc_sprites},
    {{"boat", "boat_2"}, 32, false, nullptr, &StackCart::boat_sprites},
    {{"wall", "wall_2", "wall_3", "wall_4", "castle_wall"}, 32, true, nullptr, &StackCart::wall_sprites, false, 4},
    {{"roof", "roof_2", "roof_3", "roof_4"}, 32, true, nullptr, &StackCart::roof_sprites, false, 4},
    {{"stairs"}, 32, true, &StackCart::stairs_sprites, nullptr, false, 1},
    {{"barrel"}, 32, false, &StackCart::barrel_sprites, nullptr, false, 1},
    {{"ally_flag"}, 32, false, &StackCart::ally_flag_sprites, nullptr, false, 1},
    {{"enemy_flag"}, 32, false, &StackCart::enemy_flag_sprites, nullptr, false, 1},
    {{}, 24}, // entities
    {{}, 24, false, nullptr, nullptr, true}, // the cart's own models
};
static_assert(std::size(STEP_KINDS) == tag::custom + 1);

// --- The cart's own models ---

// Mountains and castle walls are no such kinds: the cart's own are also baked as extra models. So are those that the
// engine has for battles only.
bool is_replaced_kind(const CartRecord& record, std::string_view name) {
    if (name.empty() || name == "mountain" || name == "castle_wall") return false;
    return std::ranges::any_of(STEP_KINDS, [&](const StepKind& kind) {
        return (record.tactics || kind.in_battles == 0) && std::ranges::find(kind.names, name) != kind.names.end();
    });
}

std::string model_name(const CartEntity& entity) { return text::lower(text::trim(entity.name)); }

// --- Planning ---

bool has_prop(const CartRecord& record, std::initializer_list<PropKind> kinds) {
    return std::ranges::any_of(record.props, [&](const CartProp& prop) {
        return std::ranges::find(kinds, prop.kind) != kinds.end();
    });
}

uint32_t house_variants(const CartRecord& record) {
    if (record.tactics) return 7;
    const bool village = std::ranges::count(record.props, PropKind::house, &CartProp::kind) >= 2;
    return village && !(record.paths.empty() && record.waters.empty()) ? 4 : 1;
}

struct Plan {
    std::vector<BuildStep> steps;

    void add(uint8_t tag) { steps.push_back({.tag = tag}); }
    void add_all(std::initializer_list<uint8_t> tags) {
        for (const uint8_t tag : tags) add(tag);
    }
    void add_variants(uint8_t tag, uint32_t count) {
        for (uint32_t i = 0; i < count; ++i) steps.push_back({.tag = tag, .arg = i});
    }
};

// --- Models ---

constexpr float WEATHERED = 0.55F;

StackModel figure_of(const FigurePalette& palette, uint32_t trim) {
    return build_figure_model(colour::rgb(palette.shirt), colour::rgb(palette.legs), colour::rgb(palette.hair),
                              colour::rgb(palette.skin), trim);
}

void wrap_skin(StackModel& model, const CartRecord& record, uint8_t skin, RGB key, bool cylinder) {
    if (const auto texture = record.skin_at(skin)) {
        apply_skin(model, *texture, colour::rgb(key), cylinder);
    }
}

StackModel player_model(const CartRecord& record, bool driving) {
    if (const CustomModel* own = record.find_model("player")) return build_custom_model(*own, 0);
    const FigurePalette& palette = record.player.palette;
    const uint32_t trim = colour::rgb(record.player.outfit.accent);
    StackModel model =
        driving ? stack_engine::build_car_model(colour::rgb(palette.shirt), colour::rgb(palette.stripe), trim)
                : figure_of(palette, trim);
    wrap_skin(model, record, record.player.skin, palette.shirt, !driving);
    model.weather(true, WEATHERED);
    return model;
}

StackModel npc_model(const CartRecord& record) {
    const auto person = std::ranges::find_if(record.entities, [](const CartEntity& entity) {
        return entity.role == EntityRole::npc || entity.role == EntityRole::unit;
    });
    return figure_of(person == record.entities.end() ? record.player.palette : person->palette, 0x62CEEE);
}

StackModel rival_car(const CartRecord& record) {
    const auto foe = std::ranges::find(record.entities, EntityRole::foe, &CartEntity::role);
    const RGB body = foe == record.entities.end() ? RGB{214, 72, 66} : foe->color;
    return stack_engine::build_car_model(colour::rgb(body), 0x3A2E2A, 0x4858FF);
}

StackModel engine_model(const CartRecord& record, const BuildStep& step, bool vehicle) {
    if (step.tag == tag::npc) return npc_model(record);
    if (step.tag == tag::enemy && vehicle) return rival_car(record);
    return build_thing_model(record, step);
}

StackModel thing_model(const CartRecord& record, const BuildStep& step, bool vehicle) {
    const StepKind& kind = STEP_KINDS[step.tag];
    const uint8_t cover = kind.covered ? static_cast<uint8_t>(record.surface_cover) : 0;
    const CustomModel* own = record.find_model(kind.names.at(kind.variants ? step.arg : 0));
    StackModel model = own ? build_custom_model(*own, cover) : engine_model(record, step, vehicle);
    if (!own || cover != 0) model.weather(true, WEATHERED);
    if (!own) model.dust_tops(cover);
    return model;
}

std::optional<StackModel> look_model(const CartEntity& entity) {
    return stack_engine::build_entity_model(static_cast<uint8_t>(entity.look), entity.variant,
                                            colour::rgb(entity.color));
}

StackModel entity_model(const CartRecord& record, const BuildStep& step) {
    const CartEntity& entity = record.entities.at(step.arg);
    const CustomModel* own = record.find_model(model_name(entity));
    if (!own && entity.look != EntityLook::figure && uses_builtin_model(record, step.arg)) {
        if (std::optional<StackModel> look = look_model(entity)) {
            wrap_skin(*look, record, entity.skin, entity.color, entity.look == EntityLook::creature);
            return *std::move(look);
        }
    }
    if (!own && entity.look != EntityLook::figure && entity.role == EntityRole::foe) {
        return thing_model(record, {.tag = tag::enemy, .arg = step.arg}, false); // no friend looks like that
    }
    StackModel model = own ? build_custom_model(*own, 0) : figure_of(entity.palette, colour::rgb(entity.outfit.accent));
    if (!own) wrap_skin(model, record, entity.skin, entity.palette.shirt, true);
    model.weather(false, 0.35F);
    return step.stride != 0 ? make_stride_frame(model) : model;
}

StackModel extra_model(const CartRecord& record, uint32_t index) {
    const CustomModel& own = record.custom_models[extra_custom_models(record).at(index)];
    StackModel model = build_custom_model(own, static_cast<uint8_t>(record.surface_cover));
    model.weather(true, WEATHERED);
    return model;
}

StackModel step_model(const CartRecord& record, const BuildStep& step, bool vehicle) {
    switch (step.tag) {
    case tag::player: return player_model(record, vehicle);
    case tag::player_stride: return make_stride_frame(player_model(record, false));
    case tag::entity: return entity_model(record, step);
    case tag::custom: return extra_model(record, step.arg);
    default: return thing_model(record, step, vehicle);
    }
}

// --- Recording ---

template <class Item>
Item& grown_at(std::vector<Item>& list, size_t index) {
    if (index >= list.size()) list.resize(index + 1);
    return list[index];
}

void record_extra_sprites(StackCart& cart, const CartRecord& record, uint32_t index, RotationSet sprites) {
    CustomSprites custom = {record.custom_models[extra_custom_models(record).at(index)].name, std::move(sprites)};
    if (index >= cart.custom_sprites.size()) {
        cart.custom_sprites.push_back(std::move(custom));
    } else {
        cart.custom_sprites[index] = std::move(custom);
    }
}

// Light that falls from the same side on sprites that are shown turned by half a circle.
StackLight turned(StackLight light) {
    for (float* const part : {&light.light_x, &light.light_y, &light.shadow_x, &light.shadow_y}) *part = -*part;
    return light;
}

// What baking a sprite of the model costs, in those of a small one.
uint32_t work_of(const StackModel& model) {
    const uint64_t roof = uint64_t{model.width} * model.depth;
    const uint64_t walls = uint64_t{model.width + model.depth} * model.height;
    return 1 + static_cast<uint32_t>((roof + walls) / 2500);
}

void start_next_step(StackCart& cart, const CartRecord& record) {
    cart.building_step = cart.pending_steps.back();
    cart.pending_steps.pop_back();
    auto [model, frames] = build_step_model(cart.vehicle, record, cart.building_step);
    cart.building = std::move(model);
    cart.building_frames = frames;
    cart.building_sprites.clear();
    cart.building_sprites.reserve(frames);
}

} // namespace

std::vector<uint32_t> extra_custom_models(const CartRecord& record) {
    std::vector<uint32_t> extra;
    for (uint32_t i = 0; i < record.custom_models.size(); ++i) {
        const std::string& name = record.custom_models[i].name;
        const bool of_entity = std::ranges::any_of(record.entities, [&](const CartEntity& entity) {
            return text::equal_ignoring_case(name, text::trim(entity.name));
        });
        if (!of_entity && !is_replaced_kind(record, name)) extra.push_back(i);
    }
    return extra;
}

std::vector<BuildStep> plan_build_steps(const CartRecord& record, bool vehicle) {
    Plan plan;
    plan.add(tag::player);
    if (!record.tactics && !vehicle) plan.add(tag::player_stride);
    plan.add_variants(tag::house, house_variants(record));
    plan.add_all({tag::tower, tag::tree, tag::crate, tag::rock, tag::lamp, tag::pickup, tag::enemy, tag::hazard,
                  tag::goal, tag::npc});
    if (has_prop(record, {PropKind::mountain})) plan.add(tag::mountain);
    if (record.tactics) {
        plan.add_variants(tag::boat, 2);
        for (uint8_t tag = 0; tag < std::size(STEP_KINDS); ++tag) plan.add_variants(tag, STEP_KINDS[tag].in_battles);
    } else {
        if (has_prop(record, {PropKind::wall, PropKind::arch})) {
            plan.steps.push_back({.tag = tag::wall, .arg = CASTLE_WALL});
        }
        if (has_prop(record, {PropKind::boat})) plan.add(tag::boat);
    }
    for (uint32_t i = 0; i < record.entities.size(); ++i) {
        plan.steps.push_back({.tag = tag::entity, .stride = 0, .arg = i});
        plan.steps.push_back({.tag = tag::entity, .stride = 1, .arg = i});
    }
    plan.add_variants(tag::custom, static_cast<uint32_t>(extra_custom_models(record).size()));
    return std::move(plan.steps);
}

std::pair<StackModel, uint32_t> build_step_model(bool vehicle, const CartRecord& record, const BuildStep& step) {
    return {step_model(record, step, vehicle), STEP_KINDS[step.tag].frames};
}

void apply_build_step(StackCart& cart, const CartRecord& record, const BuildStep& step, RotationSet sprites) {
    const StepKind& kind = STEP_KINDS[step.tag];
    if (kind.sprites) {
        cart.*kind.sprites = std::move(sprites);
    } else if (kind.variants) {
        grown_at(cart.*kind.variants, step.arg) = std::move(sprites);
    } else if (step.tag == tag::entity) {
        grown_at(cart.entity_sprites, step.arg).at(step.stride) = std::move(sprites);
    } else {
        record_extra_sprites(cart, record, step.arg, std::move(sprites));
    }
}

bool uses_builtin_model(const CartRecord& record, uint32_t index) {
    constexpr auto KINDS = table_by_kind<EntityRole::ball, std::string_view>({
        {EntityRole::pickup, "pickup"}, {EntityRole::foe, "enemy"}, {EntityRole::hazard, "npc"},
        {EntityRole::goal, "goal"}, {EntityRole::npc, "npc"}, {EntityRole::unit, "npc"}, {EntityRole::ball, "pickup"},
    });
    const CartEntity& entity = record.entities.at(index);
    if (entity.look == EntityLook::figure) return entity.skin != 0;
    if (record.find_model(KINDS[static_cast<size_t>(entity.role)])) return false;
    if (has_own_model(record, index)) return false;
    return look_model(entity).has_value();
}

bool has_own_model(const CartRecord& record, uint32_t entity) {
    return record.find_model(model_name(record.entities.at(entity))) != nullptr;
}

} // namespace stack_cart

void StackCart::bake_wheels() {
    wheel_sprites.emplace();
    for (uint32_t frame = 0; frame < wheel_sprites->size(); ++frame) {
        (*wheel_sprites)[frame] = stack_engine::bake_rotations(stack_cart::build_wheel_model(frame), 16, light,
                                                               camera.squash, false, false, bake_target);
    }
}

void StackCart::apply_palette_style(const CartRecord& record) {
    const auto style = static_cast<size_t>(palette_style);
    if (style >= stack_engine::SKY_LIGHTS.size()) stop_program("unknown palette style of a sprite-stack cart");
    light = stack_engine::SKY_LIGHTS[style];
    pending_steps = stack_cart::plan_build_steps(record, vehicle);
    std::ranges::reverse(pending_steps);
    building.reset();
    building_sprites.clear();
    if (wheel_sprites) bake_wheels(); // no step holds them
}

void StackCart::run_build_steps(const CartRecord& record, uint32_t budget) {
    using namespace stack_cart;
    if (!building) {
        if (!pending_steps.empty()) start_next_step(*this, record);
        return; // a model is as much work as its sprites of one frame
    }
    const auto missing = building_frames - static_cast<uint32_t>(building_sprites.size());
    const uint32_t count = std::min(missing, std::max(budget / work_of(*building), 1U));
    stack_engine::bake_frames(building_sprites, count, building_frames, *building,
                              STEP_KINDS[building_step.tag].turned ? turned(light) : light, camera.squash, true, true,
                              bake_target);
    if (count < missing) return;
    building.reset();
    apply_build_step(*this, record, building_step, {std::move(building_sprites), building_frames});
    building_sprites.clear();
}
