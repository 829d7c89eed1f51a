#pragma once

#include "records/BubbleVO.h"
#include "ui/OAlert.h"

/// Asks the player whether he really wants to leave the level, because he may lose a life or energy by that.
class ExitGameAlert : public OAlert {
public:
    void createChildren() override;
    void close(std::function<void()> onClose = {}) override;

    /// The areas of the buttons, for a tutorial that warns the player.
    std::vector<BubbleVO> getAllButtonAsTutorialBubbles() const;

private:
    Ref<Button> _exitButton;

    void onAlertOpened();
    void onExit();
};
