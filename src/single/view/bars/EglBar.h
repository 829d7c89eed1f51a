#pragma once

#include "view/bars/LevelBar.h"
#include "view/components/EglTreeMeter.h"
#include "view/components/RewardDisplay.h"

#include <functional>
#include <string>
#include <vector>

class UserBalanceBar;

/// The reward of an endless level ("Egl"), shown in place of the countdown. After a victory the coins drop out of the
/// bar and fly to the player's balance, a can waters the set's tree, and a gift that has grown on the tree opens.
class EglBar : public LevelBar {
public:
    /// Functions of the level screen that the bar calls.
    struct ScreenCallbacks {
        std::function<void(bool isOn)> setTouchable;
        std::function<void()> showBarOnly; // brings the bar to the front and hides the board
        std::function<UserBalanceBar&()> showUserBalance;
        std::function<void()> hideUserBalance;
    };

    EglBar(EventSender& dispatcher, ScreenCallbacks screen);
    void dispose() override;
    /// Puts the tree at its position on the stage, which doesn't depend on the bar's. Called again when the stage's
    /// size changes.
    void positionTree();

protected:
    void setupListeners() override;

private:
    const ScreenCallbacks _screenCallbacks;
    Ref<DisplayObject> _background, _coins;
    std::vector<Ref<DisplayObject>> _coinMultiplierViews; // badge and text; empty without a subscription
    Ref<ClipFrameAnimator> _watercan;
    Ref<Container> _treeScene; // the tree and the watering can, at their positions in the layout
    Ref<EglTreeMeter> _tree;
    Ref<RewardDisplay> _gift;
    std::vector<Ref<Image>> _droppedCoins;
    std::function<void()> _levelEndCallback; // called after the animations, to continue the end of the level

    void onShowFinalAnimation(const GameEvent::FinalAnimation& event);
    void onHideFinalAnimation();
    void finishLevelEndAnimation();

    void dropCoins();
    void dropCoin(bool isLast);
    void flyCoins();
    void showTree();
    void onWatercanArrived();
    void onTreeWatered(ClipFrameAnimator* gift);
};
