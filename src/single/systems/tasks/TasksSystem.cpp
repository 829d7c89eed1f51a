/*
 * Turns an attempt's tasks into controls that mark tiles on the grid, kept by task type. `init`
 * has to come first, since the later calls reach only the controls it has made.
 */
#include "systems/tasks/TasksSystem.h"

#include "systems/tasks/CollectGemsTask.h"
#include "systems/tasks/CollectGoldTask.h"
#include "systems/tasks/CollectTilesTask.h"

void TasksSystem::init(const AttemptTasks& tasks)
{
    // Controls from an earlier call hold that attempt's tasks. Types without a control get no
    // entry, so lookups by type find only working controls.
    _taskControls.clear();
    for (const auto& [type, task] : tasks)
        if (auto control = createTaskByType(task))
            _taskControls[type] = std::move(control);
}

std::unique_ptr<TaskControl> TasksSystem::createTaskByType(const std::shared_ptr<TaskVO>& task) const
{
    if (task->type == TaskVO::COLLECT_GOLDEN_TASK)
        return std::make_unique<CollectGoldTask>(task, _level, _grid);
    if (task->type == TaskVO::COLLECT_GEMS_TASK)
        return std::make_unique<CollectGemsTask>(task, _level, _grid);
    if (task->type == TaskVO::COLLECT_TILES_TASK)
        return std::make_unique<CollectTilesTask>(task, _level, _grid);
    return nullptr;
}

void TasksSystem::finishInit(const std::string& type)
{
    // A type without a control is passed over.
    const auto control = _taskControls.find(type);
    if (control != _taskControls.end())
        control->second->finishInit();
}

void TasksSystem::restoreTasks(bool hasDealEnded)
{
    for (const auto& [type, control] : _taskControls)
        control->restoreTasks(hasDealEnded);
}
