#pragma once

#include "events/OpenAlertEvent.h"
#include "events/ServiceErrorEvent.h"
#include "view/alerts/PictureAlert.h"

/// Tells the player that something has failed that needs the server, the network or the store.
class ServerErrorAlert : public PictureAlert {
public:
    using Init = ServerErrorInit;

    ServerErrorAlert() : PictureAlert("ServerErrorAlert") {}

    void createChildren() override;
    void close(std::function<void()> onClose = {}) override;

private:
    ServerErrorInit _init;
    Ref<Button> _okButton;
    Ref<TextField> _txtConnecting;
    bool _wasClosed = false;

    void retryServerCall();
    void onRetryResult(const ServiceErrorEvent& event);
    void showConnecting(bool isConnecting);
};
