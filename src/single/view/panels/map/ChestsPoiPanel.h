#pragma once

#include "events/OpenPanelEvent.h"
#include "tween/Tween.h"
#include "ui/Panel.h"
#include "view/panels/map/PoiPrizeChest.h"

class LayoutParts;
struct LevelVO;

/// Shown after the player has won a house: a chest with the house's gate key. The key belongs to the player already.
class ChestsPoiPanel : public Panel {
public:
    using Init = GameEndVO;

    ChestsPoiPanel() { offsets = Point{5, 5}; }

    void createChildren() override;
    void close(std::function<void()> onClose = {}) override;

private:
    GameEndVO _gameEnd;
    int _houseNumber = 0;        // the key of the house has the same number
    Ref<TextField> _txtSubtitle; // tells where the key is; hidden when the chest opens
    Ref<PoiPrizeChest> _chest;
    Ref<Button> _continueButton;
    bool _isClosed = false;

    void onPanelOpened();
    void onUnlock();
    void showClose();
    void onContinue();
};
