#include "engine/theme/pack/writer.h"

#include "engine/base/file.h"
#include "engine/codec/png_enc.h"
#include "engine/render/render_context.h"
#include "engine/theme/pack/skin.h"
#include "engine/theme/pack/skin_sizes.h"
#include "engine/theme/pellago/scene.h"

#include <system_error>

namespace theme_pack {

namespace {

// The folder is removed with all that it holds: it must not be the one around it, or any other.
Result<> check_folder_name(const std::string& name) {
    const bool plain = !name.empty() && name != "." && name != ".." && name.find('/') == name.npos &&
                       name.find('\0') == name.npos;
    if (!plain) return fail("theme: '{}' can't be the name of a folder", name);
    return {};
}

Result<> clear_folder(const fs::path& folder) {
    std::error_code error;
    if (!fs::exists(folder, error)) return {};
    fs::remove_all(folder, error);
    if (error) return fail("clear {}: {}", folder.string(), error.message());
    return {};
}

Result<> write_picture(const fs::path& path, const PackImage& image, bool keep_alpha) {
    const std::string png = png::encode_truecolor(static_cast<uint32_t>(image.width),
                                                  static_cast<uint32_t>(image.height), image.pixels, keep_alpha);
    Result<> written = file::create_folders(path.parent_path());
    if (written) written = file::write(path, png);
    if (!written) return fail("{}: {}", path.string(), written.error());
    return {};
}

} // namespace

Result<> write_png(const fs::path& path, const PackImage& image) { return write_picture(path, image, true); }
Result<> write_png_opaque(const fs::path& path, const PackImage& image) { return write_picture(path, image, false); }

Result<> save_skin(const fs::path& skin, std::string_view name, const PackImage& image) {
    const SkinSize* size = find_skin_size(name);
    if (size && (image.width != size->width || image.height != size->height)) {
        return fail("{} rendered {}x{}, expected {}x{}", name, image.width, image.height, size->width, size->height);
    }
    return write_png(skin / text::format("{}.png", name), image);
}

Result<fs::path> write_theme_pack(RenderContext& context, const ThemeDef& theme, const fs::path& folder) {
    TRY(check_folder_name(theme.pack_folder));
    const fs::path pack = folder / theme.pack_folder;
    PackJob job = {
        .context = context,
        .theme = theme,
        .pack = pack,
        .skin = pack / "skin",
        .extra = pack / "skin" / "extra",
        .icons = pack / "icons",
        .sound = pack / "sound",
        .bg_upright = {},
    };
    TRY(clear_folder(pack));
    TRY(file::make_folder(job.extra));
    TRY(file::make_folder(job.icons / "app"));
    TRY(file::make_folder(job.sound));

    theme_pellago::render(context, theme);
    job.bg_upright = upright_background(context.frame_colour, theme);

    TRY(write_menu_pictures(job));
    TRY(write_tab_cards(job));
    TRY(write_symbols(job));
    TRY(write_extra_pictures(job));
    TRY(write_screens(job));
    TRY(write_icons(job));
    TRY(write_previews(job));
    TRY(write_metadata(job));
    TRY(write_click(job));
    return pack;
}

} // namespace theme_pack
