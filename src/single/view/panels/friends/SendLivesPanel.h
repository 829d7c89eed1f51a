#pragma once

#include "ui/Panel.h"
#include "view/panels/friends/SendLifeItem.h"

#include <string>
#include <vector>

/// Lets the player choose friends to whom he sends a life.
class SendLivesPanel : public Panel {
public:
    void createChildren() override;
    void onOrientationChange() override;

private:
    std::vector<std::string> _shownFriendIds; // in the order of the list
    std::vector<Ref<SendLifeItem>> _rows;
    Ref<Button> _selectAllButton, _sendButton;

    void resetFriendList();
    void chooseShownFriends();
    void createViews();
    void selectAll(bool isSelected);
    void updateButtons();
    void onFriendsChange();
    void onSend();
    std::vector<std::string> selectedIds() const;
};
