#pragma once

#include "view/panels/friends/FriendChoice.h"

/// A friend in the list of `InviteFriendsPanel`.
class InviteFriendItem : public FriendChoice {
public:
    explicit InviteFriendItem(const FriendVO& one) : FriendChoice(one) {}

protected:
    void createViews() override;
};
