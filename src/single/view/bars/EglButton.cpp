/*
 * Mirrors EndGameLoopModel on the map. update() takes over availability and level number, while
 * time events go to updateTimeLeft(), which also handles the end of the countdown.
 */
#include "view/bars/EglButton.h"

#include "events/GameEvent.h"
#include "events/OpenPanelEvent.h"
#include "managers/LangManager.h"
#include "managers/ToolTipManager.h"
#include "model/EndGameLoopModel.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "ui/LayoutParts.h"
#include "utils/AlignUtil.h"

EglButton::EglButton(OnChange onTimeUp) : _onTimeUp(std::move(onTimeUp))
{
    _button = LayoutParts(*this, "MapScreen").button("eglButton", "eglButton", "1", [] {
        EndGameLoopModel::current().openStartPanel();
    });
    _countdown = addChild(make<TimeLabel>("txtEglCountdown"));
    ToolTipManager::current().assignToolTip(
        ToolTip::Text([] { return LangManager::current().getLang("tooltip_map_end_game_loop"); }), *_button, {},
        {std::string(AlignUtil::ALIGN_LEFT_TOP), Point{0, 100}});
    listen(Context::dispatcher(), GameEvent::END_GAME_LOOP_TIME_UPDATE, &EglButton::updateTimeLeft);
    update();
    updateTimeLeft();
}

void EglButton::update()
{
    const EndGameLoopModel& loop = EndGameLoopModel::current();
    setVisible(loop.isAvailable());
    _button->setLabel(std::to_string(loop.currentLevel()));
}

void EglButton::updateTimeLeft()
{
    // Read before setTime() changes it, so that the code below runs only on the step from some
    // time to none. Later events without time, or a set that never had a limit, don't call
    // _onTimeUp.
    const bool wasRunning = _countdown->hasTime();
    _countdown->setTime(EndGameLoopModel::current().expireTimeOut());
    if (!wasRunning || _countdown->hasTime())
        return;
    update();
    EventsMap::close(OpenPanelEvent::EGL_LEVEL_START_PANEL.name);
    _onTimeUp();
}

std::vector<BubbleVO> EglButton::asTutorialBubble() const
{
    // A hidden button gives an empty list, so no bubble points at an empty place.
    if (!isVisible())
        return {};
    return {BubbleVO::aroundObject(*_button, {3, 1, -4, -2}, 60)};
}
