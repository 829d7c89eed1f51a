#pragma once

#include "base/Static.h"
#include "events/OpenPanelEvent.h"
#include "records/BubbleVO.h"
#include "ui/Group.h"
#include "ui/Panel.h"
#include "view/components/PossibleItem.h"

#include <string>
#include <vector>

class LayoutParts;

/// Shown on the map before a level: its three difficulties with their rewards, and the items that can be found. Opening
/// the panel also chooses the level's task.
class LevelStartPanel : public Panel {
public:
    using Init = LevelInit;

    /// Why the player is sent back to a level that he has won: to find the item with this name, or "s" to earn more
    /// stars. A tutorial explains it.
    inline static Static<std::string> PLAY_AGAIN_ITEM;

    LevelStartPanel();

    void createChildren() override;
    void onOrientationChange() override;
    void close(std::function<void()> onClose = {}) override;

    // ---- data and highlights for tutorials

    int levelNo() const { return _levelNo; }
    BubbleVO getPlayButtonAsTutorialBubble() const;
    BubbleVO getMediumTypeAsTutorialBubble() const;
    /// The player has won the level on easy, and medium is next.
    bool isMediumDifficultyNext() const;
    std::vector<BubbleVO> getBubblesForPlayAgainItems() const;
    std::vector<BubbleVO> getBubblesForPlayAgainStars() const;

private:
    int _levelNo = 0;
    int _difficulty = 0; // 0 for easy, 1 for medium, 2 for hard
    std::string _levelMode;
    bool _isArrowShown = false;
    Ref<Group> _difficultyCards;
    std::vector<Ref<PossibleItem>> _items;
    Ref<Button> _playButton;

    void createViews(const LevelVO& level);
    bool areAllItemsFound() const;
    void createPicture(const LayoutParts& parts);
    void createStars(const LayoutParts& parts);
    void createDifficultyCards(const DisplayObject& itemsBox, bool isAllCollected);
    void createItems(const LayoutParts& parts, const LevelVO& level, const DisplayObject& itemsBox);

    void onPanelOpened();
    void pointAtPlayButton();
    void onPlay();
    void onCloseButton();
    void onMerchantGone() { close(); }
};
