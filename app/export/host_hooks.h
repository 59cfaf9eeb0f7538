// What the system around the program can do with pictures and links. The handheld can do nothing with them: these are
// its answers, and another host overrides them.
#pragma once

#include "engine/base/result.h"

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

struct ShareRequest; // app/share/post.h

struct ScreenSize {
    uint32_t width = 640;
    uint32_t height = 480;
};

class HostHooks {
public:
    virtual ~HostHooks() = default;

    virtual ScreenSize screen_size() const { return {}; }

    // --- Files and texts; false: the host doesn't take it ---
    virtual bool share_text(std::string_view /*title*/, std::string_view /*text*/) { return false; }
    // One that stands in the "out" folder already.
    virtual bool share_file(const std::filesystem::path&, std::string_view /*name*/, std::string_view /*mime_type*/) {
        return false;
    }
    virtual bool offer_file(const ShareRequest&) { return false; }

    // --- Pictures without a tag, for the host's own use ---
    virtual bool offers_host_picture() const { return false; }
    virtual bool take_host_picture(const std::filesystem::path&) { return false; }

    // How the last hand-over ended, once: a text for the player.
    virtual std::optional<Result<std::string>> poll_share() { return std::nullopt; }
};
