#pragma once

#include "model/vos/BubbleVO.h"
#include "ui/OAlert.h"

/// Asks before the player leaves a level, since that costs what the attempt has cost.
class ExitGameAlert : public OAlert {
public:
    void createChildren() override;
    void close(std::function<void()> onClose = {}) override;

    /// The places of its buttons, for a tutorial that warns of them.
    std::vector<BubbleVO> getAllButtonAsTutorialBubbles() const;
    /// On the stage: what may be hidden of the question.
    Rect pictureField() const;

private:
    Ref<Container> _pictures;
    Ref<Button> _exitButton;

    void onOpened();
    void onExit();
};
