#pragma once

#include "view/map/IMapControl.h"

/// Shows the player where to find missing items: the screen is dark except for some levels or houses, which can be
/// tapped. Taps elsewhere close the highlight.
class MapLevelsHighlighting : public Container {
public:
    /// The guide's message depends on whether the first node is a house or a level. `removeCall` closes the highlight.
    MapLevelsHighlighting(const std::vector<IMapControl*>& mapControls, std::function<void()> removeCall);
    void dispose() override;

private:
    std::vector<Weak<IMapControl>> _mapControls;
    int _tapsUntilClose = 0;
};
