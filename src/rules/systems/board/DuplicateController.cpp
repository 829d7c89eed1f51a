/*
 * Adjusts lists that tell how many symbols lie on two, four, six or more tiles, until they cover a
 * given number of tiles with no more than a given number of symbols.
 * `create_valid_duplicate_values` works in three steps: it removes excess tiles, adds missing ones
 * and then merges symbols if there are too many. The functions that fit presets set the exact ones
 * aside, fit the rest to what is left and add them back. Lists passed by non-const reference can
 * be changed for the caller.
 */
#include "systems/board/DuplicateController.h"

#include "utils/LogUtil.h"

#include <algorithm>
#include <numeric>

namespace {

using Values = DuplicateController::Values;

/// Returns on how many tiles each symbol lies that is counted in entry `index` of a list.
int tilesPerSymbol(size_t index)
{
    return 2 * (static_cast<int>(index) + 1);
}

int calculate_total_tiles(const Values& values)
{
    int total = 0;
    for (size_t i = 0; i < values.size(); ++i)
        total += values[i] * tilesPerSymbol(i);
    return total;
}

int calculate_unique_symbols(const Values& values)
{
    return std::accumulate(values.begin(), values.end(), 0);
}

int divideUp(int number, int divisor)
{
    // Rounds up, for a number that isn't negative: 5 / 2 gives 3.
    return (number + divisor - 1) / divisor;
}

void padWithZeros(Values& values, size_t size)
{
    if (values.size() < size)
        values.resize(size);
}

/// Removes symbols until the list covers at most `tiles` tiles, the rarest symbols first.
void removeExcessTiles(Values& values, int tiles)
{
    size_t i = 0;
    while (true) {
        const int excess = calculate_total_tiles(values) - tiles;
        if (excess <= 0)
            return;
        padWithZeros(values, i + 1);
        // Even dropping the whole entry isn't enough, or just not too much, so it is emptied and
        // the next count is tried.
        if (excess > values[i] * tilesPerSymbol(i)) {
            values[i++] = 0;
            continue;
        }
        // Rounding up may remove more than needed; `addMissingTiles` fills the gap later.
        values[i] -= divideUp(excess, tilesPerSymbol(i));
        // One symbol on the next lower count makes up for part of that: {0, 0, 0, 1} for 6 tiles
        // loses its symbol on 8 tiles and gets one on 6, which gives {0, 0, 1, 0}.
        if (i > 1)
            values[--i] = 1;
    }
}

void addMissingTiles(Values& values, int tiles)
{
    if (calculate_total_tiles(values) >= tiles)
        return;
    // Has to come before the difference is calculated, because it discards a single entry. {3} for
    // 10 tiles starts again from zero and becomes {1, 2}, which is 2 + 8.
    if (values.size() < 2)
        values = {0, 0};
    const int missing = tiles - calculate_total_tiles(values);
    values[1] += missing / 4;
    if (missing % 4 == 2)
        ++values[0];
}

/// Changes the list so that the same number of tiles uses at most `symbols` symbols.
void limitSymbols(Values& values, int tiles, int symbols)
{
    size_t size = values.size();
    // Even with every symbol on the list's highest count, the tiles would not fit, so the list
    // grows. All symbols then go to the two highest counts: {5} for 10 tiles and 3 symbols becomes
    // {1, 2}.
    if (tiles > symbols * 2 * static_cast<int>(size)) {
        while (tiles > symbols * 2 * static_cast<int>(size))
            ++size;
        const int more = (tiles - symbols * tilesPerSymbol(size - 2)) / 2;
        values.assign(size, 0);
        values[size - 1] = more;
        values[size - 2] = symbols - more;
        return;
    }
    // Goes down from the highest count and keeps entries as long as the remaining symbols can hold
    // the remaining tiles on lower counts. Where they can't, it merges everything below into
    // entries `i` and `i - 1`.
    for (size_t i = size - 1; i > 0; --i) {
        symbols -= values[i];
        tiles -= values[i] * tilesPerSymbol(i);
        if (tiles <= symbols * tilesPerSymbol(i - 1))
            continue;
        // Raising a symbol by one entry adds two tiles, hence the division. {6, 1} has 16 tiles;
        // for 5 symbols, 4 symbols remain for 12 tiles, so (12 - 8) / 2 = 2 of them move up and
        // the result is {2, 3}.
        const int more = (tiles - symbols * tilesPerSymbol(i - 1)) / 2;
        values[i] += more;
        values[i - 1] = symbols - more;
        std::fill_n(values.begin(), i - 1, 0);
        return;
    }
}

bool fitsTilesAndSymbols(const Values& values, int tiles, int symbols)
{
    return calculate_total_tiles(values) == tiles && calculate_unique_symbols(values) <= symbols;
}

void logInvalidValues(const Values& values)
{
    LogUtil::log("PROBLEM", calculate_total_tiles(values), calculate_unique_symbols(values));
}

void addPresets(Values& values, const Values& presets)
{
    padWithZeros(values, presets.size());
    for (size_t i = 0; i < presets.size(); ++i)
        values[i] += presets[i];
    // `convert_duplicate_value_to_gold` takes a symbol from the last entry, which would become
    // negative if it were zero.
    while (!values.empty() && values.back() == 0)
        values.pop_back();
}

} // namespace

