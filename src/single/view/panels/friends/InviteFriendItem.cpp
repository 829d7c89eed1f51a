#include "view/panels/friends/InviteFriendItem.h"

#include "view/components/FriendLayoutParts.h"

void InviteFriendItem::build()
{
    const FriendLayoutParts parts(*this, "InviteFriendItem");
    parts.image("support", "panels/friendItem");
    createCommon(parts);
    parts.friendName("txtName", username());
}
