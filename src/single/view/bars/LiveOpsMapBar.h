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

    /// Puts the buttons at the right edge of this area of the stage: at its top if the stage is wide, otherwise at its
    /// bottom. Buttons that don't fit there are smaller than `scale`.
    void update(const Rect& area, double scale);
    /// The part of the stage that the buttons take. Before they are created, the part that they will take.
    Rect occupiedArea() const;

private:
    Rect _areaForButtons;
    double _buttonScale = 1;
    Ref<Group> _buttonColumn;            // created half a second after the map has opened
    std::map<int, Ref<Button>> _buttons; // by event id

    void createButtonColumn();
    void recreateButtons();
    void addMissingButtons();
    void addButton(const LiveOpVO& op, size_t index);
    void updateLayout();
    void onTimeUpdate();
};
