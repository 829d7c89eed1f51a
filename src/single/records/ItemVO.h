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

    /// The player has got this item at `place`, which is an entry of `info`, such as the number of a level.
    bool wasCollectedAt(const std::string& place) const
    {
        const std::string wanted = place + ",";
        size_t at = info.find(wanted);
        while (at != std::string::npos && at > 0 && info[at - 1] != ',')
            at = info.find(wanted, at + 1);
        return at != std::string::npos;
    }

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
