#pragma once

#include "view/alerts/PictureAlert.h"

/// Tells a guest that only players who have signed in can share something, and offers to sign in.
class ConnectAlert : public PictureAlert {
public:
    ConnectAlert() : PictureAlert("ConnectAlert") {}
    void createChildren() override;

private:
    void onFacebookClick();
};
