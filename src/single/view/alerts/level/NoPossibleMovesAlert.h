#pragma once

#include "model/vos/BubbleVO.h"
#include "view/alerts/level/BuyHelperAlert.h"

/// Opens when no free tiles match any more. Offers to shuffle the board.
class NoPossibleMovesAlert : public BuyHelperAlert {
public:
    using Init = ContinueInit;

    NoPossibleMovesAlert();

    void createChildren() override;
    void close(std::function<void()> onClose = {}) override;

    // ---- areas that tutorials leave lit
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
