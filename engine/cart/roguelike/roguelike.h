// The survivor run: a hero with attacks and an ability, upgrade cards and their synergies, acts with bosses, and the
// camp where coins buy heroes and cards between runs.
#pragma once

#include "engine/cart/stage/stage.h"
#include "engine/render/canvas.h"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace roguelike {

// --- Heroes (heroes.cpp) ---
void apply_hero(CartGame& game);
StageState hero_attack(CartGame& game, Synth& synth, float angle);
// Not while it cools down or runs.
bool is_ability_ready(const RogueRun& run);
StageState use_hero_ability(CartGame& game, Synth& synth);

// --- Hits and rewards (hits.cpp) ---
struct Kill {
    bool elite = false;
    bool boss = false;
    bool chilled = false;
    Vec2 at{};
    float height = 0;
    bool crit = false;
};
// While the stage goes on, a foe that it killed is no longer alive.
StageState damage_actor(CartGame& game, uint32_t actor, int32_t damage, Synth& synth);
StageState hit_enemy(CartGame& game, uint32_t actor, int32_t damage, uint8_t jumps, bool split, Synth& synth);
StageState blast_at(CartGame& game, int32_t damage, Synth& synth, Vec2 at, float radius);
StageState kill_rewards(CartGame& game, const Kill& kill, Synth& synth);

// --- Cards (cards.cpp) ---
void offer_cards(CartGame& game);
std::string announce_synergies(CartGame& game, Synth& synth);
std::vector<uint32_t> owned_cards(const RogueRun& run);
std::vector<uint32_t> armory_cards(const RogueRun& run);

// --- Run and progress (run.cpp) ---
// After the last wave of an act the next one begins, or the game is won.
StageState begin_next_wave(CartGame& game, Synth& synth);
// The hero comes into the stage that the record now is, with a heart more; what lay on the old field stays there.
void enter_stage(CartGame& game);
uint32_t act_of(const CartGame& game); // from 0; a run can begin after other stages
std::string act_title(const CartGame& game);
void save_meta_progress(CartGame& game);

// --- The camp (camp.cpp) ---
// Ground points: the fire, and the seats around it.
Vec2 camp_spot(const CartGame& game);
Vec2 toward_hero(uint32_t hero); // direction from the fire
Vec2 camp_seat(const CartGame& game, uint32_t hero);

// --- Displays (hud.cpp, cards_panel.cpp, camp.cpp, run_over.cpp, choosers.cpp) ---
void draw_hud(const CartGame& game, RenderContext& context);
// The row below the plates at the top.
int plates_end(const CartGame& game);
// What stands over the supply crate, if one has landed.
std::optional<Popup> crate_word(const CartGame& game);
void draw_cards_panel(const CartGame& game, Canvas& canvas);
void draw_camp_shop(const CartGame& game, RenderContext& context);
void draw_run_over(const CartGame& game, Canvas& canvas);
void draw_card_chooser(const CartGame& game, Canvas& canvas);

} // namespace roguelike
