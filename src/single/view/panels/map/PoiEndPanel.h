#pragma once

#include "events/OpenPanelEvent.h"
#include "ui/Panel.h"

class Parts;
struct LevelVO;

/// The end of an attempt at a point of interest, back on the map: its key is won, or waits for another try.
class PoiEndPanel : public Panel {
public:
    using Init = GameEndVO;

    void createChildren() override;
    void close(std::function<void()> onClose = {}) override;

private:
    GameEndVO _game;
    bool _isWon = false;
    int _number = 0; // of the point of interest

    void createKey(const Parts& parts);
    void createMascot(const Parts& parts, int map);
    void createButton(const Parts& parts);
    void onOpened();
    void onTryAgain();
    void funnel(const char* step) const;
};
