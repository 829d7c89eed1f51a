/*
 * Decides how kindly a board is dealt and has `PredictPairSystem` arrange the tiles to match.
 * `checkRigMode` must run before `startPrediction`, because it draws the shared `rigMode` that the
 * deal reads. A shuffle ignores that mode and decides anew from the level's chances. Both kinds of
 * deal reduce the decision to a range of tiles, hand the resulting way to the board and leave text
 * reports in static fields, after which an event tells listeners to read them.
 */
#include "model/attempt/PredictionLevelSystem.h"

#include "events/GameEvent.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/UserModel.h"
#include "model/attempt/RigTables.h"
#include "service/ServerClock.h"
#include "services/Context.h"
#include "services/DataReaders.h"
#include "time/Random.h"
#include "utils/MathUtil.h"

#include <algorithm>
#include <sstream>

static const DataReaders::TuningReader tuningReader{
    [](const Value& data) { PredictPairSystem::initData(data["CONFIG"]); }};

namespace {

constexpr int CHESTS_PER_LEVEL = 3;
constexpr double SECONDS_PER_HOUR = 3600;
constexpr int64_t SECONDS_PER_MINUTE = 60;

bool areAllChestsOpen(int levelNo)
{
    return ItemsModel::current().collectedAmountForLevel(levelNo) == CHESTS_PER_LEVEL;
}

// The share of lost attempts that were close, cut to two decimals: 2 of 3 gives 0.66. Without
// losses it is 0, which avoids a division by zero.
double closeLossRatio(const AttemptVO& attempt)
{
    return attempt.fails == 0 ? 0 : std::floor(100.0 * attempt.closeFails / attempt.fails) / 100;
}

// A stored time of 0 means that none is known. The first attempt then counts as now, and the last
// one falls back to the first, so a level without any stored times gives 0 for both.
std::pair<int64_t, int64_t> secondsSinceFirstAndLastAttempt(const AttemptVO& attempt)
{
    const int64_t now = ServerClock::current().now();
    const int64_t first = attempt.firstAttemptTime == 0 ? now : attempt.firstAttemptTime;
    return {now - first, now - (attempt.lastAttemptTime == 0 ? first : attempt.lastAttemptTime)};
}

/// Returns the chance that a shuffle leads to a dead end: `chances` has one for the first shuffle, one for the second,
/// and so on. All further shuffles have the last chance. Without any chances, returns -1.
double shuffleDeadEndChance(const std::vector<double>& chances, int shuffleNo)
{
    // `shuffleNo` must be at least 1, since 0 would wrap around to an index far outside the list.
    // With chances of 0.2 and 0.5, the first shuffle gets 0.2, the second and third get 0.5.
    return chances.empty() ? -1 : chances[std::min(static_cast<size_t>(shuffleNo), chances.size()) - 1];
}

template <class... Parts>
std::string joinReportLines(const Parts&... lines)
{
    std::ostringstream text;
    text << "-----------------------";
    ((text << '\n' << lines), ...);
    return text.str();
}

template <class T>
std::string reportLine(const char* label, const T& value)
{
    std::ostringstream text;
    text << std::boolalpha << label << value;
    return text.str();
}

// Gives the board its winning moves and rewrites both reports, so that they describe the latest
// deal or shuffle. `leadsToWin` is what was asked for, while `isSuccess` tells whether the
// prediction achieved it.
void storePrediction(BoardUtils& board, const PredictPairSystem::Prediction& prediction, bool leadsToWin)
{
    board.setWinningMoves(prediction.way);
    PredictionLevelSystem::predictionTraceInfo = "-prediction system\n" + prediction.traceInfo;
    PredictionLevelSystem::rigInfo =
        joinReportLines(reportLine("Rig Mode: ", PredictionLevelSystem::getRigNameBy(PredictionLevelSystem::rigMode)),
                        reportLine("close attempt no: ", *RigTables::CLOSE_ATTEMPT_IS_LESS_THAN_TILES)) +
        "\n" +
        joinReportLines("Prediction result: ",
                        reportLine(leadsToWin ? "-path to win: " : "-no path to win: ", prediction.isSuccess));
}

} // namespace

