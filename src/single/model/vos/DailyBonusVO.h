#pragma once

#include <string>
#include <vector>

/// What the slot machine can pay, and what a turn costs.
struct DailyBonusVO {
    static constexpr const char* LIFE = "life"; // among the boosters

    struct Award {
        int coins = 0;
        int cash = 0;
        std::string helper = {};
        static void fields(auto&& field)
        {
            field("coins", &Award::coins);
            field("cash", &Award::cash);
            field("helper", &Award::helper);
        }
    };
    struct Row {
        int id = 0;
        std::vector<std::string> combination = {}; // for each reel the picture at which it stops
        Award award = {};
        static void fields(auto&& field)
        {
            field("id", &Row::id);
            field("combination", &Row::combination);
            field("award", &Row::award);
        }
    };

    std::vector<Row> payTable = {};
    int spinCost = 0; // 0: only the free turn
    std::string spinCostCurrency = {};
    static void fields(auto&& field)
    {
        field("payTable", &DailyBonusVO::payTable);
        field("spinCost", &DailyBonusVO::spinCost);
        field("spinCostCurrency", &DailyBonusVO::spinCostCurrency);
    }
};
