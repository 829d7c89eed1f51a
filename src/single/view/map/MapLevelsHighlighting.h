#pragma once

#include "view/map/IMapControl.h"

/// Shows the player where to look for what he lacks: all is dark but some levels or houses of the map, which can be
/// tapped. Taps elsewhere end it.
class MapLevelsHighlighting : public Container {
public:
    /// The first place decides what the guide says.
    MapLevelsHighlighting(const std::vector<IMapControl*>& mapControls, std::function<void()> removeCall);
    void dispose() override;

private:
    std::vector<Weak<IMapControl>> _mapControls;
    int _tapsLeft = 0;
};
