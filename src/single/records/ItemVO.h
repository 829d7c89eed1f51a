#pragma once

#include "utils/Fields.h"

/// An item that players collect, and how many the player has.
struct ItemVO {
    std::string name;
    int cost = 0;
    std::string currency;
    int amount = 0;
    Value params;
    std::string info;   // where the player got them, usually level numbers: "12,40,"
    int lastAmount = 0; // how many were added last

    static void fields(auto&& field)
    {
        field("name", &ItemVO::name);
        field("cost", &ItemVO::cost);
        field("currency", &ItemVO::currency);
        field("amount", &ItemVO::amount);
        field("params", &ItemVO::params);
        field("info", &ItemVO::info);
        field("lastAmount", &ItemVO::lastAmount);
    }
};
