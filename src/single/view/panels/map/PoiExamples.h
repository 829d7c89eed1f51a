#pragma once

#include "model/LevelsModel.h"

#include <cstddef>
#include <vector>

/// Brings the game into states in which the panels of points of interest and gates are worth a look.
struct PoiExamples {
    static constexpr int FIRST = LevelsModel::FIRST_HOUSE, SECOND = LevelsModel::SECOND_HOUSE,
                         THIRD = LevelsModel::THIRD_HOUSE;

    /// The player has found what it needs: all of it, or so many kinds and a bit of the others.
    static void gather(int levelNo = FIRST, size_t kinds = 100);
    /// These of the first zone are won, and no others.
    static void win(const std::vector<int>& pois);
    /// No clock runs at the second one; or it does.
    static void ownTime(bool isOwned);
    /// It can be had for a film.
    static void offerFilm(bool isOffered);
};
