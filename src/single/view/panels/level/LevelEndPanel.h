#pragma once

#include "events/OpenPanelEvent.h"
#include "ui/Panel.h"

class Parts;
struct LevelVO;

/// Shown on the map after an attempt at a level: its stars, coins and completed tasks, or a button to try again.
class LevelEndPanel : public Panel {
public:
    using Init = GameEndVO;

    void createChildren() override;
    void onTurn() override;
    void close(std::function<void()> onClose = {}) override;

private:
    GameEndVO _game;
    bool _isWon = false;
    bool _triesAgain = false;
    int _shownStars = 0; // stars that have flown in since the panel opened
    std::string _root;

    void build(const LevelVO& level);
    Ref<Image> createPicture(const Parts& parts);
    void createStage(const Parts& parts);
    void createCoins(const Parts& parts);
    void createStarsPrize(const Parts& parts);
    void createGoals(const Parts& parts);
    void createItems(const Parts& parts, const LevelVO& level);

    void onOpened();
    void flyInStar(int star);
    void onTryAgain();
    void funnel(const char* step) const;
};
