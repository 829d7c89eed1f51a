#include "view/panels/friends/InviteFriendItem.h"

#include "view/components/FriendLayoutParts.h"

void InviteFriendItem::build()
{
    const FriendLayoutParts parts(*this, "InviteFriendItem");
    parts.image("support", "panels/friendItem");
    createCommonViews(parts);
    parts.friendName("txtName", username());
}
