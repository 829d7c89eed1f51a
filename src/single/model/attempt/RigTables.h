#pragma once

#include "base/Static.h"
#include "model/vos/LevelVO.h"
#include "records/RigVOs.h"

#include <map>
#include <string>

/// Game data for `PredictionLevelSystem`: the chances for rigged and easy deals. Each kind of task has a table, which
/// has a segment for each difficulty of levels.
class RigTables {
public:
    /// An attempt that was lost with at most this many tiles left counts as a close loss.
    inline static Static<int> CLOSE_ATTEMPT_IS_LESS_THAN_TILES{10};
    /// With at most this many tiles left, a shuffle always leaves a way to win.
    inline static Static<int> RESHUFFLE_ALWAYS_WIN_PATH_LESS_THAN_X_TILES{20};
    /// Shows developers which mode was chosen, and why.
    inline static Static<bool> SHOW_RIG_INFO{true};

    static void parseData(const Value& gameData);
    /// Adds the segments of a live event, which are lost when game data is read again.
    static void setLiveOpsRigSegment(const Value& entry);

    /// The segment for a level and its current task, or nullptr.
    static const RigSegmentVO* getSegment(const LevelVO& level, std::string_view mode, int task);
    /// The first row whose range contains the level, or nullptr. "Passed" levels are those with three open chests.
    static const RigLevelProbabilityVO* findPassedLevelRigChances(int levelNo);
    static const std::vector<RigLevelProbabilityVO>& passedLevelRigChances() { return _passedLevelRigChances; }

private:
    using Segments = std::map<std::string, RigSegmentVO, std::less<>>;

    inline static Static<std::map<std::string, Segments, std::less<>>> _segments; // by the name of the table
    inline static Static<std::vector<RigLevelProbabilityVO>> _passedLevelRigChances;

    static std::string getTableName(const LevelVO& level, std::string_view mode, int task);
};
