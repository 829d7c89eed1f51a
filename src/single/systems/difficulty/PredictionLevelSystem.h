#pragma once

#include "base/Static.h"
#include "model/vos/RigVOs.h"
#include "model/vos/UserVO.h"
#include "systems/board/BoardUtils.h"

/// Chooses how hard an attempt is, and deals its board for that: with a known way to win, or one that leads to a dead
/// end. Players who lose again and again get an easy board. `RigTables` holds the chances.
class PredictionLevelSystem {
public:
    enum class RigMode { UNRIGGED, RIGGED, EASY }; // their numbers are stored and sent

    /// Of the attempt in play.
    inline static Static<RigMode> rigMode{RigMode::UNRIGGED};
    static bool isEasy() { return rigMode == RigMode::EASY; }
    /// Not as it came.
    static bool isRigged() { return rigMode != RigMode::UNRIGGED; }
    static int rigModeNo() { return static_cast<int>(*rigMode); }
    static const char* getRigNameBy(RigMode mode);

    /// Chooses the mode for the attempt that begins with this board. In a point of interest each stage has its own.
    static void checkRigMode(const LevelVO& level);
    /// Whether the player would get an easy board by how he did so far.
    static bool checkEasyModeCandidate(int levelNo);
    /// What that said when the mode was chosen.
    inline static Static<bool> isEasyModeCandidate{false};

    /// Deals the board, and leaves its way with it. A level without the difficulty system is left to chance.
    static void startPrediction(BoardUtils& board);
    /// Lays its tiles out anew, for the first time or for so many times.
    static void startShufflePrediction(BoardUtils& board, int shuffleNo);

    // What developers are told.
    inline static Static<std::string> rigModeStats, rigInfo, shuffleInfo, predictionTraceInfo;

private:
    struct Draw {
        const char* name = "no chance";
        double chance = 0;
    };

    static AttemptVO getAttempt(int levelNo);
    static bool isEasyModeDue(const RigSegmentVO& segment, const AttemptVO& attempt);
    static void setRigMode(RigMode mode);
    static RigMode getProbabilityBy(const RigLevelProbabilityVO::Chances& chances);
    static Draw findDraw(const RigSegmentVO& segment, const AttemptVO& attempt, int runAttempt);
    static bool isReshuffleWinPath(const BoardUtils& board, int shuffleNo);
    static std::vector<int> getAttemptRangeByRig(std::vector<int> range, bool leadsToWin);
    static void tellChange();
};
