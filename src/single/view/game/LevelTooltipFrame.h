#pragma once

#include "view/game/Frame.h"

/// A level in miniature, each tile with any face: for the tooltip of the level on the map.
class LevelTooltipFrame : public Frame {
public:
    explicit LevelTooltipFrame(const LevelVO& level);
};
