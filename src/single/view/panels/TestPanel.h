#pragma once

#include "ui/Panel.h"

/// What the device says of itself.
class TestPanel : public Panel {
public:
    TestPanel() { offsets = Point(); }

protected:
    void createChildren() override;
};
