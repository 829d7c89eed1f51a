#pragma once

#include <string>
#include <vector>

/// The configuration of the daily bonus, a slot machine: its possible results and the price of a spin.
struct DailyBonusVO {
    static constexpr const char* LIFE_REWARD = "life"; // stands in `Award::helper`, although a life is no booster

    struct Award {
        int coins = 0;
        std::string helper = {};
        static void fields(auto&& field)
        {
            field("coins", &Award::coins);
            field("helper", &Award::helper);
        }
    };
    struct PayTableRow {
        int id = 0;
        std::vector<std::string> combination = {}; // name of the picture at which each reel stops
        Award award = {};
        static void fields(auto&& field)
        {
            field("id", &PayTableRow::id);
            field("combination", &PayTableRow::combination);
            field("award", &PayTableRow::award);
        }
    };

    std::vector<PayTableRow> payTable = {};
    int spinCost = 0; // 0: only the free spin is possible
    std::string spinCostCurrency = {};
    static void fields(auto&& field)
    {
        field("payTable", &DailyBonusVO::payTable);
        field("spinCost", &DailyBonusVO::spinCost);
        field("spinCostCurrency", &DailyBonusVO::spinCostCurrency);
    }
};
