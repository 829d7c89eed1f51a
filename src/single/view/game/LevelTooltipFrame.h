#pragma once

#include "view/game/Frame.h"

/// A small preview of a level with random symbols, shown in the tooltip of the level on the map.
class LevelTooltipFrame : public Frame {
public:
    explicit LevelTooltipFrame(const LevelVO& level);
};
