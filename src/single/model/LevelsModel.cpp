/*
 * Turns the tables of the game data into typed records and answers questions about levels, houses,
 * zones, gates and story pages. `loadTables` hands each table to its own loader, which replaces
 * the old contents; only the designed levels may stay as they are. The level queries build on
 * `getLevel`, `pois` and `getLevelsByZone`, which read the lookup tables inside `_designedLevels`.
 * Queries change nothing. Pointers that they return lead into the stored tables, so they must not
 * be kept across a load that replaces these.
 */
#include "model/LevelsModel.h"

#include "model/Serializer.h"
#include "model/WorldPlan.h"
#include "services/DataReaders.h"

#include <algorithm>
#include <utility>

static const DataReaders::TablesReader tablesReader{[](const Value& data) { LevelsModel::current().loadTables(data); }};

namespace {

/// From this level on, the game data tells to which world a level belongs. For lower levels, `WorldPlan` does.
constexpr int FIRST_LEVEL_WITH_WORLD_IN_GAME_DATA = 1341;

int toInt(const Value& cell)
{
    return static_cast<int>(cell.integer());
}

// Tells whether a normal level lists the item. The name is the first cell of an entry, and empty
// entries are skipped; houses never count here.
bool givesItem(const LevelVO& level, const std::string& item)
{
    return level.mode == LevelVO::NORMAL_LEVEL &&
           std::ranges::any_of(level.items, [&](const auto& entry) { return !entry.empty() && entry[0] == item; });
}

} // namespace

/// Each sign-in loads the game data again. The tables are only read if they have changed, because that takes long.
void LevelsModel::loadTables(const Value& data)
{
    // `exchange` stores the new data and returns the old, so one expression both compares and
    // remembers.
    if (std::exchange(_gameData, data) == data)
        return;
    loadStory(data["STORY"]);
    loadLevels(data["LEVELS"]);
    loadLocks(data["LOCKS"]);
    loadChests(data["CHESTS"]);
    loadDecor(data["DECOR"]);
    loadPredefinedLevelItems(data["PREDEFINED_LEVEL_ITEMS"]);
}

void LevelsModel::loadStory(const Value& rows)
{
    _story.clear();
    for (const Value& row : rows.items())
        _story.push_back({toInt(row[0]), row[1].text()});
}

/// Keeps the levels if only other tables have changed.
void LevelsModel::loadLevels(const Value& rows)
{
    // There are three cases: the current levels already come from these rows and stay; another
    // thread has read these rows, and its result is moved in; or the rows are decoded here.
    if (!_designedLevels.wasReadFrom(rows))
        _designedLevels = _decodedLevels.wasReadFrom(rows) ? std::move(_decodedLevels) : DesignedLevels(rows);
    // Whether used or not, the prepared levels are dropped, so a set read from other rows does not
    // linger in memory.
    _decodedLevels = {};
}

// Each gate is derived from the row before it, so the rows must come in the order of the gates. If
// two rows end at levels 21 and 41 and hold 3 and 7 keys, the second gate gets `minLevel` 21,
// `maxLevel` 41 and `keysNo` 4, because the key column is a running total. `order` restarts at 1
// when the map changes.
void LevelsModel::loadLocks(const Value& rows)
{
    _locks.clear();
    LockVO last;
    last.maxLevel = 1;
    for (const Value& row : rows.items()) {
        LockVO lock;
        lock.lockNo = toInt(row[0]);
        lock.minLevel = last.maxLevel;
        lock.maxLevel = toInt(row[1]);
        lock.keys = toInt(row[2]);
        lock.keysNo = lock.keys - last.keys;
        lock.posOpened = Serializer::deserializePoint(row[3].view());
        lock.posClosed = Serializer::deserializePoint(row[4].view());
        lock.map = toInt(row[5]);
        lock.order = lock.map == last.map ? last.order + 1 : 1;
        _locks[lock.lockNo] = last = lock;
    }
}

void LevelsModel::loadChests(const Value& rows)
{
    _chests.clear();
    for (const Value& row : rows.items())
        _chests.push_back({toInt(row[0]), Serializer::deserializePoint(row[3].view()), toInt(row[4])});
}

void LevelsModel::loadDecor(const Value& rows)
{
    _decor.clear();
    for (const Value& row : rows.items())
        _decor.push_back({toInt(row[0]), toInt(row[1]), Serializer::deserializePoint(row[2].view()), toInt(row[3])});
}

void LevelsModel::loadPredefinedLevelItems(const Value& list)
{
    _predefinedLevelItems = fromValue<std::vector<PredefinedItemVO>>(list);
    // The raw record is kept beside the decoded one. This relies on the decoded list having the
    // same order and length as `list`.
    for (size_t i = 0; i < _predefinedLevelItems.size(); ++i)
        _predefinedLevelItems[i].data = list[i];
}

