#pragma once

#include "display/Container.h"

#include <functional>
#include <string>
#include <vector>

struct FriendVO;

/// Lists the best scores of the player's friends in a level, and friends who can be invited. Shown next to the panels
/// of the level.
class HighScores : public Container {
public:
    /// `closeHost` closes the panel when the player wants to sign in.
    HighScores(int levelNo, std::function<void()> closeHost);

private:
    const int _levelNo;
    const std::function<void()> _closeHost;
    /// The user ids of friends who can be invited, in the order in which they are shown.
    std::vector<std::string> _invitableFriends;

    void createChildren();
    std::vector<const FriendVO*> shownFriends();
};
