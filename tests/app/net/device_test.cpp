#include "app/net/device.h"

#include <gtest/gtest.h>

#include <string>
#include <thread>

#include <sched.h>

TEST(DeviceProfile, ReadsTheSystemsFiles) {
    EXPECT_EQ(device::cpu_name("processor\t: 0\nmodel name\t:\nHardware : SSD202D: x\nmodel name\t: later"),
              "SSD202D: x");
    EXPECT_EQ(device::cpu_name("no colon\ncpu model : " + std::string(61, 'c')), std::string(60, 'c'));
    EXPECT_EQ(device::cpu_name("Model Name : a\nbogomips : 1"), "");

    EXPECT_EQ(device::memory_mb("MemFree: 9999999 kB\nMemTotal:   131072 kB\nMemTotal: 1 kB"), 128U);
    EXPECT_EQ(device::memory_mb("MemTotal: 1023 kB"), 0U);
    EXPECT_EQ(device::memory_mb("MemTotal: much"), 0U);
    EXPECT_EQ(device::memory_mb("MemTotal:"), 0U);

    EXPECT_EQ(device::android_model("#\nro.product.model =a\nro.product.model= Pad é\t\nro.product.model=b"), "Pad é");
    EXPECT_EQ(device::android_model("ro.product.model=" + std::string(41, 'm')), std::string(40, 'm'));
}

TEST(DeviceProfile, DependsOnThePlatform) {
    const DeviceProfile handheld = device::detect_profile(PlatformKind::Handheld);
    EXPECT_TRUE(handheld.device_class.starts_with("miyoo-mini"));
    EXPECT_EQ(handheld.os, "onion");
    EXPECT_EQ(handheld.mhz, 1500U);
    EXPECT_GT(handheld.ram_mb, 0U);
    const DeviceProfile desktop = device::detect_profile(PlatformKind::Desktop);
    EXPECT_TRUE(desktop.device_class.starts_with("desktop-linux-")) << desktop.device_class;
    EXPECT_FALSE(desktop.device_class.contains('_'));
    EXPECT_EQ(desktop.mhz, 0U);
    EXPECT_EQ(device::detect_profile(PlatformKind::Android).device_class, "android");
    EXPECT_EQ(device::detect_profile(PlatformKind::Web).os, "browser");
}

// The thread that draws is bound to one core; the program isn't.
TEST(DeviceProfile, CountsTheProgramsCores) {
    const uint32_t cores = device::detect_profile(PlatformKind::Handheld).cores;
    EXPECT_GT(cores, 0U);
    std::thread([&] {
        cpu_set_t first;
        CPU_ZERO(&first);
        CPU_SET(0, &first);
        ::sched_setaffinity(0, sizeof first, &first);
        EXPECT_EQ(device::detect_profile(PlatformKind::Handheld).cores, cores);
    }).join();
}

TEST(DeviceProfile, IsWrittenAsJson) {
    DeviceProfile profile;
    EXPECT_EQ(device::profile_json(profile),
              R"({"class":"","model":"","cpu":"","os":"","app":"","cores":0,"ram_mb":0,"mhz":0})");
    profile.device_class = "android";
    profile.model = "the \"Pad\"";
    profile.ram_mb = 4194303;
    EXPECT_TRUE(device::profile_json(profile).starts_with(R"({"class":"android","model":"the \"Pad\"",)"));
    EXPECT_TRUE(device::profile_json(profile).contains("\"ram_mb\":4194303,"));
}
