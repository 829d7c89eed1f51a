#pragma once

#include "display/Container.h"

#include <array>
#include <string>

/// The level screen as the board sees it. A board lies on a screen of its own in samples and tests.
class IGameScreen {
public:
    virtual ~IGameScreen() = default;

    /// Holds the board and what is seen behind it, and no buttons: a touch anywhere on it may mean a tile.
    virtual Container& playground() = 0;

    /// The board has become larger or smaller; or tiles have come back, and it must be fitted anew in any case.
    virtual void scaleBoard(bool /*isUndo*/) {}

    /// Tells the player that a booster sets to work: a word, and its clip.
    virtual void helperActivateSound(const std::string& /*helper*/) {}
    /// A booster's button beckons until all such hints are hidden. False when the player can't use it now.
    virtual bool showHelperHint(const std::string& /*helper*/) { return false; }
    virtual void hideHelperHint() {}
    /// How much of the lamp's time is over, in percent; 0 when none is on.
    virtual int lampProgressNo() const { return 0; }

    /// What counts for the level's task flies to the origin of this, above the bars. None without a counter.
    virtual Container* taskCounter() const { return nullptr; }
    /// On the stage: where the undo button shows the two tiles that it would bring back.
    virtual std::array<Rect, 2> undoTilesPlaces() const { return {}; }
};
