/*
 * Passes the board's tiles to the controls of the attempt's tasks and turns their answers into
 * progress and events. `init` creates the controls, and `finishInit` then lets one of them mark
 * its tiles. Removed tiles go through `checkTasks`, whose result is the input of
 * `showTasksAnimation`. Golden tiles wait in `_goldenTiles` between these two calls, so that each
 * animation can take its own tile.
 */
#include "systems/tasks/TasksSystem.h"

#include "events/BoardEvent.h"
#include "events/GameEvent.h"
#include "events/ScoreEvent.h"
#include "systems/tasks/CollectGemsTask.h"
#include "systems/tasks/CollectGoldTask.h"
#include "systems/tasks/CollectTilesTask.h"
#include "tween/Tween.h"

void TasksSystem::init(const AttemptTasks& tasks, bool isEasy)
{
    _taskControls.clear();
    for (const auto& [type, task] : tasks)
        if (auto control = createTaskByType(task, isEasy))
            _taskControls[type] = std::move(control);
}

std::unique_ptr<TaskControl> TasksSystem::createTaskByType(const std::shared_ptr<TaskVO>& task, bool isEasy) const
{
    if (task->type == TaskVO::COLLECT_GOLDEN_TASK)
        return std::make_unique<CollectGoldTask>(task, _level, _grid);
    if (task->type == TaskVO::COLLECT_GEMS_TASK)
        return std::make_unique<CollectGemsTask>(task, _level, _grid, isEasy);
    if (task->type == TaskVO::COLLECT_TILES_TASK)
        return std::make_unique<CollectTilesTask>(task, _level, _grid);
    // `init` skips a task without a control, so it doesn't keep `isAllTasksDone` from being true.
    return nullptr;
}

void TasksSystem::finishInit(const std::string& type)
{
    const auto control = _taskControls.find(type);
    if (control != _taskControls.end())
        control->second->finishInit();
}

void TasksSystem::restoreTasks(bool hasDealEnded)
{
    for (const auto& [type, control] : _taskControls)
        control->restoreTasks(hasDealEnded);
}

std::vector<std::string> TasksSystem::checkTasks(const Tiles& tiles, bool areMatched)
{
    std::vector<std::string> counted;
    for (const auto& [type, control] : _taskControls) {
        // Each control reacts to just one of the two calls, so a removed tile isn't counted twice
        // for the same task.
        if (control->countsTilesWhenMatched() != areMatched)
            continue;
        for (ITile* tile : tiles) {
            if (!control->countsTile(*tile))
                continue;
            control->addProgress(1);
            counted.push_back(type);
            if (tile->isGolden()) {
                _goldenTiles.push_back(tile);
                _dispatcher.send(GameEvent::GOLD_FOUND_ANIMATION);
            }
        }
    }
    // Progress has been added by now; only the two events below are held back.
    if (_isClearingLeftovers)
        return counted;
    if (!counted.empty())
        _dispatcher.send(GameEvent::TASKS_UPDATED);
    if (isAllTasksDone())
        _dispatcher.send(GameEvent::ALL_TASK_DONE);
    return counted;
}

void TasksSystem::undo(const Tiles& tiles)
{
    for (const auto& [type, control] : _taskControls) {
        const auto isOf = [&control = *control](const ITile* tile) { return control.countsTile(*tile); };
        // All tasks are reduced here, whether they count at the match or after the animation: two
        // restored tiles with gems lower the gem task by 2.
        control->addProgress(-static_cast<int>(std::ranges::count_if(tiles, isOf)));
        _dispatcher.send(ScoreEvent::TASKS_UNDO, {.taskType = type});
    }
}

bool TasksSystem::isTaskComplete(const std::string& type) const
{
    const auto control = _taskControls.find(type);
    return control != _taskControls.end() && control->second->isComplete();
}

bool TasksSystem::isAllTasksDone() const
{
    return std::ranges::all_of(_taskControls, [](const auto& entry) { return entry.second->isComplete(); });
}

void TasksSystem::showTasksAnimation(const std::vector<std::string>& types, bool isFinish, const OnShown& onShown)
{
    // A type is listed once per counted tile, so two golden tiles lead to two rounds, and each
    // takes the next tile from the front of the queue.
    for (const std::string& type : types) {
        const auto control = _taskControls.find(type);
        if (control == _taskControls.end() || (isFinish && type != TaskVO::COLLECT_TILES_TASK))
            continue;
        ITile* golden = nullptr;
        if (type == TaskVO::COLLECT_GOLDEN_TASK && !_goldenTiles.empty()) {
            golden = _goldenTiles.front();
            _goldenTiles.erase(_goldenTiles.begin());
        }
        // May run long after this method has returned, so `onShown` is copied. The control is only
        // referenced, so it has to exist until the animation ends.
        const auto finish = [this, &control = *control->second, golden, onShown] {
            onShown(control, golden);
            --_runningAnimationCount;
            later(0.7, &TasksSystem::sendBoardStableEvent);
            if (golden)
                _dispatcher.send(GameEvent::GOLD_FOUND_ANIMATION);
        };
        // Has to come before the start, because without a golden tile `finish` runs at once and
        // lowers the count again.
        ++_runningAnimationCount;
        if (golden)
            golden->playDiamondAnimation(*this, finish);
        else
            finish();
    }
}

void TasksSystem::sendBoardStableEvent()
{
    _dispatcher.send(BoardEvent::BOARD_STABLE);
}
