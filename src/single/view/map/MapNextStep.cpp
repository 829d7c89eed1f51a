/*
 * Works out what the map should show after a level, from the player's progress, the gates and the
 * houses. `nextLevelNo` picks the level or house that comes next, and `findAfterLevel` turns that
 * number into a step, checking the special cases first, so the order of its tests matters.
 */
#include "view/map/MapNextStep.h"

#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"

namespace {

// Keeps the order in which the zone lists its houses, so the callers' `front` is the first match
// in that order.
std::vector<int> unfinishedHouses(int zone, bool onlyReady)
{
    std::vector<int> numbers;
    for (const LevelVO* house : LevelsModel::current().getLevelsByZone(zone, LevelVO::POI_LEVEL))
        if (!UserModel::current().isLevelFinished(house->number) &&
            (!onlyReady || GameModel::checkPoiReady(house->number)))
            numbers.push_back(house->number);
    return numbers;
}

} // namespace

int MapNextStep::firstUnfinishedHouse(int zone)
{
    const std::vector<int> all = unfinishedHouses(zone, false);
    return all.empty() ? 0 : all.front();
}

int MapNextStep::firstPlayableHouse(int zone)
{
    const std::vector<int> ready = unfinishedHouses(zone, true);
    return ready.empty() ? 0 : ready.front();
}

int MapNextStep::nextLevelNo()
{
    const UserModel& user = UserModel::current();
    const int completed = user.maxCompletedLevel();
    if (completed == 0)
        return 0;
    const int zone = LevelsModel::current().getZone(completed);
    if (user.isLockOpened(zone))
        return completed + 1;
    // A house that is ready goes before the next level, even in the middle of a zone.
    if (const int house = firstPlayableHouse(zone))
        return house;
    // If a closed zone ends at level 20, then 15 leads to 16, but 20 leads to a house that isn't
    // ready yet, or to 0 if all are finished.
    const bool isZoneEnd = completed == LevelsModel::current().getMaxLevelForZone(zone, LevelVO::NORMAL_LEVEL);
    return isZoneEnd ? firstUnfinishedHouse(zone) : completed + 1;
}

/// After an older level was played again, the arrow appears only if a house is next, not for a level.
MapNextStep MapNextStep::findAfterLevel(int levelNo, int mapNo)
{
    const UserModel& user = UserModel::current();
    // False only while the first tutorial is completed and the second is not; then even a player
    // at the latest level gets past the next test.
    const bool isPromised = !TutorialsModel::hasCompletedTutorial("more_level_coming_soon") ||
                            TutorialsModel::hasCompletedTutorial("end_game_loop");
    if (levelNo == 0 || (user.isMaxLevelLatest() && isPromised))
        return {Kind::CHECK_WORLD_END};
    const int next = nextLevelNo();
    if (next == 0)
        return {Kind::WAIT_FOR_GATE};
    if (LevelsModel::isPoi(next))
        return {Kind::POINT_AT_LEVEL, next};
    const LevelsModel& levels = LevelsModel::current();
    const int completed = user.maxCompletedLevel();
    if (!LevelsModel::isPoi(levelNo)) {
        if (levelNo != completed)
            return {};
        // The gate must be open here, since a closed one would have made `next` a house or 0.
        if (levelNo == levels.getMaxLevelForZone(levels.getZone(levelNo), LevelVO::NORMAL_LEVEL))
            return {Kind::CHECK_WORLD_END};
    }
    // The level after this one isn't released, so the view stays on the completed one.
    if (completed == UserModel::lastReleasedLevel())
        return {Kind::FOCUS_LEVEL, completed};
    return levels.getMap(next) == mapNo ? MapNextStep{Kind::POINT_AT_LEVEL, next} : MapNextStep{};
}
