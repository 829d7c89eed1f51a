/*
 * Keeps a badge in step with the number of gifts waiting in the model, and hides it at 0. Without
 * the events, the badge stays hidden until its owner calls showCount().
 */
#include "view/components/GiftsNotification.h"

#include "events/HelperEvent.h"
#include "model/HelpersModel.h"
#include "services/Context.h"
#include "utils/LayoutManager.h"

GiftsNotification::GiftsNotification(bool listenForGiftEvents) : CountBadge("notificationBubble")
{
    name = "giftsNotification";
    setLayout({}, LayoutManager::askStyle("GiftsNotification.txtGifts"));
    showCount(0);
    if (!listenForGiftEvents)
        return;
    listen(Context::dispatcher(), HelperEvent::MESSAGES_CHANGE, &GiftsNotification::updateGiftCount);
    // `COOLDOWN_TICK` is also sent after the player has accepted a gift
    listen(Context::dispatcher(), HelperEvent::COOLDOWN_TICK, &GiftsNotification::updateGiftCount);
    updateGiftCount();
}

void GiftsNotification::updateGiftCount()
{
    showCount(HelpersModel::current().giftsPendingAccept());
}

void GiftsNotification::showCount(int value)
{
    setNumber(value);
    setVisible(value > 0);
}

void GiftsNotification::moveToButtonCorner(double width)
{
    constexpr Point BADGE_CORNER_OFFSET{10, -10};
    // The badge sticks out by 10 to the right and to the top: on a button 100 wide, a circle of 30
    // is placed at x = 100 - 30 + 10 = 80, y = -10.
    setPosition(width - circleWidth() + BADGE_CORNER_OFFSET.x, BADGE_CORNER_OFFSET.y);
}
