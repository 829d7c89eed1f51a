/*
 * Keeps the house records and two timestamps in step with the server and with a copy in
 * `StorageManager`. Data is read either from a server answer or from that copy, and later changes
 * are sent and saved at once.
 */
#include "model/CustomDataModel.h"

#include "managers/StorageManager.h"
#include "services/CallsMap.h"
#include "services/DataReaders.h"

static const DataReaders::PlayerReader playerReader{
    DataReaders::PRODUCTS,
    [](const Value& answer) {
        // The timestamps come first because `setPoiTime` saves all fields; the other way round,
        // the copy would keep the old times.
        CustomDataModel::current().setTimestamps(answer["userData"]);
        CustomDataModel::current().setPoiTime(answer["profile"]);
    },
    [](const Value&) { CustomDataModel::current().setData(StorageManager::current().getCustomData()); }};

void CustomDataModel::setData(const Value& customData)
{
    setTimestamps(customData);
    setPoiTime(customData);
}

void CustomDataModel::setTimestamps(const Value& source)
{
    _finishedZoneTime = source["finishedZoneTimestamp"].integer();
    _lastOpenedChestTime = source["lastOpenedChestTimestamp"].integer();
}

void CustomDataModel::setPoiTime(const Value& source)
{
    _poiTime.clear();
    for (const Value& record : source["poiTime"].items()) {
        const auto poiTime = fromValue<PoiTimeVO>(record);
        _poiTime[poiTime.levelId] = poiTime;
    }
    // An empty list is accepted as it is. Only without a list is a blank record for number 0
    // created and sent, which is also what `clearPoiTime` causes.
    if (!source["poiTime"].isList()) {
        _poiTime[0] = {};
        CallsMap::current().storePoiData(toValue(_poiTime[0]));
    }
    saveData(); // the next start may have to do without the server
}

PoiTimeVO& CustomDataModel::getPoiTime(int levelId)
{
    return _poiTime.try_emplace(levelId, PoiTimeVO{.levelId = levelId}).first->second;
}

void CustomDataModel::updatePoiTime(const PoiTimeVO& poiTime)
{
    _poiTime[poiTime.levelId] = poiTime;
    CallsMap::current().storePoiData(toValue(poiTime));
    saveData();
}

void CustomDataModel::storeTime(const char* name, int64_t& time, int64_t value)
{
    // The new value is stored before the old one is compared, so an unchanged time causes neither
    // a call nor a save.
    if (std::exchange(time, value) == value)
        return;
    CallsMap::current().customData(Value::record({{name, value}}));
    saveData();
}

void CustomDataModel::saveData() const
{
    Value records = Value::list();
    for (const auto& [levelId, poiTime] : _poiTime)
        records.add(toValue(poiTime));
    StorageManager::current().setCustomData(Value::record({{"finishedZoneTimestamp", _finishedZoneTime},
                                                           {"lastOpenedChestTimestamp", _lastOpenedChestTime},
                                                           {"poiTime", records}}));
}
