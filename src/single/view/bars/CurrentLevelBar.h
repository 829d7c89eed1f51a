#pragma once

#include "display/Container.h"
#include "events/GameEvent.h"
#include "text/TextField.h"

/// The number of the level.
class CurrentLevelBar : public Container {
public:
    explicit CurrentLevelBar(EventSender& dispatcher);

private:
    Ref<TextField> _number;
    Ref<TextField> _normalNo; // for testers: which level a set has taken

    void onStartGame(const GameEvent::Start& event);
};
