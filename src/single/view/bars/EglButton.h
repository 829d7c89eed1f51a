#pragma once

#include "model/vos/BubbleVO.h"
#include "ui/Button.h"
#include "view/components/TimePlate.h"

#include <vector>

/// The map's way to the endless loop: the number of its present level, and the time that is left for the set if it has
/// to end. It shows while the loop can be played.
class EglButton : public Container {
public:
    using OnChange = std::function<void()>;
    /// The time was up.
    explicit EglButton(OnChange onEnd);

    void update();
    std::vector<BubbleVO> asTutorialBubble() const;

private:
    const OnChange _onEnd;
    Ref<Button> _button;
    Ref<TimePlate> _countdown;

    void updateTime();
};
