#include "model/attempt/TimeSystem.h"

#include "managers/SoundsManager.h"
#include "model/GameModel.h"
#include "services/Context.h"
#include "services/DataReaders.h"
#include "services/StatsController.h"
#include "tween/Tween.h"
#include "utils/MathUtil.h"

#include <algorithm>
#include <sstream>

static const DataReaders::TuningReader tuningReader{TimeSystem::readTuning};

namespace {

using Tiles = TileGrid::Tiles;

/// An undo takes back the seconds that time tiles gave, but only this many if the player would then have no time left.
constexpr int MIN_SECONDS_TAKEN_BY_UNDO = 5;

double roundToThousandths(double value)
{
    return MathUtil::roundNumber(value, 3);
}

} // namespace

TimeSystem::TimeSystem(BoardUtils& board, EventSender& dispatcher) : _board(board), _dispatcher(dispatcher)
{
    listen(_dispatcher, GameEvent::ADDED_EXTRA_TIME, &TimeSystem::onAddedTime);
}

void TimeSystem::finishInit()
{
    const GameModel& game = GameModel::current();
    _startingSeconds = game.levelTotalTime();
    _startingPairs = game.levelTotalTiles() / 2;
    _secondsInTimeTiles = 0;
}

/// Called when the player gets seconds, usually from a time tile. Negative ones belong to an undo and are ignored.
void TimeSystem::onAddedTime(const GameEvent::AddedTime& event)
{
    _secondsInTimeTiles = std::max(0, _secondsInTimeTiles - std::max(0, event.seconds));
}

/// The remaining pairs as a part of all pairs, from 0 to 1.
double TimeSystem::pairsLeftRatio() const
{
    return _startingPairs == 0 ? 0 : roundToThousandths(GameModel::current().tilesLeft() / 2.0 / _startingPairs);
}

/// The remaining time as a part of the time limit, from 0 to 1.
double TimeSystem::timeLeftRatio() const
{
    const double seconds = GameModel::current().timeLeft() + _secondsInTimeTiles;
    return _startingSeconds == 0 ? 0 : roundToThousandths(seconds / _startingSeconds);
}

/// How many seconds the player is too slow to finish in time at a constant pace; negative if the player is faster.
int TimeSystem::secondsBehindSchedule() const
{
    return -static_cast<int>(roundToThousandths(timeLeftRatio() - pairsLeftRatio()) * _startingSeconds);
}

bool TimeSystem::makeMatch()
{
    const GameModel& game = GameModel::current();
    const int behind = secondsBehindSchedule();
    _timeTileChance.reset();
    if (game.isInfinityTime() || behind <= 0 || _awardedTimeTilePairs >= TUNING->maxTimeTilePairs ||
        game.tilesLeft() <= TUNING->noTimeTilesInLastTiles ||
        static_cast<int>(100 - pairsLeftRatio() * 100) <= TUNING->noTimeTilesInFirstPercent)
        return false;
    const auto& chances = game.isPOI() ? TUNING->poiChances : TUNING->chances;
    const auto chance = std::ranges::find_if(
        chances, [behind](const TimeTileChanceVO& one) { return MathUtil::inRangeArray(behind, one.timeRange); });
    if (chance == chances.end())
        return false;
    _timeTileChance = chance->awardChance;
    if (!MathUtil::flipCoin(*_timeTileChance / 100.0))
        return false;
    awardTimeTiles(behind - TUNING->toleratedSecondsBehind);
    return true;
}

void TimeSystem::awardTimeTiles(int seconds)
{
    const double wanted = TUNING->secondsPerTimeTilePair == 0
                              ? 1
                              : MathUtil::round(static_cast<double>(seconds) / TUNING->secondsPerTimeTilePair);
    const int pairs = std::min(static_cast<int>(MathUtil::clampNumber(wanted, 1, 2)),
                               TUNING->maxTimeTilePairs - _awardedTimeTilePairs);
    for (const Tiles& tiles : chooseTimeTilePairs(pairs)) {
        convertToTimeTiles(tiles, true);
        StatsController& reports = StatsController::current();
        reports.setStatsData("levelNo", _board.levelVO().number);
        reports.helperStat({.helper = "extraTime",
                            .amount = static_cast<int>(tiles.size()) / 2,
                            .includesDealInfo = true,
                            .isTimeTileMatched = false});
    }
}

/// Chooses groups of matching tiles with at least one free tile. One pair is a group of two. Two pairs are a group of
/// four or, if there is none, two groups of two. Groups with more free tiles are preferred.
std::vector<Tiles> TimeSystem::chooseTimeTilePairs(int pairs) const
{
    const auto freeTiles = [this](const Tiles& tiles) { return _board.getSelectableTilesFor(tiles).size(); };
    std::vector<Tiles> twos, fours;
    for (Tiles& group :
         BoardUtils::getAllMatchedFor(_board.grid().getAllTilesByArray(),
                                      BoardUtils::GOLD | BoardUtils::GEMS | BoardUtils::TIME | BoardUtils::HELPERS))
        if (group.size() == 2 || group.size() == 4)
            (group.size() == 2 ? twos : fours).push_back(std::move(group));
    const bool takesFour = pairs == 2 && !fours.empty();
    std::vector<Tiles>& groups = takesFour ? fours : twos;
    std::ranges::stable_sort(groups, std::ranges::greater(), freeTiles);
    groups.resize(std::min(groups.size(), static_cast<size_t>(takesFour ? 1 : pairs)));
    std::erase_if(groups, [&](const Tiles& tiles) { return freeTiles(tiles) == 0; });
    return groups;
}

void TimeSystem::convertToTimeTiles(const Tiles& tiles, bool isPlayed)
{
    for (const double delay : {0.0, 0.4})
        later(delay, [] { SoundsManager::current().playSound("second"); });
    for (ITile* tile : tiles)
        tile->convertToTimeTile(isPlayed);
    _secondsInTimeTiles += secondsPerTimeTile() * static_cast<int>(tiles.size());
    _awardedTimeTilePairs += static_cast<int>(tiles.size()) / 2;
}

void TimeSystem::undo(const Tiles& tiles)
{
    if (tiles.empty() || !tiles.front()->extraTime())
        return;
    convertToTimeTiles(tiles, false);
    const bool canTakeAll =
        GameModel::current().timeLeft() - TUNING->secondsPerTimeTilePair > MIN_SECONDS_TAKEN_BY_UNDO;
    _dispatcher.send(GameEvent::CHECK_EXTRA_TIME,
                     {.seconds = -(canTakeAll ? TUNING->secondsPerTimeTilePair : MIN_SECONDS_TAKEN_BY_UNDO)});
}

std::string TimeSystem::traceInfo() const
{
    if (!Context::config()["SHOW_TESTING_MODE_TEXT"])
        return "";
    const auto percent = [](double part) { return MathUtil::roundNumber(part * 100, 1); };
    std::ostringstream text;
    text << "-time system\nPercent Done: " << static_cast<int>(100 - pairsLeftRatio() * 100)
         << "%\nCurrent time: " << percent(timeLeftRatio()) << "%\nMatches left: " << percent(pairsLeftRatio())
         << "%\nPlayer Progress : " << percent(timeLeftRatio() - pairsLeftRatio())
         << "%\nPlayer Progress Time : " << -secondsBehindSchedule() << "\nRewarded No: " << _awardedTimeTilePairs
         << "\n";
    if (_timeTileChance)
        text << "Award Chance:" << *_timeTileChance << "%\n";
    return text.str();
}
