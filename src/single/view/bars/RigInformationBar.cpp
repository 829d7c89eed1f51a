#include "view/bars/RigInformationBar.h"

#include "model/EndGameLoopModel.h"
#include "systems/difficulty/PredictionLevelSystem.h"
#include "tween/Tween.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"

RigInformationBar::RigInformationBar(EventSender& bus)
    : _backdrop(addChild(make<Quad>(1, 1, 0))),
      _text(addChild(DisplayUtil::createTextFieldFromStyle(LayoutManager::askStyle("GameScreen.rigInfoTxt"))))
{
    setTouchable(false);
    _backdrop->setAlpha(0.45);
    _text->setHeight(_text->height() + 70);
    listen(bus, GameEvent::MAKE_PAIR, &RigInformationBar::onMakePair);
    listen(bus, GameEvent::RIG_MODE_CHANGED, &RigInformationBar::refresh);
    listen(bus, GameEvent::RIG_INFO_CHANGED, &RigInformationBar::refresh);
    refresh();
}

void RigInformationBar::onMakePair()
{
    cancelLater(&RigInformationBar::refresh);
    later(0.3, &RigInformationBar::refresh);
}

void RigInformationBar::refresh()
{
    _text->setText(*PredictionLevelSystem::rigModeStats + "\n" + *PredictionLevelSystem::rigInfo + "\n" +
                   *PredictionLevelSystem::shuffleInfo +
                   (EndGameLoopModel::isSetStarted() ? "\n" + EndGameLoopModel::current().info() : ""));
    const Rect written = _text->textBounds();
    _backdrop->setScaleX(_text->width());
    _backdrop->setScaleY(written.bottom() + 6);
}