const char* PredictionLevelSystem::getRigNameBy(RigMode mode)
{
    return mode == RigMode::RIGGED ? "rigged" : mode == RigMode::EASY ? "easy" : "unrigged";
}

void PredictionLevelSystem::setRigMode(RigMode mode)
{
    rigMode = mode;
    if (Context::exists())
        Context::dispatcher().send(GameEvent::RIG_MODE_CHANGED);
}

/// Updates the bar that shows developers how the board was dealt. Programs that only simulate deals have no event bus.
void PredictionLevelSystem::notifyRigInfoChange()
{
    if (Context::exists())
        Context::dispatcher().send(GameEvent::RIG_INFO_CHANGED);
}

// Answers for an attempt without drawing a mode or changing any shared field. It uses the same
// rule as `checkRigMode`, but it does not look at whether the chests are open.
bool PredictionLevelSystem::checkEasyModeCandidate(const CurrentAttempt& current)
{
    const LevelVO* level = LevelsModel::current().getLevel(current.levelNo);
    const RigSegmentVO* segment =
        level && level->rigEnabled ? RigTables::getSegment(*level, current.mode, current.task) : nullptr;
    return segment && isEasyModeDue(*segment, current.earlierAttempts);
}

bool PredictionLevelSystem::isEasyModeDue(const RigSegmentVO& segment, const AttemptVO& attempt)
{
    // This comes before the look at the segment's rule, so easy mode persists even in a segment
    // that has none.
    if (attempt.rigMode == static_cast<int>(RigMode::EASY)) // easy deals go on until the level is won
        return true;
    if (!segment.easyMode)
        return false;
    const RigEasyModeVO& rule = *segment.easyMode;
    const auto [sinceFirst, sinceLast] = secondsSinceFirstAndLastAttempt(attempt);
    const auto isOver = [](int64_t seconds, double hours) {
        return static_cast<double>(seconds) >= hours * SECONDS_PER_HOUR;
    };
    // One of three conditions is enough: many losses alone, a second number of losses once both
    // waiting times are over, or enough close losses once the wait since the last attempt is over.
    // With waits of 48 and 24 hours, an attempt first made 50 hours ago and last made 10 hours ago
    // fails both timed conditions.
    return attempt.fails >= rule.failedAttempts ||
           (isOver(sinceFirst, rule.hoursAfterFirstAttempt) && isOver(sinceLast, rule.hoursAfterLastAttempt) &&
            attempt.fails >= rule.failedAttempts2) ||
           (isOver(sinceLast, rule.hoursAfterLastAttempt) && attempt.closeFails >= rule.closeAttempts);
}

