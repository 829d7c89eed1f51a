/*
 * Shows how an attempt at a house ended, in a won and a lost form. createChildren derives _isWon
 * and _houseNumber from the GameEndVO, and the other methods choose the key, mascot, button and
 * sound by them. After a win the button just closes the panel; after a loss it leads back to the
 * start panel of the same house. The opening, the end of the transition and the closing each
 * report a funnel step, which reportFunnelStep filters.
 */
#include "view/panels/map/PoiEndPanel.h"

#include "controller/AutoPopController.h"
#include "controller/VoiceLines.h"
#include "events/PanelEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/SoundsManager.h"
#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "model/LivesModel.h"
#include "services/EventsMap.h"
#include "services/FunnelController.h"
#include "ui/LayoutParts.h"
#include "utils/LayoutManager.h"
#include "utils/LogUtil.h"
#include "view/components/KeyIcon.h"
#include "view/components/SadMascot.h"
#include "view/panels/map/PoiExamples.h"

namespace {

constexpr int LAST_HOUSE_WITH_REPORTED_END_PANEL = 3;

GameEndVO exampleAttemptEnd(const char* ending)
{
    return {.levelNo = PoiExamples::FIRST_HOUSE, .mode = LevelVO::POI_LEVEL, .ending = ending};
}

const EventsMap::Route<PoiEndPanel> route{
    OpenPanelEvent::POI_END_PANEL,
    {{"won", exampleAttemptEnd(GameModel::END_SUCCESS)}, {"lost", exampleAttemptEnd(GameModel::END_TIMEOUT)}}};

} // namespace

void PoiEndPanel::createChildren()
{
    _gameEnd = initObj.as<GameEndVO>();
    // An ending other than END_SUCCESS counts as lost, whatever the reason.
    _isWon = _gameEnd.ending == GameModel::END_SUCCESS;
    const LevelVO* poi = LevelsModel::current().getLevel(_gameEnd.levelNo);
    if (!poi) {
        LogUtil::log("There is no point of interest", _gameEnd.levelNo);
        // The override would report a closing step here: _houseNumber is still 0, which is within
        // the limit for reported houses.
        return Panel::close();
    }
    // Must be set before the first funnel step, which puts this number into its text.
    _houseNumber = poi->level;
    reportFunnelStep(FunnelController::FUNNEL_POI_X_WON_PANEL_START);
    const LangManager& texts = LangManager::current();
    createCommonChildren("PoiEndPanel", texts.getLang("poi" + std::to_string(_houseNumber)));
    const LayoutParts parts(*this, "PoiEndPanel");
    parts.frame("holder");
    parts.text("txtStatus", texts.getLang(_isWon ? "panel_end_poi_won" : "panel_end_poi_lose"));
    createKey(parts);
    createMascot(parts, poi->map);
    createButton(parts);
    listen(*this, PanelEvent::ON_OPEN_TRANSITION_COMPLETE, &PoiEndPanel::onPanelOpened);
    announceContentReady();
}

void PoiEndPanel::createKey(const LayoutParts& parts)
{
    if (_isWon) {
        constexpr double PICTURE_BORDER_WIDTH = 4;
        const Rect field = LayoutManager::askRectangle(parts.key("holder"));
        const Ref<Container> window = addChild(make<Container>());
        // Cuts the animation off inside the frame's border. A field of 200 by 100 at (10, 20)
        // leaves 192 by 92 at (14, 24).
        window->setClip(Rect{field.x + PICTURE_BORDER_WIDTH, field.y + PICTURE_BORDER_WIDTH,
                             field.width - 2 * PICTURE_BORDER_WIDTH, field.height - 2 * PICTURE_BORDER_WIDTH});
        const Ref<Clip> glory = window->addChild(AssetsManager::current().createClipOrEmpty("GetPoiItem", "Common"));
        LayoutManager::apply(glory.get(), parts.key("itemsSupport"));
        glory->play(true);
    } else {
        parts.image("itemsSupport", "panels/itemsSupport");
    }
    addChild(make<KeyIcon>(parts.key("keyIcon"), "items/key" + std::to_string(_houseNumber)))->setWon(_isWon);
}

/// The picture is flipped if necessary, so that the guide looks at the key.
void PoiEndPanel::createMascot(const LayoutParts& parts, int map)
{
    const Ref<Image> mascot =
        _isWon ? parts.mascot("mascotWon", "panels/levelCompletedPicture", map) : addSadMascot(parts, "mascotFail");
    mascot->setTouchable(false);
}

void PoiEndPanel::createButton(const LayoutParts& parts)
{
    const LangManager& texts = LangManager::current();
    // Both forms use the same layout key, so the button has the same place after a win and a loss.
    const Ref<Button> button = _isWon ? parts.button("tryAgainButton", "panels/playButton",
                                                     texts.getLang("button_continue"), [this] { close(); })
                                      : parts.button("tryAgainButton", "panels/playButton",
                                                     texts.getLang("button_tryAgain"), [this] { onTryAgain(); });
    button->addShadow();
}

void PoiEndPanel::onPanelOpened()
{
    // The sound waits for the end of the opening transition. After a loss, the voice line depends
    // on how the attempt ended.
    if (_isWon)
        SoundsManager::current().playSound("poiComplete");
    else
        VoiceLines::playEndCurrentSound(_gameEnd.ending);
    reportFunnelStep(FunnelController::FUNNEL_POI_X_WON_PANEL_END);
}

// Reached just from the button of a lost attempt. The pending events are cleared before the panel
// closes and the start panel is requested.
void PoiEndPanel::onTryAgain()
{
    AutoPopController::current().clearPendingEvents();
    close();
    LivesModel::current().openLevelStartPanel(OpenPanelEvent::POI_START_PANEL, _gameEnd.levelNo);
}

void PoiEndPanel::close(std::function<void()> onClose)
{
    reportFunnelStep(FunnelController::FUNNEL_POI_X_WON_PANEL_CLOSE);
    Panel::close(std::move(onClose));
}

// Wins in houses up to number 3 are reported; losses and later houses are not.
void PoiEndPanel::reportFunnelStep(const char* step) const
{
    if (_isWon && _houseNumber <= LAST_HOUSE_WITH_REPORTED_END_PANEL)
        FunnelController::funnel(LangManager::current().setKeywords(step, _houseNumber));
}
