/*
 * Keeps two kinds of state apart: the items, which last until the friend list changes, and the
 * views, which `createViews` replaces at each change of orientation.
 */
#pragma once

#include "events/OpenPanelEvent.h"
#include "text/TextInput.h"
#include "touch/ScrollContainer.h"
#include "ui/Group.h"
#include "ui/Panel.h"
#include "view/panels/friends/InviteFriendItem.h"

#include <string>
#include <vector>

class FriendLayoutParts;

/// Lets the player choose friends to invite, to ask for a gift or to give one to.
class InviteFriendsPanel : public Panel {
public:
    using Init = InviteFriendsInit;

    void createChildren() override;
    void onOrientationChange() override;
    void dispose() override;

private:
    // Filled at the start of `createChildren`, because `friends()` and `createViews` depend on it.
    InviteFriendsInit _init;
    std::vector<Ref<InviteFriendItem>> _allItems; // also the friends that the search hides
    Ref<TextInput> _searchInput;
    Ref<ScrollContainer> _list;
    Ref<Group> _grid;
    Ref<Button> _leftButton, _rightButton, _selectAllButton, _sendButton;
    Tween _pageTween;

    const std::vector<FriendVO>& friends() const;
    void createFriendItems();
    // Expects the old views to be gone and `_allItems` to be filled; `searched` is the text to put
    // back into the search field.
    void createViews(const std::string& searched);
    void createSearchField(const FriendLayoutParts& parts, const std::string& searched);
    void createPageButtons(const FriendLayoutParts& parts);
    void clearSearch();
    void showMatchingFriends();
    void updateButtons();
    void updatePageButtons();
    void turnPage(int direction);
    void onPageTurned() { setTouchable(true); }
    void onSelectAll();
    void onFriendsChange();
    void onSend();
};
