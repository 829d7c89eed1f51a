#include "view/panels/friends/FriendChoice.h"

#include "managers/SoundsManager.h"
#include "view/components/FriendParts.h"

FriendChoice::FriendChoice(const FriendVO& one) : _userId(one.userId), _photoPath(one.photoPath)
{
    name = one.username;
    listen(*this, DisplayEvent::ADDED_TO_STAGE, &FriendChoice::onAdded);
    listen(*this, TouchEvent::TOUCH, &FriendChoice::onTouch);
}

void FriendChoice::onAdded()
{
    if (!_tick)
        build();
}

void FriendChoice::createCommon(const FriendParts& parts)
{
    parts.photo("photo", _photoPath);
    parts.image("photoSupport", "panels/passedFriendMyself");
    _tick = parts.tick("selectedButton");
    _tick->setTouchable(false);
    _tick->setSelected(_isSelected);
}

void FriendChoice::setSelected(bool isSelected)
{
    _isSelected = isSelected;
    if (_tick)
        _tick->setSelected(isSelected);
}

void FriendChoice::onTouch(const TouchEvent& event)
{
    const Touch* touch = event.on(*this);
    if (!touch)
        return;
    const Point place = touch->placeIn(*this);
    if (touch->phase == Touch::Phase::BEGAN)
        _pressedAt = Button::isSeen(*this) ? std::optional(place) : std::nullopt;
    if (touch->phase != Touch::Phase::ENDED || !_pressedAt || (place - *_pressedAt).length() >= TOUCH_THRESHOLD + 1)
        return;
    setSelected(!_isSelected);
    SoundsManager::current().playSound("selection");
    send(Button::Event::CHANGE);
}
