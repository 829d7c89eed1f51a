#include "view/map/MapNextStep.h"

#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"

namespace {

std::vector<int> unfinishedPois(int zone, bool onlyReady)
{
    std::vector<int> numbers;
    for (const LevelVO* house : LevelsModel::current().getLevelsByZone(zone, LevelVO::POI))
        if (!UserModel::current().isLevelFinished(house->number) &&
            (!onlyReady || GameModel::checkPoiReady(house->number)))
            numbers.push_back(house->number);
    return numbers;
}

MapNextStep offerPoi(int levelNo)
{
    return levelNo == 0 ? MapNextStep{} : MapNextStep{MapNextStep::Kind::OFFER, levelNo};
}

} // namespace

int MapNextStep::firstUnfinishedPoi(int zone)
{
    const std::vector<int> all = unfinishedPois(zone, false);
    return all.empty() ? 0 : all.front();
}

int MapNextStep::firstReadyPoi(int zone)
{
    const std::vector<int> ready = unfinishedPois(zone, true);
    return ready.empty() ? 0 : ready.front();
}

int MapNextStep::wayOn()
{
    const UserModel& user = UserModel::current();
    const int completed = user.maxCompletedLevel();
    if (completed == 0)
        return 0;
    const int zone = LevelsModel::current().getZone(completed);
    if (user.isLockOpened(zone))
        return completed + 1;
    if (const int house = firstReadyPoi(zone))
        return house;
    const bool isZoneEnd = completed == LevelsModel::current().getMaxLevelForZone(zone, LevelVO::NORMAL);
    return isZoneEnd ? firstUnfinishedPoi(zone) : completed + 1;
}

/// Or a look at the last one that is out.
MapNextStep MapNextStep::nextLevel(int mapNo)
{
    const int completed = UserModel::current().maxCompletedLevel();
    if (completed == UserModel::releasedLevels())
        return {Kind::LOOK, completed};
    if (LevelsModel::current().getMap(completed + 1) != mapNo)
        return {};
    return {Kind::OFFER, completed + 1};
}

MapNextStep MapNextStep::after(int levelNo, int mapNo)
{
    const bool isPromised = !TutorialsModel::hasCompletedTutorial("more_level_coming_soon") ||
                            TutorialsModel::hasCompletedTutorial("end_game_loop");
    if (levelNo == 0 || (UserModel::current().isMaxLevelLatest() && isPromised))
        return {Kind::GO_ON};
    const int zone = LevelsModel::current().getZone(levelNo);
    return LevelsModel::isPoi(levelNo) ? afterPoi(zone, mapNo) : afterLevel(levelNo, zone, mapNo);
}

MapNextStep MapNextStep::afterPoi(int zone, int mapNo)
{
    const UserModel& user = UserModel::current();
    if (user.isLockOpened(zone))
        return nextLevel(mapNo);
    if (!user.isLevelFinished(LevelsModel::current().getMaxLevelForZone(zone, LevelVO::NORMAL)))
        return {Kind::OFFER, user.maxCompletedLevel() + 1};
    const int ready = firstReadyPoi(zone);
    return offerPoi(ready != 0 ? ready : firstUnfinishedPoi(zone));
}

MapNextStep MapNextStep::afterLevel(int levelNo, int zone, int mapNo)
{
    const UserModel& user = UserModel::current();
    if (const int ready = firstReadyPoi(zone))
        return offerPoi(ready);
    const int completed = user.maxCompletedLevel();
    if (levelNo == LevelsModel::current().getMaxLevelForZone(zone, LevelVO::NORMAL)) {
        if (user.isLockOpened(zone))
            return completed == levelNo ? MapNextStep{Kind::GO_ON} : MapNextStep{};
        const int unfinished = firstUnfinishedPoi(zone);
        return unfinished != 0 ? offerPoi(unfinished) : MapNextStep{Kind::GATE, zone};
    }
    return levelNo == completed ? nextLevel(mapNo) : MapNextStep{};
}
