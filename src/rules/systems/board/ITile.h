#pragma once

#include "base/Owner.h"
#include "model/vos/TilePlace.h"
#include "systems/board/TileSymbols.h"

#include <functional>
#include <string>
#include <utility>

/// A tile as the rules know it. What shows it on the screen derives from it; a deal changes tiles many times before the
/// player sees them, so nothing is drawn here.
class ITile {
public:
    enum class Task { NONE, GOLD, GEM };                    // a level's task marks some tiles
    static constexpr const char *HELPER = "h", *TIME = "t"; // symbols of tiles that are taken by a single tap
    static constexpr const char *INCIDENTAL_BOMB = "incidentalBomb", *INCIDENTAL_HINT = "incidentalHint";

    explicit ITile(const TilePlace& place) : place(place) {}
    virtual ~ITile() = default;

    TilePlace place; // changes only while the tile is in no grid

    bool hasPair = false; // the level's designer chose its partner
    double usefulValue = 0;

    const std::string& symbol() const { return _symbol; }
    Task task() const { return _task; }
    bool isGolden() const { return _task == Task::GOLD; }
    bool hasGem() const { return _task == Task::GEM; }
    bool isHelper() const { return _symbol == HELPER; }
    /// The booster that it is, by one of the names above.
    const std::string& helper() const { return _helper; }
    bool extraTime() const { return _symbol == TIME; }
    /// A tap on it is enough, it needs no partner.
    bool goesAlone() const { return isHelper() || extraTime(); }
    /// Golden tiles match each other only, and so do blank ones.
    bool matches(const ITile& other) const
    {
        return isGolden() == other.isGolden() && TileSymbols::checkPair(_symbol, other._symbol);
    }

    /// A golden tile has none, whatever it is given.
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
        setSymbol(HELPER);
    }
    /// Makes it a time tile. One that comes back after an undo is not played again.
    virtual void setExtraTime(bool /*isPlayed*/ = true)
    {
        setTask(Task::NONE);
        setSymbol(TIME);
    }
    /// A golden tile that was matched shows its diamond, and calls when that is done.
    virtual void showDiamond(const Owner& /*owner*/, std::function<void()> then) { then(); }

    /// As before the deal.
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
