/*
 * Turns a Kingdom into the bytes of a save and back. The `fields` overloads tie the members of a
 * record in one order, which Writer and Reader both walk, so the two directions agree without a
 * second list. Types whose bytes depend on a tag, such as PaySite, SubjectTask and Loot, have a
 * pair of overloads of their own instead. Reading goes in three steps: the schema is compared, the
 * bytes are decoded into a separate Kingdom with each value checked alone, and makes_sense then
 * checks the values against one another.
 */
#include "games/grellmoor/snapshot.h"

#include "engine/base/text.h"
#include "games/grellmoor/sim/sim.h"
#include "games/grellmoor/sim/structures.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <concepts>
#include <optional>
#include <tuple>
#include <type_traits>
#include <utility>
#include <vector>

namespace grellmoor {
namespace {

using Kind = SaveError::Kind;

// --- What a save holds, in its order ---

template <class T, class Record>
concept A = std::same_as<std::remove_const_t<T>, Record>;

// The constraint lets one overload take the record both const and mutable: Writer gets a tuple of
// const references, Reader one of references it can assign through.
auto fields(A<Vec2> auto& point) { return std::tie(point.x, point.y); }

// The order here is the order in the save. Moving, adding or dropping a member shifts what follows
// it, so SAVE_SCHEMA has to change along with it, or older bytes would be read into the wrong
// members. A member missing from the list is neither saved nor restored and keeps the value of a
// new Kingdom.
auto fields(A<Monarch> auto& monarch) {
    return std::tie(monarch.x, monarch.vx, monarch.facing, monarch.gait, monarch.stamina, monarch.tired_time,
                    monarch.fed_time, monarch.idle_time, monarch.graze_time, monarch.rear_time, monarch.stride_phase,
                    monarch.coins, monarch.crown, monarch.hurt_cooldown, monarch.last_tap_dir, monarch.last_tap_time,
                    monarch.cloak, monarch.tail, monarch.snort_time, monarch.spare, monarch.munch_time);
}

auto fields(A<RingTarget> auto& ring) { return std::tie(ring.site, ring.x, ring.height, ring.price, ring.reach); }

auto fields(A<RingCoin> auto& coin) {
    return std::tie(coin.start_x, coin.start_y, coin.slot, coin.flight_time, coin.duration, coin.landed,
                    coin.landed_time);
}

auto fields(A<FlyingCoin> auto& coin) { return std::tie(coin.from_x, coin.from_y, coin.age); }

// `target` is optional and takes a flag in front of it. Whether the site it names exists can only
// be told once the walls, towers, stalls and trees are read, so that waits for makes_sense.
auto fields(A<CoinRing> auto& ring) {
    return std::tie(ring.phase, ring.hold_time, ring.release_time, ring.target, ring.ring_coins, ring.settle_time,
                    ring.show_time, ring.pop, ring.flying, ring.fly_x, ring.fly_y);
}

auto fields(A<LooseCoin> auto& coin) {
    return std::tie(coin.x, coin.y, coin.vx, coin.vy, coin.age, coin.bounces, coin.tossed, coin.spin);
}

auto fields(A<BuildSegment> auto& segment) { return std::tie(segment.start, segment.done, segment.flash); }

// The number of `segments` is free as far as reading goes; fits later holds it against the plan of
// the structure being built.
auto fields(A<Construction> auto& work) {
    return std::tie(work.work_done, work.work_needed, work.elapsed, work.segments, work.settled, work.finish_time);
}

auto fields(A<WallBuild> auto& build) { return std::tie(build.target_level, build.work); }

auto fields(A<Wall> auto& wall) {
    return std::tie(wall.x, wall.side, wall.level, wall.hp, wall.build, wall.hit_time, wall.fallen);
}

auto fields(A<Tower> auto& tower) { return std::tie(tower.x, tower.built, tower.build); }

auto fields(A<Stall> auto& stall) { return std::tie(stall.x, stall.tool, stall.stock, stall.present, stall.pop); }

auto fields(A<TreeFall> auto& fall) { return std::tie(fall.side, fall.time); }

auto fields(A<Tree> auto& tree) {
    return std::tie(tree.x, tree.art, tree.chops, tree.marked, tree.present, tree.fall, tree.shake_time, tree.mark_pop,
                    tree.choppers);
}

auto fields(A<Farm> auto& farm) { return std::tie(farm.x, farm.built, farm.build, farm.growth); }

// `task` takes more or fewer bytes depending on its kind, so subjects differ in length and one
// can't be skipped without decoding it.
auto fields(A<Subject> auto& subject) {
    return std::tie(subject.role, subject.x, subject.vx, subject.facing, subject.task, subject.state,
                    subject.state_time, subject.gait_phase, subject.carried, subject.cooldown, subject.id, subject.side,
                    subject.home_x, subject.wander_time, subject.wander_x, subject.flash, subject.coin_time,
                    subject.lift, subject.present, subject.glow);
}

// `loot` goes through its own overload, which adds a tool only when the loot is one.
auto fields(A<Murk> auto& murk) {
    return std::tie(murk.x, murk.side, murk.hp, murk.large, murk.state, murk.loot, murk.age, murk.attack_time,
                    murk.flash, murk.present, murk.seed, murk.knock_vx, murk.burn_time);
}

auto fields(A<Animal> auto& animal) {
    return std::tie(animal.x, animal.deer, animal.present, animal.vx, animal.age, animal.hop_clock, animal.flee_time,
                    animal.facing);
}

auto fields(A<Arrow> auto& arrow) {
    return std::tie(arrow.x, arrow.y, arrow.vx, arrow.vy, arrow.stuck_time, arrow.active);
}

auto fields(A<ToolDrop> auto& drop) { return std::tie(drop.x, drop.y, drop.vy, drop.tool, drop.age); }

// The kingdom itself falls in two: `game_over` between them is the one flag that must be 0 or 1.
auto fields_before_game_over(A<Kingdom> auto& kingdom) {
    return std::tie(kingdom.rng_state, kingdom.time, kingdom.clock, kingdom.day);
}
// Starts with the byte right behind `game_over`. The lists that sites and tasks point into are
// spread over this half, which is why indices are not checked while reading.
auto fields_after_game_over(A<Kingdom> auto& kingdom) {
    return std::tie(kingdom.game_over_time, kingdom.banner_time, kingdom.banner_text, kingdom.camera_x,
                    kingdom.camera_lead, kingdom.shake, kingdom.freeze_time, kingdom.purse_show, kingdom.purse_bounce,
                    kingdom.monarch, kingdom.ring, kingdom.loose_coins, kingdom.keep_level, kingdom.keep_build,
                    kingdom.keep_flash, kingdom.walls, kingdom.towers, kingdom.stalls, kingdom.trees, kingdom.farm,
                    kingdom.landmark_x, kingdom.landmark_time, kingdom.subjects, kingdom.murk, kingdom.animals,
                    kingdom.arrows, kingdom.tool_drops, kingdom.camp_x, kingdom.rift_x, kingdom.play_clock,
                    kingdom.rift_pending, kingdom.murk_spawn_timer, kingdom.flag_a, kingdom.flag_b,
                    kingdom.animal_clock, kingdom.keep_clock, kingdom.built, kingdom.kills, kingdom.red_moon);
}

// How many values of an enum a save may hold: Reader takes a byte only if it is below this number.
// With the default of 0 no byte passes, so an enum without its own line here can be written but
// not read. The check works for enumerators that run from 0 without gaps, and a new one needs its
// count raised.
template <class Enum> constexpr uint8_t VARIANTS = 0;
// So the bytes 0 to 4 are read as a gait, and 5 ends the reading with CorruptHeader.
template <> constexpr uint8_t VARIANTS<MountGait> = 5;
template <> constexpr uint8_t VARIANTS<PayPhase> = 4;
template <> constexpr uint8_t VARIANTS<ToolKind> = 3;
template <> constexpr uint8_t VARIANTS<SubjectRole> = 5;
template <> constexpr uint8_t VARIANTS<SubjectState> = 9;
template <> constexpr uint8_t VARIANTS<MurkState> = 3;
template <> constexpr uint8_t VARIANTS<PaySite::Kind> = 6;
template <> constexpr uint8_t VARIANTS<Loot::Kind> = 4;

// Reader refuses a longer list before it adds the first element. Writer doesn't look at this
// limit.
constexpr uint32_t MAX_COUNT = 16384; // elements of a list

// The kingdom has one keep and one farm, so these sites need no index and the save holds none for
// them. Writer and Reader both ask this function; if they disagreed, everything after the site
// would be read from the wrong place.
constexpr bool has_index(PaySite::Kind kind) { return kind != PaySite::Keep && kind != PaySite::Farm; }

// --- Writing ---

struct Writer {
    std::string& out;

