#include "tests/fuzz/play/rules.h"

#include "engine/base/text.h"
#include "engine/cart/play/play.h"
#include "engine/cart/read/load.h"
#include "engine/record/side_view.h"
#include "tests/fuzz/play/ways.h"

#include <algorithm>

namespace {

constexpr float STAGE_SECONDS = 80;
constexpr float LONG_STAGE_SECONDS = 200; // matches, and towns in which things come back far away

double recalled(const CartGame& game, std::string_view name) {
    const auto found = game.memory.find(name);
    return found == game.memory.end() ? 0 : found->second;
}

EntityRole role_of(const CartGame& game, const Actor& actor) { return game.record.entities[actor.entity].role; }

} // namespace

Moment::Moment(const CartGame& game)
    : phase(game.phase), stage(game.stage), restarts(game.restarts), inside(game.interior_state.inside_room),
      room(game.interior_state.current_room), speaks(game.say_box.has_value()), frozen(game.freeze_timer > 0),
      build_menu(game.survivor_run.build_menu), play_time(game.play_time), score(game.score),
      best_score(game.best_score), lives(game.lives), collected(game.collected), defeated(game.defeated),
      wave(game.wave), starts(recalled(game, "starts")), updates(recalled(game, "updates")) {
    for (const Actor& actor : game.actors) {
        there.push_back(actor.alive);
        const float reach = 2.2F + game.record.entities[actor.entity].size; // of a swing, or of two bodies
        if (!actor.alive || length(actor.at - game.player.at) > reach) continue;
        ++near;
        if (role_of(game, actor) == EntityRole::goal) at_exit = true;
    }
    near += static_cast<uint32_t>(game.projectiles.size());
}

namespace {

struct Frame {
    const CartGame& game;
    const Moment& before;
    const Moment& now;

