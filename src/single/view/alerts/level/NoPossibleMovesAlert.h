#pragma once

#include "records/BubbleVO.h"
#include "view/alerts/level/BuyHelperAlert.h"

/// Opens when no free tiles match any more. Offers to shuffle the board.
class NoPossibleMovesAlert : public BuyHelperAlert {
public:
    using Init = ContinueInit;

    NoPossibleMovesAlert();

    void createChildren() override;
    void close(std::function<void()> onClose = {}) override;

    // ---- areas that tutorials leave lit
    BubbleVO getUseButtonAsTutorialBubble() const { return highlightAround(*useButton); }
    std::vector<BubbleVO> getAllButtonAsTutorialBubbles() const;

protected:
    void createHelperPictures(const LayoutParts& parts, const HelperVO& helper) override;
    void onAlertOpened() override;
    void onEndGameClick() override;

private:
    bool _wasProgressResetWarningShown = false;

    void showOwnedHelperCount();
    void startTutorial();
    static BubbleVO highlightAround(DisplayObject& button);
};
