/*
 * Shows the progress of the level's first task and delays the stable state of the board until the
 * task's animations are over. An update starts the task system's animation, whose end either
 * refreshes the text or sends a diamond flying to the icon. Landed diamonds are counted here,
 * apart from the model, so that the number changes when a diamond arrives. Both ways end in
 * `scheduleBoardStableEvent`, with several diamonds only after the last has landed.
 */
#include "view/bars/TasksBar.h"

#include "events/BoardEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/SoundsManager.h"
#include "model/GameModel.h"
#include "services/FunnelController.h"
#include "tween/Tween.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "view/game/elements/CometTail.h"
#include "view/game/elements/Tile.h"

namespace {

constexpr Point DIAMOND_CENTER_IN_CLIP{67, 89};
// The last level for which this bar reports funnel steps: statistics about how far new players get.
constexpr int LAST_LEVEL_WITH_REPORTED_DIAMONDS = 3;

} // namespace

TasksBar::TasksBar(EventSender& dispatcher) : LevelBar(dispatcher)
{
    HAS_RUNNING_ANIMATION = false;
    setTouchable(false);
    const auto addPicture = [this](const std::string& texture, const std::string& place) {
        const Ref<Image> picture = addChild(make<Image>(AssetsManager::current().getTexture(texture)));
        LayoutManager::apply(picture.get(), place);
        return picture;
    };
    _boxImage = addPicture("bars/taskBox", "TasksBar.taskBg");
    // Without a task only the empty box is shown, and `_tileFlightTarget` stays null, which
    // `getTaskAsTutorialBubble` tests.
    if (!TasksSystem::exists() || TasksSystem::current().taskControls().empty())
        return;
    _taskType = TasksSystem::current().taskControls().begin()->first;
    const Ref<Image> icon = addPicture("tasks/" + _taskType + "Icon", "TasksBar." + _taskType + "Icon");
    _txtAmount = addChild(DisplayUtil::createTextFieldFromStyle(LayoutManager::askStyle("TasksBar.collectAmountTxt")));
    // Stands at the icon's center and becomes the parent of the flying diamonds, so their
    // coordinates count from there.
    _tileFlightTarget = addChild(make<Container>());
    _tileFlightTarget->setPosition(icon->bounds().center());
    showTaskProgress();
}

void TasksBar::setupListeners()
{
    listen(dispatcher, ScoreEvent::TASKS_UPDATE, &TasksBar::onTasksUpdate);
    listen(dispatcher, ScoreEvent::TASKS_UNDO, &TasksBar::onTasksUndo);
    listen(dispatcher, GameEvent::END_GAME, &TasksBar::onEndGame);
}

/// Null after the board has been removed.
const TaskControl* TasksBar::taskControl() const
{
    if (!TasksSystem::exists())
        return nullptr;
    const auto& controls = TasksSystem::current().taskControls();
    const auto found = controls.find(_taskType);
    return found == controls.end() ? nullptr : found->second.get();
}

void TasksBar::showTaskProgress()
{
    const TaskControl* task = taskControl();
    // After the attempt has ended, the last text stays as it is.
    if (!task || _hasAttemptEnded)
        return;
    // For golden tiles the model may be ahead of the picture, since a diamond counts here only
    // once it has landed.
    const int achieved = _taskType == TaskVO::COLLECT_GOLDEN_TASK ? _landedDiamonds : task->task().achieved;
    // Tiles to collect are shown as the number left, such as "12", other tasks as "3/10".
    _txtAmount->setText(_taskType == TaskVO::COLLECT_TILES_TASK
                            ? std::to_string(task->remainingAmount())
                            : std::to_string(achieved) + "/" + std::to_string(task->task().amount));
}

void TasksBar::onTasksUpdate(const ScoreEvent::Tasks& event)
{
    TasksSystem::current().showTasksAnimation(
        event.taskTypes, event.isFinish, [this](const TaskControl&, ITile* golden) { onTaskAnimationEnd(golden); });
}

void TasksBar::onTasksUndo()
{
    showTaskProgress();
    scheduleBoardStableEvent();
}

void TasksBar::onTaskAnimationEnd(ITile* golden)
{
    // Stays set until `sendBoardStable`, through the flight of the diamonds and the half second
    // after it.
    HAS_RUNNING_ANIMATION = true;
    if (golden)
        return animateDiamondToBar(static_cast<Tile&>(*golden));
    showTaskProgress();
    scheduleBoardStableEvent();
}

/// Sends `BOARD_STABLE` half a second after the last change of the task. Earlier requests for this event are cancelled,
/// since the board is not stable before.
void TasksBar::scheduleBoardStableEvent()
{
    GameModel::current().cancelBoardStableEvent();
    if (TasksSystem::exists())
        TasksSystem::current().cancelBoardStableEvent();
    cancelLater(&TasksBar::sendBoardStable);
    later(0.5, &TasksBar::sendBoardStable);
}

void TasksBar::sendBoardStable()
{
    // Cleared before the event is sent, so that its listeners already find the animation finished.
    HAS_RUNNING_ANIMATION = false;
    dispatcher.send(BoardEvent::BOARD_STABLE);
}

void TasksBar::animateDiamondToBar(ITile& golden)
{
    Tile& tile = static_cast<Tile&>(golden);
    const Ref<Clip> diamond = tile.goldAnimation();
    if (diamond) {
        // Takes the clip out of the tile before the tile is disposed of, without a visible jump.
        _tileFlightTarget->addChildKeepingPosition(*diamond);
        const Point middle = diamond->matrix() * DIAMOND_CENTER_IN_CLIP;
        // Moves the pivot to the diamond's center, so that it shrinks around its middle. The
        // position has to change with it: an unscaled clip at {100, 50} gets {167, 139} and looks
        // unmoved.
        diamond->setPivot(DIAMOND_CENTER_IN_CLIP.x, DIAMOND_CENTER_IN_CLIP.y);
        diamond->setPosition(middle);
    }
    tile.dispose();
    // Counted before the landing, which subtracts one again, also when there is no clip to fly.
    ++_flyingDiamonds;
    if (!diamond)
        return onDiamondLanded();
    AlignUtil::flyPath(*this, *diamond, {}, {.scale = 0.4, .duration = 0.8, .delay = 0.1, .ease = Ease::cubicInOut})
        .then([this, diamond] {
            CometTail::current().makeHit(*diamond, true);
            SoundsManager::current().playSound("collectFlower3");
            DisplayUtil::fade(*diamond);
            onDiamondLanded();
        });
    CometTail::current().makeTail(*diamond);
}

void TasksBar::onDiamondLanded()
{
    const int levelNo = GameModel::current().levelNo();
    if (levelNo <= LAST_LEVEL_WITH_REPORTED_DIAMONDS)
        FunnelController::funnel(
            LangManager::current().setKeywords(FunnelController::FUNNEL_LEVEL_X_GOLD_ANIM_FINISH, levelNo));
    ++_landedDiamonds;
    showTaskProgress();
    // With two diamonds in the air, the first landing only updates the text, and the second also
    // requests the event.
    if (--_flyingDiamonds == 0)
        scheduleBoardStableEvent();
}

// Gives an empty rectangle for a task that this bar doesn't show.
Rect TasksBar::getTaskAsTutorialBubble(const std::string& task) const
{
    return task == _taskType && _tileFlightTarget ? _boxImage->transformedBounds(_boxImage->matrixTo(nullptr)) : Rect();
}
