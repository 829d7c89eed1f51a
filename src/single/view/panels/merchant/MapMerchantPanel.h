#pragma once

#include "events/OpenPanelEvent.h"
#include "ui/Panel.h"

class Clip;
class MerchantToolTip;
class NineSlice;
class LayoutParts;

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
    static constexpr int PARCEL_COUNT = 3;

    Ref<Container> _stall;
    Ref<Container> _parcels;
    Ref<Button> _timeLabel;
    Ref<MerchantToolTip> _toolTip;
    int _toolTipParcelIndex = 0; // the parcel whose tooltip is visible, from 1; 0 for none
    bool _isClosed = false;

    void createViews();
    void createAwning();
    void createStall();
    void decoratePlanks(const LayoutParts& parts);
    void createWideStall();
    Ref<Clip> createMerchant();
    void extendToStageBottom(NineSlice& stall) const;
    void createParcel(const LayoutParts& parts, int index);
    void createButtons(const LayoutParts& parts);
    void updateTimeLeft();
    void onMerchantGone() { close(); }
};
