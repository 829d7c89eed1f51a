#pragma once

#include "ui/OAlert.h"

/// Time stands still until the player goes on.
class PausedGameAlert : public OAlert {
public:
    void createChildren() override;
};
