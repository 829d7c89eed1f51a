#pragma once

#include "base/Owner.h"
#include "base/Ref.h"
#include "base/Static.h"

#include <functional>
#include <string>

class EventSender;
class Panel;

/// An action that the player has asked for and that is not possible yet, because coins, lives or energy are missing. It
/// is attached to the panel that can change this: first to the alert that tells what is missing, then to the panel that
/// the alert opens. When that panel closes, the action runs if it is possible by then; otherwise it is dropped.
/// `UserModel::waitForCoins` creates the actions that wait for coins.
class PendingAction : public RefCounted, public Owner {
public:
    struct Purchase {
        std::string name;
        int price = 0;
        std::string currency;
    };
    /// Returns whether an ad covers the game. `SetupMap` sets this function, because events can't include the models.
    inline static Static<bool (*)()> IS_AD_OPEN{nullptr};

    PendingAction(EventSender& dispatcher, std::function<bool()> isPossible, std::function<void()> action);

    Purchase purchase; // empty if the action waits for lives or energy
    /// Attaches the action to this panel instead of the one to which it was attached before.
    void attachTo(Panel& panel);
    /// Closes the panel, because the player has enough coins now. Does nothing during an ad: its coins land afterwards,
    /// and then this is called again.
    void closePanel();
    void cancel() { _action = {}; }
    /// The player has everything that the action needs.
    bool canRun() const { return _canRun(); }

private:
    std::function<bool()> _canRun;
    std::function<void()> _action; // empty after the action has run or was dropped
    Weak<Panel> _attachedPanel;

    void onPanelClosing();
    void run();
};
