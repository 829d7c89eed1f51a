#pragma once

#include "codec/Json.h"

#include <fstream>
#include <iterator>

/// The built content, as it is delivered with the game.
constexpr const char* SHIPPED_CONTENT = "build/content";

/// Returns an empty value if there is no such file.
inline Value readJson(const std::string& path)
{
    std::ifstream file(path);
    return Json::read(std::string(std::istreambuf_iterator(file), {})).value_or(Value());
}

/// The game data as it is delivered with the game; empty if the content was not built.
inline Value shippedTables()
{
    return readJson(std::string(SHIPPED_CONTENT) + "/assets/mobileData.json");
}
