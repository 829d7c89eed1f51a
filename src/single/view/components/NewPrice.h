#pragma once

#include "base/Static.h"
#include "time/Clock.h"

#include <algorithm>

/// What a button costs. Whoever taps quickly means what was there before: a new price takes no tap in its first second,
/// and as long as the finger goes on tapping at new prices, another one.
class NewPrice {
public:
    /// 0 while it is free; any other number for money.
    void show(int price)
    {
        if (price != _price)
            _shown = now();
        _price = price;
    }
    bool takesTap() const
    {
        constexpr double MOMENT = 1; // seconds
        if (_price == 0 || now() >= std::clamp(*LAST_HASTY_TAP, _shown, _shown + MOMENT) + MOMENT)
            return true;
        LAST_HASTY_TAP = now();
        return false;
    }

private:
    inline static Static<double> LAST_HASTY_TAP{0};

    int _price = 0;
    double _shown = 0;

    static double now() { return Clock::current().seconds(); }
};
