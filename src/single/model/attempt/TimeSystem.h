#pragma once

#include "base/Owner.h"
#include "base/Static.h"
#include "events/GameEvent.h"
#include "systems/board/BoardUtils.h"
#include "utils/Fields.h"

/// The chance of getting time tiles, for players who are too slow by a number of seconds in `timeRange`.
struct TimeTileChanceVO {
    std::vector<double> timeRange; // the end is not included
    int awardChance = 0;           // in percent

    static void fields(auto&& field)
    {
        field("timeRange", &TimeTileChanceVO::timeRange);
        field("awardChance", &TimeTileChanceVO::awardChance);
    }
};

/// Game data about time tiles: when they appear, and how many seconds they give.
struct TimeTileTuning {
    int noTimeTilesInFirstPercent = 0; // no time tiles until this percentage of all pairs was removed
    int noTimeTilesInLastTiles = 0;    // no time tiles if only this many tiles are left
    int toleratedSecondsBehind = 0;    // the player may remain too slow by this many seconds
    int secondsPerTimeTilePair = 0;
    int maxTimeTilePairs = 0; // on each board
    std::vector<TimeTileChanceVO> chances;
    std::vector<TimeTileChanceVO> poiChances;

    static void fields(auto&& field)
    {
        field("NO_TIME_TILES_IN_FIRST_PERCENT_MATCH", &TimeTileTuning::noTimeTilesInFirstPercent);
        field("NO_TIME_TILES_IN_LAST_TILES", &TimeTileTuning::noTimeTilesInLastTiles);
        field("GET_PLAYER_THIS_MANY_SECONDS_BEHIND", &TimeTileTuning::toleratedSecondsBehind);
        field("TIME_TILE_MATCH_REWARD", &TimeTileTuning::secondsPerTimeTilePair);
        field("MAX_TIME_MATCHES_PER_ATTEMPT", &TimeTileTuning::maxTimeTilePairs);
        field("TIME_TILE_CHANCES", &TimeTileTuning::chances);
        field("POI_TIME_TILE_CHANCES", &TimeTileTuning::poiChances);
    }
};

/// Helps players who are too slow for the time limit: some tiles turn into time tiles, which the player removes by a
/// single tap to get seconds.
class TimeSystem : public Owner {
public:
    inline static Static<TimeTileTuning> TUNING;
    static void readTuning(const Value& data) { TUNING = fromValue<TimeTileTuning>(data); }

    TimeSystem(BoardUtils& board, EventSender& dispatcher);

    /// Called when the board begins to take taps.
    void finishInit();
    /// Called when tiles were removed. Turns free tiles into time tiles if the player is too slow. Returns true if
    /// time tiles were due, even if no tile could be changed.
    bool makeMatch();
    /// Called when an undo has restored tiles. If they are time tiles, the player loses their seconds again.
    void undo(const TileGrid::Tiles& tiles);

    /// A text for developers; empty unless the configuration contains `SHOW_TESTING_MODE_TEXT`.
    std::string traceInfo() const;

    static int secondsPerTimeTile() { return TUNING->secondsPerTimeTilePair / 2; }

private:
    BoardUtils& _board;
    EventSender& _dispatcher;
    int _startingSeconds = 0;
    int _startingPairs = 0;
    int _secondsInTimeTiles = 0; // of the time tiles that are still on the board
    int _awardedTimeTilePairs = 0;
    std::optional<int> _timeTileChance; // in percent, after the last match; none if the player was fast enough

    int secondsBehindSchedule() const;
    double timeLeftRatio() const;
    double pairsLeftRatio() const;
    void awardTimeTiles(int seconds);
    std::vector<TileGrid::Tiles> chooseTimeTilePairs(int pairs) const;
    void convertToTimeTiles(const TileGrid::Tiles& tiles, bool isPlayed);
    void onAddedTime(const GameEvent::AddedTime& event);
};
