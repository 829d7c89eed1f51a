#pragma once

#include "events/OpenAlertEvent.h"
#include "ui/OAlert.h"

/// Says for two seconds what a level plays for, or until the player presses anywhere.
class LevelGoalAlert : public OAlert {
public:
    using Init = LevelGoalInit;

    static constexpr double DELAY = 2; // seconds

    void createChildren() override;

private:
    bool _isClosed = false;

    void createGoals(const std::vector<TaskVO>& tasks);
    void onStageTouch(const struct TouchEvent& event);
    void leave();
};