    bool same_stage() const { return before.restarts == now.restarts; }
    bool goes_through_door() const {
        return same_stage() && (before.inside != now.inside || (now.inside && before.room != now.room));
    }
    bool ends_stage() const {
        return before.phase == CartPhase::Play && (now.stage > before.stage || now.phase == CartPhase::Won);
    }
    // Of the stage that the frame began in.
    const CartRecord& record() const { return game.stages[before.stage]; }
};

using Answer = std::optional<std::string>;

// --- Ends ---

Answer script_works(const Frame& frame) { return frame.game.custom_error; }

Answer ends_in_time(const Frame& frame) {
    const bool takes_long = frame.record().mode == CartMode::cricket || frame.record().world;
    const float limit = takes_long ? LONG_STAGE_SECONDS : STAGE_SECONDS;
    if (frame.now.play_time < limit) return std::nullopt;
    return text::format("it goes on after {} seconds: {}", limit, cart::goal_text(cart::goal_record(frame.game)));
}

Answer lasts_a_moment(const Frame& frame) {
    const bool over = frame.ends_stage() || (frame.before.phase == CartPhase::Play && frame.now.phase == CartPhase::Lost);
    if (!over || frame.before.play_time > 0.05F) return std::nullopt;
    return text::format("over after {} seconds", frame.before.play_time);
}

bool wins_by_rule(const CartRecord& record) {
    return record.script.find("win(") != std::string::npos ||
           std::ranges::find(record.rules, "win", &CartRule::action) != record.rules.end() ||
           std::ranges::any_of(record.interiors, wins_by_rule);
}

bool goal_was_met(const Frame& frame, const CartRecord& record) {
    const uint32_t target = std::max(record.goal_target, 1U);
    switch (record.goal_kind) {
    case GoalKind::collect: return frame.before.collected + frame.before.near >= target;
    case GoalKind::defeat: return frame.before.defeated + frame.before.near >= target;
    case GoalKind::score: return frame.now.score >= target;
    case GoalKind::survive: return frame.before.play_time + 0.05F >= record.time_limit;
    case GoalKind::reach: return frame.before.at_exit;
    case GoalKind::script: return false;
    }
    return false;
}

Answer ends_by_its_goal(const Frame& frame) {
    const CartRecord& record = frame.record();
    if (!frame.ends_stage() || wins_by_rule(record) || !cart::goal_ends_stage(record)) return std::nullopt;
    if (goal_was_met(frame, record)) return std::nullopt;
    return text::format("won without its goal: {}", cart::goal_text(record));
}

// --- Points and hearts ---

Answer points_stay(const Frame& frame) {
    const bool new_game = !frame.same_stage() && frame.now.stage == 0;
    if (frame.now.best_score < frame.before.best_score) {
        return text::format("the best score falls from {} to {}", frame.before.best_score, frame.now.best_score);
    }
    if (new_game || frame.now.score >= frame.before.score) return std::nullopt;
    return text::format("the score falls from {} to {}", frame.before.score, frame.now.score);
}

// Waves and matches have many reasons of their own.
Answer points_have_a_reason(const Frame& frame) {
    const CartRecord& record = frame.record();
    const Moment &before = frame.before, &now = frame.now;
    if (now.score <= before.score || record.wave_mode != WaveMode::none || record.mode == CartMode::cricket) {
        return std::nullopt;
    }
    const bool took = now.collected != before.collected || now.defeated != before.defeated || now.there != before.there;
    if (took || now.wave != before.wave || !frame.same_stage() || frame.ends_stage()) return std::nullopt;
    return text::format("{} points for nothing", now.score - before.score);
}

Answer waits_for_words(const Frame& frame) {
    const Moment &before = frame.before, &now = frame.now;
    const bool speaks = before.speaks && now.speaks;
    const bool chooses = before.phase == now.phase && now.phase != CartPhase::Play;
    if ((!speaks && !chooses) || !frame.same_stage()) return std::nullopt;
    if (before.play_time == now.play_time && before.score == now.score && before.lives == now.lives) return std::nullopt;
    return text::format("phase {}: {} s, {} points, {} lives became {} s, {} points, {} lives",
                        static_cast<int>(now.phase), before.play_time, before.score, before.lives, now.play_time,
                        now.score, now.lives);
}

// --- Doors ---

Answer doors_change_nothing(const Frame& frame) {
    const Moment &before = frame.before, &now = frame.now;
    if (!frame.goes_through_door()) return std::nullopt;
    if (before.score == now.score && before.lives == now.lives && before.collected == now.collected &&
        before.defeated == now.defeated) {
        return std::nullopt;
    }
    return text::format("{} points, {} lives, {} taken, {} defeated became {}, {}, {}, {}", before.score, before.lives,
                        before.collected, before.defeated, now.score, now.lives, now.collected, now.defeated);
}

// --- Scripts ---

Answer script_is_called_once(const Frame& frame) {
    const Moment &before = frame.before, &now = frame.now;
    const auto counts = [](const CartRecord& record, const char* name) {
        return record.script.find(name) != std::string::npos;
    };
    const double starts = now.restarts - before.restarts;
    if (counts(frame.game.record, "'starts'") && now.starts - before.starts != starts) {
        return text::format("start ran {} times for {} stages", now.starts - before.starts, starts);
    }
    const bool waits = before.speaks || before.frozen || before.inside || before.build_menu || now.build_menu;
    const bool plays = counts(frame.record(), "'updates'") && before.phase == CartPhase::Play && !waits;
    if (now.updates - before.updates == (plays ? 1 : 0)) return std::nullopt;
    return text::format("update ran {} times in a frame {}", now.updates - before.updates,
                        plays ? "of play" : "without play");
}

// --- What is to be done can be done ---

// Things of a role that can still be taken or defeated, in all rooms; what comes back never ends.
struct Rest {
    uint32_t things = 0;
    uint32_t points = 0;
    bool endless = false;

