#pragma once

#include "display/Container.h"

#include <string>

/// A gift that the player can send, with a button that leads to the list of friends.
class GiftItem : public Container {
public:
    explicit GiftItem(const std::string& gift);
};
