#pragma once

#include "ui/Panel.h"
#include "view/panels/friends/SendLifeItem.h"

#include <string>
#include <vector>

/// The player chooses friends who get a life.
class SendLivesPanel : public Panel {
public:
    void createChildren() override;
    void onTurn() override;

private:
    std::vector<std::string> _friends; // who is shown, in this order
    std::vector<Ref<SendLifeItem>> _rows;
    Ref<Button> _selectAllButton, _sendButton;

    void showFriends();
    void chooseFriends();
    void build();
    void selectAll(bool isSelected);
    void updateButtons();
    void onFriendsChange();
    void onSend();
    /// Of those who can get a life now.
    std::vector<std::string> selected() const;
};
