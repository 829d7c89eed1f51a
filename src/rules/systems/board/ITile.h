#pragma once

#include "base/Owner.h"
#include "model/vos/TilePlace.h"
#include "systems/board/TileSymbols.h"

#include <functional>
#include <string>
#include <utility>

/// A tile with its position, symbol and task, but without a view, since a deal changes tiles many times before the
/// player sees them. `Tile` derives from this class and shows it.
class ITile {
public:
    enum class Task { NONE, GOLD, GEM }; // whether the tile counts for one of the level's tasks
    static constexpr const char *HELPER_SYMBOL = "h",
                                *TIME_SYMBOL = "t"; // symbols of tiles that are taken by a single tap
    static constexpr const char *INCIDENTAL_BOMB = "incidentalBomb", *INCIDENTAL_HINT = "incidentalHint";

    explicit ITile(const TilePlace& place) : place(place) {}
    virtual ~ITile() = default;

    TilePlace place; // only changed while the tile is in no `TileGrid`

    bool hasPair = false;   // the level's designer fixed the tile's symbol
    double usefulValue = 0; // how much removing the tile helps; see `PredictPairSystem::getBestMatchesFor`

    const std::string& symbol() const { return _symbol; }
    Task task() const { return _task; }
    bool isGolden() const { return _task == Task::GOLD; }
    bool hasGem() const { return _task == Task::GEM; }
    bool isHelper() const { return _symbol == HELPER_SYMBOL; }
    /// `INCIDENTAL_BOMB` or `INCIDENTAL_HINT` if the tile is a booster, otherwise "".
    const std::string& helper() const { return _helper; }
    bool extraTime() const { return _symbol == TIME_SYMBOL; }
    /// The player removes the tile by a single tap, without a second tile.
    bool isSingleTapTile() const { return isHelper() || extraTime(); }
    /// Golden tiles only match each other, and so do tiles without a symbol.
    bool matches(const ITile& other) const
    {
        return isGolden() == other.isGolden() && TileSymbols::checkPair(_symbol, other._symbol);
    }

    /// Does nothing for a golden tile, which never has a symbol.
    void setSymbol(std::string symbol)
    {
        if (!isGolden())
            _symbol = std::move(symbol);
    }
    void setTask(Task task)
    {
        _task = task;
        if (isGolden())
            _symbol.clear();
    }
    void setHelper(std::string kind)
    {
        _helper = std::move(kind);
        setSymbol(HELPER_SYMBOL);
    }
    /// Makes this a time tile. `isPlayed` is false after an undo, so that the animation does not play again.
    virtual void convertToTimeTile(bool /*isPlayed*/ = true)
    {
        setTask(Task::NONE);
        setSymbol(TIME_SYMBOL);
    }
    /// Plays the animation of a matched golden tile's diamond, then calls `then`.
    virtual void playDiamondAnimation(const Owner& /*owner*/, std::function<void()> then) { then(); }

    /// Clears everything that a deal has set.
    void reset()
    {
        hasPair = false;
        _helper.clear();
        setTask(Task::NONE);
        setSymbol("");
    }

private:
    std::string _symbol, _helper;
    Task _task = Task::NONE;
};
