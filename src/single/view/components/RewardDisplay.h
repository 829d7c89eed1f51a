#pragma once

#include "display/Quad.h"
#include "model/vos/RewardVO.h"
#include "tween/Tween.h"
#include "ui/Button.h"
#include "ui/ClipFrameAnimator.h"

#include <functional>

/// A reward flies to the middle of the screen, opens and shows its contents until the player takes them or some time
/// has passed. The caller has to give the player the reward; this class only shows it.
class RewardDisplay : public Container {
public:
    /// The frames of the reward's clip in which it is open and in which all its contents have appeared.
    struct GiftClipFrames {
        int open, last;
    };
    /// `seconds` is the time until all contents have reached their bars.
    using OnClaim = std::function<void(double seconds)>;
    /// Opens above the screen and all panels. `gift` is moved from its current parent to this view.
    static Ref<RewardDisplay> show(ClipFrameAnimator& gift, GiftClipFrames frames, const RewardVO& reward,
                                   OnClaim onClaim);

    RewardDisplay(GiftClipFrames frames, RewardVO reward, OnClaim onClaim);

    void claimReward();

private:
    const GiftClipFrames _giftClipFrames;
    const RewardVO _reward;
    OnClaim _onClaim;
    Ref<Quad> _modalBackground;
    Ref<Container> _content; // contains the parts at the positions of the layout
    Rect _contentBounds;     // the bounds of `_content` without scaling
    Ref<Button> _claimButton;
    DelayedCall _autoClaimDelay;

    void updateLayout();
    void moveAndOpenGift(ClipFrameAnimator& gift);
    void onGiftOpened(ClipFrameAnimator& gift);
};
