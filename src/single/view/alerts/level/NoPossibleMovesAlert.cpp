/*
 * Adapts the general offer to a board without moves. createChildren first turns the init data into
 * offer, isFree and isTutor, then lets the base class build the alert, and finally adds a badge
 * with the stock. In tutorial mode the tutorial is triggered after opening and again whenever a
 * panel closes. The close button and the back key may first show a warning about lost progress
 * before they lead to the exit question.
 */
#include "view/alerts/level/NoPossibleMovesAlert.h"

#include "display/Stage.h"
#include "events/PanelEvent.h"
#include "events/TutorialEvent.h"
#include "managers/LangManager.h"
#include "model/AdMediationModel.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/LiveOpsModel.h"
#include "model/TutorialsModel.h"
#include "services/EventsMap.h"
#include "utils/LayoutManager.h"
#include "view/components/GiftsNotification.h"

static const EventsMap::Route<NoPossibleMovesAlert> route{
    OpenAlertEvent::NO_POSSIBLE_MOVES_ALERT, {{"buy"}, {"free", {.isFree = true}}, {"tutorial", {true, true}}}};

// These are starting values. createChildren may replace the booster, the label and the ending
// before they are used.
NoPossibleMovesAlert::NoPossibleMovesAlert()
    : BuyHelperAlert({.layout = "NoPossibleMovesAlert",
                      .helper = HelpersModel::SHUFFLE,
                      .ending = GameModel::END_TASKS_LOSE,
                      .title = "alert_noPossibleMoves_title",
                      .useButtonLabel = "button_free",
                      .adPlacement = AdMediationModel::AD_NO_MOVES})
{
}

void NoPossibleMovesAlert::createChildren()
{
    const auto init = initObj.as<ContinueInit>();
    isFree = init.isFree;
    isTutor = init.isTutor;
    if (!init.helper.empty())
        offer.helper = init.helper;
    if (!isFree && HelpersModel::current().getAmount(offer.helper) > 0)
        offer.useButtonLabel = "button_use"; // the player already owns the booster
    // END_TASKS_LOSE from the constructor stays only if isInfinityTime() is true.
    if (!GameModel::current().isInfinityTime())
        offer.ending = GameModel::END_MOVESOUT;
    BuyHelperAlert::createChildren();
    // The button is null if the base class didn't find the booster and returned early.
    if (useButton && !isTutor)
        showOwnedHelperCount();
}

void NoPossibleMovesAlert::showOwnedHelperCount()
{
    const Ref<GiftsNotification> badge = useButton->container().addChild(make<GiftsNotification>(false));
    badge->showCount(HelpersModel::current().getAmount(offer.helper));
    badge->moveToButtonCorner(useButton->support()->width());
}

void NoPossibleMovesAlert::createHelperPictures(const LayoutParts& parts, const HelperVO& helper)
{
    // Without the countdown, the booster is shown in the middle.
    parts.image(isTutor ? "helperAlone" : "helper", "helpers/" + helper.name + "Icon");
    parts.text(isTutor ? "messageStyleAlone" : "messageStyle", LangManager::current().getLang("button_" + helper.name));
}

void NoPossibleMovesAlert::onAlertOpened()
{
    BuyHelperAlert::onAlertOpened();
    startTutorial();
    // another panel may have covered this one
    listen(*dispatcher, PanelEvent::PANEL_CLOSED, &NoPossibleMovesAlert::startTutorial);
}

void NoPossibleMovesAlert::startTutorial()
{
    if (isTutor)
        dispatcher->send(TutorialEvent::TRIGGER_TUTORIAL, {.trigger = "noMovesPanel", .triggerValue = offer.helper});
}

// The warning appears at most once. If it was shown, the next click declines the offer directly,
// without the exit question.
void NoPossibleMovesAlert::onEndGameClick()
{
    if (_wasProgressResetWarningShown)
        return declineOffer();
    // The flag records whether the tutorial really appeared. If no warning is due or the tutorial
    // isn't shown, the exit question opens instead.
    _wasProgressResetWarningShown = LiveOpsModel::showResetWarning() &&
                                    TutorialsModel::showTutorialForEvent({.trigger = "failResetTrainingProgress"});
    // The choice is not registered here, so the offer's buttons still react. When a panel closes,
    // resumeCountdownIfOnTop restarts the countdown from the stored second.
    if (_wasProgressResetWarningShown)
        stopCountdown(); // the countdown continues when the tutorial has closed
    else
        openExitAlert();
}

void NoPossibleMovesAlert::close(std::function<void()> onClose)
{
    dispatcher->send(TutorialEvent::CLOSE_TUTORIAL);
    BuyHelperAlert::close(std::move(onClose));
}

// Returns the area in stage coordinates, so the button must be on the stage. A button of 200 x 80
// at (100, 500) gives an area of 200 x 73 at (97, 497).
BubbleVO NoPossibleMovesAlert::highlightAround(DisplayObject& button)
{
    const Rect place = button.bounds(*button.stage());
    return {.bounds = {place.x - 3, place.y - 3, place.width, place.height - 7}, .rectRadius = 30, .target = &button};
}

std::vector<BubbleVO> NoPossibleMovesAlert::getAllButtonAsTutorialBubbles() const
{
    std::vector<BubbleVO> bubbles;
    // The ad button may be null, and of the price and use buttons only one is visible, so hidden
    // ones must be left out.
    for (const Ref<Button>& button : {adsButton, helperButton, useButton})
        if (button && button->isVisible())
            bubbles.push_back(highlightAround(*button));
    const Rect cross = closeButton->bounds(*stage());
    bubbles.push_back({.type = BubbleVO::Type::ELLIPSE,
                       .bounds = {cross.x - 2, cross.y - 2, cross.width, cross.height},
                       .target = closeButton.get()});
    return bubbles;
}
