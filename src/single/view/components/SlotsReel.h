#pragma once

#include "display/Container.h"
#include "display/Image.h"

#include <array>
#include <functional>
#include <string>
#include <vector>

/// A reel of the slot machine. It shows three symbols, or a moving strip of blurred ones while it spins.
class SlotsReel : public Container {
public:
    /// `index` is the position of the reel from the left, from 1. `availableSymbols` begins with the three that are
    /// shown first.
    SlotsReel(int index, std::vector<std::string> availableSymbols);

    void onSpinStarted();
    /// Lets the spinning reel stop on this symbol, a little later than the reel to its left.
    void spin(const std::string& resultSymbol, std::function<void()> callback = {});

    const std::vector<std::string>& availableSymbols() const { return _availableSymbols; }
    /// The symbol in the middle.
    Image& resultSymbol() const { return *_symbols[1]; }

private:
    const int _index;
    const std::vector<std::string> _availableSymbols;
    std::array<Ref<Image>, 3> _symbols;
    Ref<Image> _blurredStrip;
    const double _symbolHeight; // in units of the display stage

    void setSymbolsVisible(bool areShown);
    void stopAt(const std::string& resultSymbol, const std::function<void()>& callback);
};
