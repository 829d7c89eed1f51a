/*
 * Keeps the selection of one friend apart from its display, so that an entry can be selected
 * before its views exist. createCommonViews() then passes the stored state to the new check mark.
 */
#include "view/panels/friends/FriendChoice.h"

#include "managers/SoundsManager.h"
#include "view/components/FriendLayoutParts.h"

FriendChoice::FriendChoice(const FriendVO& one) : _userId(one.userId), _photoPath(one.photoPath)
{
    name = one.username;
    listen(*this, DisplayEvent::ADDED_TO_STAGE, &FriendChoice::onAdded);
    listen(*this, TouchEvent::TOUCH, &FriendChoice::onTouch);
}

void FriendChoice::onAdded()
{
    // The check mark also tells whether the views exist. A createViews() that doesn't call
    // createCommonViews() would run again each time the entry is added to the stage.
    if (!_checkMark)
        createViews();
}

void FriendChoice::createCommonViews(const FriendLayoutParts& parts)
{
    parts.photo("photo", _photoPath);
    parts.image("photoSupport", "panels/passedFriendMyself");
    _checkMark = parts.checkbox("selectedButton");
    // The entry handles the tap itself, so the check mark must not react to it too.
    _checkMark->setTouchable(false);
    _checkMark->setSelected(_isSelected);
}

void FriendChoice::setSelected(bool isSelected)
{
    _isSelected = isSelected;
    if (_checkMark)
        _checkMark->setSelected(isSelected);
}

void FriendChoice::onTouch(const TouchEvent& event)
{
    const Touch* touch = event.findTouch(*this);
    if (!touch)
        return;
    const Point place = touch->positionIn(*this);
    if (touch->phase == Touch::Phase::BEGAN)
        _pressPosition = Button::isPressable(*this) ? std::optional(place) : std::nullopt;
    // A move of exactly 16 still counts as a tap, one of 17 doesn't.
    if (touch->phase != Touch::Phase::ENDED || !_pressPosition ||
        (place - *_pressPosition).length() >= TOUCH_THRESHOLD + 1)
        return;
    setSelected(!_isSelected);
    SoundsManager::current().playSound("selection");
    send(Button::Event::CHANGE);
}
