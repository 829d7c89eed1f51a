#pragma once

#include "ui/Panel.h"

class LayoutParts;

/// Base of the panels that ask the player for an opinion. Shows the guide above five stars.
class StarsPanel : public Panel {
protected:
    void createPicture(const LayoutParts& parts);
};
