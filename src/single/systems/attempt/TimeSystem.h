#pragma once

#include "base/Owner.h"
#include "base/Static.h"
#include "events/GameEvent.h"
#include "systems/board/BoardUtils.h"
#include "utils/Fields.h"

/// From this to that many seconds behind the clock, so likely does the player get time tiles.
struct TimeTileChanceVO {
    std::vector<double> timeRange; // the end is not included
    int awardChance = 0;           // percent

    static void fields(auto&& field)
    {
        field("timeRange", &TimeTileChanceVO::timeRange);
        field("awardChance", &TimeTileChanceVO::awardChance);
    }
};

/// When time tiles come, and what they bring.
struct TimeTileTuning {
    int noneInFirstPercent = 0; // of the pairs
    int noneInLastTiles = 0;
    int secondsBehind = 0; // that the player is not helped with
    int reward = 0;        // seconds of a pair
    int maxPairs = 0;      // of each board
    std::vector<TimeTileChanceVO> chances;
    std::vector<TimeTileChanceVO> poiChances;

    static void fields(auto&& field)
    {
        field("NO_TIME_TILES_IN_FIRST_PERCENT_MATCH", &TimeTileTuning::noneInFirstPercent);
        field("NO_TIME_TILES_IN_LAST_TILES", &TimeTileTuning::noneInLastTiles);
        field("GET_PLAYER_THIS_MANY_SECONDS_BEHIND", &TimeTileTuning::secondsBehind);
        field("TIME_TILE_MATCH_REWARD", &TimeTileTuning::reward);
        field("MAX_TIME_MATCHES_PER_ATTEMPT", &TimeTileTuning::maxPairs);
        field("TIME_TILE_CHANCES", &TimeTileTuning::chances);
        field("POI_TIME_TILE_CHANCES", &TimeTileTuning::poiChances);
    }
};

/// Helps a player who falls behind the clock: some tiles of the board turn into clocks, which go by a single tap and
/// give seconds.
class TimeSystem : public Owner {
public:
    inline static Static<TimeTileTuning> TUNING;
    static void readTuning(const Value& data) { TUNING = fromValue<TimeTileTuning>(data); }

    TimeSystem(BoardUtils& board, EventSender& dispatcher);

    /// The board begins to take taps.
    void finishInit();
    /// Something was taken off the board. True when tiles were looked for.
    bool makeMatch();
    /// Tiles came back; clocks among them take their seconds back.
    void undo(const TileGrid::Tiles& tiles);

    /// For developers; empty unless the configuration asks for it.
    std::string traceInfo() const;

    /// What one clock gives.
    static int secondsOfTile() { return TUNING->reward / 2; }

private:
    BoardUtils& _board;
    EventSender& _dispatcher;
    int _startingTime = 0;
    int _startingPairs = 0;
    int _pendingSeconds = 0; // of clocks that still lie on the board
    int _awardedPairs = 0;
    std::optional<int> _awardChance; // in percent, at the last removal; none if the player was not behind enough

    int secondsBehind() const;
    double timeLeft() const;
    double pairsLeft() const;
    void award(int seconds);
    std::vector<TileGrid::Tiles> chooseTiles(int pairs) const;
    void makeTimeTiles(const TileGrid::Tiles& tiles, bool isPlayed);
    void onAddedTime(const GameEvent::AddedTime& event);
};
