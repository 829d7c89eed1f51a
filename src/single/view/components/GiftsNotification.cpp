#include "view/components/GiftsNotification.h"

#include "controller/Context.h"
#include "display/Image.h"
#include "events/HelperEvent.h"
#include "managers/AssetsManager.h"
#include "model/HelpersModel.h"
#include "ui/Parts.h"

GiftsNotification::GiftsNotification(bool listenForGiftEvents)
{
    setTouchable(false);
    addChild(make<Image>(AssetsManager::current().getTexture("notificationBubble")));
    _txtGifts = Parts(*this, "GiftsNotification").text("txtGifts", "");
    setValue(0);
    if (!listenForGiftEvents)
        return;
    listen(Context::dispatcher(), HelperEvent::MESSAGES_CHANGE, &GiftsNotification::countGifts);
    listen(Context::dispatcher(), HelperEvent::COOLDOWN_TICK, &GiftsNotification::countGifts); // one was accepted
    countGifts();
}

void GiftsNotification::countGifts()
{
    setValue(HelpersModel::current().giftsPendingAccept());
}

void GiftsNotification::setValue(int value)
{
    _txtGifts->setText(std::to_string(value));
    setVisible(value > 0);
}
