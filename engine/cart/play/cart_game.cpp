#include "engine/cart/cart_game.h"

#include "engine/arch/nav.h"
#include "engine/base/number.h"
#include "engine/cart/core/core_cart.h"
#include "engine/cart/play/play.h"
#include "engine/cart/read/load.h"
#include "engine/cart/roguelike/roguelike.h"
#include "engine/cart/sky_orchard/sky_orchard.h"
#include "engine/cart/stack/stack_cart.h"
#include "engine/cart/view/view.h"
#include "engine/cart/voxel/voxel_cart.h"
#include "engine/record/side_view.h"
#include "engine/render/tile_cache.h"
#include "engine/render/world_canvas.h"
#include "engine/save/files.h"
#include "engine/save/scores.h"
#include "engine/scene/scene.h"

#include <algorithm>
#include <cmath>

namespace {

std::vector<CartRecord> stages_of(CartRecord& record) {
    std::vector<CartRecord> levels = std::move(record.levels);
    record.levels.clear();
    std::vector<CartRecord> stages{record};
    std::ranges::move(levels, std::back_inserter(stages));
    return stages;
}

std::vector<std::string> help_lines_of(const CartRecord& record) {
    if (!record.help_lines.empty()) return record.help_lines;
    const std::string_view moves = cart::is_side_view(record) ? "D-Pad to move, Up to jump." : "D-Pad to move.";
    std::vector<std::string> lines{text::format("{} A to act and to talk.", moves)};
    if (record.levels.empty()) lines.insert(lines.begin(), cart::goal_text(record)); // each stage has its own
    return lines;
}

uint32_t stored_best(const CartGame& game) {
    if (std::ranges::none_of(game.stages, &CartRecord::high_score)) return 0;
    const std::vector<save::BestScore> scores = save::load_highscores(save::save_dir());
    const auto best = std::ranges::find(scores, save::file_key(game.id()), &save::BestScore::key);
    return best == scores.end() ? 0 : best->score;
}

// Where another world stands than at the beginning.
bool is_elsewhere(const CartGame& game) {
    const bool lost_scene = game.record.scene_error != game.stages[0].scene_error;
    return game.stage != 0 || game.interior_state.inside_room || lost_scene;
}

} // namespace

BakedWorld::BakedWorld() = default;
BakedWorld::~BakedWorld() = default;
BakedWorld::BakedWorld(BakedWorld&&) noexcept = default;
BakedWorld& BakedWorld::operator=(BakedWorld&&) noexcept = default;

CartGame::CartGame(CartRecord cart, std::function<std::optional<CartRecord>()> read_cart)
    : id_(cart.id), title_(cart.title), author_(cart.author), subtitle_(cart.genre), tags_(cart.tags),
      help_lines_(help_lines_of(cart)), read_cart_(std::move(read_cart)) {
    if (cart.intro) intro_speaker = cart.intro->speaker;
    stages = stages_of(cart);
    if (read_cart_) {
        drop_world(); // until it is shown
    } else {
        record = stages[0];
        restart(false);
    }
}

CartGame::~CartGame() = default;
CartGame::CartGame(CartGame&&) noexcept = default;

void CartGame::reset(RenderContext& context) {
    recall_stages();
    cart::return_to_first_stage(*this);
    cart_render::bake(*this, context);
}

void cart::return_to_first_stage(CartGame& game) {
    if (is_elsewhere(game)) game.rebake = true;
    game.outside_world = {}; // the player may have left marks there, or another light
    game.stage = 0;
    game.record = game.stages[0];
    game.best_score = std::max(game.best_score, stored_best(game)); // a full card may not have taken the last one
    game.new_best = false;
    game.score = 0;
    game.wave = 1;
    game.restart(false);
}

void CartGame::start_over(RenderContext& context) {
    recall_stages();
    const bool needs_bake = rebake || is_elsewhere(*this);
    cart::return_to_first_stage(*this);
    if (needs_bake || !cart_render::show_beginning(*this, context)) cart_render::bake(*this, context);
    rebake = false; // a restart asks for another bake where a script draws the world
}

void CartGame::drop_world() {
    static_cast<BakedWorld&>(*this) = {};
    outside_world = {};
    script.reset(); // with its stack and tables; a restart compiles it anew
    rebake = true;
    if (read_cart_ && !stages.empty()) forget_stages();
}

void CartGame::forget_stages() {
    CartRecord outline;
    outline.engine = stages[0].engine; // lists still tell it
    record = std::move(outline);       // a copy would go into the room that the old one has
    stages = std::vector<CartRecord>();
    actors = std::vector<Actor>();
    ways.reset();
}

void CartGame::recall_stages() {
    if (!stages.empty()) return;
    std::optional<CartRecord> cart = read_cart_();
    if (!cart) {
        cart = record;
        cart->scene_error = "the game's file can't be read";
    }
    stages = stages_of(*cart);
}

Outcome CartGame::outcome() const {
    if (phase == CartPhase::Won) return Outcome::Won;
    return phase == CartPhase::Lost ? Outcome::Lost : Outcome::Playing;
}

bool CartGame::has_unsaved_run() const {
    const bool past_first_turn = tactics && tactics->turn > 1;
    const bool got_on = stage > 0 || wave > 1 || past_first_turn || record.wave_mode == WaveMode::survivor;
    return got_on && phase != CartPhase::Camp && outcome() == Outcome::Playing;
}

SelectOwner CartGame::select_owner() const {
    return record.wave_mode == WaveMode::survivor ? SelectOwner::Game : SelectOwner::Shell;
}

bool CartGame::uses_y_button() const {
    return record.custom || record.tactics.has_value() || record.engine == RenderEngine::stack;
}

// Any stage may remember something, so all of them count, whichever is being played.
bool CartGame::has_save_game() const {
    return std::ranges::any_of(stages, [](const CartRecord& cart) { return cart.persistent && !cart.script.empty(); });
}

void CartGame::set_played(bool played) {
    if (played == keeps_records) return;
    if (played) {
        memory = players_memory_;
    } else {
        players_memory_ = memory;
    }
    keeps_records = played;
}

bool CartGame::write_records() {
    if (!keeps_records) return true;
    if (survivor_run.unsaved) roguelike::save_meta_progress(*this);
    const bool best_kept = best_score == 0 || save::record_highscore(save::save_dir(), id_, best_score).stored;
    return best_kept && !survivor_run.unsaved;
}

namespace cart {

Result<std::unique_ptr<CartGame>> game_from_json(std::string_view text) {
    return std::make_unique<CartGame>(TRY(load_cart(text)));
}

std::optional<std::string> trial_bake(std::string_view text) {
    Result<CartRecord> record = load_zumlet(text);
    if (!record) record = load_cart(text);
    if (!record) return std::move(record).error();

    const CartGame game(std::move(*record));
    if (!game.record.scene) return std::nullopt;
    Result<CompiledScene> scene = scene::compile_scene(*game.record.scene);
    if (!scene) return std::move(scene).error();
    const CameraParams camera = game.camera_params();
    RenderContext context(camera.centre_y_offset, camera.shadow_dx, camera.shadow_dy);
    Result<> baked = scene::bake(*scene, context, true);
    if (!baked) return std::move(baked).error();
    return std::nullopt;
}

} // namespace cart
