#pragma once

#include "base/Current.h"
#include "codec/Pixels.h"
#include "codec/Value.h"

#include <map>
#include <optional>
#include <string>

/// Shapes that decide where things of the map take touches, as pictures by name.
class HitAreasModel : public Current<HitAreasModel> {
public:
    void loadHitAreas(const Value& rows);
    bool hasHitArea(const std::string& name) const;
    /// Read anew each time; nothing when there is none or it is damaged.
    std::optional<Pixels> getHitArea(const std::string& name) const;

private:
    std::map<std::string, std::string> _areas; // PNG in Base64
};
