#pragma once

#include "base/Current.h"
#include "utils/Fields.h"

#include <map>

/// How long the player took for a house.
struct PoiTimeVO {
    int levelId = 0; // number of the house, from 1
    int time = 0;    // duration of the last victory in seconds
    int entries = 0; // attempts that ran out of time in the third stage

    static void fields(auto&& field)
    {
        field("levelId", &PoiTimeVO::levelId);
        field("time", &PoiTimeVO::time);
        field("entries", &PoiTimeVO::entries);
    }
};

/// Times that the game reports to the server: for houses, and for the zone that was finished last.
class CustomDataModel : public Current<CustomDataModel> {
public:
    void setData(const Value& customData);
    void setTimestamps(const Value& source);
    void setPoiTime(const Value& source);

    /// Creates an empty record if there is none.
    PoiTimeVO& getPoiTime(int levelId);
    void updatePoiTime(const PoiTimeVO& poiTime);
    void clearPoiTime() { setPoiTime({}); }

    int64_t finishedZoneTimestamp() const { return _finishedZoneTime; }
    int64_t lastOpenedChestTimestamp() const { return _lastOpenedChestTime; }
    void setFinishedZoneTimestamp(int64_t time) { storeTime("finishedZoneTimestamp", _finishedZoneTime, time); }
    void setLastOpenedChestTimestamp(int64_t time)
    {
        storeTime("lastOpenedChestTimestamp", _lastOpenedChestTime, time);
    }

private:
    int64_t _finishedZoneTime = 0;
    int64_t _lastOpenedChestTime = 0;
    std::map<int, PoiTimeVO> _poiTime;

    void storeTime(const char* name, int64_t& time, int64_t value);
    void saveData() const;
};
