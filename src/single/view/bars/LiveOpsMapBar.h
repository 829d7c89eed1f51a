#pragma once

#include "model/LiveOpsCalendar.h"
#include "ui/Button.h"
#include "ui/Group.h"

#include <map>

/// The world map's buttons for the live events that are running, with the time that is left. A tap opens the event's
/// map.
class LiveOpsMapBar : public Container {
public:
    LiveOpsMapBar();

    /// `topMargin` and `bottomMargin` are the parts of the stage's height that other views take. If the buttons don't
    /// fit between them, they are scaled down.
    void update(double topMargin, double bottomMargin);

private:
    double _topMargin = 0, _bottomMargin = 0;
    Ref<Group> _buttonColumn;            // created half a second after the map has opened
    std::map<int, Ref<Button>> _buttons; // by event id

    void createButtonColumn();
    void recreateButtons();
    void addMissingButtons();
    void addButton(const LiveOpVO& op, size_t index);
    void updateLayout();
    void onTimeUpdate();
};
