#include "model/HitAreasModel.h"

#include "codec/Base64.h"
#include "codec/Picture.h"
#include "controller/Wiring.h"

static const Wiring::Tables tables{[](const Value& data) { HitAreasModel::current().loadHitAreas(data["HIT_AREAS"]); }};

void HitAreasModel::loadHitAreas(const Value& rows)
{
    _areas.clear();
    for (const Value& row : rows.items())
        _areas[row["name"].text()] = row["data"].text();
}

bool HitAreasModel::hasHitArea(const std::string& name) const
{
    const auto area = _areas.find(name);
    return area != _areas.end() && !area->second.empty();
}

std::optional<Pixels> HitAreasModel::getHitArea(const std::string& name) const
{
    if (!hasHitArea(name))
        return {};
    const auto bytes = Base64::read(_areas.at(name));
    return bytes ? Picture::read(*bytes) : std::nullopt;
}
