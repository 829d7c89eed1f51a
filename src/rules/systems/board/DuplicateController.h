#pragma once

#include <string>
#include <string_view>
#include <vector>

/// On how many tiles the symbols of a deal lie. Entry i of such a list is the number of symbols on 2 × (i + 1) tiles
/// each: [2, 30, 4] is 2 symbols on 2 tiles, 30 on 4 and 4 on 6, 148 tiles in all.
/// The game makes room for a golden pair; programs that make levels use the rest.
struct DuplicateController {
    using Values = std::vector<int>;

    /// Takes off two tiles, by moving a symbol one class down.
    static Values& convert_duplicate_value_to_gold(Values& duplicate_values);

    /// Repairs a list so that it covers so many tiles with at most so many symbols. The list itself changes on the way.
    static Values create_valid_duplicate_values(Values& duplicate_values, int total_tiles, int total_unique_symbols);

    // With symbols that a designer has fixed: on exactly so many tiles, or on at least so many.

    /// "valid", or what is wrong.
    static std::string check_presets_duplicates_valid(Values& exact_presets, const Values& flexible_presets,
                                                      const Values& duplicate_values, int total_tiles,
                                                      int total_unique_symbols);
    /// Makes a list from the presets alone; of the given one only the length counts.
    static Values create_valid_duplicate_values_with_presets(Values& exact_presets, Values& flexible_presets,
                                                             const Values& duplicate_values, int total_tiles,
                                                             int total_unique_symbols);
    /// Fits the given list around the exact presets. Empty when large boards can't spare them.
    static Values create_valid_duplicate_values_with_exact_presets(Values& exact_presets,
                                                                   const Values& flexible_presets,
                                                                   const Values& duplicate_values, int total_tiles,
                                                                   int total_unique_symbols);
    /// Counts the groups of a level's text of fixed tiles.
    static Values convert_saved_preset_to_duplicate_data_format(std::string_view saved_preset);
};
