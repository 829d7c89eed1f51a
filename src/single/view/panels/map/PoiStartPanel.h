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
    bool isTimeFree() const;

    // For tutorials.

    BubbleVO getPlayButtonAsTutorialBubble() const { return BubbleVO::around(*_playButton, {-5, -5, 10, 10}, 23); }
    BubbleVO getInfinityTimeAsTutorialBubble() const
    {
        return BubbleVO::around(*_buyTimeButton, {-10, -10, 17, 15}, 43);
    }

private:
    Ref<TextField> _txtInfo, _txtTime;
    Ref<Image> _infinityIcon, _coinIcon, _timeMark, _ownedMark;
    Ref<Button> _playButton, _buyTimeButton, _adsButton;
    Ref<InfinityTimeToolTip> _toolTip;

    void createPlayButton(const Parts& parts);
    void createBuyTimeButton(const Parts& parts);
    void createAdsButton(const Parts& parts);
    void update();
    void onItemsChange();

    void onOpened();
    void showArrow() { pointAt(*_playButton, "PRE_LEVEL_TUTORIAL_ARROW_LEVEL"); }
    void onBuyTime();
    void onFilm();
    void onPlay();
    void onClose();
};
