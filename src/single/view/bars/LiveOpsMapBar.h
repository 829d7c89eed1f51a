#pragma once

#include "model/LiveOpsCalendar.h"
#include "ui/Button.h"
#include "ui/Group.h"

#include <map>

/// A button on the world map for each live event that runs, with the time that is left. It leads to the event's map.
class LiveOpsMapBar : public Container {
public:
    LiveOpsMapBar();

    /// The button of the endless road lies below.
    void update(bool hasEglButton);

private:
    bool _hasEglButton = false;
    Ref<Group> _column;                  // none in the first moment, while the map comes up
    std::map<int, Ref<Button>> _buttons; // by the event

    void build();
    void showButtons();
    void addButton(const LiveOpVO& op);
    void place();
    void onTime();
};