    // Also takes the flags, since bool counts as arithmetic; Reader expects one byte for them.
    template <class Number>
        requires std::is_arithmetic_v<Number>
    void write(Number value) { write_value(out, value); }

    // Reader takes exactly one byte for an enum, so an enum that is saved needs an underlying type
    // of one byte.
    template <class Enum>
        requires std::is_enum_v<Enum>
    void write(Enum value) { write_value(out, std::to_underlying(value)); }

    // The size counts bytes, not characters, and nothing marks the end of the text.
    void write(const std::string& text) {
        write_value(out, static_cast<uint32_t>(text.size()));
        out += text;
    }

    // A flag, then the value only if there is one: an empty optional costs just the flag.
    template <class T>
    void write(const std::optional<T>& value) {
        write(value.has_value());
        if (value) write(*value);
    }

    template <class T>
    void write(const std::vector<T>& list) {
        write_value(out, static_cast<uint32_t>(list.size()));
        for (const T& element : list) write(element);
    }

    // No count goes in front, because Size is part of the type and Reader knows it too. Changing
    // the size of a saved array therefore changes the layout.
    template <class T, size_t Size>
    void write(const std::array<T, Size>& values) {
        for (const T& value : values) write(value);
    }

    void write(const PaySite& site) {
        write(site.kind);
        if (has_index(site.kind)) write(site.index);
    }

