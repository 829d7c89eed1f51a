#pragma once

#include "base/Static.h"
#include "events/OpenPanelEvent.h"
#include "model/vos/BubbleVO.h"
#include "ui/Group.h"
#include "ui/Panel.h"
#include "view/components/PossibleItem.h"

#include <string>
#include <vector>

class Parts;

/// Stands between the map and a level: what is played for, what can be found. The level's task is chosen here.
class LevelStartPanel : public Panel {
public:
    using Init = LevelInit;

    /// An item for which the player is sent back to a level, or "s" for its stars; a tutorial points at it.
    inline static Static<std::string> PLAY_AGAIN_ITEM;

    LevelStartPanel();

    void createChildren() override;
    void onTurn() override;
    void close(std::function<void()> onClose = {}) override;

    // For tutorials.

    int levelNo() const { return _levelNo; }
    BubbleVO getPlayButtonAsTutorialBubble() const;
    BubbleVO getMediumTypeAsTutorialBubble() const;
    /// Easy is won, and the chest of Medium waits.
    bool isMediumNext() const;
    std::vector<BubbleVO> getBubblesForPlayAgainItems() const;
    std::vector<BubbleVO> getBubblesForPlayAgainStars() const;

private:
    int _levelNo = 0;
    int _stage = 0; // which of the three is played
    std::string _mode;
    bool _hasArrow = false;
    Ref<Group> _states;
    std::vector<Ref<PossibleItem>> _items;
    Ref<Button> _playButton;

    void build(const LevelVO& level);
    bool hasAllItems() const;
    void createPicture(const Parts& parts);
    void createStars(const Parts& parts);
    void createStates(const DisplayObject& itemsBox, bool isAllCollected);
    void createItems(const Parts& parts, const LevelVO& level, const DisplayObject& itemsBox);

    void onOpened();
    void showArrow();
    void onPlay();
    void onClose();
    void onMerchantFailed() { close(); }
};
