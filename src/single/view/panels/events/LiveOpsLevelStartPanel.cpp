/*
 * Prepares the next level of a live event, then either runs the event or returns to the map.
 * createChildren() first makes sure that there still is a level and an event to show, and only
 * then builds the views, for which createContent() takes the level number, the task and the
 * rewards from LiveOpsModel. The play button and the close button both end in close(), which also
 * sends the event that closes the tutorial.
 */
#include "view/panels/events/LiveOpsLevelStartPanel.h"

#include "controller/AutoPopController.h"
#include "controller/VoiceLines.h"
#include "events/TutorialEvent.h"
#include "managers/LangManager.h"
#include "model/HelpersModel.h"
#include "model/LiveOpsModel.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "systems/tasks/TasksSystem.h"
#include "utils/LayoutManager.h"
#include "view/panels/events/ExampleEvents.h"

static const EventsMap::Route<LiveOpsLevelStartPanel> route{
    OpenPanelEvent::LIVE_OPS_LEVEL_START_PANEL,
    {{"plain", {1}, [] { ExampleEvents::startEvent(ExampleEvents::FESTIVAL_ID, 1); }},
     {"chest", {4}, [] { ExampleEvents::startEvent(ExampleEvents::FESTIVAL_ID, 4); }}}};

void LiveOpsLevelStartPanel::createChildren()
{
    const LiveOpsModel& events = LiveOpsModel::current();
    AutoPopController::current().clearPendingEvents();
    HelpersModel::current().restoreAllCosts();
    // The base class is called directly, so CLOSE_TUTORIAL isn't sent for a panel whose views were
    // never created.
    if (!events.currentLevelVO()) // the player has left the event in the meantime
        return Panel::close();
    if (!setEventOrClose(events.currentOpVO()->event_id))
        return;
    createViews();
    // Closes if the level is won on another device.
    closeWhen([&events, level = events.nextLevelNo()] { return events.nextLevelNo() != level; });
    timer(10ms, &LiveOpsLevelStartPanel::announceContentReady);
}

void LiveOpsLevelStartPanel::createContent(const LiveOpVO&, const LayoutParts& parts)
{
    const LangManager& texts = LangManager::current();
    const LiveOpsModel& events = LiveOpsModel::current();
    // One flag chooses both the number and the total, because the two must come from the same
    // count.
    const bool countsByStage = events.shouldBeLevelNoReset();
    parts.text("txtLevel", texts.getLang("panel_loopLevelStart_level",
                                         countsByStage ? *LiveOpsModel::CURRENT_LEVEL_INDEX : events.nextLevelNo(),
                                         countsByStage ? *LiveOpsModel::CURRENT_LEVEL_AMOUNT : events.totalLevels()));
    // The task counts from 0 in ORDER_BY_CHESTS, but the layout's parts count from 1: task 2 takes
    // the third name and the part "task3".
    const auto task = static_cast<size_t>(events.currentTask());
    const std::string name = TasksSystem::ORDER_BY_CHESTS[task];
    parts.frame("taskSupport", "panels/subBonusHolder", LayoutManager::askRectangle(parts.key("taskSupport.grid")));
    parts.text("txtTask", texts.getLang("goal_" + name));
    parts.image("task" + std::to_string(task + 1), "tasks/" + name + "Icon");
    createContinueButton(parts, "playButton", texts.getLang("button_play"), [this] { onPlay(); });
    const bool showsRewards = static_cast<bool>(Context::config()["DISPLAY_REWARDS_IN_START_LIVEOPS_PANEL"]);
    // Without level data, or if the setting is off, createRewards() gets an empty Value.
    const LiveOpLevelVO* level = events.currentLevelData();
    createRewards(parts, showsRewards && level ? level->rewards : Value(), 140);
}

void LiveOpsLevelStartPanel::onPanelOpened()
{
    VoiceLines::playStartCurrentSound();
    LiveOpPanel::onPanelOpened();
}

void LiveOpsLevelStartPanel::onPlay()
{
    // A second tap while the panel closes must not run the event again.
    setTouchable(false);
    AutoPopController::current().clearPendingEvents();
    LiveOpsModel::current().runEvent();
    close();
}

void LiveOpsLevelStartPanel::close(std::function<void()> onClose)
{
    dispatcher->send(TutorialEvent::CLOSE_TUTORIAL);
    Panel::close(std::move(onClose));
}

void LiveOpsLevelStartPanel::onCloseButton()
{
    close();
    sendMapStableEvent();
}

BubbleVO LiveOpsLevelStartPanel::getPlayButtonAsTutorialBubble() const
{
    // The frame is a little larger than the button: one at (100, 50) with a size of 200 x 80 gives
    // (97, 48) and 204 x 83, so 3 and 2 more at the left and top, and 1 more at the right and
    // bottom.
    const Rect place = continueButton->bounds(continueButton->root());
    return {.bounds = {place.x - 3, place.y - 2, place.width + 4, place.height + 3},
            .rectRadius = 30,
            .target = continueButton.get()};
}
