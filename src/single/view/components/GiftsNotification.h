#pragma once

#include "display/Container.h"
#include "text/TextField.h"

/// A bubble with a number, on the corner of a button. It shows from 1 on. By itself it counts the gifts of friends that
/// wait for the player.
class GiftsNotification : public Container {
public:
    explicit GiftsNotification(bool listenForGiftEvents = true);

    void setValue(int value);

private:
    Ref<TextField> _txtGifts;

    void countGifts();
};
