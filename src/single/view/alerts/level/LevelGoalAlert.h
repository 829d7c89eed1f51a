#pragma once

#include "events/OpenAlertEvent.h"
#include "ui/OAlert.h"

/// Shows the tasks of a level for two seconds, or until the player touches the screen.
class LevelGoalAlert : public OAlert {
public:
    using Init = LevelGoalInit;

    static constexpr double DELAY = 2; // the alert closes after this many seconds

    void createChildren() override;

private:
    bool _isClosed = false;

    void createGoals(const std::vector<TaskVO>& tasks);
    void onStageTouch(const struct TouchEvent& event);
    void closeIfOpen();
};
