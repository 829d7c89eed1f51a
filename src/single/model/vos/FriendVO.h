#pragma once

#include "model/vos/UserVO.h"

/// A friend of the social network, or the player among them.
struct FriendVO {
    std::string userId;
    std::string username;
    std::string photoPath;
    int xpLevel = 0;
    int sendLifeCooldown = 0; // seconds until the player may send a life again
    bool invitationSent = false;
    std::map<int, LevelResultVO> levels; // by number

    int bestScore(int levelNo) const
    {
        const auto level = levels.find(levelNo);
        return level == levels.end() ? 0 : level->second.highScore;
    }
    /// The highest designed level with a score.
    int highestLevel() const;

    static void fields(auto&& field)
    {
        field("userId", &FriendVO::userId);
        field("username", &FriendVO::username);
        field("photoPath", &FriendVO::photoPath);
        field("xpLevel", &FriendVO::xpLevel);
        field("sendLifeCooldown", &FriendVO::sendLifeCooldown);
        field("invitationSent", &FriendVO::invitationSent);
    }
};
