#pragma once

#include "base/Static.h"
#include "model/vos/LevelVO.h"
#include "model/vos/RigVOs.h"

#include <map>
#include <string>

/// The tables of `PredictionLevelSystem`: how hard the levels of each difficulty are dealt, by what is played for.
class RigTables {
public:
    /// An attempt that was lost with so many tiles left was close.
    inline static Static<int> CLOSE_ATTEMPT_IS_LESS_THAN_TILES{10};
    /// With so few tiles a shuffle always leaves a way to win.
    inline static Static<int> RESHUFFLE_ALWAYS_WIN_PATH_LESS_THAN_X_TILES{20};
    /// Developers may see what was chosen, and why.
    inline static Static<bool> SHOW_RIG_INFO{true};

    static void parseData(const Value& gameData);
    /// Adds what a live event brings along, until the game data is read again.
    static void setLiveOpsRigSegment(const Value& entry);

    /// For this level, as it is played now. None when there is no such table or row.
    static const RigSegmentVO* getSegment(const LevelVO& level);
    /// Of the first row that holds the level.
    static const RigLevelProbabilityVO* getPassedLevel(int levelNo);
    static const std::vector<RigLevelProbabilityVO>& passedLevels() { return _passedLevels; }

private:
    using Segments = std::map<std::string, RigSegmentVO, std::less<>>;

    inline static Static<std::map<std::string, Segments, std::less<>>> _segments; // by the table's name
    inline static Static<std::vector<RigLevelProbabilityVO>> _passedLevels;

    static std::string getTableName(const LevelVO& level);
};
