#pragma once

#include "model/LevelsModel.h"

#include <cstddef>
#include <vector>

/// Example data for the panels about houses and gates.
struct PoiExamples {
    static constexpr int FIRST_HOUSE = LevelsModel::FIRST_POI_LEVEL_NO, SECOND_HOUSE = LevelsModel::SECOND_POI_LEVEL_NO,
                         THIRD_HOUSE = LevelsModel::THIRD_POI_LEVEL_NO;

    /// Gives the player all that the house needs of its first `kinds` items, and half of what it needs of the others.
    static void giveRequiredItems(int levelNo = FIRST_HOUSE, size_t kinds = 100);
    /// Marks these houses of the first zone as won, and the others as not won.
    static void setWonHouses(const std::vector<int>& pois);
    /// Gives the player unlimited time for the second house, or takes it away.
    static void setUnlimitedTimeOwned(bool isOwned);
    /// Whether the player can watch an ad for unlimited time.
    static void setUnlimitedTimeAdOffered(bool isOffered);
};
