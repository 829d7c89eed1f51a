#pragma once

#include "view/panels/friends/FriendChoice.h"

/// A friend who may be invited, or get a gift.
class InviteFriendItem : public FriendChoice {
public:
    explicit InviteFriendItem(const FriendVO& one) : FriendChoice(one) {}

protected:
    void build() override;
};
