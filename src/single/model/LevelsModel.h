#pragma once

#include "base/Current.h"
#include "base/Static.h"
#include "codec/Value.h"
#include "model/DesignedLevels.h"
#include "records/ItemVO.h"
#include "records/MapVOs.h"

#include <map>
#include <string>
#include <utility>
#include <vector>

/// The tables of all worlds: levels, houses, gates, treasures, decorations and story pages. If a number belongs to no
/// level, functions return 0 for it, and `getMode` returns "poi" from `MIN_POI_NO` on and "normal" below.
class LevelsModel : public Current<LevelsModel> {
public:
    static constexpr int MIN_POI_NO = LevelVO::MIN_POI_NO;
    // The three houses before the first gate (numbers of their first stages), that gate, and the last level before it.
    // Most tutorials belong to them.
    static constexpr int FIRST_POI_LEVEL_NO = 30001, SECOND_POI_LEVEL_NO = 30004, THIRD_POI_LEVEL_NO = 30007;
    static constexpr int FIRST_GATE_NO = 1, LAST_LEVEL_BEFORE_FIRST_GATE = 20;

    inline static Static<int> SELECTED_MAP{1}; // the world whose map is shown

    /// Calls the following functions, which read one table each, unless the game data is unchanged.
    void loadTables(const Value& data);
    void loadStory(const Value& rows);
    void loadLevels(const Value& rows);
    /// Takes levels that another thread has read, so that `loadLevels` finds them ready.
    void setDecodedLevels(DesignedLevels&& levels) { _decodedLevels = std::move(levels); }
    void loadLocks(const Value& rows);
    void loadChests(const Value& rows);
    void loadDecor(const Value& rows);
    void loadPredefinedLevelItems(const Value& list);

    const std::map<int, LevelVO>& levels() const { return _designedLevels.levels; }
    const std::vector<const LevelVO*>& pois() const { return _designedLevels.pois; }
    const std::map<int, LockVO>& locks() const { return _locks; }
    const std::vector<ChestVO>& chests() const { return _chests; }
    const std::vector<DecorVO>& decorations() const { return _decor; }

    /// Returns nullptr if there is no such level.
    const LevelVO* getLevel(int levelNo) const;
    bool isAllowedLevel(int levelNo) const { return _designedLevels.levels.contains(levelNo); }
    static bool isPoi(int levelNo) { return levelNo >= MIN_POI_NO; }
    std::string getMode(int levelNo) const;
    int getZone(int levelNo) const;
    int getPoiLevel(int levelNo) const; // the number of the house to which the stage `levelNo` belongs, from 1
    int getMap(int levelNo) const;
    static bool isFirstLevelOnMap(int levelNo);
    /// The level for one stage of a house, or nullptr if the house has fewer stages.
    const LevelVO* getPoiLevels(int poi, int stage) const;
    /// The number of stages that a house has, from one to three.
    int getStageCount(int poi) const;
    /// The levels of a zone. With a mode, only levels of that mode; houses are then listed by their first stage alone.
    std::vector<const LevelVO*> getLevelsByZone(int zone, const std::string& mode = "") const;
    int getMaxLevelForMap(int map) const;
    int getMaxLevelForZone(int zone, const std::string& mode) const;
    /// The last designed level of all worlds.
    int maxLevel() const { return getMaxLevelForMap(_designedLevels.worldsNo); }
    int worldsNo() const { return _designedLevels.worldsNo; }

    /// The score that the player needs for star 1, 2 or 3.
    int getLevelThreshold(int star, int levelNo) const;
    /// The score for star 1, 2 or 3 as a part of `LevelVO::score`, from 0 to 1.
    double getLevelStarLimit(int star, int levelNo) const;
    /// The number of tiles; for a house, of all its stages.
    int getLevelTotalTiles(int levelNo) const;

    std::map<std::string, int> getRequiredZoneItems(int zone) const;
    std::vector<int> getPoisByItem(const std::string& item) const;
    /// The player's items of a kind go to the houses in their order. Returns the house that gets item number `amount`,
    /// or 0 if the houses need fewer.
    int getPoiByNotCollectedItem(const std::string& item, int amount) const;
    /// The first level whose chests contain the item; 1 if there is none.
    int getLevelByItem(const std::string& item) const;
    /// The levels in which the player can still get the item.
    std::vector<int> getLevelsByItem(const ItemVO& item) const;

    /// Seconds between automatic hints; negative if there are none.
    static double getHintIntervalByLevel(int) { return -1; }

    const LockVO* getLock(int lockNo) const;
    /// The houses that give the keys for a gate, one key each.
    std::vector<const LevelVO*> getPoisByLock(int lockNo) const;

    /// The number of a story page. `page` counts from 1 in each world. Returns 0 if there is no such page.
    int getStoryNo(int world, int page) const;
    std::string getStoryInfo(int storyNo) const;
    /// The first and the last story page of the world up to `storyNo`.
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
    Value _gameData; // remembered so that unchanged game data is not read again
    DesignedLevels _designedLevels, _decodedLevels;
    std::map<int, LockVO> _locks;
    std::vector<ChestVO> _chests;
    std::vector<DecorVO> _decor;
    std::vector<StoryPage> _story;
    std::vector<PredefinedItemVO> _predefinedLevelItems;
};
