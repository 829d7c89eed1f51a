#pragma once

#include "display/Container.h"
#include "events/GameEvent.h"

/// A bar of the level screen that only some kinds of levels need. While it is not active, it is hidden and receives no
/// events.
class LevelBar : public Container {
public:
    explicit LevelBar(EventSender& dispatcher) : dispatcher(dispatcher) { setVisible(false); }

    bool isActive() const { return _isActive; }
    void setActive(bool isActive)
    {
        if (std::exchange(_isActive, isActive) == isActive)
            return;
        setVisible(isActive);
        if (isActive)
            setupListeners();
        else
            dispatcher.removeListeners(*this);
    }

protected:
    EventSender& dispatcher;

    virtual void setupListeners() = 0;

private:
    bool _isActive = false;
};
