/*
 * Turns a seed into a cart and plays it in a forked child, so that even a crash comes back as a
 * verdict. The child plays a mixed cart to its end, begins it anew and compares it with a freshly
 * loaded one; the first broken rule goes down a pipe as text. In the parent, first_to_end waits
 * until one of several trials has something to read, and wait collects the answer, the exit status
 * and the last errors. wait closes the pipe and removes the folder, so call it once per trial.
 */
#include "tests/fuzz/play/trial.h"

#include "app/export/cart_run.h"
#include "engine/base/check.h"
#include "engine/base/file.h"
#include "tests/fuzz/inputs.h"
#include "tests/fuzz/play/cart_maker.h"
#include "tests/fuzz/play/player.h"

#include <algorithm>
#include <array>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <poll.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

TestCart make_test_cart(uint64_t seed) {
    if (seed % 4 == 0) {
        const FuzzTarget& target = *std::ranges::find(FUZZ_TARGETS, "play", &FuzzTarget::name);
        return {make_input(target, load_samples(target.name), seed), false};
    }
    Chooser random{seed};
    return {json::write(make_mixed_cart(random)), true};
}

namespace {

// --- One game, from its beginning to the next one ---

Verdict play_to_the_end(CartRun& run, const std::string& cart, uint64_t seed) {
    Player player(seed);
    Referee referee(*run.game, cart);
    for (uint32_t frame = 0; run.game->outcome() == Outcome::Playing; ++frame) {
        run.step(player.next(*run.game, run.context));
        if (Verdict verdict = referee.after_frame(*run.game)) return verdict;
        // Frames 0, 60, 120 and so on are drawn too; nobody looks at the result, the calls just
        // have to come back.
        if (frame % 60 != 0) continue;
        run.draw();
        run.game->status_line();
    }
    // Sixty steps in a row without a say box end this; a box that opens at the fortieth sets the
    // count back to 0.
    for (int quiet = 0; quiet < 60; quiet = run.game->say_box ? 0 : quiet + 1) { // the end takes no button at once
        run.step(run.game->say_box ? player.next(*run.game, run.context) : HeldButtons());
        if (Verdict verdict = referee.after_frame(*run.game)) return verdict;
    }
    return std::nullopt;
}

Verdict begin_anew(CartRun& run) {
    constexpr const char* RULE = "A begins a new game";
    const CartGame& game = *run.game;
    const bool told = game.record.has_scoreboard() || !game.status_line().footer.empty();
    if (!told) return Complaint{RULE, "the end isn't told"};
    const bool after_run = game.record.wave_mode == WaveMode::survivor; // where A takes up the fight again
    const bool at_camp = game.stages[0].wave_mode == WaveMode::survivor && !after_run;
    run.step({.a = true});
    const CartPhase wanted = at_camp ? CartPhase::Camp : CartPhase::Play;
    if (game.phase == wanted && game.stage == 0) return std::nullopt;
    return Complaint{RULE, text::format("stage {}, phase {}", game.stage, static_cast<int>(game.phase))};
}

Verdict compare_with_new_game(CartRun& run, const std::string& cart, uint64_t seed) {
    run.game->start_over(run.context);
    CartRun other(cart::game_from_json(cart).value());
    other.game->move_dir = run.game->move_dir; // a player goes on looking where they looked
    Chooser random{seed};
    HeldButtons held;
    // The fresh run holds no buttons, so this one must forget its last ones, or a press could
    // count in one and not in the other.
    run.buttons = {};
    for (int frame = 0; frame < 300; ++frame) {
        if (frame % 10 == 0) held = any_buttons(random);
        run.step(held);
        other.step(held);
        if (const auto unlike = difference(*run.game, *other.game)) {
            return Complaint{"a game started again is a new one", text::format("frame {}: {}", frame, *unlike)};
        }
    }
    return std::nullopt;
}

Verdict play(const TestCart& cart, uint64_t seed) {
    if (!cart.mixed) {
        fuzz_play(cart.text);
        return std::nullopt;
    }
    Result<std::unique_ptr<CartGame>> game = cart::game_from_json(cart.text);
    if (!game) return Complaint{"carts load", game.error()};
    const auto run = std::make_unique<CartRun>(std::move(*game));
    run->game->set_played(true);
    if (Verdict verdict = play_to_the_end(*run, cart.text, seed)) return verdict;
    if (Verdict verdict = begin_anew(*run)) return verdict;
    return compare_with_new_game(*run, cart.text, seed);
}

// --- The process around it: it writes the rule, a line break and the details ---

void write_verdict(const Verdict& verdict, int result) {
    if (!verdict) return;
    const std::string line = text::format("{}\n{}", verdict->rule, verdict->what);
    // A status of 1 makes wait report a crash; an empty answer with status 0 would pass for a game
    // without a broken rule.
    if (::write(result, line.data(), line.size()) < 0) ::_exit(1);
}

std::string errors_of(const std::string& saves) { return saves + "/stderr"; }

std::string read_all(int result) {
    std::string out;
    std::array<char, 4096> piece;
    for (ssize_t size; (size = ::read(result, piece.data(), piece.size())) > 0;) {
        out.append(piece.data(), static_cast<size_t>(size));
    }
    return out;
}

} // namespace

