#pragma once

#include "base/Owner.h"
#include "base/Ref.h"

#include <functional>
#include <string>

class Panel;

/// What a player has asked for and can't pay yet. It lies with a panel: with the alert that says so, then with the
/// store to which that leads. As soon as he has enough it comes true, once, and the panel closes; if the panel begins
/// to close before, it is forgotten.
class CoinWish : public Counted, public Owner {
public:
    struct Good {
        std::string name;
        int price = 0;
        std::string currency;
    };
    /// Tells the player that he lacks coins. The function sells the good; it is called within the change of the
    /// balance, of which the server has not heard then.
    static void charge(const Good& good, std::function<void()> sell);

    CoinWish(Good good, std::function<void()> sell);

    const Good good;
    void lieWith(Panel& panel);
    /// Then its panel closes for that reason.
    bool hasComeTrue() const { return _hasComeTrue; }

private:
    std::function<void()> _sell; // none once it has come true or is forgotten
    Weak<Panel> _panel;
    bool _hasComeTrue = false;

    void onBalance();
    void forget() { _sell = {}; }
};
