/*
 * Turns the stored or received record of a live event into levels and progress, and derives
 * deadlines and stages from them. The constructor fills gaps in the record first, so that the
 * other methods can rely on its shape. Stages are not stored: they follow from the won levels in
 * `progress` and from which levels have a chest. Changes to progress go through
 * `updateLevelProgress`.
 */
#include "records/LiveOpVO.h"

#include "service/ServerClock.h"

#include <algorithm>
#include <cctype>

namespace {

constexpr size_t ENERGY_FIELD_COUNT = 4;

Point readPoint(const Value& pair)
{
    return {pair[size_t{0}].number(), pair[size_t{1}].number()};
}

LiveOpLevelVO::GuidePosition readGuidePosition(const Value& triple)
{
    return {readPoint(triple), triple[size_t{2}].integer() < 0 ? -1 : 1};
}

} // namespace

LiveOpLevelVO::LiveOpLevelVO(int id, const Value& source)
    : id(id),
      difficultyProbability(fromValue<std::vector<double>>(source["difficultyProbability"])),
      taskProbability(fromValue<std::vector<double>>(source["taskProbability"])),
      rewards(source["rewards"]),
      pos(readPoint(source["pos"])),
      character(readGuidePosition(source["character"])),
      type(static_cast<int>(source["type"].integer())),
      holder(readPoint(source["holder"]))
{
    // `endPos` stays empty unless the source has exactly three numbers; a shorter list is ignored,
    // not padded.
    if (source["endPos"].size() == 3)
        endPos = readGuidePosition(source["endPos"]);
    if (source["lantern"].size() == 2)
        lanternPosition = readPoint(source["lantern"]);
    if (const Value drawn = source["chest"]; drawn.isRecord())
        chest = {.artId = drawn["artId"].text(),
                 .offset = readPoint(drawn["offset"]),
                 .scale = drawn["scale"].number(),
                 .isMirrored = drawn["dir"].integer() < 0};
}

LiveOpVO::LiveOpVO(const Value& source)
{
    readFields(*this, source);
    if (!lives.isList())
        lives = Value::list();
    // Numbers that are already there are kept; only the missing ones become 0.
    while (lives.size() < ENERGY_FIELD_COUNT)
        lives.add(0);
    if (!progress.isRecord())
        progress = Value::record();
    const Value entries = data["levels"];
    // The id comes from the position in the list, starting at 1, and `level` relies on this when
    // it uses `id - 1` as the index.
    for (const Value& entry : entries.items())
        _levels.emplace_back(levelCount() + 1, entry);
}

int64_t LiveOpVO::now()
{
    return ServerClock::current().now();
}

int64_t LiveOpVO::timeToOut() const
{
    return ServerClock::current().secondsUntil(optin ? endTimeForPlayer() : event_end);
}

bool LiveOpVO::hasTimedOut() const
{
    // Before the player joins, `timeToOut` counts to the last moment to join, so `optin` must be
    // checked as well.
    return optin && timeToOut() == 0 && ServerClock::current().isSynchronized();
}

bool LiveOpVO::hasTheme(std::string_view kind) const
{
    // The parameters are `unsigned char` because `std::tolower` is undefined for negative values
    // other than EOF.
    const auto isSame = [](unsigned char a, unsigned char b) { return std::tolower(a) == std::tolower(b); };
    return !std::ranges::search(category, kind, isSame).empty();
}

std::array<std::string, 3> LiveOpVO::panelArt() const
{
    const Value numbers = firstLevel()["panelArt"];
    return {numbers[size_t{0}].text(), numbers[size_t{1}].text(), numbers[size_t{2}].text()};
}

int LiveOpVO::maxPlatformNo() const
{
    int highest = 0;
    if (isTraining() && !isCart())
        for (const LiveOpLevelVO& level : _levels)
            highest = std::max(highest, level.type);
    return highest;
}

const LiveOpLevelVO* LiveOpVO::level(int id) const
{
    return id < 1 || id > levelCount() ? nullptr : &_levels[static_cast<size_t>(id - 1)];
}

bool LiveOpVO::isChestLevel(int id) const
{
    const LiveOpLevelVO* found = level(id);
    return found && found->isChestLevel();
}

int LiveOpVO::maxCompletedLevel() const
{
    int highest = 0;
    // An entry whose id does not belong to a level of this event yields nullptr from `level` and
    // is skipped.
    for (const auto& [id, played] : progress.members())
        if (const LiveOpLevelVO* won =
                played[WINS_INDEX].integer() > 0 ? level(static_cast<int>(Value(id).integer())) : nullptr)
            highest = std::max(highest, won->id);
    return highest;
}

int LiveOpVO::lastReachedChestLevel() const
{
    // With chests at levels 5 and 10 and level 7 as the highest victory, the walk down ends at 5.
    int id = maxCompletedLevel();
    while (id > 0 && !isChestLevel(id))
        --id;
    return id;
}

std::vector<const LiveOpLevelVO*> LiveOpVO::getLevelsForStage() const
{
    std::vector<const LiveOpLevelVO*> stage;
    // After the chest of level 5, a training stage starts at 6 and ends with the next chest. Once
    // a chest on the very last level is won, the list is empty.
    for (int id = isTraining() ? lastReachedChestLevel() + 1 : 1; id <= levelCount(); ++id) {
        stage.push_back(level(id));
        if (isTraining() && isChestLevel(id))
            break;
    }
    return stage;
}

int LiveOpVO::getCurrentStageNo() const
{
    int stage = 1;
    // Each chest level up to the last reached one adds a stage: with chests at 5, 10 and 15 and 10
    // reached, the result is 3.
    if (isTraining())
        for (int id = lastReachedChestLevel(); id > 0; --id)
            stage += isChestLevel(id);
    return stage;
}

void LiveOpVO::resetCurrentStage()
{
    if (!isTraining())
        return;
    // The start is computed once, before the loop removes the victories on which it depends. Only
    // the wins are cleared, and a stage whose chest has just been won is left alone.
    for (int id = maxCompletedLevel(); id > 0 && !isChestLevel(id); --id)
        updateLevelProgress(id, {0, 0, 0, 0, 0, 0, RESET_NO});
}

Value LiveOpVO::getOrCreateLevelProgress(int id)
{
    if (const Value found = findLevelProgress(id); found.isList())
        return found;
    progress.set(std::to_string(id), Value::list({0, 0, 0, 0, 0, 0, 0}));
    // Reads the list back from `progress`, since callers change the returned value and expect the
    // stored progress to follow.
    return findLevelProgress(id);
}

void LiveOpVO::updateLevelProgress(int id, const std::array<int, PROGRESS_SIZE>& changes)
{
    const Value numbers = getOrCreateLevelProgress(id);
    // Because -1 means reset, a number cannot be lowered by one here. A victory turns {500, 2, 0,
    // 1, -1, 400, 0} into {0, 2, 0, 1, 0, 400, 1}.
    for (size_t i = 0; i < changes.size(); ++i)
        numbers.set(i, changes[i] == RESET_NO ? Value(0) : Value(numbers[i].integer() + changes[i]));
}
