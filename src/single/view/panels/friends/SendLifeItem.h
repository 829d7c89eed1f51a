#pragma once

#include "view/panels/friends/FriendChoice.h"

/// A friend who may get a life. Who has just got one waits, and can't be chosen.
class SendLifeItem : public FriendChoice {
public:
    explicit SendLifeItem(const FriendVO& one);

    bool isDisabled() const { return _isDisabled; }

protected:
    void build() override;

private:
    const bool _isDisabled;
};
