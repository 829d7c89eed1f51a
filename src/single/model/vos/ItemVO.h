#pragma once

#include "utils/Fields.h"

/// Something that players collect, and how much of it they have.
struct ItemVO {
    std::string name;
    int cost = 0;
    std::string currency;
    int amount = 0;
    Value params;
    std::string info; // where it was got: "12,40,"
    int lastAmount = 0;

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
