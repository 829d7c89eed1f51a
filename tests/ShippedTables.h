#pragma once

#include "codec/Json.h"

#include <fstream>
#include <iterator>

/// None when there is no such file.
inline Value readJson(const std::string& path)
{
    std::ifstream file(path);
    return Json::read(std::string(std::istreambuf_iterator(file), {})).value_or(Value());
}

/// The game's tables as they are shipped; none without the content.
inline Value shippedTables()
{
    return readJson("build/content/assets/mobileData.json");
}