const LevelVO* LevelsModel::getLevel(int levelNo) const
{
    const auto level = _designedLevels.levels.find(levelNo);
    return level == _designedLevels.levels.end() ? nullptr : &level->second;
}

std::string LevelsModel::getMode(int levelNo) const
{
    const LevelVO* level = getLevel(levelNo);
    return level ? level->mode : isPoi(levelNo) ? LevelVO::POI_LEVEL : LevelVO::NORMAL_LEVEL;
}

int LevelsModel::getZone(int levelNo) const
{
    const LevelVO* level = getLevel(levelNo);
    return level ? level->zone : 0;
}

int LevelsModel::getPoiLevel(int levelNo) const
{
    const LevelVO* level = getLevel(levelNo);
    return level ? level->level : 0;
}

int LevelsModel::getMap(int levelNo) const
{
    // Below the limit `WorldPlan` answers even if no such level is designed; the result 0 is only
    // possible from the limit on.
    if (levelNo < FIRST_LEVEL_WITH_WORLD_IN_GAME_DATA)
        return WorldPlan::worldOf(levelNo);
    const LevelVO* level = getLevel(levelNo);
    return level ? level->map : 0;
}

bool LevelsModel::isFirstLevelOnMap(int levelNo)
{
    // Level 1 does not count, although it begins a world: there is no level before it to compare
    // with.
    return levelNo > 1 && WorldPlan::worldOf(levelNo) != WorldPlan::worldOf(levelNo - 1);
}

const LevelVO* LevelsModel::getPoiLevels(int poi, int stage) const
{
    for (const LevelVO* level : pois())
        if (level->level == poi && level->order == stage)
            return level;
    return nullptr;
}

int LevelsModel::getStageCount(int poi) const
{
    return static_cast<int>(std::ranges::count(pois(), poi, &LevelVO::level));
}

// An empty `mode` lets everything through, including all stages of the houses. Only the house mode
// reduces each house to the stage with `order` 1.
std::vector<const LevelVO*> LevelsModel::getLevelsByZone(int zone, const std::string& mode) const
{
    const auto levels = _designedLevels.levelsByZone.find(zone);
    std::vector<const LevelVO*> found;
    if (levels != _designedLevels.levelsByZone.end())
        std::ranges::copy_if(levels->second, std::back_inserter(found), [&mode](const LevelVO* level) {
            return mode.empty() || (level->mode == mode && (mode != LevelVO::POI_LEVEL || level->order == 1));
        });
    return found;
}

int LevelsModel::getMaxLevelForMap(int map) const
{
    const auto highest = _designedLevels.lastLevelByMap.find(map);
    return highest == _designedLevels.lastLevelByMap.end() ? 0 : highest->second;
}

int LevelsModel::getMaxLevelForZone(int zone, const std::string& mode) const
{
    const auto levels = getLevelsByZone(zone, mode);
    // Takes the last entry, so it relies on the order of `levelsByZone`. For houses this is the
    // first stage of the last house, because later stages are filtered out.
    return levels.empty() ? 0 : levels.back()->number;
}

// `stars` holds percentages of `score`: 60 with a score of 5000 gives 3000 points. `star` counts
// from 1 and must not exceed the number of entries. The limit is applied before the cast, because
// converting a double beyond the range of int is undefined.
int LevelsModel::getLevelThreshold(int star, int levelNo) const
{
    const LevelVO* level = getLevel(levelNo);
    if (!level || level->stars.empty())
        return 0;
    constexpr double MAX_SCORE = 2e9;
    const double points = level->stars[static_cast<size_t>(star - 1)] * level->score / 100;
    return points > 0 ? static_cast<int>(std::min(points, MAX_SCORE)) : 0; // damaged data may contain any number
}

double LevelsModel::getLevelStarLimit(int star, int levelNo) const
{
    const LevelVO* level = getLevel(levelNo);
    return !level || level->stars.empty() ? 0 : level->stars[static_cast<size_t>(star - 1)] / 100;
}

int LevelsModel::getLevelTotalTiles(int levelNo) const
{
    const LevelVO* level = getLevel(levelNo);
    if (!level)
        return 0;
    int tiles = level->totalTiles();
    if (level->mode == LevelVO::NORMAL_LEVEL)
        return tiles;
    // For a house, `levelNo` must be its first stage, because only higher numbers are searched.
    // Comparing the house numbers keeps out the neighbour: from 30001, the stages of the next
    // house, which begins at 30004, are not added.
    for (int stage = 1; stage <= 4; ++stage)
        if (const LevelVO* next = getLevel(levelNo + stage); next && next->level == level->level)
            tiles += next->totalTiles();
    return tiles;
}

