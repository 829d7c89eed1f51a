#pragma once

#include "records/BubbleVO.h"
#include "view/components/InfinityTimeToolTip.h"
#include "view/panels/map/PoiPanel.h"

class LayoutParts;

/// Shown before a house whose items are all found: the key to win, the time limit, and unlimited time for coins or an
/// ad.
class PoiStartPanel : public PoiPanel {
public:
    void createChildren() override;

    /// This is the first house that offers unlimited time, so the player gets it for nothing.
    bool isUnlimitedTimeFree() const { return _unlimitedTimeState == UnlimitedTimeState::FREE; }

    BubbleVO getPlayButtonAsTutorialBubble() const
    {
        return BubbleVO::aroundObject(*_playButton, {-5, -5, 10, 10}, 23);
    }
    /// The gate key that the player wins here.
    BubbleVO getKeyAsTutorialBubble() const { return BubbleVO::aroundObject(*childByName("itemsSupport"), {}, 23); }
    BubbleVO getInfinityTimeAsTutorialBubble() const
    {
        return BubbleVO::aroundObject(*_buyTimeButton, {-10, -10, 17, 15}, 43);
    }

private:
    /// Unlimited time is offered from a certain house on. That house gives it away. Later houses sell it for coins, or
    /// for an ad if one is ready. A player who has got it for a house keeps it there.
    enum class UnlimitedTimeState { LOCKED, FREE, FOR_AD, FOR_COINS, OWNED };

    UnlimitedTimeState _unlimitedTimeState = UnlimitedTimeState::LOCKED;
    Ref<TextField> _txtInfo, _txtTime;
    Ref<Image> _infinityIcon, _coinIcon, _unlimitedTimeMark, _ownedMark;
    Ref<Button> _playButton, _buyTimeButton, _adsButton;
    Ref<InfinityTimeToolTip> _toolTip;

    void createPlayButton(const LayoutParts& parts);
    void createBuyTimeButton(const LayoutParts& parts);
    void createAdsButton(const LayoutParts& parts);
    UnlimitedTimeState unlimitedTimeState() const;
    void update();
    void onItemsChange();

    void onPanelOpened();
    void pointAtPlayButton() { pointAtButtonForBeginners(*_playButton, "PRE_LEVEL_TUTORIAL_ARROW_LEVEL"); }
    void onBuyUnlimitedTime();
    void onWatchAd();
    void onPlay();
    void onCloseButton();
};
