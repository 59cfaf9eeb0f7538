// The rules of the kingdom. sim::step runs once for each frame and calls the rest in the order of this page.
//
// While a list is walked through, nothing adds to it or removes from it: what is gone is marked, and leaves the list at
// the end of its step. So references into a list hold for as long as its step lasts.
#pragma once

#include "engine/base/vec.h"
#include "games/grellmoor/sim/hash.h"
#include "games/grellmoor/sim/state.h"

#include <cstdint>
#include <string>

struct Buttons;
struct Synth;

namespace grellmoor {

// --- A reign: reign.cpp ---

// Day 1. What the world was made with stays: camps, rifts and the chest's place.
void start_new_reign(Kingdom& kingdom);
// 1 to 3999; decimal digits above, nothing for 0.
std::string roman_numeral(uint32_t number);
void spawn_animal(Kingdom& kingdom, bool deer);
// Idle, with all that varies taken from the id.
Subject make_subject(SubjectRole role, uint32_t id, float x, float home_x, float side);

namespace sim {

// --- A frame: step.cpp ---

// `dt` is 0.05 at most.
void step(Kingdom& kingdom, const Buttons& buttons, Synth& synth, float dt);

// --- The ruler: ruler.cpp ---

void update_ruler(Kingdom& kingdom, const Buttons& buttons, Synth& synth, float dt);

// --- Coins: coins.cpp ---

// The ring, the payment into it, what lies about, and the buried chest.
void update_coins(Kingdom& kingdom, const Buttons& buttons, Synth& synth, float dt);
// Ends the payment; its coins fall to the ground.
void refund_ring(Kingdom& kingdom, Synth& synth);
// The middle of a slot, and of a coin on its way there.
Vec2 slot_position(const RingTarget& ring, uint32_t slot);
Vec2 coin_position(const RingTarget& ring, const RingCoin& coin);
// Every coin that comes from somewhere else than the ruler's hand is 2 seconds old, so that it can be picked up.
void drop_coin(Kingdom& kingdom, Vec2 position, Vec2 velocity, float age = 2);
// What one hears when a coin comes into a hand.
void pickup_chime(Synth& synth);

// --- Building: build.cpp ---

void apply_purchase(Kingdom& kingdom, const PaySite& site, Synth& synth);
void update_constructions(Kingdom& kingdom, Synth& synth, float dt);
// What is being built there, or null. An index beyond its list is null, too.
Construction* construction_at(Kingdom& kingdom, const PaySite& site);
float site_x(const Kingdom& kingdom, const PaySite& site);
// A tree that falls still stands in the way.
bool tree_within(const Kingdom& kingdom, float x, float reach);

// One blow each of a builder; the chips fly from `hit_x`.
void hammer_job(Kingdom& kingdom, const PaySite& site, const Subject& builder, float hit_x, Synth& synth);
void repair_hit(Kingdom& kingdom, uint32_t wall, float hit_x, Synth& synth);
void chop_tree(Kingdom& kingdom, uint32_t tree, float hit_x, Synth& synth);

// --- People: people.cpp, and roles.cpp for what each role does ---

void update_subjects(Kingdom& kingdom, Synth& synth, float dt);
void equip_tool(Kingdom& kingdom, Subject& subject, ToolKind tool, Synth& synth);
// At dawn: one more vagrant for each camp with fewer than three.
void spawn_vagrants(Kingdom& kingdom);

void update_trees(Kingdom& kingdom, Synth& synth, float dt); // build.cpp
void update_tool_drops(Kingdom& kingdom, float dt);          // people.cpp

// --- Animals and arrows: wild.cpp ---

void update_animals(Kingdom& kingdom, float dt);
void loose_arrow(Kingdom& kingdom, const Subject& archer, float target_x, Synth& synth);
// What one hears when an animal or a subject is struck.
void strike_cry(Synth& synth);

// --- The Murk: murk.cpp ---

void release_raid(Kingdom& kingdom, Synth& synth, float dt);
void update_murk(Kingdom& kingdom, Synth& synth, float dt);

void update_arrows(Kingdom& kingdom, Synth& synth, float dt); // wild.cpp

// --- Chance, particles and sounds: effects.cpp ---

uint32_t next_random(Kingdom& kingdom);
// From 0 to 1, both included.
inline float random_unit(Kingdom& kingdom) { return unit(next_random(kingdom)); }

// What particles are drawn in: slots of ART_PALETTE, from 1.
inline constexpr uint8_t FOLIAGE = 11;
inline constexpr uint8_t EARTH = 18;
inline constexpr uint8_t DUST = 19;
inline constexpr uint8_t WOOD = 25;
inline constexpr uint8_t STONE = 31;
inline constexpr uint8_t GOLD = 37;
inline constexpr uint8_t ASH = 68;
inline constexpr uint8_t BLOOD = 69; // of the Murk
inline constexpr uint8_t SOUL = 70;
inline constexpr uint8_t FIRE = 76;
inline constexpr uint8_t GLOW = 78;
inline constexpr uint8_t STRAW = 85;
inline constexpr uint8_t BREATH = 88;

void burst(Kingdom& kingdom, uint32_t count, ParticleKind kind, uint8_t colour, Vec2 position, float speed, float lift);
void update_particles(Kingdom& kingdom, float dt);
// Fires, birds and crickets.
void update_ambience(Kingdom& kingdom, Synth& synth, float dt);
void dawn_fanfare(Synth& synth);
void dusk_horn(Synth& synth);

} // namespace sim
} // namespace grellmoor
