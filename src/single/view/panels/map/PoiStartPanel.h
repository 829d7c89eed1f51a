#pragma once

#include "model/vos/BubbleVO.h"
#include "view/components/InfinityTimeToolTip.h"
#include "view/panels/map/PoiPanel.h"

class Parts;

/// Shown before a house whose items are all found: the key to win, the time limit, and unlimited time for coins or an
/// ad.
class PoiStartPanel : public PoiPanel {
public:
    void createChildren() override;

    /// The first house that offers unlimited time gives it away.
    bool isTimeFree() const { return _endlessTime == EndlessTime::FREE; }

    // ---- highlights for tutorials

    BubbleVO getPlayButtonAsTutorialBubble() const { return BubbleVO::around(*_playButton, {-5, -5, 10, 10}, 23); }
    /// The gate key that the player wins here.
    BubbleVO getKeyAsTutorialBubble() const { return BubbleVO::around(*childByName("itemsSupport"), {}, 23); }
    BubbleVO getInfinityTimeAsTutorialBubble() const
    {
        return BubbleVO::around(*_buyTimeButton, {-10, -10, 17, 15}, 43);
    }

private:
    /// Unlimited time is offered from a certain house on. That house gives it away. Later houses sell it for coins, or
    /// for an ad if one is ready. A player who has got it for a house keeps it there.
    enum class EndlessTime { LOCKED, FREE, FOR_FILM, FOR_COINS, OWNED };

    EndlessTime _endlessTime = EndlessTime::LOCKED; // the state that the panel shows
    Ref<TextField> _txtInfo, _txtTime;
    Ref<Image> _infinityIcon, _coinIcon, _timeMark, _ownedMark;
    Ref<Button> _playButton, _buyTimeButton, _adsButton;
    Ref<InfinityTimeToolTip> _toolTip;

    void createPlayButton(const Parts& parts);
    void createBuyTimeButton(const Parts& parts);
    void createAdsButton(const Parts& parts);
    EndlessTime endlessTime() const;
    void update();
    void onItemsChange();

    void onOpened();
    void showArrow() { pointAt(*_playButton, "PRE_LEVEL_TUTORIAL_ARROW_LEVEL"); }
    void onBuyTime();
    void onFilm();
    void onPlay();
    void onClose();
};
