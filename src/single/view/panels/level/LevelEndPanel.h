#pragma once

#include "events/OpenPanelEvent.h"
#include "ui/Panel.h"

class Parts;
struct LevelVO;

/// Sums up an attempt at a level, back on the map: stars, coins and goals, or the wish to try again.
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
    int _shownStars = 0; // they fly in once the panel is open
    std::string _root;   // of its layout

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
