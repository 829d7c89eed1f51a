/*
 * Reads a live event and its levels from a record, and works out from the progress cells how far
 * the player has come. The highest level won leads to the last chest, and that chest to the
 * current stage. None of this is stored, so a change to a cell shows in the next call.
 */
#include "model/vos/LiveOpVO.h"

#include "service/ServerClock.h"

#include <algorithm>
#include <cctype>

namespace {

constexpr size_t ENERGY_NUMBERS = 4;

Point pointOf(const Value& pair)
{
    return {pair[size_t{0}].number(), pair[size_t{1}].number()};
}

LiveOpLevelVO::Spot spotOf(const Value& triple)
{
    // Any negative number means -1; 0 or a missing sign should not be relied on to turn the
    // character.
    return {pointOf(triple), triple[size_t{2}].whole() < 0 ? -1 : 1};
}

} // namespace

LiveOpLevelVO::LiveOpLevelVO(int id, const Value& source)
    : id(id),
      difficultyProbability(fromValue<std::vector<double>>(source["difficultyProbability"])),
      taskProbability(fromValue<std::vector<double>>(source["taskProbability"])),
      rewards(source["rewards"]),
      pos(pointOf(source["pos"])),
      character(spotOf(source["character"])),
      type(static_cast<int>(source["type"].whole())),
      holder(pointOf(source["holder"]))
{
    // The optional parts stay empty unless their data has the expected form, here exactly three
    // numbers.
    if (source["endPos"].size() == 3)
        endPos = spotOf(source["endPos"]);
    if (source["lantern"].size() == 2)
        lantern = pointOf(source["lantern"]);
    if (const Value drawn = source["chest"]; drawn.isRecord())
        chest = {.artId = drawn["artId"].text(),
                 .offset = pointOf(drawn["offset"]),
                 .scale = drawn["scale"].number(),
                 .isMirrored = drawn["dir"].whole() < 0};
}

LiveOpVO::LiveOpVO(const Value& source)
{
    readFields(*this, source);
    if (!lives.isList())
        lives = Value::list();
    // A short list is filled up with zeros to four numbers; a longer one stays as it is.
    while (lives.size() < ENERGY_NUMBERS)
        lives.add(0);
    if (!progress.isRecord())
        progress = Value::record();
    const Value entries = data["levels"];
    // Ids follow the order of the list from 1, whatever the entry says, because `level` finds a
    // level at index id - 1.
    for (const Value& entry : entries.items())
        _levels.emplace_back(levelsNo() + 1, entry);
}

int64_t LiveOpVO::now()
{
    return ServerClock::current().now();
}

int64_t LiveOpVO::timeToOut() const
{
    // With a start of 1000 and a duration of 600, a player who has joined is timed to 1600, not to
    // `event_end`.
    return ServerClock::current().secondsTo(optin ? ownEnd() : event_end);
}

bool LiveOpVO::isOver() const
{
    return optin && timeToOut() == 0 && ServerClock::current().isTold();
}

// ---- what it is

bool LiveOpVO::isOfKind(std::string_view kind) const
{
    // `std::tolower` must not get a negative char, hence the unsigned parameters. The kind may
    // stand anywhere in the category.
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

// ---- levels and progress

const LiveOpLevelVO* LiveOpVO::level(int id) const
{
    return id < 1 || id > levelsNo() ? nullptr : &_levels[static_cast<size_t>(id - 1)];
}

bool LiveOpVO::isChestLevel(int id) const
{
    const LiveOpLevelVO* found = level(id);
    return found && found->isChestLevel();
}

int LiveOpVO::maxCompletedLevel() const
{
    int highest = 0;
    // Cells without a win are passed over, and so are ids for which the event has no level.
    for (const auto& [id, played] : progress.members())
        if (const LiveOpLevelVO* won = played[WINS].whole() > 0 ? level(static_cast<int>(Value(id).whole())) : nullptr)
            highest = std::max(highest, won->id);
    return highest;
}

int LiveOpVO::lastChest() const
{
    int id = maxCompletedLevel();
    while (id > 0 && !isChestLevel(id))
        --id;
    return id;
}

std::vector<const LiveOpLevelVO*> LiveOpVO::getLevelsForStage() const
{
    std::vector<const LiveOpLevelVO*> stage;
    // If chests are at 3 and 6 and level 4 is the highest won, a journey's stage is 4, 5 and 6.
    // Once the final level with its chest is won, the list is empty.
    for (int id = isTraining() ? lastChest() + 1 : 1; id <= levelsNo(); ++id) {
        stage.push_back(level(id));
        if (isTraining() && isChestLevel(id))
            break;
    }
    return stage;
}

int LiveOpVO::getCurrentStageNo() const
{
    int stage = 1;
    if (isTraining())
        for (int id = lastChest(); id > 0; --id)
            stage += isChestLevel(id);
    return stage;
}

void LiveOpVO::clearStage()
{
    if (!isTraining())
        return;
    // Only the wins go back to 0. The loop stops at the last chest, so earlier stages keep theirs,
    // and nothing changes if the highest level won is itself a chest level.
    for (int id = maxCompletedLevel(); id > 0 && !isChestLevel(id); --id)
        updateCell(id, {0, 0, 0, 0, 0, 0, RESET_NO});
}

Value LiveOpVO::cell(int id)
{
    if (const Value found = findCell(id); found.isList())
        return found;
    progress.set(std::to_string(id), Value::list({0, 0, 0, 0, 0, 0, 0}));
    return findCell(id);
}

void LiveOpVO::updateCell(int id, const std::array<int, CELL_SIZE>& changes)
{
    const Value numbers = cell(id);
    // Since -1 marks a reset, this cannot subtract 1. A victory turns {50, 2, 0, 1, 4, 50, 0} into
    // {0, 2, 0, 1, 0, 50, 1}.
    for (size_t i = 0; i < changes.size(); ++i)
        numbers.set(i, changes[i] == RESET_NO ? Value(0) : Value(numbers[i].whole() + changes[i]));
}
