/*
 * Picks the number to show when an attempt starts, from the endless levels, the live event, the
 * house levels or the event itself. The text stays as it is until the next start, so the models
 * have to be up to date when `START_GAME` is sent.
 */
#include "view/bars/CurrentLevelBar.h"

#include "display/Image.h"
#include "managers/AssetsManager.h"
#include "model/EndGameLoopModel.h"
#include "model/LevelsModel.h"
#include "model/LiveOpsModel.h"
#include "services/Context.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"

CurrentLevelBar::CurrentLevelBar(EventSender& dispatcher)
{
    setTouchable(false);
    const Ref<Image> support = addChild(make<Image>(AssetsManager::current().getTexture("levelSupport")));
    LayoutManager::apply(support.get(), "CurrentLevelBar.support");
    _txtLevelNo = addChild(DisplayUtil::createTextFieldFromStyle(LayoutManager::askStyle("CurrentLevelBar.txtLevel")));
    // Both settings are needed; otherwise the pointer stays null and `onStartGame` skips this
    // text.
    if (Context::config()["TESTING_MODE"] && Context::config()["SHOW_TESTING_MODE_TEXT"])
        _txtDesignedLevel =
            addChild(DisplayUtil::createTextFieldFromStyle(LayoutManager::askStyle("CurrentLevelBar.txtNormalNo")));
    listen(dispatcher, GameEvent::START_GAME, &CurrentLevelBar::onStartGame);
}

/// Endless levels and live events count their own levels from 1, and houses have numbers of their own.
void CurrentLevelBar::onStartGame(const GameEvent::AttemptStart& event)
{
    int number = event.level;
    // The order decides if several cases apply: a started endless set comes before a live event,
    // and both come before a house level.
    if (EndGameLoopModel::isSetStarted())
        number = EndGameLoopModel::current().currentLevel();
    else if (LiveOpsModel::isActive())
        number = LiveOpsModel::current().currentLevelNo();
    else if (event.mode == LevelVO::POI_LEVEL)
        number = LevelsModel::current().getPoiLevel(event.level);
    _txtLevelNo->setText(std::to_string(number));
    // Emptied outside endless levels, so that no number from an earlier attempt remains.
    if (_txtDesignedLevel)
        _txtDesignedLevel->setText(EndGameLoopModel::isSetStarted() ? "Normal No: " + std::to_string(event.level) : "");
}
