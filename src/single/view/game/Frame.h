#pragma once

#include "display/Container.h"

#include <functional>
#include <string>

struct LevelVO;

/// A preview of a level: all tiles in one image, as large as on the board and without symbols.
class Frame : public Container {
public:
    explicit Frame(const LevelVO& level);

    /// The upper left corner of the preview's tiles.
    Point offset() const;

protected:
    /// For previews with other tiles. `step` is the distance between cells and `shift` the offset between layers;
    /// `pictures` returns the textures of one tile, from back to front.
    Frame(const LevelVO& level, Point step, Point shift, const std::function<std::vector<std::string>()>& pictures);
};
