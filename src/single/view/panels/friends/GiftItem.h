#pragma once

#include "display/Container.h"

#include <string>

/// A gift to send: its picture, its name and the way to the friends.
class GiftItem : public Container {
public:
    explicit GiftItem(const std::string& gift);
};
