/*
 * Asks for confirmation before a level ends, and names the price of leaving. findExitCost picks
 * the text and the optional picture, and createChildren lays them out with one button to stay and
 * one to exit. Both buttons go through close, which also closes the settings and a running
 * tutorial. Only onExit ends the level, with an ending that depends on whether an offer is open.
 */
#include "view/alerts/level/ExitGameAlert.h"

#include "display/Stage.h"
#include "events/PanelEvent.h"
#include "events/SettingsEvent.h"
#include "events/TutorialEvent.h"
#include "managers/LangManager.h"
#include "managers/PopUpManager.h"
#include "model/EnergyModel.h"
#include "model/GameModel.h"
#include "model/LiveOpsModel.h"
#include "model/LivesModel.h"
#include "services/EventsMap.h"
#include "ui/LayoutParts.h"
#include "utils/LayoutManager.h"
#include "view/alerts/level/BuyHelperAlert.h"
#include "view/components/SadMascot.h"

static const EventsMap::Route<ExitGameAlert> route{OpenAlertEvent::EXIT_GAME_ALERT};

namespace {

/// What the player loses by leaving: the key of the text that says it, and the name and texture of its picture, if any.
struct ExitCost {
    const char* text;
    const char* name = nullptr;
    const char* texture = nullptr;
};

// The order matters: a won level is checked first, so its text appears whatever the energy or
// lives models say. Next comes the case that costs nothing. Only a real loss has a picture, of
// energy in a live event without regular lives, otherwise of a life.
ExitCost findExitCost()
{
    const bool isEnergy = LiveOpsModel::isActive() && !EnergyModel::useRegularLives();
    if (GameModel::current().isWon())
        return {"alert_exit_body_won"};
    if (isEnergy ? !EnergyModel::current().losesEnergyOnExit() : !LivesModel::current().losesLifeOnExit())
        return {"alert_exit_body_free"};
    return isEnergy ? ExitCost{"alert_exit_body_liveOps", "energyIcon", "energyIcon"}
                    : ExitCost{"alert_exit_body", "brokenLife", "panels/brokenLife"};
}

} // namespace

void ExitGameAlert::createChildren()
{
    listen(*this, PanelEvent::ON_OPEN_TRANSITION_COMPLETE, &ExitGameAlert::onAlertOpened);
    const LangManager& texts = LangManager::current();
    const ExitCost price = findExitCost();
    const LayoutParts parts(*this, "ExitGameAlert");
    support = parts.frame("support", "panels/panelBack", LayoutManager::askRectangle("ExitGameAlert.support.grid"));
    const Ref<NineSlice> field = parts.frame("imagesSupport");
    if (price.name) {
        parts.image("itemsSupport", "panels/itemsSupport");
        parts.image(price.name, price.texture);
    }
    const Ref<Image> mascot = addSadMascot(parts, "mascot");
    // With no picture of a loss, the mascot is alone in the field and moves to its middle.
    if (!price.name)
        AlignUtil::center(field, mascot.get());
    title = texts.getLang("alert_exit_title");
    titleStyle = LayoutManager::askStyle("ExitGameAlert.titleStyle");
    message = texts.getLang(price.text);
    messageStyle = LayoutManager::askStyle("ExitGameAlert.messageStyle");
    closeButton = parts.button("resumeButton", "panels/okButton", texts.getLang("button_return"), [this] { close(); });
    _exitButton = parts.button("exitButton", "panels/cancelButton", texts.getLang("button_exit"), [this] { onExit(); });
    OAlert::createChildren();
}

/// Shows a tutorial if the player would lose the progress of a live event's stage.
void ExitGameAlert::onAlertOpened()
{
    if (LiveOpsModel::showResetWarning())
        dispatcher->send(TutorialEvent::TRIGGER_TUTORIAL, {.trigger = "exitResetTrainingProgress"});
}

/// Ends the level. If this alert was opened above an offer to continue, the level counts as lost, not as left.
void ExitGameAlert::onExit()
{
    // The lookup by the base class finds an offer of any subclass. Above an OutOfTimeAlert, for
    // example, the level ends with END_TIMEOUT instead of END_EXIT. The ending is copied before
    // anything closes.
    const auto* offer = PopUpManager::current().getPanel<BuyHelperAlert>();
    const std::string ending = offer ? offer->ending() : GameModel::END_EXIT;
    close();
    GameModel::current().endGame(ending);
}

void ExitGameAlert::close(std::function<void()> onClose)
{
    OAlert::close(std::move(onClose));
    dispatcher->send(SettingsEvent::CLOSE_SETTINGS);
    dispatcher->send(TutorialEvent::CLOSE_TUTORIAL);
}

std::vector<BubbleVO> ExitGameAlert::getAllButtonAsTutorialBubbles() const
{
    std::vector<BubbleVO> bubbles;
    for (const Ref<Button>& button : {closeButton, _exitButton}) {
        // Measured in stage coordinates, so the alert must be on the stage. The area is 3 larger
        // on each side: a button at x = 50 with a width of 100 gives 47 to 153.
        const Rect place = button->bounds(*stage());
        bubbles.push_back({.bounds = {place.x - 3, place.y - 3, place.width + 6, place.height + 6},
                           .rectRadius = 30,
                           .target = button.get()});
    }
    return bubbles;
}
