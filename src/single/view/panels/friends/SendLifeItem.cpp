/*
 * Builds the entry of a friend who can get a life. A friend on cooldown can't be touched, and his
 * entry has a paler background and no life icon.
 */
#include "view/panels/friends/SendLifeItem.h"

#include "managers/LangManager.h"
#include "model/FriendsModel.h"
#include "view/components/FriendLayoutParts.h"

constexpr double DISABLED_ITEM_ALPHA = 0.7;

// The cooldown is read once, so the entry has to be replaced when the friend's state changes.
SendLifeItem::SendLifeItem(const FriendVO& one) : FriendChoice(one), _isOnCooldown(!FriendsModel::canSendLife(one))
{
    setTouchable(!_isOnCooldown);
}

void SendLifeItem::createViews()
{
    const LangManager& texts = LangManager::current();
    const FriendLayoutParts parts(*this, "SendLifeItem");
    const Ref<Image> support = parts.image("support", "panels/giftSupport");
    createCommonViews(parts);
    parts.friendName("txtReceiver", username(),
                     [&texts](const std::string& shown) { return texts.getLang("panel_sendLives_receiver", shown); });
    parts.text("txtExtraLife", texts.getLang("panel_sendLives_extraLife"));
    if (_isOnCooldown)
        support->setAlpha(DISABLED_ITEM_ALPHA);
    else
        parts.image("life", "icons/livesIcon");
}