Values& DuplicateController::convert_duplicate_value_to_gold(Values& duplicate_values)
{
    if (duplicate_values.empty())
        return duplicate_values;
    // Moves one symbol to the next lower count, or drops it if there is none. Both take two tiles
    // off the list: {2, 1} becomes {3, 0}, and {5} becomes {4}.
    --duplicate_values.back();
    if (duplicate_values.size() > 1)
        ++*(duplicate_values.end() - 2);
    return duplicate_values;
}

Values DuplicateController::create_valid_duplicate_values(Values& duplicate_values, int total_tiles,
                                                          int total_unique_symbols)
{
    if (fitsTilesAndSymbols(duplicate_values, total_tiles, total_unique_symbols))
        return duplicate_values;
    // Also keeps the loops below finite: `removeExcessTiles` could never get down to a negative
    // number of tiles, and `limitSymbols` could lengthen the list forever without symbols.
    if (total_tiles < 0 || total_unique_symbols < std::min(total_tiles, 1)) { // no list is valid then
        logInvalidValues(duplicate_values);
        return duplicate_values;
    }
    // The order matters, since `limitSymbols` only redistributes and expects the list to cover
    // exactly `total_tiles`. An odd number of tiles can't be reached by any list and ends in the
    // log.
    removeExcessTiles(duplicate_values, total_tiles);
    addMissingTiles(duplicate_values, total_tiles);
    if (calculate_unique_symbols(duplicate_values) > total_unique_symbols)
        limitSymbols(duplicate_values, total_tiles, total_unique_symbols);
    if (!fitsTilesAndSymbols(duplicate_values, total_tiles, total_unique_symbols))
        logInvalidValues(duplicate_values);
    return duplicate_values;
}