void PredictionLevelSystem::checkRigMode(const LevelVO& level, const CurrentAttempt& current)
{
    // The results of the previous attempt are cleared first, since several paths below return
    // early. Each path then sets `rigModeStats` and sends the notification itself.
    isEasyModeCandidate = false;
    rigInfo = std::string();
    shuffleInfo = std::string();
    setRigMode(RigMode::UNRIGGED);
    if (!level.rigEnabled) {
        rigModeStats = joinReportLines("rigEnabled = 0");
        return notifyRigInfoChange();
    }
    const AttemptVO& attempt = current.earlierAttempts;
    const LevelResultVO* result = UserModel::current().user()->level(current.levelNo);
    // The current attempt is included, so a session without losses gives 1.
    const int runAttempt = 1 + (result ? result->sessionFails : 0);
    const auto counts =
        joinReportLines(reportLine("Failed Ats: ", attempt.fails), reportLine("Close Ats: ", attempt.closeFails),
                        reportLine("Session Ats: ", runAttempt));

    // Once all chests are open, the mode comes from a table by level number, and neither segments
    // nor easy mode are considered. The two excluded modes go on to the segments even then.
    if (areAllChestsOpen(current.levelNo) && current.mode != CurrentAttempt::EGL_MODE &&
        current.mode != CurrentAttempt::LIVE_OP_MODE) {
        const auto& rows = RigTables::passedLevelRigChances();
        const RigLevelProbabilityVO* row = RigTables::findPassedLevelRigChances(current.levelNo);
        // A level without its own row takes the last row of the table. If the table is empty, the
        // attempt stays unrigged.
        if (row || !rows.empty())
            setRigMode(getProbabilityBy((row ? *row : rows.back()).rig_mode_chance));
        rigModeStats = counts;
        return notifyRigInfoChange();
    }
    const RigSegmentVO* segment = RigTables::getSegment(level, current.mode, current.task);
    if (!segment) {
        rigModeStats = joinReportLines("no segment for this level");
        return notifyRigInfoChange();
    }
    isEasyModeCandidate = isEasyModeDue(*segment, attempt);
    const RigMode wanted = isEasyModeCandidate ? RigMode::EASY : RigMode::RIGGED;
    const RigModeChance draw = findRigModeChance(*segment, attempt, runAttempt);
    // If the draw fails, the attempt keeps the unrigged mode set at the start.
    // `isEasyModeCandidate` stays true in that case, so it tells that easy mode was due, not that
    // it was given.
    if (draw.chance > 0 && MathUtil::flipCoin(draw.chance))
        setRigMode(wanted);
    const auto [sinceFirst, sinceLast] = secondsSinceFirstAndLastAttempt(attempt);
    rigModeStats =
        joinReportLines(reportLine("Ses Rig Mode: ", getRigNameBy(wanted)), reportLine("Difficulty: ", segment->name),
                        reportLine("Chance Name: ", draw.name), reportLine("Chance No: ", draw.chance), counts,
                        reportLine("Since F At: ", sinceFirst / SECONDS_PER_MINUTE) + " min",
                        reportLine("Since L At: ", sinceLast / SECONDS_PER_MINUTE) + " min");
    notifyRigInfoChange();
}

PredictionLevelSystem::RigMode PredictionLevelSystem::getProbabilityBy(const RigLevelProbabilityVO::Chances& chances)
{
    // One number is compared with running sums, so the chances share a single draw. With 0.2 for
    // disabled and 0.5 for regular, 0.1 gives unrigged, 0.6 rigged and 0.9 easy; easy gets
    // whatever the other two leave.
    const double draw = Random::current().next();
    if (draw <= chances.disabled)
        return RigMode::UNRIGGED;
    return draw <= chances.disabled + chances.regular ? RigMode::RIGGED : RigMode::EASY;
}

/// The chance that the attempt gets the mode for which it is due, easy or rigged.
PredictionLevelSystem::RigModeChance PredictionLevelSystem::findRigModeChance(const RigSegmentVO& segment,
                                                                              const AttemptVO& attempt, int runAttempt)
{
    // Easy mode looks up its band by the attempt's number in this session, regular rigging by all
    // losses on the level. `isEasyModeCandidate` must therefore be set before this call.
    if (isEasyModeCandidate) {
        if (segment.easyMode)
            for (const RigAttemptVO& band : segment.easyMode->attempts)
                if (MathUtil::inFullRangeArray(runAttempt, band.range))
                    return {"easyModeChance", band.easyModeChance};
        return {};
    }
    // The first band that fits both the attempt's number and the share of close losses wins, so
    // the order of overlapping bands matters. After 4 losses, the number looked up is 5.
    for (const RigAttemptVO& band : segment.attempts)
        if (MathUtil::inFullRangeArray(attempt.fails + 1, band.range) &&
            MathUtil::inFullRangeArray(closeLossRatio(attempt), band.closeChance))
            return {"rigChance", band.rigChance};
    return {};
}

void PredictionLevelSystem::startPrediction(BoardUtils& board)
{
    // The tiles must be on the board before the prediction can arrange them, and the winning moves
    // are stored before `initComplete`.
    board.fillBoard();
    // Easy and unrigged deals both ask for a way to win; only a rigged one asks for a dead end.
    const bool leadsToWin = rigMode != RigMode::RIGGED;
    PredictPairSystem::Prediction prediction;
    // A level without rigging skips the prediction, and an empty one is stored in its place.
    if (board.levelVO().rigEnabled)
        prediction =
            PredictPairSystem::predictTiles(board, getAttemptRangeByRig(board.levelVO().attemptRange, leadsToWin));
    storePrediction(board, prediction, leadsToWin);
    board.initComplete();
    notifyRigInfoChange();
}

