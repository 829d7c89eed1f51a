#pragma once

#include "display/Container.h"
#include "display/Image.h"
#include "records/BubbleVO.h"

#include <functional>

/// The picture of a world on the screen where the player chooses one. A world that has not been reached is grey, and a
/// tap shows the level that opens it. The newest world has an arrow.
class WorldButton : public Container {
public:
    enum class State { OPEN, CURRENT, CLOSED };

    WorldButton(int no, State state, std::function<void(int no)> action);

    /// The bounds of the picture on the display stage, without the arrow.
    BubbleVO getButtonAsTutorialBubble();

private:
    Ref<Image> _picture;
    Ref<Image> _arrow;

    void addUnlockToolTip(int no);
};
