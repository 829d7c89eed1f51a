#pragma once

#include "base/Owner.h"

#include <map>
#include <string>
#include <vector>

class DisplayObject;
struct TouchEvent;

/// Watches the fingers: a tap takes coins, or asks for them, only where it says how many.
class PriceWitness : public Owner {
public:
    PriceWitness();
    ~PriceWitness() override { endOwnership(); }

    /// The first one; "" for none.
    const std::string& fault() const { return _fault; }

private:
    std::string _fault;
    int _coins;           // of the player
    int _asked = 0;       // for what was bought last, or is too dear
    double _askedAt = -1; // seconds
    struct Seen {
        std::string button;             // that the finger came down on
        std::vector<std::string> texts; // that could be read there then
    };
    std::map<int, Seen> _seen; // by finger

    void onCoins();
    void ask(int coins);
    void onTouch(const TouchEvent& event);
    static Seen read(const DisplayObject* touched);
};