    // The kind decides what follows: nothing for Idle, a site for Build, an index for Fell, Repair
    // and Hunt, a position for ShootMurk. A kind added here needs its counterpart in Reader, with
    // the same payload.
    void write(const SubjectTask& task) {
        write(task.kind);
        switch (task.kind) {
        case SubjectTask::Idle: break;
        case SubjectTask::Build: write(task.site); break;
        case SubjectTask::Fell:
        case SubjectTask::Repair:
        case SubjectTask::Hunt: write(task.index); break;
        case SubjectTask::ShootMurk: write(task.x); break;
        }
    }

    void write(const Loot& loot) {
        write(loot.kind);
        if (loot.kind == Loot::Tool) write(loot.tool);
    }

    // Any type with a `fields` overload lands here, and its members go back through the overloads
    // of `write`, so nested records and lists unfold by themselves.
    template <class Record>
        requires requires(const Record& record) { fields(record); }
    void write(const Record& record) { write_all(fields(record)); }

    template <class... Fields>
    void write_all(const std::tuple<Fields&...>& values) {
        // A fold over the comma runs from left to right, which makes the order of the tuple the
        // order of the bytes.
        std::apply([this](const auto&... value) { (write(value), ...); }, values);
    }
};

// --- Reading ---

struct Reader {
    SnapshotReader& in;

    SaveResult<> read(uint8_t& value) { return put(value, in.read_u8()); }
    SaveResult<> read(uint32_t& value) { return put(value, in.read_u32()); }
    // The save holds the bits as unsigned; the cast in put brings the sign back, so 0xFFFFFFFF
    // becomes -1.
    SaveResult<> read(int32_t& value) { return put(value, in.read_u32()); }

    // Refuses infinities and NaN. A NaN compares false with everything, so it would slip through
    // later range checks and spread through the sums it enters.
    SaveResult<> read(float& value) {
        value = TRY(in.read_f32());
        if (!std::isfinite(value)) return save_error(Kind::CorruptHeader);
        return {};
    }

    // Lenient: any byte but 0 counts as true. read_strict is the one that insists on 0 or 1.
    SaveResult<> read(bool& flag) {
        flag = TRY(in.read_u8()) != 0;
        return {};
    }

    // A byte such as 2 is an error here, where the plain overload would take it as true. `flag` is
    // set only after the check.
    SaveResult<> read_strict(bool& flag) {
        const uint8_t byte = TRY(in.read_u8());
        if (byte > 1) return save_error(Kind::CorruptHeader);
        flag = byte == 1;
        return {};
    }

    template <class Enum>
        requires std::is_enum_v<Enum>
    SaveResult<> read(Enum& value) {
        const uint8_t byte = TRY(in.read_u8());
        // Comes before the cast, so that no value outside the enumerators gets into a switch or an
        // array index.
        if (byte >= VARIANTS<Enum>) return save_error(Kind::CorruptHeader);
        value = static_cast<Enum>(byte);
        return {};
    }

    SaveResult<> read(std::string& text) {
        const uint32_t size = TRY(in.read_u32());
        text = TRY(in.read_bytes(size));
        if (!text::is_utf8(text)) return save_error(Kind::BadUtf8);
        return {};
    }

    // Without a value the optional stays as it came in, so this relies on a target that starts out
    // empty.
    template <class T>
    SaveResult<> read(std::optional<T>& value) {
        bool present = false;
        TRY(read(present));
        if (present) TRY(read(value.emplace()));
        return {};
    }