    void count(const CartRecord& record, const std::vector<Actor>& actors, EntityRole role) {
        for (const Actor& actor : actors) {
            const CartEntity& entity = record.entities[actor.entity];
            if (entity.role == EntityRole::ball) endless = true;
            if (entity.role != role || entity.is_gift) continue;
            if (entity.respawn) endless = true;
            if (!actor.alive) continue;
            ++things;
            points += entity.points;
        }
    }
    void count_room(const CartGame& game, uint32_t room, EntityRole role) {
        const std::vector<CartEntity>& entities = cart::goal_record(game).interiors[room].entities;
        for (uint32_t i = 0; i < entities.size(); ++i) {
            const CartEntity& entity = entities[i];
            if (entity.role != role || entity.is_gift) continue;
            if (entity.respawn || role == EntityRole::foe) endless = true; // foes are back at each visit
            things += cart::left_in_room(game, room, i);
            points += entity.count * entity.points;
        }
    }
};

Rest what_is_left(const CartGame& game, EntityRole role) {
    const InteriorState& state = game.interior_state;
    const CartRecord& outside = cart::goal_record(game);
    Rest rest;
    rest.count(game.record, game.actors, role);
    if (state.inside_room) rest.count(outside, state.outside_actors, role);
    for (uint32_t room = 0; room < outside.interiors.size(); ++room) {
        if (!state.inside_room || state.current_room != room) rest.count_room(game, room, role);
    }
    return rest;
}

Answer enough_is_left(const Frame& frame) {
    const CartGame& game = frame.game;
    const CartRecord& record = cart::goal_record(game);
    if (game.phase != CartPhase::Play || !cart::goal_ends_stage(record) || record.endless) return std::nullopt;
    if (cart::goal_text(record).ends_with(' ')) return text::format("nobody is named: '{}'", cart::goal_text(record));
    if (record.goal_kind == GoalKind::collect || record.goal_kind == GoalKind::defeat) {
        const bool takes = record.goal_kind == GoalKind::collect;
        const Rest rest = what_is_left(game, takes ? EntityRole::pickup : EntityRole::foe);
        const uint32_t done = takes ? game.collected : game.defeated;
        if (rest.endless || done + rest.things >= record.goal_target) return std::nullopt;
        return text::format("{}, but {} are done and {} left", cart::goal_text(record), done, rest.things);
    }
    if (record.goal_kind == GoalKind::score) {
        const Rest things = what_is_left(game, EntityRole::pickup);
        const Rest foes = what_is_left(game, EntityRole::foe);
        const uint32_t most = game.score + things.points + foes.points;
        if (things.endless || foes.endless || most >= record.goal_target) return std::nullopt;
        return text::format("{}, but there are only {}", cart::goal_text(record), most);
    }
    return std::nullopt;
}

// Where the author put something is the author's care.
Answer what_no_way_leads_to(const CartGame& game, const Ways& ways) {
    const CartRecord& record = game.record;
    const Vec2 here = game.player.at;
    const float part = ways.part_reached(here);
    if (part < 0.25F) {
        return text::format("only {} of the ground can be reached from {}, {} in {}", part, here.x, here.y, record.title);
    }
    std::vector<uint32_t> seen(record.entities.size());
    for (const Actor& actor : game.actors) {
        const CartEntity& entity = record.entities[actor.entity];
        const bool by_author = seen[actor.entity]++ < entity.positions.size();
        const bool matters = entity.role == EntityRole::pickup || entity.role == EntityRole::goal ||
                             (entity.role == EntityRole::foe && record.goal_kind == GoalKind::defeat);
        if (by_author || !matters || !actor.alive) continue;
        const Vec2 place = actor.home; // it may have walked off behind a house
        if (ways.lead_to(here, place, 0.45F + 0.8F * entity.size)) continue;
        return text::format("no way leads to {} at {}, {} in {}", entity.name, place.x, place.y, record.title);
    }
    return std::nullopt;
}

// As a place begins.
Answer ways_lead_everywhere(const Frame& frame) {
    const CartGame& game = frame.game;
    const CartRecord& record = game.record;
    const bool arrives = (frame.before.play_time == 0 && frame.now.play_time > 0) || frame.goes_through_door();
    const bool walks = !record.tactics && !record.custom && !cart::is_side_view(record) &&
                       record.mode != CartMode::boat && record.mode != CartMode::cricket;
    if (!arrives || !walks || game.phase != CartPhase::Play) return std::nullopt;
    const Answer answer = what_no_way_leads_to(game, Ways(game));
    return answer ? what_no_way_leads_to(game, Ways(game, Ways::INCH)) : answer;
}

struct Rule {
    std::string_view name;
    Answer (*ask)(const Frame&);
};

constexpr Rule RULES[] = {
    {"scripts work", script_works},
    {"a stage ends in time", ends_in_time},
    {"a stage lasts a moment", lasts_a_moment},
    {"a stage ends by its goal", ends_by_its_goal},
    {"points stay", points_stay},
    {"points have a reason", points_have_a_reason},
    {"the game waits for words and choices", waits_for_words},
    {"doors change nothing", doors_change_nothing},
    {"scripts are called once", script_is_called_once},
    {"enough is left for the goal", enough_is_left},
    {"ways lead everywhere", ways_lead_everywhere},
};

// What two games are compared by.
std::string state_of(const CartGame& game) {
    std::string out = text::format("{} stage {} '{}' score {} lives {} done {} {} time {} goal {} wave {} at {} {} {}",
                                   static_cast<int>(game.phase), game.stage, game.message, game.score, game.lives,
                                   game.collected, game.defeated, game.play_time, game.record.goal_target, game.wave,
                                   game.player.at.x, game.player.at.y, game.player.height);
    for (const Actor& actor : game.actors) {
        text::append(out, "\n{} {} {} {} {}", game.record.entities[actor.entity].name, actor.alive ? "at" : "gone",
                     actor.at.x, actor.at.y, actor.height);
    }
    return out;
}

} // namespace

