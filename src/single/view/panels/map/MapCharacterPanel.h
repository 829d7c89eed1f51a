/*
 * Declares a panel without views that turns its init data into an event.
 */
#pragma once

#include "events/MapCharacterInit.h"
#include "view/panels/UnseenPanel.h"

/// The map's character moves.
class MapCharacterPanel : public UnseenPanel {
public:
    using Init = MapCharacterInit;

protected:
    void begin() override;
};
