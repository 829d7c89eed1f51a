#pragma once

#include "events/OpenPanelEvent.h"
#include "model/vos/BubbleVO.h"
#include "systems/chests/PredictionTreasureSystem.h"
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

class Parts;

/// Three chests after a won level, each with something that the houses of the zone need. One is free; later levels let
/// the player open the others for coins or a film. Those that were opened in earlier plays stand open.
class ChestsPanel : public Panel {
public:
    using Init = GameEndVO;

    ChestsPanel();

    void createChildren() override;
    void close(std::function<void()> onClose = {}) override;

    // For tutorials: chests count from 1; none when there is no such chest.

    std::optional<BubbleVO> getChestAsTutorialBubble(int chestNo) const;
    std::optional<BubbleVO> getItemAsTutorialBubble(int chestNo) const;
    BubbleVO getCloseAsTutorialBubble() const;

private:
    static constexpr int CHESTS = 3;
    /// For developers: the odds stay on the screen.
    inline static Static<bool> STAT_ON{false};

    GameEndVO _game;
    std::string _grantedItem; // came with the victory, and lies in the chest that is opened first
    std::optional<PredictionTreasureSystem> _rigSystem;
    Value _openedChests; // for each chest 0, or the name of the item that it gave
    std::array<Ref<PrizeChest>, CHESTS> _chests;
    std::optional<std::string> _earnedItem; // by a film that the player still sees
    std::vector<Ref<PossibleItem>> _items;
    Ref<Group> _itemsGroup;
    Ref<Button> _continueButton, _doubleButton;
    Ref<InformationBar> _stat;
    int _selectedNo = 0; // opened on this panel
    int _openAmount = 0; // earlier ones included
    bool _shouldShowTutorial = false;
    bool _isClaimEnabled = false;
    bool _isClaimWanted = false; // before the item has landed
    bool _isClosed = false;
    DelayedCall _claimReady, _foundTutorial;

    const LevelVO& level() const;
    bool isMultipleChestsAvailable() const;
    bool isFunnelLevel() const;
    void readChests();
    std::vector<std::string> chestOrder() const;
    void createChests(const Parts& parts);
    void createItems(const Parts& parts);
    void createDoubleButton(const Parts& parts);
    void onOpened();

    void onUnlock(int index, bool isPaidByAd);
    bool pay(int price);
    void reportPurchase(int price) const;
    void waitForCurrency(int index, int price);

    void open(int index, const std::string& item);
    std::string takeItem();
    void updateChests();
    void flyItem(PrizeChest& chest);

    void awaitChoice();
    void setClaimEnabled(bool isEnabled);
    void showClose();
    void awaitClaim();
    void claimByItself();
    void onContinue();

    void onDouble();
    void updateDoubleButton();
    void onTouch();
    void onKeyDown(const struct KeyEvent& event);
    void showStat();
};
