#pragma once

#include "base/Current.h"
#include "codec/Value.h"
#include "touch/HitArea.h"

#include <map>
#include <memory>
#include <string>

/// Named shapes that tell where objects on the map can be touched.
class HitAreasModel : public Current<HitAreasModel> {
public:
    void loadHitAreas(const Value& rows);
    bool hasHitArea(const std::string& name) const;
    /// Returns nullptr if the shape does not exist or is damaged.
    std::shared_ptr<const HitArea::Shape> getHitArea(const std::string& name);

private:
    struct Area {
        std::string data;                            // PNG in Base64
        std::shared_ptr<const HitArea::Shape> shape; // loaded when first used, then kept
    };
    std::map<std::string, Area> _hitAreas;
    Value _loadedRows; // the game data from which `_hitAreas` was read
};
