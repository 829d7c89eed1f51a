#pragma once

#include "base/Current.h"
#include "codec/Value.h"
#include "touch/HitArea.h"

#include <map>
#include <memory>
#include <string>

/// Shapes that decide where things of the map take touches, by name.
class HitAreasModel : public Current<HitAreasModel> {
public:
    void loadHitAreas(const Value& rows);
    bool hasHitArea(const std::string& name) const;
    /// One for all who use it at the same time; none when there is none or it is damaged.
    std::shared_ptr<const HitArea::Shape> getHitArea(const std::string& name);

private:
    struct Area {
        std::string data;                            // PNG in Base64
        std::shared_ptr<const HitArea::Shape> shape; // once it was asked for: the map comes back after each level
    };
    std::map<std::string, Area> _areas;
    Value _rows; // of which they were read
};
