#pragma once

#include "ui/Panel.h"

class Parts;

/// Base of the panels that ask for an opinion: the player's guide above five stars.
class StarsPanel : public Panel {
protected:
    void createPicture(const Parts& parts);
};
