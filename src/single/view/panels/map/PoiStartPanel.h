#pragma once

#include "model/vos/BubbleVO.h"
#include "view/components/InfinityTimeToolTip.h"
#include "view/panels/map/PoiPanel.h"

class Parts;

/// Stands between the map and a point of interest whose things are all found: the key to win, the time there is for it,
/// and for coins or a film all the time in the world.
class PoiStartPanel : public PoiPanel {
public:
    void createChildren() override;

    /// The first one that there is costs nothing, and no film.
    bool isTimeFree() const { return _endlessTime == EndlessTime::FREE; }

    // For tutorials.

    BubbleVO getPlayButtonAsTutorialBubble() const { return BubbleVO::around(*_playButton, {-5, -5, 10, 10}, 23); }
    /// The gate key that is won here.
    BubbleVO getKeyAsTutorialBubble() const { return BubbleVO::around(*childByName("itemsSupport"), {}, 23); }
    BubbleVO getInfinityTimeAsTutorialBubble() const
    {
        return BubbleVO::around(*_buyTimeButton, {-10, -10, 17, 15}, 43);
    }

private:
    /// It comes with a later point of interest, as a present; after that it is for sale, while no film can be had for
    /// it. Once it is the player's it stays.
    enum class EndlessTime { LOCKED, FREE, FOR_FILM, FOR_COINS, OWNED };

    EndlessTime _endlessTime = EndlessTime::LOCKED; // as it is shown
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
