#include "model/GameModel.h"

#include "events/SoundEvent.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "systems/difficulty/PredictionLevelSystem.h"
#include "systems/tasks/TasksSystem.h"
#include "utils/MathUtil.h"

void GameModel::setState(State state)
{
    _state = state;
    _dispatcher.send(SoundEvent::UPDATE_SCREEN);
}

int GameModel::setTasksForLevel(int levelNo, int openedChests)
{
    constexpr int ALL = static_cast<int>(TasksSystem::ORDER_BY_CHESTS.size());
    tasks.clear();
    if (levelNo == -1)
        return -1;
    if (openedChests == -1)
        openedChests = ItemsModel::current().collectedAmountForLevel(levelNo);
    _stage = openedChests < ALL ? openedChests : MathUtil::randomInt(0, ALL - 1);
    if (const LevelVO* level = LevelsModel::current().getLevel(levelNo)) {
        const auto task = level->tasks.find(TasksSystem::ORDER_BY_CHESTS[static_cast<size_t>(_stage)]);
        if (task != level->tasks.end()) {
            tasks[task->first] = std::make_shared<TaskVO>(task->second);
            tasks[task->first]->achieved = 0;
        }
    }
    return _stage;
}

const LevelVO::Symbols& GameModel::getDuplicate(const LevelVO& level) const
{
    const bool isEasy = PredictionLevelSystem::isEasy();
    if (level.mode == LevelVO::POI || _stage == 2)
        return isEasy ? level.easyTilesDuplicate : level.tilesDuplicate;
    if (_stage == 0)
        return isEasy ? level.easyGoldDuplicate : level.goldDuplicate;
    return isEasy ? level.easySuitsDuplicate : level.suitsDuplicate;
}
