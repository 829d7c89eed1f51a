#pragma once

#include "base/Static.h"
#include "view/screens/PlainScreen.h"

/// The world map.
class MapScreen : public PlainScreen {
public:
    inline static Static<int> SELECTED_MAP{1}; // that is shown

    MapScreen() : PlainScreen("mapScreen") {}

    void show(const InitObject& init) override;
    void hide() override;

private:
    void goOn();
};
