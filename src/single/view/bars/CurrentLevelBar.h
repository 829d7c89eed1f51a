#pragma once

#include "display/Container.h"
#include "events/GameEvent.h"
#include "text/TextField.h"

/// Shows the number of the level in play. Endless levels, live events and houses have numbers of their own.
class CurrentLevelBar : public Container {
public:
    explicit CurrentLevelBar(EventSender& dispatcher);

private:
    Ref<TextField> _txtLevelNo;
    Ref<TextField> _txtDesignedLevel; // for testers: the designed level on which an endless level is based

    void onStartGame(const GameEvent::AttemptStart& event);
};
