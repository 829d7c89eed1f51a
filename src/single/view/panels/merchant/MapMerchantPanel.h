#pragma once

#include "events/OpenPanelEvent.h"
#include "ui/Panel.h"

class MerchantToolTip;
class NineSlice;
class Parts;

/// The merchant's stall: his parcels, and the levels that open them. After his first words they fall onto the map.
class MapMerchantPanel : public Panel {
public:
    using Init = LevelInit;

    MapMerchantPanel();

    void createChildren() override;
    void onResize() override;
    void close(std::function<void()> onClose = {}) override;

    /// What the parcel holds.
    void showTooltip(DisplayObject& box, int index);

private:
    static constexpr int BOXES = 3;

    Ref<Container> _content; // the stall
    Ref<Container> _boxes;   // on it
    Ref<Button> _time;
    Ref<MerchantToolTip> _toolTip;
    int _toolTipIndex = 0; // of the parcel that it belongs to, while it shows
    bool _isClosed = false;

    void build();
    void createStall();
    void standOnGround(NineSlice& stall) const;
    void createBox(const Parts& parts, int index);
    void createButtons(const Parts& parts);
    void updateTime();
    void onFail() { close(); }
};
