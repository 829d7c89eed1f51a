#pragma once

#include "events/OpenPanelEvent.h"
#include "tween/Tween.h"
#include "ui/Panel.h"
#include "view/panels/map/PoiPrizeChest.h"

class Parts;
struct LevelVO;

/// A won point of interest: its key waits in a chest. The player has it already.
class ChestsPoiPanel : public Panel {
public:
    using Init = GameEndVO;

    ChestsPoiPanel() { offsets = Point{5, 5}; }

    void createChildren() override;
    void close(std::function<void()> onClose = {}) override;

private:
    GameEndVO _game;
    int _number = 0;       // of the point of interest, and of its key
    Ref<TextField> _place; // tells where the key is, as long as it is there
    Ref<PoiPrizeChest> _chest;
    Ref<Button> _continueButton;
    bool _isClosed = false;

    void onOpened();
    void onUnlock();
    void showClose();
    void onContinue();
};
