#pragma once

#include "display/Container.h"
#include "display/Image.h"
#include "model/vos/BubbleVO.h"

#include <functional>

/// A world to be chosen. One that the player has not reached is grey, and a tap tells when it opens; an arrow points at
/// the newest.
class WorldButton : public Container {
public:
    enum class State { OPEN, CURRENT, CLOSED };

    WorldButton(int no, State state, std::function<void(int no)> action);

    /// On the stage, without the arrow.
    BubbleVO getButtonAsTutorialBubble();

private:
    Ref<Image> _picture;
    Ref<Image> _arrow;

    void tellWhenOpen(int no);
};
