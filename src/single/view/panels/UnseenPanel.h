#pragma once

#include "ui/Panel.h"

/// Lets something on the map take its turn among the panels: while it is open nothing else comes up and nothing can be
/// touched. The map closes it.
class UnseenPanel : public Panel {
public:
    void createChildren() override;

protected:
    /// Tells the map.
    virtual void begin() = 0;
};
