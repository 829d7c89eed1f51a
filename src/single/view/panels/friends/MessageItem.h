#pragma once

#include "display/Image.h"
#include "model/vos/MessageVO.h"
#include "ui/Button.h"

#include <string>

/// A gift of a friend: the player accepts it, if there is room, and may then send one back.
class MessageItem : public Container {
public:
    explicit MessageItem(const MessageVO& message);

private:
    /// What can be done with the gift now.
    struct State {
        std::string button;
        std::string label;
        void (MessageItem::*action)() = nullptr;
    };

    const std::string _requestId, _gift, _senderId;
    Ref<Image> _icon;   // of the gift
    std::string _shown; // the button's name
    Ref<Button> _button;

    State state() const;
    void updateButton();
    void onAccept();
    void onSendBack();
};
