#include "app/studio/state.h"

#include "app/net/previews.h"
#include "app/studio/editor/editor.h"
#include "app/studio/library.h"
#include "engine/theme/pack/theme_cart.h"

#include <utility>

StudioState::StudioState(std::filesystem::path ai_dir, std::filesystem::path carts_dir,
                         std::filesystem::path theme_packs_dir)
    : ai_dir(std::move(ai_dir)), carts_dir(std::move(carts_dir)), theme_packs_dir(std::move(theme_packs_dir)),
      identity(share::load_identity(this->ai_dir / "share.txt")),
      ai_config(ai_config::load(this->ai_dir / "config.txt")) {}

StudioState::~StudioState() = default;

namespace studio {

void enter(StudioState& studio) {
    if (!studio.creation_enabled()) return open_online_library(studio);
    studio.screen = StudioScreen::Home;
    studio.selection = 0;
    studio.notice.clear();
    studio.back_to_app = false;
    studio.drafts.fetched = false;
}

void open_online_library(StudioState& studio) {
    studio.screen = StudioScreen::OnlineLibrary;
    studio.selection = 0;
    studio.notice.clear();
    studio.report_target.reset();
    studio.back_to_app = false; // a screen that is opened from here leads back here
    server::fetch_library_page(studio, 0);
}

} // namespace studio
