#pragma once

#include "ui/Panel.h"

/// Shows developers the data of the device.
class TestPanel : public Panel {
public:
    TestPanel() { offsets = Point(); }

protected:
    void createChildren() override;
};
