#pragma once

#include <string>
#include <vector>

/// Finds views above the loading curtain, which has to cover everything while a screen loads.
struct CurtainFaults {
    static std::vector<std::string> find();
};