    // Elements are appended, so the list has to come in empty.
    template <class T>
    SaveResult<> read(std::vector<T>& list) {
        const uint32_t count = TRY(in.read_u32());
        // Each element takes at least one byte, so a count above what is left can't be true: 300
        // elements with 120 bytes to go fail at once, instead of growing a list until the bytes
        // run out.
        if (count > MAX_COUNT || count > in.left()) return save_error(Kind::CorruptHeader);
        for (uint32_t i = 0; i < count; ++i) TRY(read(list.emplace_back()));
        return {};
    }

    template <class T, size_t Size>
    SaveResult<> read(std::array<T, Size>& values) {
        for (T& value : values) TRY(read(value));
        return {};
    }

    SaveResult<> read(PaySite& site) {
        TRY(read(site.kind));
        if (has_index(site.kind)) TRY(read(site.index));
        return {};
    }

    // Numbers without a name belong to tasks that nobody has; their people look for something else to do.
    SaveResult<> read(SubjectTask& task) {
        const uint8_t tag = TRY(in.read_u8());
        uint32_t unused_index = 0;
        float unused_x = 0;
        switch (tag) {
        case SubjectTask::Idle:
        case 9:
        case 11: return {};
        // The payload of a nameless task is still read, though its value is dropped; otherwise the
        // next member of the subject would start in the middle of it. The compiler refuses equal
        // case labels, so a new named kind can't silently take one of these numbers.
        case 1:
        case 2:
        case 3: return read(unused_index);
        case 10: return read(unused_x);
        case SubjectTask::Build: task.kind = SubjectTask::Build; return read(task.site);
        case SubjectTask::Fell:
        case SubjectTask::Repair:
        case SubjectTask::Hunt: task.kind = static_cast<SubjectTask::Kind>(tag); return read(task.index);
        case SubjectTask::ShootMurk: task.kind = SubjectTask::ShootMurk; return read(task.x);
        default: return save_error(Kind::CorruptHeader);
        }
    }

    SaveResult<> read(Loot& loot) {
        TRY(read(loot.kind));
        if (loot.kind == Loot::Tool) TRY(read(loot.tool));
        return {};
    }

    template <class Record>
        requires requires(Record& record) { fields(record); }
    SaveResult<> read(Record& record) { return read_all(fields(record)); }

