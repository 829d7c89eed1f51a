#pragma once

#include "display/NineSlice.h"
#include "touch/ScrollContainer.h"
#include "ui/Group.h"
#include "ui/Panel.h"
#include "ui/RadioGroup.h"

#include <optional>

class FriendLayoutParts;

/// Two tabs: gifts that the player can send to friends, and gifts that friends have sent to him.
class GiftsPanel : public Panel {
public:
    void createChildren() override;
    void dispose() override;

    void selectSendTab() const { _sendTab->send(Button::Event::TRIGGERED); }

private:
    Ref<Button> _sendTab, _receivedTab;
    std::optional<RadioGroup> _tabs;
    Ref<NineSlice> _holder;
    Ref<Container> _gifts, _mascots;
    Ref<ScrollContainer> _messages; // null if the player is not signed in
    Ref<Group> _messageRows;
    Ref<Container> _noMessagesView;

    void createViews();
    void onFriendsChange();
    Ref<Button> createTab(const FriendLayoutParts& parts, const std::string& name, const std::string& label) const;
    void createGifts(const FriendLayoutParts& parts);
    void showMascots();
    void createMessages(const FriendLayoutParts& parts);
    void showSelectedTab();
    void showMessages();
    void addMessageRows();
};