void PredictionLevelSystem::startShufflePrediction(BoardUtils& board, int shuffleNo, const CurrentAttempt& current)
{
    const int tiles = board.grid().countTiles();
    // About a third of the tiles, rounded. With 40 tiles this is 13, so a dead end is asked for
    // with 4 to 26 tiles left.
    const auto third = static_cast<int>(MathUtil::round(tiles * 0.33));
    // This also writes `shuffleInfo`, so it has to come before the notification at the end.
    const bool leadsToWin = isReshuffleWinPath(board, shuffleNo, current);
    const auto range =
        leadsToWin ? getAttemptRangeByRig(board.levelVO().attemptRange, true) : std::vector{4, 2 * third};
    board.reshuffleTiles();
    storePrediction(board, PredictPairSystem::reshuffleTiles(board, range), leadsToWin);
    notifyRigInfoChange();
}

bool PredictionLevelSystem::isReshuffleWinPath(const BoardUtils& board, int shuffleNo, const CurrentAttempt& current)
{
    const LevelVO& level = board.levelVO();
    std::string reason = "No conditions";
    // A negative chance means that no rule applied, and the shuffle then gets a way to win.
    double chance = -1;
    // This rule also holds in live events, although `checkRigMode` excludes them: the difference is intended.
    if (areAllChestsOpen(level.number) && current.mode != CurrentAttempt::EGL_MODE) {
        const RigLevelProbabilityVO* row = RigTables::findPassedLevelRigChances(level.number);
        reason = row ? "For Passed Level" : "No information";
        // Unlike in `checkRigMode`, no other row stands in for a missing one, so such a level gets
        // a way to win.
        if (row)
            chance = shuffleDeadEndChance(row->reshuffleRigChance, shuffleNo);
    } else if (const RigSegmentVO* segment = RigTables::getSegment(level, current.mode, current.task); !segment)
        reason = reportLine("No Segment for level ", level.number);
    else if (board.grid().countTiles() <= RigTables::RESHUFFLE_ALWAYS_WIN_PATH_LESS_THAN_X_TILES)
        reason = reportLine("Tiles less then ", *RigTables::RESHUFFLE_ALWAYS_WIN_PATH_LESS_THAN_X_TILES);
    else {
        // The number of the current attempt: after 2 losses it is 3. The first band whose range
        // contains it is used.
        const int attempt = current.earlierAttempts.fails + 1;
        const auto band = std::ranges::find_if(segment->reshuffleAttempts, [attempt](const RigReshuffleAttemptVO& one) {
            return MathUtil::inFullRangeArray(attempt, one.range);
        });
        if (band != segment->reshuffleAttempts.end()) {
            reason = "Difficulty: " + segment->name;
            chance = shuffleDeadEndChance(band->rigChance, shuffleNo);
        }
    }
    // For a chance of 0 or less no coin is flipped. Otherwise the coin decides for the dead end,
    // so a chance of 0.3 leaves a way to win in about 7 of 10 shuffles.
    const bool leadsToWin = chance <= 0 || !MathUtil::flipCoin(chance);
    shuffleInfo =
        joinReportLines(reason, reportLine("Reshuffle No: ", shuffleNo), reportLine("No win path chance: ", chance),
                        reportLine("Make Win Path: ", leadsToWin));
    return leadsToWin;
}

/// The range for `PredictPairSystem`: two numbers tell how many tiles may be left at a dead end, a single number asks
/// for a way to win.
std::vector<int> PredictionLevelSystem::getAttemptRangeByRig(std::vector<int> range, bool leadsToWin)
{
    // An empty range is treated as a single 0, so that the accesses below find an element.
    if (range.empty())
        range = {0};
    // For a win, the upper number of a pair is kept: 3 and 8 become 8.
    if (leadsToWin)
        return {range.size() == 2 ? range[1] : range[0]};
    // For a dead end, a single 8 becomes 0 and 8, because one number alone would be taken as a
    // request for a win. A pair is passed on unchanged.
    return range.size() == 1 ? std::vector{0, range[0]} : range;
}
