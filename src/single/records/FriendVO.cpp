/*
 * Packs a friend's scores into one sorted byte table and looks single levels up in it.
 * `packScoresInRecord` writes the rows in ascending order of level, and `scoreOf` depends on that
 * order for its binary search. Both copy whole `LevelScore` rows, so a change to that struct
 * changes the packed format.
 */
#include "records/FriendVO.h"

#include "model/vos/LevelVO.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <ranges>
#include <utility>

namespace {

struct LevelScore {
    int level;
    int score;
};

} // namespace

void FriendVO::packScoresInRecord(const Value& entry)
{
    const Value levels = entry["levelNums"], values = entry["highScores"];
    // Packing removes `levelNums`, so a second call stops here and keeps the packed table.
    if (!levels.isList())
        return;
    std::map<int, int> scores;
    int highest = 0;
    for (size_t i = 0; i < std::min(levels.size(), values.size()); ++i) {
        const auto level = static_cast<int>(levels[i].integer()), score = static_cast<int>(values[i].integer());
        if (level < 1 || score == 0)
            continue;
        // The hint makes ascending input cheap; other orders still work, and the last score of a
        // repeated level wins.
        scores.insert_or_assign(scores.end(), level, score);
        if (level < LevelVO::MIN_POI_NO)
            highest = std::max(highest, level);
    }
    std::string table(scores.size() * sizeof(LevelScore), '\0');
    char* place = table.data();
    for (const auto& [level, score] : scores) {
        const LevelScore row{level, score};
        std::memcpy(std::exchange(place, place + sizeof row), &row, sizeof row);
    }
    entry.set("scores", Value::bytes(table));
    entry.set("highestLevel", highest);
    entry.remove("levelNums");
    entry.remove("highScores");
}

int FriendVO::scoreOf(int levelNo) const
{
    const std::string_view table = scores.view();
    const auto read = [table](size_t place) {
        LevelScore entry;
        std::memcpy(&entry, table.data() + place * sizeof entry, sizeof entry);
        return entry;
    };
    const auto places = std::views::iota(size_t{0}, table.size() / sizeof(LevelScore));
    // Finds the first row whose level is not below `levelNo`. With rows 3, 7 and 9, asking for 5
    // finds 7, which differs, so the result is 0.
    const auto found = std::ranges::lower_bound(places, levelNo, {}, [&](size_t place) { return read(place).level; });
    return found == places.end() || read(*found).level != levelNo ? 0 : read(*found).score;
}
