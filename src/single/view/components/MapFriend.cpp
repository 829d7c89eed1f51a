/*
 * Shows a round photo beneath a frame and, for a friend, a button that sends a life. An empty user
 * id stands for the player, who gets neither the button nor a tap action. The button is visible
 * only if the view is touchable and the friends model allows a life, so a change of either leads
 * to `updateSendLifeButton`.
 */
#include "view/components/MapFriend.h"

#include "events/UserEvent.h"
#include "model/FriendsModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "utils/DisplayUtil.h"
#include "view/components/FriendLayoutParts.h"

constexpr double PHOTO_RADIUS = 28; // without the ring around the photo

MapFriend::MapFriend(const FriendVO* one)
    : _userId(one && one->userId != UserModel::current().userId() ? one->userId : "")
{
    const bool isFriend = !_userId.empty();
    name = one ? one->username : "";
    showPhoto(one && Context::isFBConnected() ? one->photoPath : "");
    const LayoutParts parts(*this, "MapFriend");
    // Lies above the photo and must let taps through to it.
    parts.image("friendSupport", isFriend ? "mapFriend" : "mapMyself")->setTouchable(false);
    if (!isFriend)
        return;
    _sendLifeButton = parts.button("sendLifeButton", "sendLifeButtonSmall", "", [this] { onSendLife(); });
    updateSendLifeButton();
    listen(Context::dispatcher(), UserEvent::FRIENDS_LIVES_SENT, &MapFriend::updateSendLifeButton);
}

void MapFriend::setDefaultAvatar()
{
    showPhoto("");
}

void MapFriend::showPhoto(const std::string& address)
{
    if (_photo)
        _photo->dispose();
    _photo = FriendLayoutParts(*this, "MapFriend").roundPhoto("friendImage", address, PHOTO_RADIUS);
    // A photo made later would otherwise cover the frame and the button.
    moveChild(*_photo, 0);
    if (!_userId.empty())
        DisplayUtil::addTouchAction(*_photo, {.onRelease = [this](Point) { onSendLife(); }});
}

void MapFriend::onSendLife()
{
    FriendsModel& friends = FriendsModel::current();
    // The photo can be tapped even while the button is hidden, so this is checked again.
    if (!friends.canSendLife(_userId))
        return;
    friends.sendLife({_userId});
    setSendLifeButtonVisible(false);
}

void MapFriend::setInFront(bool isInFront)
{
    // Must come first, because `updateSendLifeButton` reads it.
    setTouchable(isInFront);
    if (_sendLifeButton)
        updateSendLifeButton();
}

void MapFriend::updateSendLifeButton()
{
    setSendLifeButtonVisible(isTouchable() && FriendsModel::current().canSendLife(_userId));
}

void MapFriend::setSendLifeButtonVisible(bool isPossible)
{
    _sendLifeButton->setVisible(isPossible);
}