Trial::Trial(const TestCart& cart, uint64_t number) : seed(number), saves_("/tmp/keplow-fuzz-XXXXXX") {
    std::array<int, 2> ends{};
    if (::mkdtemp(saves_.data()) == nullptr || ::pipe(ends.data()) != 0) stop_program("no folder or pipe for a cart");
    result_ = ends[0];
    process_ = ::fork();
    // The parent gives up its writing end: while a copy is open, read_all can't see the end, and
    // children forked later would inherit it.
    if (process_ != 0) {
        ::close(ends[1]);
        return;
    }
    ::setenv("KEPLOW_SAVE_DIR", saves_.c_str(), 1);
    if (std::freopen(errors_of(saves_).c_str(), "w", stderr) == nullptr) ::_exit(1); // changed scripts grumble a lot
    if (cart.mixed) ::setenv("KP_SINGLE_CORE", "1", 1); // the others are busy with other carts
    // A cart that never ends counts as a crash, one that waits for a busy machine doesn't.
    constexpr rlimit SECONDS_OF_WORK{.rlim_cur = 240, .rlim_max = 240};
    ::setrlimit(RLIMIT_CPU, &SECONDS_OF_WORK);
    ::alarm(1800);
    write_verdict(play(cart, seed), ends[1]);
    ::_exit(0);
}

size_t Trial::first_to_end(const std::vector<Trial>& trials) {
    std::vector<pollfd> results;
    for (const Trial& trial : trials) results.push_back({.fd = trial.result_, .events = POLLIN, .revents = 0});
    // A signal may interrupt poll with -1, so it is asked again. The list must not be empty, or
    // this waits forever.
    while (::poll(results.data(), results.size(), -1) <= 0) {}
    // A hang-up sets revents as well, so a child that died without a word is found like one that
    // answered.
    return static_cast<size_t>(std::ranges::find_if(results, &pollfd::revents) - results.begin());
}

Verdict Trial::wait() {
    // Read before waitpid: a child whose answer is longer than the pipe holds can't exit until
    // somebody reads it.
    const std::string answer = read_all(result_);
    ::close(result_);
    int status = 0;
    ::waitpid(process_, &status, 0);
    constexpr size_t LAST = 16'000; // characters, without all that a changed script grumbled before
    std::string errors = file::read(errors_of(saves_)).value_or("");
    // Of 20,000 characters the first 4,000 go; of 500 none.
    errors.erase(0, errors.size() - std::min(errors.size(), LAST));
    std::filesystem::remove_all(saves_);
    if (status != 0) return Complaint{"no crash", text::format("ended with status {}\n{}", status, errors)};
    if (answer.empty()) return std::nullopt;
    // The first line break parts the rule from the details, so the details may have more of them
    // but a rule may not.
    const size_t end = answer.find('\n');
    return Complaint{answer.substr(0, end), answer.substr(end + 1)};
}
