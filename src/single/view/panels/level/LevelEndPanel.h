#pragma once

#include "events/OpenPanelEvent.h"
#include "ui/Panel.h"

class LayoutParts;
struct LevelVO;

/// Shown on the map after an attempt at a level: its stars, coins and completed tasks, or a button to try again.
class LevelEndPanel : public Panel {
public:
    using Init = GameEndVO;

    void createChildren() override;
    void onOrientationChange() override;
    void close(std::function<void()> onClose = {}) override;

private:
    GameEndVO _gameEnd;
    bool _isWon = false;
    bool _isRetryRequested = false;
    int _shownStars = 0; // stars that have flown in since the panel opened
    std::string _layoutKey;

    void createViews(const LevelVO& level);
    void createBeach(const LayoutParts& parts);
    Ref<Image> createPicture(const LayoutParts& parts);
    void createDifficultyBadge(const LayoutParts& parts);
    void createCoins(const LayoutParts& parts);
    void createStarsReward(const LayoutParts& parts);
    void createGoals(const LayoutParts& parts);
    void createItems(const LayoutParts& parts, const LevelVO& level);

    void onPanelOpened();
    void animateStar(int star);
    void onTryAgain();
    void reportFunnelStep(const char* step) const;
};
