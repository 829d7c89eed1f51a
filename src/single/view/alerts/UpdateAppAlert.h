#pragma once

#include "events/OpenAlertEvent.h"
#include "view/alerts/PictureAlert.h"

/// There is a newer build, which the player may or must take; or the server has something to say.
class UpdateAppAlert : public PictureAlert {
public:
    using Init = UpdateAppInit;

    UpdateAppAlert() : PictureAlert("UpdateAppAlert") {}
    void createChildren() override;

private:
    UpdateAppInit _init;

    void createUpdateChildren(const std::string& kind);
    void createNotificationChildren();
    void onUpdate();
    void onAction();
};
