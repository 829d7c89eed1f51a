#pragma once

#include "display/Container.h"
#include "display/Image.h"

#include <array>
#include <functional>
#include <string>
#include <vector>

/// One reel of the slot machine: three symbols, and while it turns a strip of them that rushes by.
class SlotsReel : public Container {
public:
    /// The index counts from 1, from the left. The symbols stand from top to bottom.
    SlotsReel(int index, std::vector<std::string> availableSymbols);

    void onSpinStarted();
    /// Comes to rest on the symbol, each reel a little later than the one to its left.
    void spin(const std::string& resultSymbol, std::function<void()> callback = {});

    const std::vector<std::string>& availableSymbols() const { return _availableSymbols; }
    /// In the middle.
    Image& resultSymbol() const { return *_symbols[1]; }

private:
    const int _index;
    const std::vector<std::string> _availableSymbols;
    std::array<Ref<Image>, 3> _symbols;
    Ref<Image> _strip;
    const double _height; // of a symbol

    void showSymbols(bool areShown);
    void land(const std::string& resultSymbol, const std::function<void()>& callback);
};
