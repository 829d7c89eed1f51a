#pragma once

#include "view/bars/LevelBar.h"
#include "view/components/EglTreeMeter.h"
#include "view/components/GiftDisplay.h"

#include <functional>
#include <string>
#include <vector>

class UserBalanceBar;

/// The reward of an endless level, shown in place of the countdown. After a victory the coins drop out of the bar and
/// fly to the player's balance, a can waters the set's tree, and a gift that has grown on the tree opens.
class EglBar : public LevelBar {
public:
    /// Functions of the level screen that the bar calls.
    struct Screen {
        std::function<void(bool isOn)> setTouchable;
        std::function<void()> makeRoom; // brings the bar to the front and hides the board
        std::function<UserBalanceBar&()> showUserBalance;
        std::function<void()> hideUserBalance;
    };

    EglBar(EventSender& dispatcher, Screen screen);
    void dispose() override;
    /// Puts the tree at its position on the stage, which doesn't depend on the bar's. Called again when the stage's
    /// size changes.
    void placeScene();

protected:
    void setupListeners() override;

private:
    const Screen _screen;
    Ref<DisplayObject> _support, _coins;
    std::vector<Ref<DisplayObject>> _multiplier; // badge and text; empty without a subscription
    Ref<ClipFrameAnimator> _watercan;
    Ref<Container> _scene; // the tree and the watering can, at their positions in the layout
    Ref<EglTreeMeter> _tree;
    Ref<GiftDisplay> _gift;
    std::vector<Ref<Image>> _droppedCoins;
    std::function<void()> _callBack; // continues the end of the level

    void onShowFinalAnimation(const GameEvent::FinalAnimation& event);
    void onHideFinalAnimation();
    void finish();

    void dropCoins();
    void dropCoin(bool isLast);
    void flyCoins();
    void showTree();
    void onWatercanThere();
    void onWatered(ClipFrameAnimator* gift);
};
