#include "engine/theme/consoles/scenes.h"

#include "engine/theme/consoles/kit.h"
#include "engine/theme/consoles/models.h"
#include "engine/theme/pellago/icon_sprite.h"

namespace theme_consoles {

namespace {

void draw_plain_console(RenderContext& context) {
    theme_pellago::draw_kit_parts(context, {
        theme_pellago::box(STEEL, {-1.3F, -0.15F, 0}, {1.3F, 0.15F, 3.4F}),
        theme_pellago::box(colour::rgb(70, 110, 200), {-0.988F, 0.15F, 0.85F}, {0.988F, 0.21F, 2.89F}),
    });
}

} // namespace

void draw_console_model(RenderContext& context, std::string_view tag) {
    for (const auto models : {handheld_models(), cartridge_console_models(), disc_console_models(), computer_models(),
                              other_models()}) {
        for (const ConsoleModel& model : models) {
            if (model.tag == tag) return model.draw(context);
        }
    }
    draw_plain_console(context);
}

IconSprite render_console_icon(RenderContext& context, std::string_view tag) {
    return theme_pellago::render_model_sprite(context, {}, [tag](RenderContext& paper) {
        draw_console_model(paper, tag);
    });
}

} // namespace theme_consoles
