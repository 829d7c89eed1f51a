#pragma once

#include "clip/Clip.h"
#include "display/Quad.h"
#include "events/MerchantEvent.h"
#include "events/OpenPanelEvent.h"
#include "model/vos/RewardVO.h"
#include "tween/Tween.h"
#include "ui/Panel.h"

#include <optional>

/// Shown after the player has won a level that opens a parcel. The parcel flies from the map to the merchant's table,
/// and a tap opens it.
class MapMerchantRewardPanel : public Panel {
public:
    using Init = LevelInit;

    MapMerchantRewardPanel();

    void createChildren() override;
    void onResize() override;
    void close(std::function<void()> onClose = {}) override;
    void dispose() override;

    /// Opens the parcel, if it has landed.
    void openParcel();

private:
    int _levelNo = 0;
    int _parcelIndex = 0;
    RewardVO _reward;
    bool _canOpenParcel = false; // the parcel has landed, and is closed
    bool _isClosed = false;

    Ref<Quad> _mapOverlay, _tableOverlay; // black, in front of the map and in front of the table
    // `_content` and `_frontContent` have the coordinates of the layout. `_frontContent` is in front of
    // `_tableOverlay`.
    Ref<Container> _content, _frontContent;
    Ref<Image> _rays, _table, _title;
    Ref<TextField> _txtTapHint;
    Ref<Clip> _merchant, _parcel, _shadow;
    DelayedCall _autoClaimDelay;

    void createContent();
    void updateLayout();
    void requestParcelPosition();
    void onParcelPositionReceived(const MerchantEvent& event);
    void showParcel();
    void createParcel();
    Point parcelLandingPosition() const;
    void onParcelLanded();
    void scheduleParcelHop(double pause);
    void hopParcel();
    void playParcelOpening();
    void showReward();
};
