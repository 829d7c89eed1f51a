#pragma once

#include "managers/StorageManager.h"
#include "services/StatsController.h"

#include <vector>

/// Gives access to the statistics that the game has reported. Without a statistics service they stay in the player's
/// stored data.
struct StoredReports {
    StoredReports() { StatsController::current().initStats("nobody", ""); }

    /// The latest report of this kind, or an empty value.
    static Value latestReport(const char* kind)
    {
        Value found;
        const Value all = StorageManager::current().getUserData()["awsStats"];
        for (const Value& report : all.items())
            if (report["type"] == kind)
                found = report;
        return found;
    }
};
