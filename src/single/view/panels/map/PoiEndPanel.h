#pragma once

#include "events/OpenPanelEvent.h"
#include "ui/Panel.h"

class LayoutParts;
struct LevelVO;

/// Shown on the map after an attempt at a house: the key that the player has won, or a button to try again.
class PoiEndPanel : public Panel {
public:
    using Init = GameEndVO;

    void createChildren() override;
    void close(std::function<void()> onClose = {}) override;

private:
    GameEndVO _gameEnd;
    bool _isWon = false;
    int _houseNumber = 0;

    void createKey(const LayoutParts& parts);
    void createMascot(const LayoutParts& parts, int map);
    void createButton(const LayoutParts& parts);
    void onPanelOpened();
    void onTryAgain();
    void reportFunnelStep(const char* step) const;
};
