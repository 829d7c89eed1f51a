// The steps of tutorials that are shown on panels and alerts before and after a level.
#include "controller/FunnelController.h"
#include "managers/PopUpManager.h"
#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "model/LiveOpsModel.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"
#include "systems/tutorials/TutorialStep.h"
#include "utils/AlignUtil.h"
#include "view/alerts/level/ExitGameAlert.h"
#include "view/alerts/level/NoPossibleMovesAlert.h"
#include "view/panels/level/ChestsPanel.h"
#include "view/panels/level/LevelStartPanel.h"
#include "view/panels/map/PoiStartPanel.h"
#include "view/panels/map/PoiUnlockPanel.h"

#include <algorithm>
#include <numbers>

namespace {

using Side = TutorialStep::Side;

/// Highlights areas that a method of the open panel returns. Returns false if the panel is not open or has no such
/// areas.
template <class P, class Places>
bool lightIn(TutorialVO& step, Places (P::*places)() const)
{
    const P* panel = PopUpManager::current().getPanel<P>();
    return panel && TutorialStep::light(step, {(panel->*places)()});
}

template <class P>
bool isOpen()
{
    return PopUpManager::current().getPanel<P>();
}

void lightPlay(TutorialVO& step)
{
    if (lightIn(step, &LevelStartPanel::getPlayButtonAsTutorialBubble))
        step.arrows = {TutorialStep::arrowOn(step.bubbles.front())};
}

bool isMediumNext()
{
    const LevelStartPanel* panel = PopUpManager::current().getPanel<LevelStartPanel>();
    return panel && panel->isMediumNext();
}

void lightMedium(TutorialVO& step)
{
    if (!lightIn(step, &LevelStartPanel::getMediumTypeAsTutorialBubble))
        return;
    const Rect& card = step.bubbles.front().place;
    TutorialStep::placeMessage(step, Side::BELOW, {card.center().x, card.bottom() + 5});
}

/// The item is highlighted, too, but only the button can be tapped.
void lightPlayAndItem(TutorialVO& step)
{
    if (lightIn(step, &LevelStartPanel::getBubblesForPlayAgainItems))
        step.touchBubbles.resize(1);
}

void lightSecondChest(TutorialVO& step)
{
    const auto* panel = PopUpManager::current().getPanel<ChestsPanel>();
    if (!panel || !TutorialStep::light(step, {*panel->getChestAsTutorialBubble(2)}))
        return;
    const Rect& chest = step.bubbles.front().place;
    step.arrows = {{.place = {chest.center().x, chest.bottom()}, .rotation = std::numbers::pi}};
    step.countClicksKey = FunnelController::FUNNEL_CHEST_TUTORIAL_CLICK;
}

void lightClaim(TutorialVO& step)
{
    if (!lightIn(step, &ChestsPanel::getCloseAsTutorialBubble))
        return;
    step.arrows = {TutorialStep::arrowOn(step.bubbles.front())};
    TutorialStep::placeMessage(step, Side::ON, AlignUtil::screenCenter());
}

void reportClaim()
{
    FunnelController::funnel(FunnelController::FUNNEL_CHEST_TUTORIAL2_CLOSE_CLICKED);
}

/// The key is highlighted, too, but only the button can be tapped.
void lightHousePlay(TutorialVO& step)
{
    const PoiStartPanel* panel = PopUpManager::current().getPanel<PoiStartPanel>();
    if (!panel || !TutorialStep::light(step, {panel->getPlayButtonAsTutorialBubble(), panel->getKeyAsTutorialBubble()}))
        return;
    step.touchBubbles.resize(1);
    const Rect& button = step.bubbles.front().place;
    step.arrows = {{.place = {button.center().x, button.bottom()}, .rotation = std::numbers::pi, .target = button}};
    TutorialStep::placeMessage(step, Side::ABOVE, {button.center().x, button.y - 115});
}

/// The message is above the key, so that it does not cover the button.
void lightLastKey(TutorialVO& step)
{
    constexpr double ROOM = 10;
    if (!lightIn(step, &PoiStartPanel::getKeyAsTutorialBubble))
        return;
    const Rect& key = step.bubbles.front().place;
    TutorialStep::placeMessage(step, Side::ABOVE, {key.center().x, key.y - ROOM});
}

void lightEndlessTime(TutorialVO& step)
{
    if (!lightIn(step, &PoiStartPanel::getInfinityTimeAsTutorialBubble))
        return;
    constexpr double ROOM_FOR_ARROW = 150;
    const Rect& button = step.bubbles.front().place;
    const Point size = TutorialStep::messageSize();
    // points down, since the button can be at the left or right edge
    step.arrows = {TutorialStep::arrowOn(step.bubbles.front())};
    step.panel.x = button.center().x - size.x;
    step.panel.y = button.y - size.y - ROOM_FOR_ARROW;
}

/// The text depends on the category of the event.
void warn(TutorialVO& step, const std::string& text)
{
    const LiveOpsModel& events = LiveOpsModel::current();
    if (const LiveOpVO* event = events.currentOpVO())
        step.text = text + event->category + "_progress";
    step.textParams = {std::to_string(events.resetToLevel())};
}

void warnWhoGivesUp(TutorialVO& step)
{
    warn(step, "tutorial_fail_reset_");
    if (!lightIn(step, &NoPossibleMovesAlert::getAllButtonAsTutorialBubbles))
        return;
    const Point size = TutorialStep::messageSize();
    step.panel.x = AlignUtil::STAGE_WIDTH - size.x - 5;
    step.panel.y = step.bubbles[std::min<size_t>(1, step.bubbles.size() - 1)].place.y - size.y - 50;
}

/// The message covers the pictures, so that the alert's question can still be read.
void warnWhoLeaves(TutorialVO& step)
{
    warn(step, "tutorial_exit_reset_");
    if (lightIn(step, &ExitGameAlert::getAllButtonAsTutorialBubbles))
        TutorialStep::placeMessage(step, Side::ON,
                                   PopUpManager::current().getPanel<ExitGameAlert>()->pictureField().center());
}

// ---- conditions

/// The player has to win an earlier level again, for stars or items that a house needs.
bool isSentBack()
{
    const LevelStartPanel* panel = PopUpManager::current().getPanel<LevelStartPanel>();
    return panel && panel->levelNo() <= LevelsModel::LAST_BEFORE_GATE;
}

/// In this level the player chooses chests for the first time. Earlier chests open by themselves.
bool isFirstChoice()
{
    constexpr int LEVEL = 2;
    return GameModel::current().levelNo() == LEVEL && LevelsModel::current().autoCollectFirstLevel() == LEVEL;
}

/// The house whose start panel is open; 0 for none.
int startingHouse()
{
    const PoiStartPanel* panel = PopUpManager::current().getPanel<PoiStartPanel>();
    return panel ? panel->poiLevelNo() : 0;
}

bool isFirstHouse()
{
    return startingHouse() == LevelsModel::FIRST_HOUSE;
}

bool isTimeFree()
{
    const PoiStartPanel* panel = PopUpManager::current().getPanel<PoiStartPanel>();
    return panel && panel->isTimeFree();
}

bool isLastKeyMissing()
{
    const UserModel& user = UserModel::current();
    const auto houses = LevelsModel::current().getLevelsByZone(1, LevelVO::POI);
    return startingHouse() == LevelsModel::THIRD_HOUSE && std::ranges::count_if(houses, [&user](const LevelVO* each) {
                                                              return !user.isLevelFinished(each->number);
                                                          }) == 1;
}

bool lacksThings()
{
    const PoiUnlockPanel* panel = PopUpManager::current().getPanel<PoiUnlockPanel>();
    return panel && panel->poiLevelNo() <= LevelsModel::THIRD_HOUSE &&
           UserModel::current().isLevelFinished(LevelsModel::LAST_BEFORE_GATE) &&
           !panel->getItemsAsTutorialBubble().empty();
}

using Funnel = FunnelController;

const TutorialStep::Rows rows{
    {.id = "level2_2_play",
     .isDue = isOpen<LevelStartPanel>,
     .shown = Funnel::FUNNEL_MAP_TUTORIAL2_1_PLAY,
     .prepare = lightPlay},
    {.id = "level_passed_start",
     .isDue = isMediumNext,
     .shown = Funnel::FUNNEL_MAP_TUTORIAL_START_PASSED,
     .prepare = lightMedium},
    {.id = "level_again_start_i", .isDue = isSentBack, .isRepeatable = true, .prepare = lightPlayAndItem},
    {.id = "level_again_start_s",
     .isDue = isSentBack,
     .isRepeatable = true,
     .prepare = [](TutorialVO& step) { lightIn(step, &LevelStartPanel::getBubblesForPlayAgainStars); }},
    {.id = "level2_4_prize",
     .isDue = isOpen<ChestsPanel>,
     .hasCome = isFirstChoice,
     .shown = Funnel::FUNNEL_CHEST_TUTORIAL2_OPEN,
     .closed = Funnel::FUNNEL_CHEST_TUTORIAL2_CLICK,
     .prepare = lightSecondChest},
    {.id = "level2_5_advance",
     .isDue = isOpen<ChestsPanel>,
     .hasCome = isFirstChoice,
     .closed = Funnel::FUNNEL_CHEST_TUTORIAL2_CLOSE,
     .prepare = lightClaim,
     .learnt = reportClaim},
    {.id = "poi1_start",
     .isDue = isOpen<PoiStartPanel>,
     .hasCome = isFirstHouse,
     .shown = Funnel::FUNNEL_TUTORIAL_POI13,
     .prepare = lightHousePlay},
    {.id = "poi2_start", .isDue = isOpen<PoiStartPanel>, .hasCome = isTimeFree, .prepare = lightEndlessTime},
    {.id = "poi3_start",
     .isDue = isOpen<PoiStartPanel>,
     .hasCome = isLastKeyMissing,
     .isRepeatable = true,
     .prepare = lightLastKey},
    {.id = "pois_find_items",
     .isDue = isOpen<PoiUnlockPanel>,
     .hasCome = lacksThings,
     .isRepeatable = true,
     .prepare = [](TutorialVO& step) { lightIn(step, &PoiUnlockPanel::getItemsAsTutorialBubble); }},
    {.id = "fail_reset_training_progress",
     .isDue = isOpen<NoPossibleMovesAlert>,
     .isRepeatable = true,
     .prepare = warnWhoGivesUp},
    {.id = "exit_reset_training_progress",
     .isDue = isOpen<ExitGameAlert>,
     .isRepeatable = true,
     .prepare = warnWhoLeaves},
};

} // namespace
