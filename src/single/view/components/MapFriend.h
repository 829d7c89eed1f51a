#pragma once

#include "ui/Button.h"

#include <string>

struct FriendVO;

/// A friend's photo at the level that the friend has reached on the map. While a heart is shown, a tap on the photo
/// sends a life. The player himself has such a view, too.
class MapFriend : public Container {
public:
    /// `one` is null for the player while the server has no record of him.
    explicit MapFriend(const FriendVO* one);

    /// The position when friends at the same level are spread. Set and used by the view that spreads them.
    Point targetPos;

    /// Friends who are partly covered by others can't be tapped and show no heart.
    void setInFront(bool isInFront);
    /// Shows a default picture after the player has signed out.
    void setDefaultAvatar();

private:
    const std::string _userId; // empty for the player himself
    Ref<Container> _photo;
    Ref<Button> _sendLifeButton;

    void showPhoto(const std::string& address);
    void onSendLife();
    void updateSendLifeButton();
    void setSendLifeButtonVisible(bool isPossible);
};
