#pragma once

#include "events/OpenAlertEvent.h"
#include "view/alerts/PictureAlert.h"

/// Tells the player about a new version of the game, which he can or must install, or shows a notification from the
/// server.
class UpdateAppAlert : public PictureAlert {
public:
    using Init = UpdateAppInit;

    UpdateAppAlert() : PictureAlert("UpdateAppAlert") {}
    void createChildren() override;

private:
    UpdateAppInit _init;

    void createUpdatePrompt(const std::string& kind);
    void createNotificationContent();
    void onUpdate();
    void onAction();
};
