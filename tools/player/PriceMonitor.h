#pragma once

#include "base/Owner.h"

#include <map>
#include <string>
#include <vector>

class DisplayObject;
struct TouchEvent;

/// Checks that a tap only spends coins, or only asks for more coins, if the price was visible at the button.
class PriceMonitor : public Owner {
public:
    PriceMonitor();
    ~PriceMonitor() override { removeCallbacks(); }

    /// A description of the first fault that was found, or "".
    const std::string& fault() const { return _fault; }

private:
    std::string _fault;
    int _coins;
    int _price = 0;            // coins that the last purchase has cost, or would have cost
    double _purchaseTime = -1; // time of that purchase in seconds, or -1
    struct TouchedButton {
        std::string name;               // the button that the finger touched
        std::vector<std::string> texts; // what the button showed then, perhaps with a price
    };
    std::map<int, TouchedButton> _touchedButtons; // by the id of the touch

    void onCoinsChanged();
    void recordPurchase(int coins);
    void onTouch(const TouchEvent& event);
    static TouchedButton readTouchedButton(const DisplayObject* touched);
};
