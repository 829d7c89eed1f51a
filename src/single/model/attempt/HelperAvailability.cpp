/*
 * Works out a booster's state as a chain of checks in which the first match wins. `stateOnBoard`
 * looks only at the board and the boosters in use; `state` adds the lock and the bomb on top,
 * while `isUseful` does without them. The static methods must check that an instance exists before
 * they read it.
 */
#include "model/attempt/HelperAvailability.h"

#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"
#include "services/GameSettings.h"
#include "systems/board/BoardUtils.h"

namespace {

/// The player has the booster. Some boosters are given with their tutorial or in the level after that.
bool isUnlocked(const std::string& name)
{
    const HelperVO* helper = HelpersModel::current().getHelper(name);
    // Below its minimum level, a booster counts as unlocked only if no tutorial is going to give
    // it.
    return helper && !GameSettings::FIRST_RUN && HelpersModel::current().isUnlocked(name) &&
           (UserModel::current().maxCompletedLevel() >= helper->minLevel ||
            !TutorialsModel::willTutorialGiveHelper(name));
}

} // namespace

HelperAvailability::HelperAvailability() : _areFreeTilesMarked(GameModel::current().clickableTilesReveal()) {}

HelperAvailability::State HelperAvailability::stateOnBoard(const std::string& helper)
{
    // This comes first, so the unlimited lamp is reported even without a board.
    if (helper == HelpersModel::LAMP && GameModel::current().hasUnlimitedLamp())
        return State::UNLIMITED;
    if (exists() && current().isInUse(helper))
        return State::IN_USE;
    if (!exists() || BoardUtils::current().isFinished())
        return State::NO_ACTIVE_BOARD;
    return current().isNeeded(helper) ? State::AVAILABLE : State::NOT_NEEDED;
}

HelperAvailability::State HelperAvailability::state(const std::string& helper)
{
    const State state = stateOnBoard(helper);
    // The two states that go on both imply that an instance exists, which the last line relies on.
    if (state != State::AVAILABLE && state != State::NOT_NEEDED)
        return state;
    if (!isUnlocked(helper))
        return State::LOCKED;
    // A bomb in hand hides `NOT_NEEDED` too. The bomb itself has already returned `IN_USE`.
    return current().isInUse(HelpersModel::BOMB) ? State::BLOCKED_BY_BOMB : state;
}

void HelperAvailability::setInUse(const std::string& helper, bool isInUse)
{
    if (isInUse)
        _helpersInUse.insert(helper);
    else
        _helpersInUse.erase(helper);
}

bool HelperAvailability::isNeeded(const std::string& helper) const
{
    const BoardUtils& board = BoardUtils::current();
    if (helper == HelpersModel::LAMP)
        return !_areFreeTilesMarked && !board.areAllTilesAvailable();
    if (helper == HelpersModel::BOMB)
        return board.hasTileRemovableByBomb();
    // Boosters other than these three are needed as long as the board is unfinished.
    return helper != HelpersModel::UNDO || board.hasUndoTiles();
}
