#pragma once

#include "time/Timer.h"
#include "ui/Panel.h"

/// Shown while the player signs in. Tells him if that fails.
class FBConnectingPanel : public Panel {
public:
    void createChildren() override;
    void close(std::function<void()> onClose = {}) override;

private:
    Ref<Image> _bird;
    Ref<TextField> _txtBody;
    Ref<Button> _okButton;
    Timer _titleDotsTimer;
    bool _isWaitingForLogin = true;

    void onUserLoaded();
    void onLoginEnded();
    void onLoginFailed();
};
