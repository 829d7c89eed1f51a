#pragma once

#include "display/Image.h"
#include "records/MessageVO.h"
#include "text/TextField.h"
#include "ui/Button.h"

#include <string>

/// A gift from a friend, in the list of `GiftsPanel`. The player accepts it, if he has space for it, and can then send
/// one back.
class MessageItem : public Container {
public:
    explicit MessageItem(const MessageVO& message);

private:
    /// The button for what the player can do with the gift now.
    struct ButtonState {
        std::string button;
        std::string label;
        void (MessageItem::*action)() = nullptr;
    };

    const std::string _requestId, _gift, _senderId;
    Ref<Image> _giftIcon;
    Ref<TextField> _txtMessage, _txtQuestion; // the question is only visible while the gift can be accepted
    std::string _buttonName;
    Ref<Button> _button;

    ButtonState buttonState() const;
    void updateButton();
    void onAccept();
    void onSendGiftBack();
};
