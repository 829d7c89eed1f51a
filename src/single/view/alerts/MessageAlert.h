#pragma once

#include "events/OpenAlertEvent.h"
#include "view/alerts/PictureAlert.h"

/// One sentence.
class MessageAlert : public PictureAlert {
public:
    using Init = MessageInit;

    MessageAlert() : PictureAlert("MessageAlert") {}
    void createChildren() override;
};
