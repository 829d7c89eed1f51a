#pragma once

#include "service/Wait.h"
#include "utils/Fields.h"

#include <string>

/// A friend of the social network, or the player among them.
struct FriendVO {
    std::string userId;
    std::string username;
    std::string photoPath;
    int xpLevel = 0;
    Wait wait; // until the player may send a life again
    bool invitationSent = false;
    Value scores;         // a table of them, by level; the player's are in the own record
    int highestLevel = 0; // the highest designed one among them

    /// 0 for none.
    int scoreOf(int levelNo) const;

    /// Puts what the server tells of a friend's levels, in two long lists, into a table. `Workers` can do it.
    static void shorten(const Value& entry);

    static void fields(auto&& field)
    {
        field("userId", &FriendVO::userId);
        field("username", &FriendVO::username);
        field("photoPath", &FriendVO::photoPath);
        field("xpLevel", &FriendVO::xpLevel);
        field("invitationSent", &FriendVO::invitationSent);
        field("scores", &FriendVO::scores);
        field("highestLevel", &FriendVO::highestLevel);
    }
};
