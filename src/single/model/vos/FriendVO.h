#pragma once

#include "service/Wait.h"
#include "utils/Fields.h"

#include <string>
#include <utility>
#include <vector>

/// A friend of the social network, or the player among them.
struct FriendVO {
    std::string userId;
    std::string username;
    std::string photoPath;
    int xpLevel = 0;
    Wait wait; // until the player may send a life again
    bool invitationSent = false;
    std::vector<std::pair<int, int>> highScores; // levels that have one, by number; the player's are in the own record
    int highestLevel = 0;                        // the highest designed one among them

    static void fields(auto&& field)
    {
        field("userId", &FriendVO::userId);
        field("username", &FriendVO::username);
        field("photoPath", &FriendVO::photoPath);
        field("xpLevel", &FriendVO::xpLevel);
        field("invitationSent", &FriendVO::invitationSent);
    }
};
