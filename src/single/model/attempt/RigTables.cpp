/*
 * Keeps the rig chances from the game data and finds the ones that apply to a level. Reading game
 * data rebuilds a map of tables, each a map of segments, and live events add theirs to a table of
 * their own. A lookup derives the table's name from the mode, the level and the task, then takes
 * the segment named by the level's difficulty. The chances for passed levels are a separate list,
 * searched by level number. Lookups return pointers into this storage, so they must not be kept
 * while data is read again.
 */
#include "model/attempt/RigTables.h"

#include "records/CurrentAttempt.h"
#include "services/DataReaders.h"
#include "utils/MathUtil.h"

#include <algorithm>

static const DataReaders::TuningReader tuningReader{RigTables::parseData};

namespace {

constexpr std::string_view SEGMENTS_TABLE_PREFIX = "RIG_SYSTEM_SEGMENTS_", LIVE_OPS_TABLE = "LIVE_OPS";
constexpr std::array TABLE_NAMES_BY_CHEST{"GOLD_TASK", "SUITS_TASK", "TILES_TASK"};

} // namespace

void RigTables::parseData(const Value& gameData)
{
    // Data that is not a record leaves the earlier tables in place.
    if (!gameData.isRecord())
        return;
    auto& tables = _segments.change();
    tables.clear();
    // The rest of the key names the table: "RIG_SYSTEM_SEGMENTS_GOLD_TASK" fills "GOLD_TASK", the
    // form that `getTableName` returns.
    for (const auto& [key, table] : gameData.members())
        if (key.starts_with(SEGMENTS_TABLE_PREFIX))
            for (const auto& [name, row] : table.members()) {
                RigSegmentVO& segment =
                    tables[std::string(key.substr(SEGMENTS_TABLE_PREFIX.size()))][std::string(name)];
                segment.name = name;
                readFields(segment, row);
            }
    _passedLevelRigChances =
        fromValue<std::vector<RigLevelProbabilityVO>>(gameData["RIG_PROBABILITY_FOR_PASSED_LEVEL"]);

    // Checks for presence, because false is a valid setting here. For the two numbers below, 0
    // means that the present value stays.
    if (gameData.has("SHOW_RIG_INFO"))
        SHOW_RIG_INFO = static_cast<bool>(gameData["SHOW_RIG_INFO"]);
    if (const auto tiles = static_cast<int>(gameData["CLOSE_ATTEMPT_IS_LESS_THAN_TILES"].integer()))
        CLOSE_ATTEMPT_IS_LESS_THAN_TILES = tiles;
    if (const auto tiles = static_cast<int>(gameData["RESHUFFLE_ALWAYS_WIN_PATH_LESS_THAN_X_TILES"].integer()))
        RESHUFFLE_ALWAYS_WIN_PATH_LESS_THAN_X_TILES = tiles;
}

void RigTables::setLiveOpsRigSegment(const Value& entry)
{
    for (const auto& [name, row] : entry.members())
        if (name != "category") {
            RigSegmentVO segment{.name = std::string(name)};
            readFields(segment, row);
            // Replaces a segment of the same name as a whole; the other segments of the table
            // remain.
            _segments.change()[std::string(LIVE_OPS_TABLE)][segment.name] = segment;
        }
}

std::string RigTables::getTableName(const LevelVO& level, std::string_view mode, int task)
{
    if (mode == CurrentAttempt::LIVE_OP_MODE)
        return std::string(LIVE_OPS_TABLE);
    if (mode == LevelVO::POI_LEVEL)
        return "POI_TASK_STAGE_" + std::to_string(level.order);
    // Tasks beyond the third use the last table. Task 1 gives "SUITS_TASK", or
    // "SUITS_TASK_END_GAME" in `EGL_MODE`.
    const auto chest = std::min(static_cast<size_t>(task), TABLE_NAMES_BY_CHEST.size() - 1);
    return std::string(TABLE_NAMES_BY_CHEST[chest]) + (mode == CurrentAttempt::EGL_MODE ? "_END_GAME" : "");
}

const RigSegmentVO* RigTables::getSegment(const LevelVO& level, std::string_view mode, int task)
{
    // Searches with `find`, since `[]` would add an empty table for an unknown name.
    const auto table = _segments->find(getTableName(level, mode, task));
    if (table == _segments->end())
        return nullptr;
    const auto segment = table->second.find(level.rigDifficulty);
    return segment == table->second.end() ? nullptr : &segment->second;
}

const RigLevelProbabilityVO* RigTables::findPassedLevelRigChances(int levelNo)
{
    const auto row = std::ranges::find_if(*_passedLevelRigChances, [levelNo](const RigLevelProbabilityVO& one) {
        return MathUtil::inFullRangeArray(levelNo, one.level_range);
    });
    return row == _passedLevelRigChances->end() ? nullptr : &*row;
}
