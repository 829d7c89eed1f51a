#pragma once

#include "display/Quad.h"
#include "model/vos/RewardVO.h"
#include "tween/Tween.h"
#include "ui/Button.h"
#include "ui/ClipFrameAnimator.h"

#include <functional>

/// A gift flies into the middle of the stage, opens and shows what was in it, until the player takes it or some time
/// has passed. It only shows: whoever gives the gift has counted it.
class GiftDisplay : public Container {
public:
    /// Of the gift's clip: when it is open, and when all has flown out of it.
    struct Frames {
        int open, last;
    };
    /// Hears in how many seconds all of it has landed in its bars.
    using OnClaim = std::function<void(double seconds)>;
    /// Above the screen and the panels that are open. The gift is taken over from where it stands.
    static Ref<GiftDisplay> show(ClipFrameAnimator& gift, Frames frames, const RewardVO& reward, OnClaim onClaim);

    GiftDisplay(Frames frames, RewardVO reward, OnClaim onClaim);

    void claim();

private:
    const Frames _frames;
    const RewardVO _reward;
    OnClaim _onClaim;
    Ref<Quad> _veil;
    Ref<Container> _content; // in the places of the layout
    Rect _area;              // that it takes there
    Ref<Button> _claimButton;
    DelayedCall _autoClaim;

    void place();
    void takeGift(ClipFrameAnimator& gift);
    void onOpened(ClipFrameAnimator& gift);
};
