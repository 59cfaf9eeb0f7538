// The address at which players find keplow's web site.
#pragma once

#include <string_view>

// Without a scheme, as it stands in texts. Links put "https://" before it.
inline constexpr std::string_view SITE_HOST = "keplow.example";
