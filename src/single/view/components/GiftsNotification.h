#pragma once

#include "view/components/CountBadge.h"

/// A badge with a number on the corner of a button, hidden while the number is 0. By default it shows how many gifts of
/// friends the player has not accepted yet.
class GiftsNotification : public CountBadge {
public:
    explicit GiftsNotification(bool listenForGiftEvents = true);

    void showCount(int value);
    /// `width` is the width of the button.
    void moveToButtonCorner(double width);

private:
    void updateGiftCount();
};
