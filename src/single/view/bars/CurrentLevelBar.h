#pragma once

#include "display/Container.h"
#include "events/GameEvent.h"
#include "text/TextField.h"

/// The number of the level in play, as the player counts it.
class CurrentLevelBar : public Container {
public:
    explicit CurrentLevelBar(EventSender& dispatcher);

private:
    Ref<TextField> _number;
    Ref<TextField> _txtDesignedLevel; // for testers: the designed level on which an endless level is based

    void onStartGame(const GameEvent::Start& event);
};
