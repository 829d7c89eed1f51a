// The steps of tutorials that are shown on panels and alerts before and after a level.
#include "managers/PopUpManager.h"
#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "model/LiveOpsModel.h"
#include "model/TutorialStep.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"
#include "services/FunnelController.h"
#include "view/alerts/level/ExitGameAlert.h"
#include "view/alerts/level/NoPossibleMovesAlert.h"
#include "view/panels/level/ChestsPanel.h"
#include "view/panels/level/LevelStartPanel.h"
#include "view/panels/map/PoiStartPanel.h"
#include "view/panels/map/PoiUnlockPanel.h"

#include <algorithm>
#include <numbers>

namespace {

/// The topmost panel, if it belongs to this class. Nothing on a panel below it can be tapped.
template <class P>
P* topPanel()
{
    // The cast gives null both when no panel is open and when the topmost one has another class,
    // so callers test the pointer before they use it.
    return dynamic_cast<P*>(PopUpManager::current().getTopPanel<Panel>());
}

/// Highlights areas that a method of the open panel returns. Returns false if the panel is not open or has no such
/// areas.
template <class P, class Places>
bool highlightInPanel(TutorialVO& step, Places (P::*places)() const)
{
    const P* panel = topPanel<P>();
    // The null check comes first, so the method is never called without a panel. The braces allow
    // both kinds of method: a single bubble becomes a list of one, and a method that returns a
    // list passes it on whole.
    return panel && TutorialStep::highlight(step, {(panel->*places)()});
}

// Serves as `isDue` for steps that need nothing but the panel. It turns false again as soon as a
// panel of another class lies on top.
template <class P>
bool isPanelOpen()
{
    return topPanel<P>();
}

void highlightPlayButton(TutorialVO& step)
{
    // `front()` needs at least one bubble, so the arrow is set only after the highlight has
    // succeeded.
    if (highlightInPanel(step, &LevelStartPanel::getPlayButtonAsTutorialBubble))
        step.arrows = {TutorialStep::arrowAt(step.bubbles.front())};
}

bool isNextDifficultyMedium()
{
    const LevelStartPanel* panel = topPanel<LevelStartPanel>();
    return panel && panel->isMediumDifficultyNext();
}

/// The item is highlighted, too, but only the button can be tapped.
void highlightPlayButtonAndItem(TutorialVO& step)
{
    // `resize(1)` keeps the first entry, so the panel has to return the button ahead of the items.
    // It must run after the highlight, and only if that succeeded, since resizing an empty list
    // would add a blank bubble.
    if (highlightInPanel(step, &LevelStartPanel::getBubblesForPlayAgainItems))
        step.touchBubbles.resize(1);
}

void highlightSecondChest(TutorialVO& step)
{
    const auto* panel = topPanel<ChestsPanel>();
    if (!panel || !TutorialStep::highlight(step, {*panel->getChestAsTutorialBubble(2)}))
        return;
    const Rect& chest = step.bubbles.front().bounds;
    // The arrow sits in the middle of the lower edge and is turned by half a circle, so it points
    // up at the chest. For a chest at x 100, y 300 with width 80 and height 60, its position is
    // (140, 360).
    step.arrows = {{.position = {chest.center().x, chest.bottom()}, .rotation = std::numbers::pi, .target = chest}};
    step.countClicksKey = FunnelController::FUNNEL_CHEST_TUTORIAL_CLICK;
}

void highlightClaimButton(TutorialVO& step)
{
    if (highlightInPanel(step, &ChestsPanel::getCloseAsTutorialBubble))
        step.arrows = {TutorialStep::arrowAt(step.bubbles.front())};
}

// Runs as `onRead` of level2_5_advance. The `funnelStepWhenClosed` of that step has a key of its
// own, so the two are reported separately.
void reportClaimClick()
{
    FunnelController::funnel(FunnelController::FUNNEL_CHEST_TUTORIAL2_CLOSE_CLICKED);
}

/// The key is highlighted, too, but only the button can be tapped.
void highlightHousePlayButton(TutorialVO& step)
{
    const PoiStartPanel* panel = topPanel<PoiStartPanel>();
    // The button has to stay ahead of the key in this list: the code below keeps only the first
    // touch area and aims the arrow at the first bubble.
    if (!panel ||
        !TutorialStep::highlight(step, {panel->getPlayButtonAsTutorialBubble(), panel->getKeyAsTutorialBubble()}))
        return;
    step.touchBubbles.resize(1);
    const Rect& button = step.bubbles.front().bounds;
    step.arrows = {{.position = {button.center().x, button.bottom()}, .rotation = std::numbers::pi, .target = button}};
}

void highlightUnlimitedTime(TutorialVO& step)
{
    if (highlightInPanel(step, &PoiStartPanel::getInfinityTimeAsTutorialBubble))
        step.arrows = {TutorialStep::arrowAt(step.bubbles.front())};
}

/// The text depends on the category of the event.
void setProgressResetWarningText(TutorialVO& step, const std::string& text)
{
    const LiveOpsModel& events = LiveOpsModel::current();
    // The prefix has to end with an underscore: "tutorial_fail_reset_" and a category "abc" give
    // "tutorial_fail_reset_abc_progress". Without a current event the step keeps the text it had,
    // but the parameter below is still set.
    if (const LiveOpVO* event = events.currentOpVO())
        step.text = text + event->category + "_progress";
    step.textParams = {std::to_string(events.resetToLevel())};
}

void prepareGiveUpWarning(TutorialVO& step)
{
    // The text does not depend on the highlight, so it is set even if the alert turns out not to
    // be on top.
    setProgressResetWarningText(step, "tutorial_fail_reset_");
    highlightInPanel(step, &NoPossibleMovesAlert::getAllButtonAsTutorialBubbles);
}

void prepareExitWarning(TutorialVO& step)
{
    setProgressResetWarningText(step, "tutorial_exit_reset_");
    highlightInPanel(step, &ExitGameAlert::getAllButtonAsTutorialBubbles);
}

/// The player has to win an earlier level again, for stars or items that a house needs.
bool isEarlierLevelRepeated()
{
    const LevelStartPanel* panel = topPanel<LevelStartPanel>();
    // The last level before the gate counts, too. Both level_again steps share this test, so it
    // does not tell missing items from missing stars.
    return panel && panel->levelNo() <= LevelsModel::LAST_LEVEL_BEFORE_FIRST_GATE;
}

/// In this level the player chooses chests for the first time. Earlier chests open by themselves.
bool isFirstChestChoice()
{
    constexpr int FIRST_CHOICE_LEVEL = 2;
    // Both values must be 2. If the model named level 3 instead, level 2 would fail the second
    // test and level 3 the first, so neither chest step would appear.
    return GameModel::current().levelNo() == FIRST_CHOICE_LEVEL &&
           LevelsModel::current().autoCollectFirstLevel() == FIRST_CHOICE_LEVEL;
}

/// The house whose start panel is open; 0 for none.
int shownHouseNumber()
{
    const PoiStartPanel* panel = topPanel<PoiStartPanel>();
    // No house has the number 0, so callers can compare the result with a house directly and need
    // no check for a missing panel.
    return panel ? panel->poiLevelNo() : 0;
}

bool isFirstHouse()
{
    return shownHouseNumber() == LevelsModel::FIRST_POI_LEVEL_NO;
}

bool isUnlimitedTimeFree()
{
    const PoiStartPanel* panel = topPanel<PoiStartPanel>();
    // The panel alone decides this. The house number is not compared here, although the step that
    // uses it is called poi2_start.
    return panel && panel->isUnlimitedTimeFree();
}

bool isOnlyLastHouseKeyMissing()
{
    const UserModel& user = UserModel::current();
    const auto houses = LevelsModel::current().getLevelsByZone(1, LevelVO::POI_LEVEL);
    // Exactly one house of the zone may be unfinished. If the second and third are both open, the
    // count is 2 and the step waits; once all are won, it is 0 and the step no longer applies.
    return shownHouseNumber() == LevelsModel::THIRD_POI_LEVEL_NO &&
           std::ranges::count_if(houses,
                                 [&user](const LevelVO* each) { return !user.isLevelFinished(each->number); }) == 1;
}

bool areHouseItemsMissing()
{
    const PoiUnlockPanel* panel = topPanel<PoiUnlockPanel>();
    // The panel is tested first because the other conditions read from it. The last one makes sure
    // that there is something to highlight when the step is prepared.
    return panel && panel->poiLevelNo() <= LevelsModel::THIRD_POI_LEVEL_NO &&
           UserModel::current().isLevelFinished(LevelsModel::LAST_LEVEL_BEFORE_FIRST_GATE) &&
           !panel->getItemsAsTutorialBubble().empty();
}

using Funnel = FunnelController;

// The table is built during static initialisation, so conditions are passed as functions and
// evaluated later, not computed here. level2_4_prize and level2_5_advance have the same two
// conditions, which therefore do not decide their order.
const TutorialStep::Registration panelSteps{
    {.id = "level2_2_play",
     .isDue = isPanelOpen<LevelStartPanel>,
     .funnelStepWhenShown = Funnel::FUNNEL_MAP_TUTORIAL2_1_PLAY,
     .prepare = highlightPlayButton},
    {.id = "level_passed_start",
     .isDue = isNextDifficultyMedium,
     .funnelStepWhenShown = Funnel::FUNNEL_MAP_TUTORIAL_START_PASSED,
     .prepare = [](TutorialVO& step) { highlightInPanel(step, &LevelStartPanel::getMediumTypeAsTutorialBubble); }},
    {.id = "level_again_start_i",
     .isDue = isEarlierLevelRepeated,
     .isRepeatable = true,
     .prepare = highlightPlayButtonAndItem},
    {.id = "level_again_start_s",
     .isDue = isEarlierLevelRepeated,
     .isRepeatable = true,
     .prepare = [](TutorialVO& step) { highlightInPanel(step, &LevelStartPanel::getBubblesForPlayAgainStars); }},
    {.id = "level2_4_prize",
     .isDue = isPanelOpen<ChestsPanel>,
     .isPlayerFarEnough = isFirstChestChoice,
     .funnelStepWhenShown = Funnel::FUNNEL_CHEST_TUTORIAL2_OPEN,
     .funnelStepWhenClosed = Funnel::FUNNEL_CHEST_TUTORIAL2_CLICK,
     .prepare = highlightSecondChest},
    {.id = "level2_5_advance",
     .isDue = isPanelOpen<ChestsPanel>,
     .isPlayerFarEnough = isFirstChestChoice,
     .funnelStepWhenClosed = Funnel::FUNNEL_CHEST_TUTORIAL2_CLOSE,
     .prepare = highlightClaimButton,
     .onRead = reportClaimClick},
    {.id = "poi1_start",
     .isDue = isPanelOpen<PoiStartPanel>,
     .isPlayerFarEnough = isFirstHouse,
     .funnelStepWhenShown = Funnel::FUNNEL_TUTORIAL_POI13,
     .prepare = highlightHousePlayButton},
    {.id = "poi2_start",
     .isDue = isPanelOpen<PoiStartPanel>,
     .isPlayerFarEnough = isUnlimitedTimeFree,
     .prepare = highlightUnlimitedTime},
    {.id = "poi3_start",
     .isDue = isPanelOpen<PoiStartPanel>,
     .isPlayerFarEnough = isOnlyLastHouseKeyMissing,
     .isRepeatable = true,
     .prepare = [](TutorialVO& step) { highlightInPanel(step, &PoiStartPanel::getKeyAsTutorialBubble); }},
    {.id = "pois_find_items",
     .isDue = isPanelOpen<PoiUnlockPanel>,
     .isPlayerFarEnough = areHouseItemsMissing,
     .isRepeatable = true,
     .prepare = [](TutorialVO& step) { highlightInPanel(step, &PoiUnlockPanel::getItemsAsTutorialBubble); }},
    {.id = "fail_reset_training_progress",
     .isDue = isPanelOpen<NoPossibleMovesAlert>,
     .isRepeatable = true,
     .prepare = prepareGiveUpWarning},
    {.id = "exit_reset_training_progress",
     .isDue = isPanelOpen<ExitGameAlert>,
     .isRepeatable = true,
     .prepare = prepareExitWarning},
};

} // namespace
