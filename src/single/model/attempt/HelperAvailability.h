#pragma once

#include "base/Current.h"

#include <set>
#include <string>

/// Tells whether a booster can be used on the board in play, and if not, why. The booster bar, the clock's button, the
/// tutorials and `HelpersModel`, which sells boosters, all ask here. The board's `HelpersSystem` owns it and tells it
/// which boosters are in use.
class HelperAvailability : public Current<HelperAvailability> {
public:
    enum class State {
        UNLIMITED, // the lamp of a subscriber, which is always on
        IN_USE,
        NO_ACTIVE_BOARD, // there is no board, or nothing is left to do on it
        LOCKED,          // the player doesn't have the booster yet
        BLOCKED_BY_BOMB, // the player has to throw a bomb before using another booster of the bar
        NOT_NEEDED,      // the booster would change nothing on the board
        AVAILABLE
    };

    HelperAvailability();

    /// What the button of this booster in the booster bar has to show.
    static State state(const std::string& helper);
    /// The booster would change something on the board. `LOCKED` and `BLOCKED_BY_BOMB` don't count here: tutorials and
    /// offers also give boosters that are still locked, and the player can get more time with a bomb in hand.
    static bool isUseful(const std::string& helper) { return stateOnBoard(helper) == State::AVAILABLE; }

    /// The lamp and the magnifying glass are in use as long as they show something, the bomb until it is thrown.
    bool isInUse(const std::string& helper) const { return _helpersInUse.contains(helper); }
    void setInUse(const std::string& helper, bool isInUse);

private:
    std::set<std::string> _helpersInUse;
    const bool _areFreeTilesMarked; // free tiles are marked anyway, so the lamp booster would be useless

    static State stateOnBoard(const std::string& helper);
    bool isNeeded(const std::string& helper) const;
};
