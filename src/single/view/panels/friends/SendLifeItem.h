#pragma once

#include "view/panels/friends/FriendChoice.h"

/// A friend in the list of `SendLivesPanel`.
class SendLifeItem : public FriendChoice {
public:
    explicit SendLifeItem(const FriendVO& one);

    /// The friend got a life a short time ago, and can't be chosen until some time has passed.
    bool isOnCooldown() const { return _isOnCooldown; }

protected:
    void createViews() override;

private:
    const bool _isOnCooldown;
};
