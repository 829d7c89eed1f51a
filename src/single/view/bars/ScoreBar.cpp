/*
 * Shows the attempt's score beside a translated label. The points are read from the game model at
 * the start and at each score event, so the bar keeps no score of its own. The label changes only
 * with the language.
 */
#include "view/bars/ScoreBar.h"

#include "events/ScoreEvent.h"
#include "events/UserEvent.h"
#include "managers/LangManager.h"
#include "model/GameModel.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "utils/StringUtil.h"

ScoreBar::ScoreBar(EventSender& dispatcher)
    : LevelBar(dispatcher),
      _txtLabel(addChild(DisplayUtil::createTextFieldFromStyle(LayoutManager::askStyle("ScoreBar.lblScore")))),
      _txtPoints(addChild(DisplayUtil::createTextFieldFromStyle(LayoutManager::askStyle("ScoreBar.txtScore"))))
{
    setTouchable(false);
    updateLabel();
}

void ScoreBar::setupListeners()
{
    listen(dispatcher, GameEvent::START_GAME, &ScoreBar::showPoints);
    listen(dispatcher, ScoreEvent::SCORE_UPDATE, &ScoreBar::showPoints);
    listen(dispatcher, UserEvent::LOCALE_CHANGE, &ScoreBar::updateLabel);
}

void ScoreBar::updateLabel()
{
    _txtLabel->setText(LangManager::current().getLang("score_label"));
}

void ScoreBar::showPoints()
{
    // The braces allow only a conversion to 64 bits that loses nothing.
    _txtPoints->setText(StringUtil::addDigitSeparators(int64_t{GameModel::current().score}));
}
