#include "app/net/device.h"

#include "engine/base/file.h"
#include "engine/codec/json.h"
#include "version.h"

#include <algorithm>
#include <array>
#include <limits>

#include <sched.h>

namespace device {

namespace {

#if defined(__arm__)
constexpr std::string_view PROCESSOR = "arm";
#elif defined(__aarch64__)
constexpr std::string_view PROCESSOR = "aarch64";
#elif defined(__x86_64__)
constexpr std::string_view PROCESSOR = "x86-64";
#elif defined(__i386__)
constexpr std::string_view PROCESSOR = "x86";
#else
constexpr std::string_view PROCESSOR = "unknown";
#endif

uint32_t cores_of_thread() {
    cpu_set_t cores;
    return sched_getaffinity(0, sizeof cores, &cores) == 0 ? static_cast<uint32_t>(CPU_COUNT(&cores)) : 0;
}

// Asked before main: the thread that draws is bound to one core later on.
const uint32_t CORES_AT_START = cores_of_thread();

// How many processors' time the program's control group, and each one above it, grants.
uint32_t granted_cores() {
    uint32_t cores = std::numeric_limits<uint32_t>::max();
    const std::string groups = file::read_text("/proc/self/cgroup").value_or("");
    for (const std::string_view line : text::lines(groups)) {
        if (!line.starts_with("0::/")) continue;
        file::fs::path folder = "/sys/fs/cgroup" + std::string(line.substr(3));
        for (; folder != "/sys/fs"; folder = folder.parent_path()) {
            const std::string limit = file::read_text(folder / "cpu.max").value_or(""); // "150000 100000", "max 100000"
            const std::vector<std::string_view> words = text::words(limit);
            if (words.size() < 2) continue;
            const std::optional<uint64_t> time = text::read_u64(words[0]);
            const uint64_t period = text::read_u64(words[1]).value_or(0);
            if (time && period > 0) cores = static_cast<uint32_t>(std::clamp<uint64_t>(*time / period, 1, cores));
        }
    }
    return cores;
}

std::string read_system_file(const char* path) { return file::read_text(path).value_or(""); }

} // namespace

DeviceProfile detect_profile(PlatformKind kind) {
    DeviceProfile profile;
    profile.cpu = cpu_name(read_system_file("/proc/cpuinfo"));
    profile.os = "linux";
    profile.app = KEPLOW_VERSION;
    profile.cores = std::min(CORES_AT_START, granted_cores());
    profile.ram_mb = memory_mb(read_system_file("/proc/meminfo"));
    switch (kind) {
    case PlatformKind::Handheld: {
        std::error_code ignored;
        const bool plus = file::fs::exists("/customer/app/axp_test", ignored);
        profile.device_class = plus ? "miyoo-mini-plus" : "miyoo-mini";
        profile.model = plus ? "Miyoo Mini Plus" : "Miyoo Mini";
        profile.os = "onion";
        profile.mhz = 1500;
        break;
    }
    case PlatformKind::Desktop: profile.device_class = text::format("desktop-linux-{}", PROCESSOR); break;
    case PlatformKind::Android:
        profile.device_class = "android";
        profile.model = android_model(read_system_file("/system/build.prop"));
        break;
    case PlatformKind::Web:
        profile.device_class = "web";
        profile.os = "browser";
        break;
    }
    return profile;
}

void detect_if_unknown(DeviceProfile& profile, PlatformKind kind) {
    if (profile.device_class.empty()) profile = detect_profile(kind);
}

std::string profile_json(const DeviceProfile& profile) {
    return json::write(JsonObject{{"class", profile.device_class},
                                  {"model", profile.model},
                                  {"cpu", profile.cpu},
                                  {"os", profile.os},
                                  {"app", profile.app},
                                  {"cores", profile.cores},
                                  {"ram_mb", profile.ram_mb},
                                  {"mhz", profile.mhz}});
}

std::string cpu_name(std::string_view cpuinfo) {
    const std::vector<std::string_view> lines = text::lines(cpuinfo);
    for (const std::string_view key : {"model name", "Hardware", "Processor", "cpu model"}) {
        const auto line = std::ranges::find_if(lines, [&](std::string_view candidate) {
            const size_t colon = candidate.find(':');
            return colon != candidate.npos && text::trim(candidate.substr(0, colon)) == key;
        });
        if (line == lines.end()) continue;
        const std::string_view value = text::trim(line->substr(line->find(':') + 1));
        if (!value.empty()) return std::string(text::first_chars(value, 60));
    }
    return "";
}

uint32_t memory_mb(std::string_view meminfo) {
    for (const std::string_view line : text::lines(meminfo)) {
        if (!line.starts_with("MemTotal:")) continue;
        const std::vector<std::string_view> words = text::words(line);
        const uint64_t size = words.size() > 1 ? text::read_u64(words[1]).value_or(0) : 0; // KiB
        return static_cast<uint32_t>(size / 1024);
    }
    return 0;
}

std::string android_model(std::string_view build_prop) {
    constexpr std::string_view KEY = "ro.product.model=";
    for (const std::string_view line : text::lines(build_prop)) {
        if (line.starts_with(KEY)) return std::string(text::first_chars(text::trim(line.substr(KEY.size())), 40));
    }
    return "";
}

} // namespace device
