#pragma once

#include "display/Container.h"

#include <array>
#include <string>

/// The part of the game screen that the board uses. Tests and examples put a board on a simpler screen.
class IGameScreen {
public:
    virtual ~IGameScreen() = default;

    /// Contains the board and the background, but no buttons. Every touch on it may belong to a tile.
    virtual Container& playground() = 0;

    /// The size that the tiles need has changed. `isUndo` is true if tiles have come back.
    virtual void scaleBoard(bool /*isUndo*/) {}

    /// Plays the guide's voice and the animation for a booster that is being applied.
    virtual void helperActivateSound(const std::string& /*helper*/) {}
    /// Lets the button of a booster flash until `hideHelperHint` is called. Returns false if the booster can't be used
    /// now.
    virtual bool showHelperHint(const std::string& /*helper*/) { return false; }
    virtual void hideHelperHint() {}
    /// The elapsed part of the lamp booster's time in percent; 0 if no lamp is lit.
    virtual int lampProgressNo() const { return 0; }

    /// Tiles that count for the level's task fly to the origin of this view. Null if the level has no counter.
    virtual Container* taskCounter() const { return nullptr; }
    /// Where the undo button shows the two tiles that it would bring back, on the display stage.
    virtual std::array<Rect, 2> undoButtonTilesBounds() const { return {}; }
};
