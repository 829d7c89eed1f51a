#pragma once

#include "model/attempt/HelperAvailability.h"
#include "ui/Button.h"
#include "ui/CircularProgress.h"
#include "view/bars/HelperCostBar.h"
#include "view/components/CountBadge.h"
#include "view/components/HelperToolTip.h"

struct HelperEvent;
struct HelperVO;

/// A button of the booster bar. A tap uses the booster, or buys one if the player has none. While a finger rests on
/// the button, a tooltip explains the booster.
class HelperView : public Container {
public:
    using State = HelperAvailability::State;

    HelperView(EventSender& dispatcher, std::string helper);

    /// `place` is the layout key of one of the bar's positions for a button.
    void applyLayout(const std::string& place);

    const std::string helper;
    /// Called to use the booster. The bar checks whether that is possible now.
    std::function<void()> onHelper;

    State state() const { return _state; }
    /// Updates the state, the amount, the price and the tooltip.
    void update();
    /// Resets the button for a new attempt.
    void restore();

    /// True while the button shows a price in coins.
    bool hasCost() const { return _costBar && _state == State::AVAILABLE && !_costBar->hasAdsBtn(); }
    /// Tutorials turn the tooltip and the price off while they run.
    void enableTooltip(bool isEnabled);
    void hideToolTip();
    /// How much of the lamp's time has passed (not how much is left), in percent.
    int passedLampTimePercent() const;

    /// A hint for a player who is stuck: the undo button shakes, or the magnifying glass pulses. Returns false, and
    /// shows nothing, if the booster can't be used now.
    bool showHint();
    void hideHint();
    void pauseHint();
    void restoreHint();

    /// The button in stage coordinates, for a tutorial to highlight.
    Rect tutorialHighlightBounds();

    void dispose() override;

private:
    EventSender& _dispatcher;
    const Ref<Container> _container; // rotated and scaled around its center
    const Ref<Button> _button;
    const Ref<CountBadge> _amountBadge;
    const Ref<HelperToolTip> _toolTip;
    DelayedCall _toolTipTimer;
    Ref<HelperCostBar> _costBar;
    Ref<CircularProgress> _lampTimeProgress;
    Tween _glowTween;

    State _state = State::NO_ACTIVE_BOARD;
    bool _isTooltipEnabled = true;
    bool _isGlowPaused = false;

    /// Why the booster can't be used now, as a text for the tooltip; "" if it can.
    std::string unavailableReason(const HelperVO& record) const;
    /// True if this is the bomb's button and the player has activated the bomb, but not yet tapped the tile that it
    /// will remove.
    bool isBombReady() const;
    /// The player has to pay for the next use, by coins or by watching an ad.
    bool isForSale(const HelperVO& record) const;
    void showCost(const HelperVO& record);
    void onHelperUseChange(const HelperEvent& event);
    /// Delayed until the hints of all boosters have ended.
    void onHelperActivated() { later(0.1, &HelperView::highlightReadyBomb); }
    void highlightReadyBomb();
    void showProgress(bool isShown);
    void onGamePaused();
    void onGameResumed();

    void onTouch(const TouchEvent& event);
    void showToolTip();
    void showToolTipBriefly();
    bool isToolTipVisible() const { return _toolTip->parent() && _toolTip->alpha() > 0; }
    void onClick();
    void shake();
    void startPulsing();
};