    // Up to the first that fails.
    template <class... Fields>
    SaveResult<> read_all(const std::tuple<Fields&...>& values) {
        SaveResult<> result;
        // The fold over && stops at the first read without a value, and `result` then holds that
        // error. The members behind it are not read. If all succeed, `result` is the success of
        // the last one.
        std::apply([&](auto&... value) { (void)((result = read(value)).has_value() && ...); }, values);
        return result;
    }

private:
    template <class Number, class Stored>
    static SaveResult<> put(Number& value, SaveResult<Stored>&& stored) {
        // On an error TRY leaves the function before the assignment, so `value` is untouched.
        value = static_cast<Number>(TRY(std::move(stored)));
        return {};
    }
};

// Decodes into a new Kingdom, which is handed out only when every field was read; an error on the
// way drops it. The three steps have to mirror those of write_snapshot.
SaveResult<Kingdom> read_kingdom(SnapshotReader& bytes) {
    Kingdom kingdom;
    Reader reader{bytes};
    TRY(reader.read_all(fields_before_game_over(kingdom)));
    TRY(reader.read_strict(kingdom.game_over));
    TRY(reader.read_all(fields_after_game_over(kingdom)));
    return kingdom;
}

// --- Does it make sense? ---

// Everything that the rules and the painter take as an index or count to.

bool fits(const std::optional<Construction>& work, Structure structure) {
    return !work || work->segments.size() == plan_of(structure).slice_count;
}

// A build on the keep leads to the next level, so its segments are held against the plan of
// `keep_level + 1`. At the last level there is no next one, hence the early answer: the level must
// be exactly MAX_KEEP_LEVEL, with no build.
bool keep_fits(const Kingdom& kingdom) {
    if (kingdom.keep_level >= MAX_KEEP_LEVEL) return kingdom.keep_level == MAX_KEEP_LEVEL && !kingdom.keep_build;
    return fits(kingdom.keep_build, keep_structure(static_cast<uint8_t>(kingdom.keep_level + 1)));
}

bool wall_fits(const Wall& wall) {
    if (wall.level > MAX_WALL_LEVEL) return false;
    if (!wall.build) return true;
    const uint8_t level = wall.build->target_level;
    // The range is tested first, and && keeps wall_structure from being asked about a level that
    // doesn't exist. A build can't lead to level 0, though a wall may stand at it.
    return level >= 1 && level <= MAX_WALL_LEVEL && fits(wall.build->work, wall_structure(level));
}

// Tells whether a site can be looked up. An index must be below the size of its list: with 4
// walls, 3 passes and 4 doesn't, and an empty list has no valid index.
bool site_exists(const Kingdom& kingdom, const PaySite& site) {
    switch (site.kind) {
    case PaySite::Keep:
    case PaySite::Farm: return true;
    case PaySite::Wall: return site.index < kingdom.walls.size();
    case PaySite::Tower: return site.index < kingdom.towers.size();
    case PaySite::Stall: return site.index < kingdom.stalls.size();
    case PaySite::Tree: return site.index < kingdom.trees.size();
    }
    // Reached only by a kind that is none of the enumerators.
    return false;
}

// An animal may be gone, and the rules know it.
bool task_fits(const Kingdom& kingdom, const SubjectTask& task) {
    switch (task.kind) {
    case SubjectTask::Build: return site_exists(kingdom, task.site);
    // Fell and Repair carry a bare index, into the trees and the walls. Wrapping it as a site puts
    // it through the same bounds check.
    case SubjectTask::Fell: return site_exists(kingdom, {PaySite::Tree, task.index});
    case SubjectTask::Repair: return site_exists(kingdom, {PaySite::Wall, task.index});
    case SubjectTask::Idle:
    case SubjectTask::Hunt:
    case SubjectTask::ShootMurk: break;
    }
    return true;
}

// Runs on a kingdom whose values each passed alone and checks how they fit together. A new member
// that is used as an index into a list or an array of art belongs in here.
bool makes_sense(const Kingdom& kingdom) {
    constexpr uint32_t MAX_PRICE = 9;
    constexpr uint32_t MAX_PURSE = 999; // a blow scatters a share of it coin by coin
    const auto ring_fits = [&](const RingTarget& ring) {
        // Once the keep has its last level there is no next one to pay for, so a ring over it is
        // refused, even though site_exists would accept the keep.
        const bool beyond_last_keep = ring.site.kind == PaySite::Keep && kingdom.keep_level >= MAX_KEEP_LEVEL;
        return ring.price <= MAX_PRICE && !beyond_last_keep && site_exists(kingdom, ring.site);
    };
    const auto tower_fits = [](const Tower& tower) { return fits(tower.build, Structure::Tower); };
    // `art` picks one of the TREE_ART_COUNT entries of ArtSet::trees.
    const auto tree_fits = [](const Tree& tree) { return tree.art < TREE_ART_COUNT; };
    const auto subject_fits = [&](const Subject& subject) { return task_fits(kingdom, subject.task); };

    return kingdom.monarch.coins <= MAX_PURSE && (!kingdom.ring.target || ring_fits(*kingdom.ring.target)) &&
           keep_fits(kingdom) && std::ranges::all_of(kingdom.walls, wall_fits) &&
           std::ranges::all_of(kingdom.towers, tower_fits) && kingdom.stalls.size() == 3 &&
           std::ranges::all_of(kingdom.trees, tree_fits) && fits(kingdom.farm.build, Structure::Farm) &&
           std::ranges::all_of(kingdom.subjects, subject_fits);
}

} // namespace

// Adds the fields to `out` without clearing it. The schema is not among them: read_snapshot finds
// it in the LoadedSave, so whoever wraps these bytes has to store it.
void write_snapshot(const Kingdom& kingdom, std::string& out) {
    Writer writer{out};
    writer.write_all(fields_before_game_over(kingdom));
    writer.write(kingdom.game_over);
    writer.write_all(fields_after_game_over(kingdom));
}

SaveResult<> read_snapshot(Kingdom& kingdom, LoadedSave& save) {
    // Comes before the first field is read, because bytes of another layout could decode into
    // plausible nonsense.
    if (save.schema != SAVE_SCHEMA) return save_error(Kind::UnsupportedSchema, save.schema);
    // If reading fails, TRY returns before the assignment, and the kingdom of the caller stays as
    // it was.
    kingdom = TRY(read_kingdom(save.reader));
    if (makes_sense(kingdom)) return {};
    kingdom = {}; // or the new reign would keep the camps and rifts of the save
    start_new_reign(kingdom);
    // An error even though the kingdom is playable again. Bytes that can't be decoded may give the
    // same kind, so the kind alone doesn't tell whether the old kingdom was kept or a new reign
    // began.
    return save_error(Kind::CorruptHeader);
}

} // namespace grellmoor
