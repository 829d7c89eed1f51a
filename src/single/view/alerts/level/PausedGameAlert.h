#pragma once

#include "ui/OAlert.h"

/// Pauses a level until the player continues. Nothing opens this alert in this version.
class PausedGameAlert : public OAlert {
public:
    void createChildren() override;
};
