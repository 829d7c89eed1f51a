#pragma once

#include "view/panels/friends/FriendChoice.h"

/// A friend in the list of `SendLivesPanel`. A friend who got a life recently can't be chosen.
class SendLifeItem : public FriendChoice {
public:
    explicit SendLifeItem(const FriendVO& one);

    bool isOnCooldown() const { return _isOnCooldown; }

protected:
    void build() override;

private:
    const bool _isOnCooldown;
};
