/*
 * Turns the state of the board, the clock and the tasks into one decision: play on, clear the
 * leftover tiles, start the flowers or finish the game. A normal level can pass through here
 * several times: the first call with the tasks done clears the board, and a later one, on the
 * empty board, starts the flowers or ends the game. Two flags carry this progress between the
 * calls.
 */
#include "view/game/systems/EndingSystem.h"

#include "events/GameEvent.h"
#include "model/EndGameLoopModel.h"
#include "model/GameModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "view/game/Board.h"

#include <algorithm>
#include <sstream>

bool EndingSystem::checkGameEnding()
{
    GameModel& game = GameModel::current();
    if (!game.isPOI())
        return endLevelIfFinished();
    if (!_board.allTiles().empty() && game.timeLeft() > 0)
        return false;
    game.performGameEnding();
    return true;
}

bool EndingSystem::endLevelIfFinished()
{
    GameModel& game = GameModel::current();
    const bool isEmpty = _board.allTiles().empty(); // removed tiles may still be flying
    const bool isAimReached = game.checkTaskDone(false);
    // Has to come before the test of `isAimReached`, which would otherwise return first and keep a
    // won game from ending.
    if (_isEndingInitiated && isEmpty) {
        if (!shouldStartFlowersTime())
            game.performGameEnding();
        else {
            _wasFlowersTimeStarted = true;
            _board.dispatcher().send(GameEvent::START_FLOWERS_TIME);
        }
        return true;
    }
    if (!isEmpty && game.timeLeft() == 0 && !isAimReached) {
        game.performGameEnding();
        return true;
    }
    if (isAimReached) {
        // `exchange` returns the old value, so repeated calls do not clear the board again.
        if (!std::exchange(_isEndingInitiated, true)) {
            _board.destroyLeftoverTiles();
            _board.dispatcher().send(GameEvent::END_GAME_INITIATED);
        }
        return true;
    }
    if (!isEmpty || _board.hasRemovedTiles())
        return false;
    game.performGameEnding(); // the player has lost: no tiles are left, but the tasks are not done
    return true;
}

bool EndingSystem::shouldStartFlowersTime() const
{
    if (_wasFlowersTimeStarted || !GameModel::current().checkTaskDone())
        return false;
    if (EndGameLoopModel::isSetStarted())
        return EndGameLoopModel::current().showFlowerTime();
    // The current level counts too: with a minimum of 10, level 10 qualifies even if the stored
    // maximum is 9.
    return std::max(UserModel::current().maxCompletedLevel(), _board.boardUtils().levelVO().number) >=
           Context::config()["MIN_FLOWER_TIME_LEVEL"].integer();
}

std::string EndingSystem::traceInfo() const
{
    std::ostringstream text;
    text << std::boolalpha << "-ending system\nending initiated: " << _isEndingInitiated
         << "\nhad flowers: " << _wasFlowersTimeStarted << "\n";
    return text.str();
}
