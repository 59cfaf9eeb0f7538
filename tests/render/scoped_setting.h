// Sets one of the render settings for the length of a test.
#pragma once

#include "engine/render/render_settings.h"

class ScopedSetting {
public:
    ScopedSetting(Setting& setting, uint8_t value) : setting_(setting), before_(setting) { setting = value; }
    ~ScopedSetting() { setting_ = before_; }
    ScopedSetting(const ScopedSetting&) = delete;
    ScopedSetting& operator=(const ScopedSetting&) = delete;

private:
    Setting& setting_;
    uint8_t before_;
};
