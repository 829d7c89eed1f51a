#pragma once

#include "view/alerts/PictureAlert.h"

/// Something can only be shared by players who have signed in.
class ConnectAlert : public PictureAlert {
public:
    ConnectAlert() : PictureAlert("ConnectAlert") {}
    void createChildren() override;

private:
    void onFacebook();
};
