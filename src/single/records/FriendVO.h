#pragma once

#include "service/Countdown.h"
#include "utils/Fields.h"

#include <string>

/// A friend from the social network. There is such a record for the player, too, who also appears in lists of friends.
struct FriendVO {
    std::string userId;
    std::string username;
    std::string photoPath;
    int xpLevel = 0;
    Countdown lifeCooldown; // until the player can send this friend another life
    bool invitationSent = false;
    Value scores;         // high scores by level, packed; the player's own scores are in `UserVO`
    int highestLevel = 0; // the highest level with a score, not counting houses

    /// The friend's high score in a level, or 0.
    int scoreOf(int levelNo) const;

    /// Replaces the server's two long lists of levels and scores by the packed `scores`. Takes long, so it can run on a
    /// worker thread.
    static void packScoresInRecord(const Value& entry);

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
