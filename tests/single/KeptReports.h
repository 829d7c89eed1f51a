#pragma once

#include "controller/StatsController.h"
#include "managers/StorageManager.h"

#include <vector>

/// What the game tells of its players, without a service that would take it: it waits in the player's store.
struct KeptReports {
    KeptReports() { StatsController::current().initStats("nobody", ""); }

    /// The last one of its kind, or none.
    static Value last(const char* kind)
    {
        Value found;
        const Value all = StorageManager::current().getUserData()["awsStats"];
        for (const Value& report : all.items())
            if (report["type"] == kind)
                found = report;
        return found;
    }
};
