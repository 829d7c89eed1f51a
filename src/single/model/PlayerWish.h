#pragma once

#include "base/Owner.h"
#include "base/Ref.h"

#include <functional>
#include <string>

class Panel;

/// What a player has asked for and can't have yet: he lacks the coins, or a life to begin a level with. It lies with a
/// panel: with the alert that says so, then with the one to which that leads, to whom it is handed on before the alert
/// closes. When its panel begins to close, the wish comes true if the player has what it takes by then, once he has
/// read what he got; otherwise it is forgotten. Enough coins close the panel.
class PlayerWish : public Counted, public Owner {
public:
    struct Good {
        std::string name;
        int price = 0;
        std::string currency;
    };
    /// Tells the player that he lacks coins. The function sells the good, or does what follows when he needs it no
    /// more: what brings coins may bring that, too.
    static void forCoins(
        const Good& good, std::function<void()> sell, const std::function<bool()>& isNeeded = [] { return true; });

    PlayerWish(std::function<bool()> isPossible, std::function<void()> comeTrue);

    Good good; // nameless when it costs no coins
    void lieWith(Panel& panel);
    /// The player thinks better of it.
    void forget() { _comeTrue = {}; }
    /// The player has what it takes.
    bool isPossible() const { return _isPossible(); }

private:
    std::function<bool()> _isPossible;
    std::function<void()> _comeTrue; // none once it has, or is forgotten
    Weak<Panel> _panel;

    void onBalance();
    void onClosing();
    void fulfil();
};
