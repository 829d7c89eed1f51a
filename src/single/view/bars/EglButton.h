#pragma once

#include "records/BubbleVO.h"
#include "ui/Button.h"
#include "view/components/TimeLabel.h"

#include <vector>

/// The map's button for the endless levels ("Egl"), with the number of the next one. If the player has only limited
/// time for the current set of endless levels, a countdown shows the rest. Hidden while no endless level can be played.
class EglButton : public Container {
public:
    using OnChange = std::function<void()>;
    /// `onTimeUp` is called when the time for the current set of endless levels has ended.
    explicit EglButton(OnChange onTimeUp);

    void update();
    std::vector<BubbleVO> asTutorialBubble() const;

private:
    const OnChange _onTimeUp;
    Ref<Button> _button;
    Ref<TimeLabel> _countdown;

    void updateTimeLeft();
};
