#pragma once

#include <string>

/// A gift that a friend has sent.
struct MessageVO {
    std::string requestId;
    std::string gift; // a booster's name, or "life"
    int quantity = 0;
    std::string targetName, targetId;
    std::string senderName, senderId;
    bool accepted = false;
    bool isSendingGiftBack = false; // the player has sent a gift back, and the server has not answered yet
};