std::map<std::string, int> LevelsModel::getRequiredZoneItems(int zone) const
{
    std::map<std::string, int> amounts;
    // Only first stages are listed here, so the requirements of a house are counted once and not
    // again for each stage.
    for (const LevelVO* poi : getLevelsByZone(zone, LevelVO::POI_LEVEL))
        for (const RequiredItem& item : poi->requiredItems)
            amounts[item.name] += item.amount;
    return amounts;
}

std::vector<int> LevelsModel::getPoisByItem(const std::string& item) const
{
    std::vector<int> numbers;
    // Adds the number once per matching requirement, whatever its amount, so a house with two
    // entries for the item appears twice.
    for (const LevelVO* poi : pois())
        numbers.insert(numbers.end(),
                       static_cast<size_t>(std::ranges::count(poi->requiredItems, item, &RequiredItem::name)),
                       poi->number);
    return numbers;
}

int LevelsModel::getPoiByNotCollectedItem(const std::string& item, int amount) const
{
    for (const LevelVO* poi : pois())
        for (const RequiredItem& required : poi->requiredItems)
            if (required.name == item && required.amount + poi->requiredItemsOffset.at(item) >= amount)
                return poi->number;
    return 0;
}

int LevelsModel::getLevelByItem(const std::string& item) const
{
    for (const auto& [number, level] : _designedLevels.levels)
        if (givesItem(level, item))
            return number;
    return 1;
}

std::vector<int> LevelsModel::getLevelsByItem(const ItemVO& item) const
{
    std::vector<int> numbers;
    for (const auto& [number, level] : _designedLevels.levels)
        if (givesItem(level, item.name) && !item.wasCollectedAt(std::to_string(number)))
            numbers.push_back(number);
    return numbers;
}

const LockVO* LevelsModel::getLock(int lockNo) const
{
    const auto lock = _locks.find(lockNo);
    return lock == _locks.end() ? nullptr : &lock->second;
}

std::vector<const LevelVO*> LevelsModel::getPoisByLock(int lockNo) const
{
    const LockVO* lock = getLock(lockNo);
    // The gate is tied to its houses only through the zone of its `minLevel`; an unknown gate
    // gives an empty list.
    return lock ? getLevelsByZone(getZone(lock->minLevel), LevelVO::POI_LEVEL) : std::vector<const LevelVO*>();
}

int LevelsModel::getStoryNo(int world, int page) const
{
    const std::string key = std::to_string(world) + "_" + std::to_string(page);
    const auto story = std::ranges::find(_story, key, &StoryPage::key);
    return story == _story.end() ? 0 : story->number;
}

std::string LevelsModel::getStoryInfo(int storyNo) const
{
    const auto story = std::ranges::find(_story, storyNo, &StoryPage::number);
    return story == _story.end() ? "happens something wrong" : story->key;
}

std::pair<int, int> LevelsModel::getStoryRange(int storyNo, int world) const
{
    // The underscore ends the world number, so world 1 does not also match the pages of world 12.
    const std::string beginning = std::to_string(world) + "_";
    // If world 2 has pages 5 to 8, `storyNo` 6 gives {5, 6}. If no page matches, the start values
    // remain and `last` is 0.
    int first = storyNo, last = 0;
    for (const StoryPage& page : _story)
        if (page.number <= storyNo && page.key.starts_with(beginning)) {
            first = std::min(first, page.number);
            last = std::max(last, page.number);
        }
    return {first, last};
}

const PredefinedItemVO* LevelsModel::getPredefinedLevelItems(int levelNo) const
{
    const auto item = std::ranges::find(_predefinedLevelItems, levelNo, &PredefinedItemVO::level);
    // 0 stands for no level, so it gets no record even if the table contains one for it.
    return levelNo == 0 || item == _predefinedLevelItems.end() ? nullptr : &*item;
}

bool LevelsModel::isAutoCollectFirstItem(int levelNo) const
{
    const PredefinedItemVO* item = getPredefinedLevelItems(levelNo);
    return item && item->autoCollect;
}

// Looks at the level after each record, in table order. With records for levels 1, 2 and 3 that
// all collect automatically, 2 and 3 are passed over and 4 is returned, because it has no record.
// An empty table gives 0.
int LevelsModel::autoCollectFirstLevel() const
{
    for (const PredefinedItemVO& item : _predefinedLevelItems)
        if (!isAutoCollectFirstItem(item.level + 1))
            return item.level + 1;
    return 0;
}
