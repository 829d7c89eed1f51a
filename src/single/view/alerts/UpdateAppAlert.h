#pragma once

#include "events/OpenAlertEvent.h"
#include "view/alerts/PictureAlert.h"

/// There is a newer build, which the player may or must take; or the server has something to say.
class UpdateAppAlert : public PictureAlert {
public:
    using Init = UpdateAppInit;

    static constexpr const char* FORCED_UPDATE_TYPE = "forcedUpdate";
    static constexpr const char* RECOMMENDED_UPDATE_TYPE = "recommendedUpdate";
    static constexpr const char* NOTIFICATION_TYPE = "notification";

    UpdateAppAlert() : PictureAlert("UpdateAppAlert") {}
    void createChildren() override;

private:
    UpdateAppInit _init;

    void createUpdateChildren(const std::string& kind);
    void createNotificationChildren();
    void onUpdate();
    void onAction();
};
