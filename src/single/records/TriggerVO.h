#pragma once

#include "utils/Fields.h"

#include <string>
#include <vector>

/// An occasion on which the server wants an ad to be shown.
struct TriggerVO {
    std::string name;
    double probability = 0;            // chance that an ad is shown, from 0 to 1; 0 means always
    std::vector<std::string> networks; // ad networks that may show it; empty for any
    Value params;                      // list of values; if the occasion has a parameter, it must be one of them

    static void fields(auto&& field)
    {
        field("name", &TriggerVO::name);
        field("probability", &TriggerVO::probability);
        field("networks", &TriggerVO::networks);
        field("params", &TriggerVO::params);
    }
};
