#pragma once

#include "display/Container.h"

#include <functional>
#include <string>

struct LevelVO;

/// The tiles of a level as one picture, as large as on the board and without faces.
class Frame : public Container {
public:
    explicit Frame(const LevelVO& level);

    /// The upper left corner of its tiles.
    Point offset() const;

protected:
    /// Other tiles: how far they are apart, from cell to cell and from layer to layer, and the pictures of one.
    Frame(const LevelVO& level, Point step, Point shift, const std::function<std::vector<std::string>()>& pictures);
};
