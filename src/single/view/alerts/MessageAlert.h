#pragma once

#include "events/OpenAlertEvent.h"
#include "view/alerts/PictureAlert.h"

/// Shows a single sentence. Nothing opens this alert in this version.
class MessageAlert : public PictureAlert {
public:
    using Init = MessageInit;

    MessageAlert() : PictureAlert("MessageAlert") {}
    void createChildren() override;
};
