#pragma once

#include "view/bars/HelperView.h"
#include "view/bars/UndoAction.h"

#include <vector>

/// The boosters of the level screen, in a row, or in a column on a wide stage.
class HelpersBar : public Container {
public:
    struct Event {
        static constexpr EventType<Event> UPDATED{"updated"}; // sent when the shown prices may have changed
    };

    explicit HelpersBar(EventSender& dispatcher);

    /// Resets all buttons for a new attempt.
    void restore();
    void updateHelpers();
    /// Tutorials turn the tooltips and prices off while they run.
    void enableTooltip(bool isEnabled);
    /// Hides the tooltips of all buttons, but not the bar itself.
    void hide();
    /// True while a booster shows a price in coins. The level screen then also shows the player's coins.
    bool hasCost() const;
    /// How much of the lamp's time has passed, in percent.
    int lampProgressNo() const;

    /// Animates the booster's button as a hint for a player who is stuck. Returns false, and shows nothing, if the
    /// booster can't be used now.
    bool showHint(const std::string& helper);
    void hideHint();
    void pauseHint();
    void restoreHint();

    // ---- buttons and their positions on the stage

    /// The bounds of a booster's button; empty if the bar has no such button.
    Rect getHelperAsTutorialBubble(const std::string& helper) const;
    std::array<Rect, UndoAction::TILES_NO> undoButtonTilesBounds() const;

    /// Returns nullptr if the bar has no such button.
    HelperView* find(const std::string& helper) const;

private:
    EventSender& _dispatcher;
    std::vector<Ref<HelperView>> _helpers;
    Ref<UndoAction> _undoAction;

    static bool isLampBoosterInGame();
    void createHelperViews();
    void updateLayout();
    void updateTilesBesideUndoButton();
    // Delayed until the booster has been paid for and is active.
    void onHelperActivated() { later(0, &HelpersBar::updateHelpers); }
    void onTouch(const TouchEvent& event);
    void onHelper(const std::string& helper);
};