std::string DuplicateController::check_presets_duplicates_valid(Values& exact_presets, const Values& flexible_presets,
                                                                const Values& duplicate_values, int total_tiles,
                                                                int total_unique_symbols)
{
    if (!fitsTilesAndSymbols(duplicate_values, total_tiles, total_unique_symbols))
        return "duplicate_values is not valid. Please make that valid first.";
    if (calculate_unique_symbols(exact_presets) + calculate_unique_symbols(flexible_presets) > total_unique_symbols)
        return "Too many symbols in presets.";
    if (calculate_total_tiles(exact_presets) + calculate_total_tiles(flexible_presets) > total_tiles)
        return "Too many preset tiles. More than total tiles. Impossible to set unless it's editor bug.";

    padWithZeros(exact_presets, duplicate_values.size());
    // An exact preset needs a symbol on just its number of tiles, so it is taken from the same
    // entry. Flexible ones are checked against what remains.
    Values left = duplicate_values;
    for (size_t i = 0; i < left.size(); ++i)
        if ((left[i] -= exact_presets[i]) < 0)
            return "Exact preset requires more than duplicate_values has available for " +
                   std::to_string(tilesPerSymbol(i)) + " duplicates.";

    padWithZeros(left, flexible_presets.size());
    // A flexible preset may also use a symbol with more tiles. `spare` therefore starts with the
    // symbols above the longest flexible preset and collects unused ones on the way down: with {3,
    // 0, 1} left, a preset {0, 1} takes the symbol on six tiles.
    int spare = std::accumulate(left.begin() + static_cast<ptrdiff_t>(flexible_presets.size()), left.end(), 0);
    for (size_t i = flexible_presets.size(); i-- > 0;)
        if ((spare += left[i] - flexible_presets[i]) < 0)
            return "Not enough duplicates are set high enough for flexible presets.";
    return "valid";
}

Values DuplicateController::create_valid_duplicate_values_with_presets(Values& exact_presets, Values& flexible_presets,
                                                                       const Values& duplicate_values, int total_tiles,
                                                                       int total_unique_symbols)
{
    padWithZeros(exact_presets, duplicate_values.size());
    // The result is built from the flexible presets, not from `duplicate_values`, of which only
    // the length is used.
    Values values = create_valid_duplicate_values(flexible_presets, total_tiles - calculate_total_tiles(exact_presets),
                                                  total_unique_symbols - calculate_unique_symbols(exact_presets));
    addPresets(values, exact_presets);
    return values;
}

Values DuplicateController::create_valid_duplicate_values_with_exact_presets(Values& exact_presets, const Values&,
                                                                             const Values& duplicate_values,
                                                                             int total_tiles, int total_unique_symbols)
{
    // Large boards set aside two symbols on four tiles each, so that `limitSymbols` can always take tiles from one.
    const bool hasReserve = total_tiles > 136 && total_unique_symbols == 36;
    if (hasReserve) {
        total_tiles -= 8;
        total_unique_symbols -= 2;
        // The reserve is added again at the end, so presets that leave no room for it must give up
        // two symbols on four tiles themselves. If they don't have them, the result is an empty
        // list.
        if (exact_presets.size() > 1 && calculate_total_tiles(exact_presets) > total_tiles) {
            if (exact_presets[1] < 2)
                return {};
            exact_presets[1] -= 2;
        }
    }
    Values values = duplicate_values;
    // An entry with fewer symbols than the presets want stays as it is instead of becoming
    // negative; the fitting below evens out the totals.
    for (size_t i = 0; i < std::min(values.size(), exact_presets.size()); ++i)
        if (values[i] >= exact_presets[i])
            values[i] -= exact_presets[i];
    values = create_valid_duplicate_values(values, total_tiles - calculate_total_tiles(exact_presets),
                                           total_unique_symbols - calculate_unique_symbols(exact_presets));
    addPresets(values, exact_presets);
    if (hasReserve) {
        padWithZeros(values, 2);
        values[1] += 2;
    }
    return values;
}

Values DuplicateController::convert_saved_preset_to_duplicate_data_format(std::string_view saved_preset)
{
    // Groups are separated by "|", and each is one symbol: "a-b-|c-d-e-f-" gives {1, 1}. Empty
    // groups and groups with an odd number of tiles count no symbol, though an odd one can still
    // lengthen the list.
    Values values;
    while (true) {
        const auto group = saved_preset.substr(0, saved_preset.find('|'));
        const auto tiles = static_cast<size_t>(std::ranges::count(group, '-')); // each tile is followed by a "-"
        padWithZeros(values, (tiles + 1) / 2);
        if (tiles > 0 && tiles % 2 == 0)
            ++values[tiles / 2 - 1];
        // Without another "|" the group is the whole rest, so this was the last one.
        if (group.size() == saved_preset.size())
            return values;
        saved_preset.remove_prefix(group.size() + 1);
    }
}
