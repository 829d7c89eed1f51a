/*
 * Keeps named touch shapes as Base64 text from the game data and turns one into a shape when it is
 * first asked for.
 */
#include "model/HitAreasModel.h"

#include "codec/Base64.h"
#include "services/DataReaders.h"

#include <utility>

static const DataReaders::TablesReader tablesReader{
    [](const Value& data) { HitAreasModel::current().loadHitAreas(data["HIT_AREAS"]); }};

void HitAreasModel::loadHitAreas(const Value& rows)
{
    // `exchange` keeps the new rows and hands back the old ones for comparison, so equal data
    // leaves shapes that are already decoded in place.
    if (rows.isList() && std::exchange(_loadedRows, rows) == rows) // each sign-in reads the game data again
        return;
    _hitAreas.clear();
    for (const Value& row : rows.items())
        _hitAreas[row["name"].text()] = {row["data"].text(), {}};
}

bool HitAreasModel::hasHitArea(const std::string& name) const
{
    const auto area = _hitAreas.find(name);
    return area != _hitAreas.end() && !area->second.data.empty();
}

std::shared_ptr<const HitArea::Shape> HitAreasModel::getHitArea(const std::string& name)
{
    if (!hasHitArea(name))
        return nullptr;
    Area& area = _hitAreas.at(name);
    if (area.shape)
        return area.shape;
    // If the text can't be decoded, `shape` stays null and the next call tries again.
    if (auto file = Base64::decode(area.data))
        area.shape = HitArea::Shape::fromFile(std::move(*file));
    return area.shape;
}
