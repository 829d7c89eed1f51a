#pragma once

#include "base/Static.h"
#include "records/CurrentAttempt.h"
#include "records/RigVOs.h"
#include "systems/board/BoardUtils.h"

/// Decides how difficult an attempt is, and deals its board accordingly: with a known way to win, or so that it leads
/// to a dead end. Players who keep losing get an easy board. The chances are in `RigTables`.
class PredictionLevelSystem {
public:
    /// A normal deal, one that leads to a dead end, and an easy one. The numbers are stored and sent to the server.
    enum class RigMode { UNRIGGED, RIGGED, EASY };

    /// How the board of the current attempt was dealt.
    inline static Static<RigMode> rigMode{RigMode::UNRIGGED};
    static bool isEasy() { return rigMode == RigMode::EASY; }
    /// Easy deals count as rigged, too.
    static bool isRigged() { return rigMode != RigMode::UNRIGGED; }
    static int rigModeNo() { return static_cast<int>(*rigMode); }
    static const char* getRigNameBy(RigMode mode);

    /// Chooses the mode for the attempt that begins. In a house, each stage has its own mode.
    static void checkRigMode(const LevelVO& level, const CurrentAttempt& current);
    /// The player should get an easy board in this level, because of earlier losses.
    static bool checkEasyModeCandidate(const CurrentAttempt& current);
    /// The result of `checkEasyModeCandidate` when the current mode was chosen.
    inline static Static<bool> isEasyModeCandidate{false};

    /// Deals the board, and gives it the matches of the simulated game for hints. Levels without `rigEnabled` are dealt
    /// at random.
    static void startPrediction(BoardUtils& board);
    /// Shuffles the tiles of the board. `shuffleNo` is 1 for the first shuffle.
    static void startShufflePrediction(BoardUtils& board, int shuffleNo, const CurrentAttempt& current);

    inline static Static<std::string> rigModeStats, rigInfo, shuffleInfo, predictionTraceInfo;

private:
    struct RigModeChance {
        const char* name = "no chance";
        double chance = 0;
    };

    static bool isEasyModeDue(const RigSegmentVO& segment, const AttemptVO& attempt);
    static void setRigMode(RigMode mode);
    static RigMode getProbabilityBy(const RigLevelProbabilityVO::Chances& chances);
    static RigModeChance findRigModeChance(const RigSegmentVO& segment, const AttemptVO& attempt, int runAttempt);
    static bool isReshuffleWinPath(const BoardUtils& board, int shuffleNo, const CurrentAttempt& current);
    static std::vector<int> getAttemptRangeByRig(std::vector<int> range, bool leadsToWin);
    static void notifyRigInfoChange();
};
