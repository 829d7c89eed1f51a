#pragma once

#include "events/OpenPanelEvent.h"
#include "ui/Panel.h"

class MerchantToolTip;
class NineSlice;
class Parts;

/// The merchant's stall with his parcels, and the levels that open them. When the player closes the panel for the first
/// time, the parcels fall onto the map.
class MapMerchantPanel : public Panel {
public:
    using Init = LevelInit;

    MapMerchantPanel();

    void createChildren() override;
    void onResize() override;
    void close(std::function<void()> onClose = {}) override;

    /// Shows what the parcel contains.
    void showTooltip(DisplayObject& box, int index);

private:
    static constexpr int BOXES = 3;

    Ref<Container> _content;
    Ref<Container> _boxes; // on the stall
    Ref<Button> _time;
    Ref<MerchantToolTip> _toolTip;
    int _toolTipIndex = 0; // the parcel whose tooltip is visible, from 1; 0 for none
    bool _isClosed = false;

    void build();
    void createStall();
    void standOnGround(NineSlice& stall) const;
    void createBox(const Parts& parts, int index);
    void createButtons(const Parts& parts);
    void updateTime();
    void onFail() { close(); }
};
