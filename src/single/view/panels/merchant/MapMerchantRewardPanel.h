#pragma once

#include "clip/Clip.h"
#include "display/Quad.h"
#include "events/MerchantEvent.h"
#include "events/OpenPanelEvent.h"
#include "model/vos/RewardVO.h"
#include "tween/Tween.h"
#include "ui/Panel.h"

#include <optional>

/// A parcel flies from its level onto the merchant's table. A tap opens it.
class MapMerchantRewardPanel : public Panel {
public:
    using Init = LevelInit;

    MapMerchantRewardPanel();

    void createChildren() override;
    void onResize() override;
    void close(std::function<void()> onClose = {}) override;
    void dispose() override;

    /// Opens the parcel, once it is there.
    void tap();

private:
    int _levelNo = 0;
    int _boxIndex = 0;
    RewardVO _reward;
    bool _canTouch = false; // the parcel has landed, and is closed
    bool _isClosed = false;

    Ref<Quad> _veil, _nearVeil;     // before the map, and before the table
    Ref<Container> _content, _near; // in the places of the layout; the second above its veil
    Ref<Image> _rays, _table, _title;
    Ref<TextField> _txtTap;
    Ref<Clip> _merchant, _box, _shadow;
    DelayedCall _autoClaim;

    void createContent();
    void place();
    void askForBox();
    void onBoxPlace(const MerchantEvent& event);
    void showBox();
    void addBox();
    Point boxPlace() const;
    void onLanded();
    void hopLater(double pause);
    void hop();
    void open();
    void showReward();
};
