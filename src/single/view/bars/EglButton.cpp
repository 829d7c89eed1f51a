#include "view/bars/EglButton.h"

#include "controller/Context.h"
#include "controller/EventsMap.h"
#include "events/GameEvent.h"
#include "events/OpenPanelEvent.h"
#include "managers/LangManager.h"
#include "managers/ToolTipManager.h"
#include "model/EndGameLoopModel.h"
#include "ui/Parts.h"
#include "utils/AlignUtil.h"
#include "utils/StringUtil.h"

EglButton::EglButton(OnChange onEnd) : _onEnd(std::move(onEnd))
{
    const Parts parts(*this, "MapScreen");
    _button = parts.button("eglButton", "eglButton", "", [] { EndGameLoopModel::current().openStartPanel(); });
    _countdown = parts.text("txtEglCountdown", "");
    _countdown->setTouchable(false);
    ToolTipManager::current().assignToolTip(
        ToolTip::Text([] { return LangManager::current().getLang("tooltip_map_end_game_loop"); }), *_button, {},
        {std::string(AlignUtil::ALIGN_LEFT_TOP), Point{0, 100}});
    listen(Context::dispatcher(), GameEvent::END_GAME_LOOP_TIME_UPDATE, &EglButton::updateTime);
    update();
    updateTime();
}

void EglButton::update()
{
    const EndGameLoopModel& loop = EndGameLoopModel::current();
    setVisible(loop.isAvailable());
    _button->setLabel(std::to_string(loop.currentLevel()));
}

void EglButton::updateTime()
{
    const int seconds = EndGameLoopModel::current().expireTimeOut();
    if (seconds > 0)
        return _countdown->setText(StringUtil::formatTime(seconds));
    if (_countdown->text().empty())
        return;
    _countdown->setText("");
    update();
    EventsMap::close(OpenPanelEvent::EGL_LEVEL_START_PANEL.name);
    _onEnd();
}

std::vector<BubbleVO> EglButton::asTutorialBubble() const
{
    if (!isVisible())
        return {};
    return {BubbleVO::around(*_button, {3, 1, -4, -2}, 60)};
}
