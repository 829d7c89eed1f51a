#include "native/Browser.h"

#include <algorithm>
#include <array>
#include <string_view>

bool Browser::isAllowed(const std::string& address)
{
    constexpr std::array<std::string_view, 5> BEGINNINGS{"https://", "http://", "mailto:", "market://", "itms-apps://"};
    return std::ranges::any_of(BEGINNINGS, [&](std::string_view beginning) { return address.starts_with(beginning); });
}
