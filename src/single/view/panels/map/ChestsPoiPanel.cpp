/*
 * Leads the player from a closed chest to the end panel of the house he has won. A tap on the
 * chest arrives in onUnlock, which lets the chest show the key; when the chest reports back,
 * showClose reveals the button and starts a timer. The button and the timer both end in onContinue
 * and so in close, which hands the same GameEndVO on to the next panel. _isClosed makes sure that
 * this handover happens once.
 */
#include "view/panels/map/ChestsPoiPanel.h"

#include "events/PanelEvent.h"
#include "events/TutorialEvent.h"
#include "managers/LangManager.h"
#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "services/FunnelController.h"
#include "services/StatsController.h"
#include "ui/LayoutParts.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "utils/LogUtil.h"
#include "view/panels/level/ChestTiming.h"
#include "view/panels/map/PoiExamples.h"

namespace {

// Both examples below start from this won attempt; they differ in the tap that "open" adds.
const GameEndVO EXAMPLE_VICTORY{
    .levelNo = PoiExamples::FIRST_HOUSE, .mode = LevelVO::POI_LEVEL, .ending = GameModel::END_SUCCESS};

void simulateChestTap()
{
    // The cast relies on createChildren giving the name "chest" to a PoiPrizeChest. If the panel
    // isn't open, nothing is tapped.
    if (auto* panel = PopUpManager::current().getPanel<ChestsPoiPanel>())
        static_cast<PoiPrizeChest&>(*panel->childByName("chest")).simulateTap();
}

const EventsMap::Route<ChestsPoiPanel> route{
    OpenPanelEvent::CHESTS_POI_PANEL,
    {{"closed", EXAMPLE_VICTORY}, {"open", EXAMPLE_VICTORY, {}, simulateChestTap, 4}}};

} // namespace

void ChestsPoiPanel::createChildren()
{
    _gameEnd = initObj.as<GameEndVO>();
    const LevelVO* poi = LevelsModel::current().getLevel(_gameEnd.levelNo);
    if (!poi) {
        LogUtil::log("There is no point of interest", _gameEnd.levelNo);
        // Calls the base version, since the override would go on to request an end panel for a
        // level that doesn't exist.
        return Panel::close();
    }
    _houseNumber = poi->level;
    const LangManager& texts = LangManager::current();
    FunnelController::funnel(texts.setKeywords(FunnelController::FUNNEL_LEVEL_X_CHEST_PANEL_START, _gameEnd.levelNo));
    createCommonChildren("ChestsPoiPanel", texts.getLang("panel_chest_poi_title"));
    const LayoutParts parts(*this, "ChestsPoiPanel");
    parts.image("bg", "chestPanelBg");
    _txtSubtitle = parts.text("txtSubtitle", texts.getLang("panel_chest_poi_subtitle"));
    // Counts down to 1, so three items give decor3, decor2 and decor1. The test comes before the
    // decrement, so a house without items gets no decoration.
    for (size_t i = poi->items.size(); i > 0; --i)
        parts.image("decor" + std::to_string(i), "panels/starDecor");
    _chest = addChild(make<PoiPrizeChest>([this] { onUnlock(); }));
    _chest->name = "chest";
    LayoutManager::apply(_chest.get(), parts.key("chest"));
    _continueButton =
        parts.button("continueButton", "panels/playButton", texts.getLang("button_claim"), [this] { onContinue(); });
    _continueButton->addShadow();
    _continueButton->setVisible(false);
    listen(*this, PanelEvent::ON_OPEN_TRANSITION_COMPLETE, &ChestsPoiPanel::onPanelOpened);
    announceContentReady();
}

void ChestsPoiPanel::onPanelOpened()
{
    FunnelController::funnel(
        LangManager::current().setKeywords(FunnelController::FUNNEL_LEVEL_X_CHEST_PANEL_END, _gameEnd.levelNo));
}

void ChestsPoiPanel::onUnlock()
{
    dispatcher->send(TutorialEvent::CLOSE_TUTORIAL);
    FunnelController::funnel(FunnelController::FUNNEL_CHEST_PANEL_SELECT + std::to_string(_gameEnd.levelNo));
    DisplayUtil::fade(*_txtSubtitle);
    _chest->openAndShowKey(_houseNumber, [this] { showClose(); });
}

/// If the player doesn't press the button, the panel continues by itself after some time.
void ChestsPoiPanel::showClose()
{
    _continueButton->setVisible(true);
    tweenFrom(*_continueButton, 0.3, {.alpha = 0});
    later(chestTiming->autoClaimDelay, &ChestsPoiPanel::onContinue);
}

// Closing the panel in another way doesn't pass through here, so it isn't reported as a claim.
void ChestsPoiPanel::onContinue()
{
    FunnelController::funnel(FunnelController::FUNNEL_CHEST_PANEL_CLAIM + std::to_string(_gameEnd.levelNo));
    close();
}

void ChestsPoiPanel::close(std::function<void()> onClose)
{
    // exchange sets the flag and returns its old value, so a second call stops here and can't send
    // another end panel.
    if (std::exchange(_isClosed, true))
        return;
    // Without this, the timer could still report a claim after the button has closed the panel.
    cancelLater(&ChestsPoiPanel::onContinue);
    Panel::close(std::move(onClose));
    if (!Context::config()["NO_SUCCES_POI_PANEL"])
        dispatcher->send(OpenPanelEvent::POI_END_PANEL, {.initObj = _gameEnd});
    StatsController::current().clearRoundHash();
}
