#include "engine/theme/pack/metadata.h"

#include "engine/base/file.h"
#include "engine/codec/json.h"
#include "engine/theme/pack/writer.h"

namespace theme_pack {

namespace {

// How the firmware writes its texts over the theme's pictures.
std::string config_text(const ThemeDef& theme) {
    constexpr std::string_view FONT = "/customer/app/Exo-2-Bold-Italic.ttf"; // the firmware's own
    const std::string ink = colour_text(theme.palette.ink);
    const std::string muted = colour_text(theme.palette.muted);
    const std::string accent = colour_text(theme.palette.accent);
    return text::format(R"({{
  "name": "{}",
  "author": "{}",
  "description": "{}",
  "hideLabels": {{ "icons": true, "hints": false }},
  "batteryPercentage": {{ "visible": true, "size": 18, "color": "{}", "textAlign": "right",)"
                        R"( "offsetX": -6, "offsetY": 0 }},
  "title": {{ "font": "{}", "size": 28, "color": "{}" }},
  "hint": {{ "font": "{}", "size": 20, "color": "{}" }},
  "currentpage": {{ "color": "{}" }},
  "total": {{ "color": "{}" }},
  "grid": {{ "font": "{}", "grid1x4": 22, "grid3x4": 18, "color": "{}", "selectedcolor": "{}" }},
  "list": {{ "font": "{}", "size": 24, "color": "{}" }}
}}
)",
                        json_escape(theme.title), json_escape(theme.author), json_escape(theme.blurb), // the pack
                        ink, FONT, ink, FONT, muted,                                                   // the bars
                        accent, muted, FONT, muted, accent, FONT, ink);                                // the lists
}

} // namespace

std::string json_escape(std::string_view text) {
    std::string quoted;
    json::write_string(text, quoted);
    return quoted.substr(1, quoted.size() - 2);
}

std::string colour_text(RGB colour) { return text::format("#{:02X}{:02X}{:02X}", colour.r, colour.g, colour.b); }

Result<> write_metadata(const PackJob& job) {
    TRY(file::write(job.pack / "config.json", config_text(job.theme)));
    return file::write(job.pack / "description.txt", job.theme.blurb + "\n");
}

} // namespace theme_pack
