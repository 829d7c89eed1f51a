/*
 * Fills in the items, pois and story that belong to the levels below a cheated win, then stores
 * and reports them together. `checkCompletedLevels` walks down from the highest completed level,
 * while the other methods collect into `_itemsToReport`, `_levels` and `_storyNo`.
 * `reportProgress` reads these three, so it has to come after the walk.
 */
#include "controller/CheatController.h"

#include "controller/SetupMap.h"
#include "events/UserEvent.h"
#include "model/CustomDataModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/ProfileModel.h"
#include "model/UserModel.h"
#include "services/CallsMap.h"
#include "services/Context.h"

#include <algorithm>

namespace {

constexpr int REPORTED_POI_SCORE = 5'000, REPORTED_POI_SECONDS = 300;

} // namespace

bool CheatController::hasCheatScore(int levelNo)
{
    const LevelVO* level = LevelsModel::current().getLevel(levelNo);
    // The first entry of an item is its name. Once an item of the level has been got, the check
    // fails, which keeps a finished walk from being repeated; a level without items passes on its
    // score alone.
    const auto isGot = [levelNo](const std::vector<Value>& item) {
        return !item.empty() && ItemsModel::current().hasGotForLevel(item[0].text(), levelNo);
    };
    return SetupMap::DEBUG && level && std::ranges::none_of(level->items, isGot) &&
           UserModel::current().getBestScore(levelNo) == CHEAT_SCORE;
}

bool CheatController::checkCompletedLevels()
{
    const int highest = UserModel::current().maxCompletedLevel();
    if (!hasCheatScore(highest))
        return false;
    // These members outlive a call, so what an earlier walk collected has to go first.
    _itemsToReport.clear();
    _levels.clear();
    _storyNo = 0;
    CustomDataModel::current().clearPoiTime();
    for (int levelNo = highest; levelNo >= 0; --levelNo)
        if (const LevelVO* level = LevelsModel::current().getLevel(levelNo))
            completeLevel(*level, levelNo == highest);
    reportProgress();
    return true;
}

void CheatController::completeLevel(const LevelVO& level, bool isHighest)
{
    if (!isHighest && level.mode != LevelVO::POI_LEVEL && LevelsModel::isFirstLevelOnMap(level.number))
        advanceStoryToPage(level.map, 1);
    for (const std::vector<Value>& item : level.items)
        if (!item.empty() && !ItemsModel::current().hasGotForLevel(item[0].text(), level.number))
            addItem(item[0].text(), level.number);
    // A poi with `maxLevel` 20 is completed when the walk meets level 21, so only if the player
    // has got past its last level.
    for (const LevelVO* poi : LevelsModel::current().pois())
        if (poi->order == 1 && poi->maxLevel > 0 && level.number == poi->maxLevel + 1)
            completePoi(*poi);
}

void CheatController::completePoi(const LevelVO& poi)
{
    UserModel& user = UserModel::current();
    if (user.isLevelFinished(poi.number))
        return;
    // Time and key are filed under `poi.level`, but the result under `poi.number`, which is also
    // what the check above asks for.
    PoiTimeVO& time = CustomDataModel::current().getPoiTime(poi.level);
    time.time = REPORTED_POI_SECONDS;
    time.entries = 0;
    if (!ItemsModel::current().hasGotForLevel(ItemsModel::KEY, poi.level)) {
        addItem(ItemsModel::KEY, poi.level);
        CustomDataModel::current().updatePoiTime(time);
    }
    user.user()->levels[poi.number] = {.highScore = CHEAT_SCORE, .stars = 3, .wins = 1, .hasResult = true};
    Context::dispatcher().send(UserEvent::USER_DATA_CHANGE, {user.user()});
    _levels.push_back({.levelNo = poi.number, .score = REPORTED_POI_SCORE, .stars = 3});

    // Counted after the new key was added. If that makes 3, a lock that needs exactly 3 keys and
    // has order 2 moves the story to page 3.
    const int keys = ItemsModel::current().getAmount(ItemsModel::KEY);
    for (const auto& [number, lock] : LevelsModel::current().locks())
        if (lock.keys == keys)
            return advanceStoryToPage(poi.map, lock.order + 1);
}

void CheatController::addItem(const std::string& name, int info)
{
    // Each name keeps one record, and a later one replaces it, so the report holds the final
    // amount and not one entry per addition.
    if (const ItemVO* item = ItemsModel::current().addItemWithoutStoring(name, 1, std::to_string(info)))
        _itemsToReport[name] = Value::record({{"item", name}, {"amount", item->amount}, {"info", item->info}});
}

void CheatController::advanceStoryToPage(int map, int page)
{
    // The walk runs from high levels to low ones, so without the maximum an earlier page would
    // overwrite a later one.
    _storyNo = std::max(_storyNo, LevelsModel::current().getStoryNo(map, page));
}

void CheatController::reportProgress()
{
    ItemsModel::current().storeAndNotify();
    ProfileModel::current().setStory(_storyNo);
    Value items = Value::list();
    for (const auto& [name, item] : _itemsToReport)
        items.add(item);
    CallsMap::current().addItemList(items);
    UserModel::current().updateSO();
    // The timer gets its own copy of the levels, because a new walk may clear the member before it
    // fires.
    timer(5ms, [levels = _levels] {
        for (const LevelResult& level : levels)
            CallsMap::current().saveUserData(level);
    });
}
