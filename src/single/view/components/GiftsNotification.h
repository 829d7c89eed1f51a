#pragma once

#include "view/components/CountBadge.h"

/// A bubble with a number, on the corner of a button. It shows from 1 on. By itself it counts the gifts of friends that
/// wait for the player.
class GiftsNotification : public CountBadge {
public:
    explicit GiftsNotification(bool listenForGiftEvents = true);

    void setValue(int value);
    /// Of a button that is so wide.
    void putOnCorner(double width);

private:
    void countGifts();
};
