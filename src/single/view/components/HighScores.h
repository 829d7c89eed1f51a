#pragma once

#include "display/Container.h"

#include <functional>
#include <string>
#include <vector>

struct FriendVO;

/// Who of the player's friends did best in a level, and who could be invited to try; beside the panels of the level.
class HighScores : public Container {
public:
    /// The panel closes when the player goes to sign in.
    HighScores(int levelNo, std::function<void()> closeHost);

private:
    const int _levelNo;
    const std::function<void()> _closeHost;
    std::vector<std::string> _invitable; // friends by their ids, in the order in which they are shown

    void build();
    std::vector<const FriendVO*> shownFriends();
};
