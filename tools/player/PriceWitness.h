#pragma once

#include "base/Owner.h"

#include <map>
#include <string>
#include <vector>

class DisplayObject;
struct TouchEvent;

/// Checks that a tap only spends coins, or only asks for more coins, if the price was visible at the button.
class PriceWitness : public Owner {
public:
    PriceWitness();
    ~PriceWitness() override { endOwnership(); }

    /// The first fault, or "".
    const std::string& fault() const { return _fault; }

private:
    std::string _fault;
    int _coins;
    int _asked = 0;       // coins that the last purchase has cost, or would have cost
    double _askedAt = -1; // time of that purchase in seconds, or -1
    struct Seen {
        std::string button;             // the button that the finger touched
        std::vector<std::string> texts; // texts at the button at that moment
    };
    std::map<int, Seen> _seen; // by the id of the touch

    void onCoins();
    void ask(int coins);
    void onTouch(const TouchEvent& event);
    static Seen read(const DisplayObject* touched);
};
