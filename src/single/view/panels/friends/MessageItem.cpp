/*
 * Shows one received gift with a single button for what the player can do with it now.
 * `buttonState` derives the button's name, label and action from the helpers model, and
 * `updateButton` applies them. Five events run `updateButton` again, so the entry follows the
 * cooldown, the free space and the friends.
 */
#include "view/panels/friends/MessageItem.h"

#include "events/HelperEvent.h"
#include "events/LifeEvent.h"
#include "events/UserEvent.h"
#include "managers/LangManager.h"
#include "model/FriendsModel.h"
#include "model/HelpersModel.h"
#include "services/Context.h"
#include "utils/LayoutManager.h"
#include "utils/StringUtil.h"
#include "view/components/ClaimFlight.h"
#include "view/components/FriendLayoutParts.h"

MessageItem::MessageItem(const MessageVO& message)
    : _requestId(message.requestId), _gift(message.gift), _senderId(message.senderId)
{
    name = message.requestId;
    const LangManager& texts = LangManager::current();
    const FriendLayoutParts parts(*this, "MessageItem");
    parts.image("support", "panels/giftSupport");
    parts.photo("photo", FriendsModel::current().getFriendPhoto(_senderId));
    parts.image("photoSupport", "panels/passedFriendMyself");
    parts.image("iconHolder", "panels/iconHolder");
    _giftIcon = parts.fittedImage("icon", _gift == HelpersModel::LIFE_GIFT ? "icons/livesIcon"
                                                                           : "helpers/" + _gift + "SmallIcon");
    _txtMessage = parts.friendName("txtMessage", message.senderName, [&](const std::string& sender) {
        return texts.getLang("panel_gifts_message", sender, texts.getLang("helper_" + _gift));
    });
    _txtQuestion = parts.text("txtQuestion", texts.getLang("panel_gifts_question"));
    // The two texts must exist by now, since this call shows or hides one and positions the other.
    updateButton();
    EventSender& dispatcher = Context::dispatcher();
    listen(dispatcher, HelperEvent::COOLDOWN_TICK, &MessageItem::updateButton);
    listen(dispatcher, HelperEvent::HELPERS_DATA_CHANGE, &MessageItem::updateButton);
    listen(dispatcher, LifeEvent::LIVES_CHANGE, &MessageItem::updateButton);
    listen(dispatcher, UserEvent::FRIENDS_LIVES_SENT, &MessageItem::updateButton);
    listen(dispatcher, UserEvent::FRIENDS_CHANGE, &MessageItem::updateButton);
}

MessageItem::ButtonState MessageItem::buttonState() const
{
    const HelpersModel& helpers = HelpersModel::current();
    const LangManager& texts = LangManager::current();
    // An accepted gift is tested first, because space and cooldown no longer matter for it: a life
    // that filled up the lives shows the send-back button, not the one for a reached maximum.
    // Without an action the button is greyed out.
    if (helpers.isGiftAccepted(_requestId))
        return {"sendBackButton", texts.getLang("button_sendBack"),
                helpers.canSendGiftBack(_requestId) ? &MessageItem::onSendGiftBack : nullptr};
    if (helpers.maxReached(_gift))
        return {"maxReachedButton", texts.getLang("button_maxReached")};
    // Zero seconds means that there is no cooldown, and the gift can be accepted.
    if (const int seconds = helpers.getCooldown(_gift))
        return {"cooldownButton", StringUtil::formatTime(seconds)};
    return {"acceptButton", texts.getLang("button_accept"), &MessageItem::onAccept};
}

void MessageItem::updateButton()
{
    const ButtonState now = buttonState();
    // A new button is made only when its name changes, so a cooldown tick just alters the label.
    // `_buttonName` starts out empty, so the first call creates a button.
    if (std::exchange(_buttonName, now.button) != now.button) {
        if (_button)
            _button->dispose();
        _button = LayoutParts(*this, "MessageItem").button(now.button, "panels/" + now.button, now.label, [this] {
            // The state is worked out again at the press, since it can differ from the one last
            // shown.
            if (const auto action = buttonState().action)
                (this->*action)();
        });
    }
    _button->setLabel(now.label);
    _button->setEnabledOrGreyedOut(now.action);
    const bool canAccept = now.action == &MessageItem::onAccept;
    _txtQuestion->setVisible(canAccept);
    // The message moves to another place when the question below is hidden.
    LayoutManager::position(_txtMessage.get(), canAccept ? "MessageItem.txtMessage" : "MessageItem.txtMessageAlone");
}

/// Does nothing if the player has signed out in the meantime.
void MessageItem::onAccept()
{
    if (!Context::isFBConnected())
        return;
    HelpersModel::current().acceptGift(_gift, _requestId);
    if (_gift == HelpersModel::LIFE_GIFT)
        ClaimFlight::animateLifeToBar(*_giftIcon);
}

void MessageItem::onSendGiftBack()
{
    HelpersModel::current().sendGiftBack(_requestId);
    // Refreshes the button directly instead of relying on an event.
    updateButton();
}
