/*
 * Keeps a column of buttons in step with the live events that the player has joined, and fits it
 * into a given area of the map. Until the column is created after a short delay, update() only
 * stores the area and scale. Later, loaded data or pictures, a finished event or a new area
 * rebuild the buttons, while a time update changes labels, removes ended events and adds missing
 * ones. Both ways end in updateLayout(), which takes size and position from occupiedArea().
 */
#include "view/bars/LiveOpsMapBar.h"

#include "events/LiveOpsEvent.h"
#include "managers/AssetsManager.h"
#include "model/LiveOpsModel.h"
#include "services/Context.h"
#include "tween/Tween.h"
#include "utils/AlignUtil.h"
#include "utils/LayoutManager.h"

#include <algorithm>

namespace {

constexpr double EVENT_BUTTON_WIDTH = 128, EVENT_BUTTON_HEIGHT = 146;

/// The gap between two buttons. It is negative on a wide screen, where the shadows of the buttons overlap.
double gapBetweenEventButtons()
{
    return AlignUtil::isLandscape() ? -12 : 0;
}

// Regular events come before training events, and the buttons in the column follow this order.
std::vector<Ref<LiveOpVO>> joinedLiveEvents()
{
    std::vector<Ref<LiveOpVO>> events;
    for (const char* type : {LiveOpVO::TYPE_REGULAR, LiveOpVO::TYPE_TRAINING})
        for (const Ref<LiveOpVO>& op : LiveOpsModel::current().getActiveOpsByType(type))
            if (op->optin && op->timeToOut() > 0)
                events.push_back(op);
    return events;
}

} // namespace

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
    recreateButtons();
}

void LiveOpsMapBar::update(const Rect& area, double scale)
{
    _areaForButtons = area;
    _buttonScale = scale;
    if (_buttonColumn)
        recreateButtons();
}

void LiveOpsMapBar::recreateButtons()
{
    // The map has to be empty before addMissingButtons() runs, because that method skips events
    // whose id is still in it.
    for (const auto& [id, button] : std::exchange(_buttons, {}))
        button->dispose();
    addMissingButtons();
    updateLayout();
}

/// Called again with each time update, since the server may report late that the player takes part in an event.
void LiveOpsMapBar::addMissingButtons()
{
    // The place in the column for the next button. If A and C have buttons and B is new, A moves
    // the index to 1 and B is inserted there, before C. Events whose pictures aren't loaded yet
    // take no place.
    size_t index = 0;
    for (const Ref<LiveOpVO>& op : joinedLiveEvents())
        if (_buttons.contains(op->event_id))
            ++index;
        else if (LiveOpsPictures::areLoaded(*op))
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
    const Rect place = occupiedArea();
    _buttonColumn->setVerticalGap(gapBetweenEventButtons());
    // Gets the scale back from the width: 64 / 128 = 0.5.
    _buttonColumn->setScale(place.width / EVENT_BUTTON_WIDTH);
    _buttonColumn->setPosition(place.x, place.y);
}

Rect LiveOpsMapBar::occupiedArea() const
{
    const auto count = static_cast<double>(_buttonColumn ? _buttonColumn->childCount() : joinedLiveEvents().size());
    // Three buttons on a wide stage need 3 * 146 - 2 * 12 = 414. If the area is 207 high, the
    // scale is at most 207 / 414 = 0.5. Without buttons the scale is 0, which avoids a division by
    // zero and makes the area empty.
    const double height = count * EVENT_BUTTON_HEIGHT + (count - 1) * gapBetweenEventButtons();
    const double scale = count == 0 ? 0 : std::min(_buttonScale, _areaForButtons.height / height);
    return {_areaForButtons.right() - EVENT_BUTTON_WIDTH * scale,
            AlignUtil::isLandscape() ? _areaForButtons.y : _areaForButtons.bottom() - height * scale,
            EVENT_BUTTON_WIDTH * scale, height * scale};
}

void LiveOpsMapBar::onTimeUpdate()
{
    // erase() returns the next entry, so the iterator only advances by itself for buttons that
    // stay. An event that the model no longer finds loses its button too.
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