std::optional<std::string> difference(const CartGame& game, const CartGame& other) {
    const std::string a = state_of(game);
    const std::string b = state_of(other);
    if (a == b) return std::nullopt;
    const auto at = static_cast<size_t>(std::ranges::mismatch(a, b).in1 - a.begin());
    const auto line = [at](std::string_view text) {
        const size_t start = at == 0 ? 0 : text.rfind('\n', at - 1) + 1;
        return text.substr(start, text.find('\n', at) - start);
    };
    return text::format("'{}' against '{}'", line(a), line(b));
}

// A stage that the player got to is the one that it would be alone, with these points and hearts.
std::optional<Complaint> Referee::compare_with_lone_stage(const CartGame& game) const {
    if (game.stages[before_.stage].wave_mode == WaveMode::survivor) return std::nullopt; // the run goes on
    CartGame alone(cart::load_cart(cart_).value());
    alone.stage = game.stage;
    alone.record = alone.stages[game.stage];
    alone.score = game.score;
    alone.lives = before_.lives;
    alone.restart(true);
    alone.lives = game.lives; // a rule may have healed in the last frame before
    const auto unlike = difference(game, alone);
    return unlike ? std::optional(Complaint{"a stage is the same alone", *unlike}) : std::nullopt;
}

// What was taken in a room stays taken, and what was left is there. Rules' own things are gone at the next visit, and
// foes come back.
std::optional<Complaint> Referee::check_things(const CartGame& game, const Moment& now) {
    if (before_.restarts != now.restarts) left_.clear();
    const auto place = [](const Moment& moment) { return moment.inside ? moment.room + 1 : 0; };
    if (before_.restarts != now.restarts || place(before_) == place(now)) return std::nullopt;
    left_[place(before_)] = before_.there;
    const auto known = left_.find(place(now));
    if (known == left_.end()) return std::nullopt;
    for (size_t i = 0; i < std::min(known->second.size(), now.there.size()); ++i) {
        const CartEntity& entity = game.record.entities[game.actors[i].entity];
        if (entity.role != EntityRole::pickup || entity.respawn || known->second[i] == now.there[i]) continue;
        return Complaint{"rooms stay as they were left",
                         text::format("{} {}", entity.name, now.there[i] ? "is back" : "is gone")};
    }
    return std::nullopt;
}

std::optional<Complaint> Referee::after_frame(const CartGame& game) {
    const Moment now(game);
    for (const Rule& rule : RULES) {
        if (Answer answer = rule.ask({game, before_, now})) return Complaint{std::string(rule.name), std::move(*answer)};
    }
    std::optional<Complaint> complaint = check_things(game, now);
    if (!complaint && now.stage > before_.stage) complaint = compare_with_lone_stage(game);
    before_ = now;
    return complaint;
}
