#pragma once

#include "events/OpenPanelEvent.h"
#include "model/attempt/PredictionTreasureSystem.h"
#include "records/BubbleVO.h"
#include "tween/Tween.h"
#include "ui/Group.h"
#include "ui/Panel.h"
#include "view/bars/InformationBar.h"
#include "view/components/PossibleItem.h"
#include "view/panels/level/PrizeChest.h"

#include <array>
#include <optional>
#include <string>
#include <vector>

class LayoutParts;

/// Shown after a won level: three chests with items for the houses of the zone. The player opens one for free, and from
/// a certain level on the others for coins or by watching an ad. Chests that he opened in earlier attempts are already
/// open.
class ChestsPanel : public Panel {
public:
    using Init = GameEndVO;

    ChestsPanel();

    void createChildren() override;
    void close(std::function<void()> onClose = {}) override;

    // ---- highlights for tutorials; chests are numbered from 1, other numbers have no highlight

    std::optional<BubbleVO> getChestAsTutorialBubble(int chestNo) const;
    std::optional<BubbleVO> getItemAsTutorialBubble(int chestNo) const;
    BubbleVO getCloseAsTutorialBubble() const;

private:
    static constexpr int CHESTS = 3;
    /// Whether developers see the probabilities of the items; also counts for the next panels.
    inline static Static<bool> STAT_ON{false};

    GameEndVO _gameEnd;
    std::string _victoryItem; // the reward for the victory; the first chest that the player opens contains it
    std::optional<PredictionTreasureSystem> _rigSystem;
    Value _openedChests; // for each chest the name of the item that it gave, or 0
    std::array<Ref<PrizeChest>, CHESTS> _chests;
    std::optional<std::string> _adRewardItem; // earned by an ad that the player is still watching
    std::vector<Ref<PossibleItem>> _items;
    Ref<Group> _itemsGroup;
    Ref<Button> _continueButton, _doubleCoinsButton;
    Ref<InformationBar> _oddsBar;
    int _chestsOpenedOnThisPanel = 0;   // number of chests opened on this panel
    int _chestsOpenedInAllAttempts = 0; // number of open chests, including those of earlier attempts
    bool _shouldShowTutorial = false;
    bool _isClaimEnabled = false;
    bool _isClaimRequested = false; // the player has tapped the claim button before the item has landed
    bool _isClosed = false;
    DelayedCall _claimButtonDelay, _tutorialDelay;

    const LevelVO& level() const;
    bool isMultipleChestsAvailable() const;
    bool isChestChoiceReported() const;
    void loadChestStates();
    std::vector<std::string> itemsByChest() const;
    void createChests(const LayoutParts& parts);
    void createItems(const LayoutParts& parts);
    void createDoubleCoinsButton(const LayoutParts& parts);
    void onPanelOpened();

    void onUnlock(int index, bool isPaidByAd);
    bool tryToPay(int price);
    void reportPurchase(int price) const;
    void offerCoinsForChest(int index, int price);

    void open(int index, const std::string& item);
    std::string giveNextItem();
    void updateChestPrices();
    void animateItemIntoRow(PrizeChest& chest);

    void promptForChestChoice();
    void setClaimEnabled(bool isEnabled);
    void showClose();
    void restartAutoClaimDelay();
    void autoClaim();
    void onContinue();

    void onDoubleCoins();
    void updateDoubleCoinsButton();
    void onTouch();
    void onKeyDown(const struct KeyEvent& event);
    void showOdds();
};
