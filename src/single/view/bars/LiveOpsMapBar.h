#pragma once

#include "model/LiveOpsCalendar.h"
#include "ui/Button.h"
#include "ui/Group.h"

#include <map>

/// A button on the world map for each live event that runs, with the time that is left. It leads to the event's map.
class LiveOpsMapBar : public Container {
public:
    LiveOpsMapBar();

    /// So much room at the stage's head and foot is taken by others. Many buttons between them are smaller.
    void update(double head, double foot);

private:
    double _head = 0, _foot = 0;
    Ref<Group> _column;                  // none in the first moment, while the map comes up
    std::map<int, Ref<Button>> _buttons; // by the event

    void build();
    void showButtons();
    void addNew();
    void addButton(const LiveOpVO& op, size_t place);
    void place();
    void onTime();
};
