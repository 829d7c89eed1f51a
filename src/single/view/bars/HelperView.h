#pragma once

#include "systems/attempt/HelperAvailability.h"
#include "ui/Button.h"
#include "ui/CircularProgress.h"
#include "view/bars/HelperCostBar.h"
#include "view/components/CountBadge.h"
#include "view/components/HelperToolTip.h"

struct HelperEvent;
struct HelperVO;

/// One button of the booster bar. A tap uses the booster, and buys it when the player has none; a finger that rests on
/// it reads what it does.
class HelperView : public Container {
public:
    using State = HelperAvailability::State;

    HelperView(EventSender& dispatcher, std::string helper);

    /// One of the bar's places, by the key of its layout.
    void placeAt(const std::string& place);

    const std::string helper;
    /// Uses it; the bar says whether the moment allows it.
    std::function<void()> onHelper;

    State state() const { return _state; }
    /// Looks at the board and the stock anew.
    void update();
    /// A level begins.
    void restore();

    /// In coins.
    bool hasCost() const { return _costBar && _state == State::AVAILABLE && !_costBar->hasAdsBtn(); }
    /// Tutorials explain the boosters themselves.
    void enableTooltip(bool isEnabled);
    void hideToolTip();
    /// Of the lamp's time, in percent.
    int progressNo() const;

    // Hints, which the board gives to players who are stuck.

    /// False when a tap would do nothing.
    bool showHint();
    void hideHint();
    void pauseHint();
    void restoreHint();

    /// Around the button, on the stage.
    Rect tutorialBubble();

    void dispose() override;

private:
    EventSender& _dispatcher;
    const Ref<Container> _container; // turns and grows about its middle
    const Ref<Button> _button;
    const Ref<CountBadge> _amount;
    const Ref<HelperToolTip> _toolTip;
    DelayedCall _toolTipEnd;
    Ref<HelperCostBar> _costBar;
    Ref<CircularProgress> _progress;
    Tween _glowing;

    State _state = State::FROZEN;
    bool _isTooltipEnabled = true;
    bool _isHintPaused = false;

    /// Why a tap does nothing; "" when it does.
    std::string whyNot(const HelperVO& record) const;
    /// It is the bomb that waits to be thrown.
    bool isArmed() const;
    /// A tap would take coins, or a film.
    bool isForSale(const HelperVO& record) const;
    void showCost(const HelperVO& record);
    void onHelperIsUsing(const HelperEvent& event);
    void onActivated() { later(0.1, &HelperView::showArmed); } // the others' hints go first
    void showArmed();
    void showProgress(bool isShown);
    void onPause();
    void onResume();

    void onTouch(const TouchEvent& event);
    void showToolTip();
    void tellWhyNot();
    bool isReading() const { return _toolTip->parent() && _toolTip->alpha() > 0; }
    void onClick();
    void shake();
    void beat();
};
