#pragma once

#include "events/OpenAlertEvent.h"
#include "events/ServiceErrorEvent.h"
#include "view/alerts/PictureAlert.h"

/// Something that needs the server, the network or the store did not work.
class ServerErrorAlert : public PictureAlert {
public:
    using Init = ServerErrorInit;

    static constexpr const char* SIMPLE_ERROR = "simpleError";
    static constexpr const char* FATAL_ERROR = "fatalError"; // the program ends when it closes
    static constexpr const char* SMART_ERROR = "smartError"; // OK sends again

    ServerErrorAlert() : PictureAlert("ServerErrorAlert") {}

    void createChildren() override;
    void close(std::function<void()> onClose = {}) override;
    void dispose() override;

    /// For whoever has an error of his own to show.
    void callAfterClose(std::function<void()> what) { _afterClose.push_back(std::move(what)); }

private:
    ServerErrorInit _init;
    Ref<Button> _okButton;
    Ref<TextField> _connecting;
    std::vector<std::function<void()>> _afterClose;
    bool _isLeaving = false;

    void sendAgain();
    void onSent(const ServiceErrorEvent& event);
    void showConnecting(bool isConnecting);
};
