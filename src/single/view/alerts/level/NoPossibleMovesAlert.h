#pragma once

#include "model/vos/BubbleVO.h"
#include "view/alerts/level/BuyHelperAlert.h"

/// Nothing on the board matches: offers to shuffle it.
class NoPossibleMovesAlert : public BuyHelperAlert {
public:
    using Init = ContinueInit;

    NoPossibleMovesAlert();

    void createChildren() override;
    void close(std::function<void()> onClose = {}) override;

    // Places on the stage, for the tutorials that explain it.
    BubbleVO getUseButtonAsTutorialBubble() const { return around(*useButton); }
    std::vector<BubbleVO> getAllButtonAsTutorialBubbles() const;

protected:
    void createPictures(const Parts& parts, const HelperVO& helper) override;
    void onOpened() override;
    void onEndGameClick() override;

private:
    bool _isWarned = false;

    void showStock();
    static BubbleVO around(DisplayObject& button);
};
