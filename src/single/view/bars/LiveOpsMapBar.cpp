#include "view/bars/LiveOpsMapBar.h"

#include "events/LiveOpsEvent.h"
#include "events/ScreenEvent.h"
#include "managers/AssetsManager.h"
#include "model/LiveOpsModel.h"
#include "services/Context.h"
#include "tween/Tween.h"
#include "utils/AlignUtil.h"
#include "utils/LayoutManager.h"

#include <algorithm>

LiveOpsMapBar::LiveOpsMapBar()
{
    later(0.5, &LiveOpsMapBar::createButtonColumn);
}

void LiveOpsMapBar::createButtonColumn()
{
    _buttonColumn = addChild(make<Group>(Group::VERTICAL_LAYOUT));
    EventSender& dispatcher = Context::dispatcher();
    listen(dispatcher, LiveOpsEvent::UPDATE_TIME, &LiveOpsMapBar::onTimeUpdate);
    listen(dispatcher, LiveOpsEvent::EVENT_FINISHED, &LiveOpsMapBar::recreateButtons);
    listen(dispatcher, LiveOpsEvent::EVENTS_LOADED, &LiveOpsMapBar::recreateButtons);
    listen(dispatcher, LiveOpsEvent::PICTURES_LOADED, &LiveOpsMapBar::recreateButtons);
    listen(dispatcher, ScreenEvent::RESIZE, &LiveOpsMapBar::updateLayout);
    recreateButtons();
}

void LiveOpsMapBar::update(double topMargin, double bottomMargin)
{
    _topMargin = topMargin;
    _bottomMargin = bottomMargin;
    if (_buttonColumn)
        recreateButtons();
}

void LiveOpsMapBar::recreateButtons()
{
    for (const auto& [id, button] : std::exchange(_buttons, {}))
        button->dispose();
    addMissingButtons();
    updateLayout();
}

/// Called again with each time update, since the server may report late that the player takes part in an event.
void LiveOpsMapBar::addMissingButtons()
{
    size_t index = 0;
    for (const char* type : {LiveOpVO::TYPE_REGULAR, LiveOpVO::TYPE_TRAINING})
        for (const Ref<LiveOpVO>& op : LiveOpsModel::current().getActiveOpsByType(type))
            if (_buttons.contains(op->event_id))
                ++index;
            else if (op->optin && op->timeToOut() > 0 && LiveOpsPictures::areLoaded(*op))
                addButton(*op, index++);
}

void LiveOpsMapBar::addButton(const LiveOpVO& op, size_t index)
{
    const Ref<Button> button = Button::createButton(
        AssetsManager::current().getTexture(op.artName() + "Button"),
        [id = op.event_id] { LiveOpsModel::current().openEvent(id); }, LiveOpsModel::formatTime(op.timeToOut()),
        LayoutManager::askStyle("MapScreen.liveOpButton.label"));
    button->name = op.artName() + "Button";
    _buttons[op.event_id] = _buttonColumn->addChildAt(button, index);
}

void LiveOpsMapBar::updateLayout()
{
    _buttonColumn->setScale(1);
    _buttonColumn->setScale(
        std::min(1.0, (AlignUtil::STAGE_HEIGHT - _topMargin - _bottomMargin) / std::max(1.0, _buttonColumn->height())));
    AlignUtil::rightBottom(AlignUtil::stageRect(), _buttonColumn.get(), {0, -_bottomMargin});
}

void LiveOpsMapBar::onTimeUpdate()
{
    for (auto it = _buttons.begin(); it != _buttons.end();) {
        const LiveOpVO* op = LiveOpsModel::current().getOpByEventId(it->first);
        if (op && op->isActiveStarted() && op->timeToOut() > 0) {
            it->second->setLabel(LiveOpsModel::formatTime(op->timeToOut()));
            ++it;
            continue;
        }
        it->second->dispose();
        it = _buttons.erase(it);
    }
    addMissingButtons();
    updateLayout();
}
