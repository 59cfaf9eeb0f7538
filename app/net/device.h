// What the handheld tells the share server about itself.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

enum class PlatformKind : uint8_t { Handheld, Desktop, Android, Web };

struct DeviceProfile {
    std::string device_class; // "miyoo-mini", "miyoo-mini-plus", "android", ...; empty: not detected yet
    std::string model;
    std::string cpu; // at most 60 characters
    std::string os;
    std::string app; // the program's version
    // 0 when unknown.
    uint32_t cores = 0;
    uint32_t ram_mb = 0;
    uint32_t mhz = 0;

    bool operator==(const DeviceProfile&) const = default;
};

namespace device {

DeviceProfile detect_profile(PlatformKind kind);
// Only the first time: a profile that is known stays.
void detect_if_unknown(DeviceProfile& profile, PlatformKind kind);
std::string profile_json(const DeviceProfile& profile);

// --- What the system's files say; nothing (or 0) when it isn't there ---

std::string cpu_name(std::string_view cpuinfo);
uint32_t memory_mb(std::string_view meminfo);
std::string android_model(std::string_view build_prop);

} // namespace device
