#pragma once

#include "base/Current.h"
#include "base/Static.h"
#include "codec/Value.h"
#include "model/DesignedLevels.h"
#include "model/vos/MapVOs.h"

#include <map>
#include <string>
#include <utility>
#include <vector>

/// The designed world: levels, points of interest, gates, treasures, decorations and story pages. Each wiring of the
/// game data replaces all tables. A number without a level has mode "normal", or "poi" from 30000 on, and 0 for all
/// else.
class LevelsModel : public Current<LevelsModel> {
public:
    static constexpr int FIRST_POI = 30000;
    // Where the game is taught: the houses before the first gate, and the last level there.
    static constexpr int FIRST_HOUSE = 30001, SECOND_HOUSE = 30004, THIRD_HOUSE = 30007;
    static constexpr int FIRST_GATE = 1, LAST_BEFORE_GATE = 20;

    inline static Static<int> SELECTED_MAP{1}; // the world that the player looks at

    /// All tables of the game data.
    void loadTables(const Value& data);
    // One after the other.
    void loadStory(const Value& rows);
    void loadLevels(const Value& rows);
    /// Of rows that will be loaded soon: another thread has read them.
    void prepareLevels(DesignedLevels&& levels) { _prepared = std::move(levels); }
    void loadLocks(const Value& rows);
    void loadChests(const Value& rows);
    void loadDecor(const Value& rows);
    void loadPredefinedLevelItems(const Value& list);

    const std::map<int, LevelVO>& levels() const { return _designed.levels; }
    const std::vector<const LevelVO*>& pois() const { return _designed.pois; }
    const std::map<int, LockVO>& locks() const { return _locks; }
    const std::vector<ChestVO>& chests() const { return _chests; }
    const std::vector<DecorVO>& decorations() const { return _decor; }

    /// None when there is no such level.
    const LevelVO* getLevel(int levelNo) const;
    bool isAllowedLevel(int levelNo) const { return _designed.levels.contains(levelNo); }
    static bool isPoi(int levelNo) { return levelNo >= FIRST_POI; }
    std::string getMode(int levelNo) const;
    int getZone(int levelNo) const;
    int getPoiLevel(int levelNo) const;
    int getMap(int levelNo) const;
    static bool isFirstLevelOnMap(int levelNo);
    const LevelVO* getPoiLevels(int poi, int stage) const;
    /// So many boards follow each other in the house: one to three.
    int getStagesNo(int poi) const;
    /// Of any mode when none is named; points of interest by their first stage alone.
    std::vector<const LevelVO*> getLevelsByZone(int zone, const std::string& mode = "") const;
    int getMaxLevelForMap(int map) const;
    int getMaxLevelForZone(int zone, const std::string& mode) const;
    int maxLevel() const { return getMaxLevelForMap(_designed.worldsNo); }
    int worldsNo() const { return _designed.worldsNo; }

    /// The score that star 1, 2 or 3 needs; and as a part of the level's own score.
    int getLevelThreshold(int star, int levelNo) const;
    double getLevelStarLimit(int star, int levelNo) const;
    /// Of a point of interest, in all its stages.
    int getLevelTotalTiles(int levelNo) const;

    std::map<std::string, int> getRequiredZoneItems(int zone) const;
    std::vector<int> getPoisByItem(const std::string& item) const;
    /// The first one that still needs the item when the player has so many; 0 when none does.
    int getPoiByNotCollectedItem(const std::string& item, int amount) const;
    int getLevelByItem(const std::string& item) const;
    /// Where the player can still get it.
    std::vector<int> getLevelsByItem(const std::string& item) const;

    /// Seconds between hints that come by themselves; below 0 when none do.
    static double getHintIntervalByLevel(int) { return -1; }

    const LockVO* getLock(int lockNo) const;
    /// Those whose keys open the gate, one each.
    std::vector<const LevelVO*> getPoisByLock(int lockNo) const;

    /// Pages count from 1 in each world; 0 when there is none.
    int getStoryNo(int world, int page) const;
    std::string getStoryInfo(int storyNo) const;
    /// The first and the last story of the world up to this one.
    std::pair<int, int> getStoryRange(int storyNo, int world) const;

    const PredefinedItemVO* getPredefinedLevelItems(int levelNo) const;
    bool isAutoCollectFirstItem(int levelNo) const;
    /// The first level whose chest has to be opened by the player.
    int autoCollectFirstLevel() const;

private:
    struct StoryPage {
        int number;
        std::string key; // world and page: "2_1"
    };
    Value _data; // of which all this was read
    DesignedLevels _designed, _prepared;
    std::map<int, LockVO> _locks;
    std::vector<ChestVO> _chests;
    std::vector<DecorVO> _decor;
    std::vector<StoryPage> _story;
    std::vector<PredefinedItemVO> _predefinedLevelItems;
};
