#pragma once

#include "view/bars/HelperView.h"
#include "view/bars/UndoAction.h"

#include <vector>

/// The boosters of the level screen, side by side, or one below the other on a wide stage.
class HelpersBar : public Container {
public:
    struct Event {
        static constexpr EventType<Event> UPDATED{"updated"}; // perhaps other prices show
    };

    explicit HelpersBar(EventSender& dispatcher);

    /// A level begins.
    void restore();
    /// Looks at the board and the stock anew.
    void updateHelpers();
    /// Tutorials turn the tooltips and prices off while they run.
    void enableTooltip(bool isEnabled);
    /// Takes all tooltips away.
    void hide();
    /// Some booster shows a price, so that the player wants to see his coins.
    bool hasCost() const;
    /// How much of the lamp's time is over, in percent.
    int lampProgressNo() const;

    /// False when a tap would do nothing.
    bool showHint(const std::string& helper);
    void hideHint();
    void pauseHint();
    void restoreHint();

    // Places on the stage.

    /// Around a booster's button; nothing when the bar has none.
    Rect getHelperAsTutorialBubble(const std::string& helper) const;
    std::array<Rect, UndoAction::TILES_NO> undoTilesPlaces() const;

    /// None when the bar lacks it.
    HelperView* find(const std::string& helper) const;

private:
    EventSender& _dispatcher;
    std::vector<Ref<HelperView>> _helpers;
    Ref<UndoAction> _undoAction;

    static bool hasLamp();
    void createHelpers();
    void layOut();
    void updateUndoTiles();
    void onActivated() { later(0, &HelpersBar::updateHelpers); } // once it is paid for, and in hand
    void onTouch(const TouchEvent& event);
    void onHelper(const std::string& helper);
};
