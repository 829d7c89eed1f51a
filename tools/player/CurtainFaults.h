#pragma once

#include <string>
#include <vector>

/// What lies over the curtain that covers the game while a screen loads: nothing may.
struct CurtainFaults {
    static std::vector<std::string> find();
};
