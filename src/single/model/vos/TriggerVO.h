#pragma once

#include "utils/Fields.h"

#include <string>
#include <vector>

/// An occasion for which the server has planned an advert.
struct TriggerVO {
    std::string name;
    double probability = 0;            // 0: always
    std::vector<std::string> networks; // that may show it; none: any
    Value params;                      // a list: for these alone

    static void fields(auto&& field)
    {
        field("name", &TriggerVO::name);
        field("probability", &TriggerVO::probability);
        field("networks", &TriggerVO::networks);
        field("params", &TriggerVO::params);
    }
};
