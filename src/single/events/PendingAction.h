#pragma once

#include "base/Owner.h"
#include "base/Ref.h"

#include <functional>
#include <string>

class Panel;

/// An action that the player has asked for and that is not possible yet, because coins, lives or energy are missing. It
/// is attached to the panel that can change this: first to the alert that tells what is missing, then to the panel that
/// the alert opens. When that panel closes, the action runs if it is possible by then; otherwise it is dropped. An
/// action that waits for coins closes the panel as soon as there are enough.
class PendingAction : public Counted, public Owner {
public:
    struct Purchase {
        std::string name;
        int price = 0;
        std::string currency;
    };
    /// Tells the player that there are not enough coins, and calls `sell` as soon as there are. `sell` is also called
    /// if `isNeeded` returns false by then: a package from the store may have contained what the player wanted to buy.
    static void waitForCoins(
        const Purchase& purchase, std::function<void()> sell,
        const std::function<bool()>& isNeeded = [] { return true; });

    PendingAction(std::function<bool()> isPossible, std::function<void()> action);

    Purchase purchase; // empty if the action waits for lives or energy
    /// Attaches the action to a panel instead of the last one.
    void attachTo(Panel& panel);
    void cancel() { _action = {}; }
    /// The player has everything that the action needs.
    bool canRun() const { return _canRun(); }

private:
    std::function<bool()> _canRun;
    std::function<void()> _action; // empty after the action has run or was dropped
    Weak<Panel> _panel;

    void onBalanceChanged();
    void onPanelClosing();
    void run();
};
