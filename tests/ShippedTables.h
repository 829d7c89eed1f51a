#pragma once

#include "codec/Json.h"

#include <fstream>
#include <iterator>

/// The game's tables as they are shipped; none without the content.
inline Value shippedTables()
{
    std::ifstream file("build/content/assets/mobileData.json");
    return Json::read(std::string(std::istreambuf_iterator(file), {})).value_or(Value());
}
