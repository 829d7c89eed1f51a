#pragma once

#include "ui/Button.h"

#include <string>

struct FriendVO;

/// A friend who stands at a level of the map. A tap on the face sends a life, as long as a heart shows. The player has
/// one, too.
class MapFriend : public Container {
public:
    /// None for a player whom the server does not know yet.
    explicit MapFriend(const FriendVO* one);

    /// Its place while friends stand close together; kept by whoever spreads them.
    Point targetPos;

    /// Whoever looks out behind another one takes no taps, and has no heart to tap.
    void setInFront(bool isInFront);
    /// A head without a face, after the logout.
    void setDefaultAvatar();

private:
    const std::string _userId; // "" for the player
    Ref<Container> _photo;
    Ref<Button> _sendLifeButton;

    void showPhoto(const std::string& address);
    void onSendLife();
    void updateSendLife();
    void showSendLife(bool isPossible);
};
