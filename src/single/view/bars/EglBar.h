#pragma once

#include "view/bars/LevelBar.h"
#include "view/components/EglTreeMeter.h"
#include "view/components/GiftDisplay.h"

#include <functional>
#include <string>
#include <vector>

class UserBalanceBar;

/// What a level of the endless loop brings, in the place of the clock. After a victory the coins drop out of it and fly
/// to the balance, the can waters the set's tree, and a gift that grew there opens.
class EglBar : public LevelBar {
public:
    /// What the bar needs of the level screen.
    struct Screen {
        std::function<void(bool isOn)> setTouchable;
        std::function<void()> makeRoom; // above all else, without the board
        std::function<UserBalanceBar&()> showUserBalance;
        std::function<void()> hideUserBalance;
    };

    EglBar(EventSender& dispatcher, Screen screen);
    void dispose() override;
    /// The tree has a place on the stage, wherever the bar is.
    void placeScene();

protected:
    void setupListeners() override;

private:
    const Screen _screen;
    Ref<DisplayObject> _support, _coins;
    std::vector<Ref<DisplayObject>> _multiplier; // badge and text, when there is one
    Ref<ClipFrameAnimator> _watercan;
    Ref<Container> _scene; // what needs more room than the bar, in the places of the layout
    Ref<EglTreeMeter> _tree;
    Ref<GiftDisplay> _gift;
    std::vector<Ref<Image>> _droppedCoins;
    std::function<void()> _callBack; // of the presentation that waits for the bar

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
