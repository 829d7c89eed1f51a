#pragma once

#include "view/screens/PlainScreen.h"

/// The map of a live event.
class LiveOpMapScreen : public PlainScreen {
public:
    LiveOpMapScreen() : PlainScreen("liveOpMapScreen") {}

    void hide() override;
};
