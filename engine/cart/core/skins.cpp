/*
 * Makes the sprites that stand in for the shared ones: art that the cart spells out in letters,
 * and bodies repainted with a skin. build_custom_art turns the record's sprites into named
 * entries, while build_entity_sprites and build_player_frames paint skins over shapes from
 * cart.sprites. Both of these look in cart.custom_art first, because the cart's own art wins over
 * a skin, so that list and cart.sprites must be filled before they run. The colour functions turn
 * one body or clothes colour into the palette that a shape needs.
 */
#include "engine/cart/core/skins.h"

#include "engine/base/table.h"
#include "engine/base/text.h"
#include "engine/cart/core/looks.h"
#include "engine/cart/core/tint.h"
#include "engine/record/record.h"

#include <algorithm>

namespace core_cart {
namespace {

// The shades of a body, from dark to light, which a skin repaints.
constexpr std::array<uint8_t, 4> ALL_SHADES = {0, 1, 2, 3};
constexpr std::array<uint8_t, 3> INNER_SHADES = {1, 2, 3}; // without the outline

// Skins count from 1, so skin 2 is skins[1], and 0 means none. A number past the end gives null
// too. The record keeps ownership of the texture.
const SkinTexture* find_skin(const CartRecord& record, uint8_t skin) {
    return skin == 0 || skin > record.skins.size() ? nullptr : record.skins[skin - 1].get();
}

// A skin wraps around these as around a ball.
bool is_round(const CartEntity& entity) {
    return entity.look == EntityLook::orb || entity.look == EntityLook::heart || entity.is(ItemKind::fruit) ||
           entity.is(ItemKind::ball);
}

PaintedSprite paint_item(const CartEntity& entity, const CoreCart& cart, const SkinTexture& skin) {
    const ItemLook look =
        item_look(cart.sprites, static_cast<uint8_t>(entity.look), entity.variant, entity.color);
    // Wider than is_round: anything in the ball role takes the orb's shape, but the skin wraps as
    // around a ball only if the look or item is round as well. The colours still come from the
    // item's look.
    const bool as_orb = entity.role == EntityRole::ball || is_round(entity);
    return paint_sprite(as_orb ? cart.sprites[art::Orb] : *look.sprite, look.colours, look.emissions, ALL_SHADES, skin,
                        is_round(entity));
}

PaintedSprite paint_entity(const CartEntity& entity, const CoreCart& cart, const SkinTexture& skin) {
    switch (entity.role) {
    case EntityRole::foe:
    case EntityRole::hazard:
        // Creatures and the player leave shade 0 alone, since it is a fixed dark outline in their
        // palettes. In figure_colours shade 0 is a darker tone of the clothes, so for people the
        // skin covers all four.
        return paint_sprite(cart.sprites[creature_art(entity.look, entity.variant)], creature_colours(entity.color),
                            CREATURE_EMISSIONS, INNER_SHADES, skin, is_round(entity));
    case EntityRole::npc:
    case EntityRole::unit:
        return paint_sprite(cart.sprites[art::Figure], figure_colours(entity.color), PERSON_EMISSIONS, ALL_SHADES, skin,
                            is_round(entity));
    case EntityRole::pickup:
    case EntityRole::goal:
    case EntityRole::ball: break;
    }
    return paint_item(entity, cart, skin);
}

} // namespace

std::vector<ArtEntry> build_custom_art(const CartRecord& record) {
    std::vector<ArtEntry> all;
    for (const CartSprite& source : record.sprites) {
        ArtEntry entry{.name = source.name, .art = {}};
        std::string key;
        // The key, colours and emissions grow together, one step for each letter, so that a
        // letter's slot is the same in all three. The top byte of the colour is the glow and the
        // rest has red and blue swapped: 0x800000FF becomes 0xFF0000 with emission 128.
        for (const CartSprite::Entry& letter : source.palette) {
            text::append_char(key, letter.character);
            entry.art.colours.push_back(colour::swap_red_blue(letter.color & 0xFFFFFF));
            entry.art.emissions.push_back(static_cast<uint8_t>(letter.color >> 24));
        }
        const std::vector<std::string_view> rows(source.rows.begin(), source.rows.end());
        entry.art.sprite = CoreSprite::from_ascii(rows, key);
        // Art without any pixels is dropped, so a lookup by its name fails and the usual painting
        // is used.
        if (entry.art.sprite.width > 0 && entry.art.sprite.height > 0) all.push_back(std::move(entry));
    }
    return all;
}

std::vector<std::optional<PaintedSprite>> build_entity_sprites(const CartRecord& record, const CoreCart& cart) {
    std::vector<std::optional<PaintedSprite>> sprites;
    sprites.reserve(record.entities.size());
    for (const CartEntity& entity : record.entities) {
        // Added before the tests below, so that the list has one place for each entity and shares
        // its indices. An empty place means that the entity has no skinned sprite.
        std::optional<PaintedSprite>& sprite = sprites.emplace_back();
        const SkinTexture* skin = find_skin(record, entity.skin);
        if (!skin) continue;
        const auto look = static_cast<uint8_t>(entity.look);
        if (find_entity_art(cart.custom_art, entity.name, look, entity.variant)) continue;
        sprite = paint_entity(entity, cart, *skin);
    }
    return sprites;
}

std::optional<std::array<PaintedSprite, 3>> build_player_frames(const CartRecord& record, const CoreCart& cart) {
    const SkinTexture* skin = find_skin(record, record.player.skin);
    // Nothing is returned without a skin, or when the cart has its own art for the player.
    if (!skin || find_player_art(cart)) return std::nullopt;
    const std::array<uint32_t, 8> colours = player_colours(record.player.palette.shirt);
    const auto frame = [&](art::Index index) {
        return paint_sprite(cart.sprites[index], colours, PERSON_EMISSIONS, INNER_SHADES, *skin, false);
    };
    return std::array{frame(art::PlayerStand), frame(art::PlayerStepA), frame(art::PlayerStepB)};
}

std::array<uint32_t, 6> creature_colours(RGB body) {
    const uint32_t c = packed(body);
    // The outline and the last two colours are fixed; only the three between follow the body's
    // colour.
    return {0x14121A, colour::scaled(c, 0.56F), c, lifted(c, 0.64F, 87.84F, 86.4F, 83.52F), 0xFFF8E4, 0xFF5A4E};
}

std::array<uint32_t, 8> figure_colours(RGB clothes) {
    const uint32_t c = packed(clothes);
    return {colour::scaled(c, 0.42F), colour::scaled(c, 0.72F), c,        lifted(c, 0.65F, 84.7F, 79.8F, 70),
            0xEEC29C,                 0xB88664,                 0xD89050, 0x2A2428};
}

std::array<uint32_t, 8> player_colours(RGB shirt) {
    const uint32_t c = packed(shirt);
    return {0x181620, colour::scaled(c, 0.58F), c, lifted(c, 0.68F, 81.6F, 74.24F, 64)};
}

art::Index creature_art(EntityLook look, uint8_t variant) {
    constexpr auto CREATURES = table_by_kind<CreatureKind::ghost, art::Index>({
        {CreatureKind::dog, art::Beast}, {CreatureKind::cat, art::Beast}, {CreatureKind::boar, art::Beast},
        {CreatureKind::crab, art::Crab}, {CreatureKind::beetle, art::Crab}, {CreatureKind::bird, art::Bird},
        {CreatureKind::bat, art::BatWingsUp}, {CreatureKind::snake, art::Snake}, {CreatureKind::ghost, art::Ghost},
    });
    switch (look) {
    // The variant picks a kind of animal only for the creature look, and one past the table
    // becomes a Monster. Other looks ignore it.
    case EntityLook::creature: return variant < CREATURES.size() ? CREATURES[variant] : art::Monster;
    case EntityLook::blob: return art::Slime;
    case EntityLook::spike: return art::Spikes;
    default: return art::Monster;
    }
}

// The pointer leads into cart.custom_art, so it lasts only until that list changes. If two entries
// are named "player", the first one counts.
const ArtEntry* find_player_art(const CoreCart& cart) {
    const auto found = std::ranges::find(cart.custom_art, "player", &ArtEntry::name);
    return found == cart.custom_art.end() ? nullptr : &*found;
}

} // namespace core_cart
