/*
 * Lays out one friend's entry: the background first, then the shared parts, and the name last.
 */
#include "view/panels/friends/InviteFriendItem.h"

#include "view/components/FriendLayoutParts.h"

void InviteFriendItem::createViews()
{
    const FriendLayoutParts parts(*this, "InviteFriendItem");
    parts.image("support", "panels/friendItem");
    createCommonViews(parts);
    parts.friendName("txtName", username());
}
