#pragma once

#include <string>
#include <string_view>
#include <vector>

/// Works on lists that say how many symbols a deal uses, and on how many tiles. Entry i is the number of symbols on 2 ×
/// (i + 1) tiles each: [2, 30, 4] means 2 symbols on 2 tiles, 30 on 4 and 4 on 6, so 148 tiles. The game only calls
/// `convert_duplicate_value_to_gold`; the other functions are for programs that generate levels.
struct DuplicateController {
    using Values = std::vector<int>;

    /// Makes room for the golden pair, which has no symbol: one of the most frequent symbols loses two tiles.
    static Values& convert_duplicate_value_to_gold(Values& duplicate_values);

    /// Returns a list for exactly `total_tiles` tiles and at most `total_unique_symbols` symbols, as close to
    /// `duplicate_values` as possible. Changes `duplicate_values`, too.
    static Values create_valid_duplicate_values(Values& duplicate_values, int total_tiles, int total_unique_symbols);

    // ---- presets: symbols whose number of tiles a designer has fixed, exactly or as a minimum ("flexible")

    /// Returns "valid", or a message about what is wrong.
    static std::string check_presets_duplicates_valid(Values& exact_presets, const Values& flexible_presets,
                                                      const Values& duplicate_values, int total_tiles,
                                                      int total_unique_symbols);
    /// Makes a list from the presets alone. Only the length of `duplicate_values` counts.
    static Values create_valid_duplicate_values_with_presets(Values& exact_presets, Values& flexible_presets,
                                                             const Values& duplicate_values, int total_tiles,
                                                             int total_unique_symbols);
    /// Adapts `duplicate_values` to the exact presets. Returns an empty list if a large board has too few preset
    /// symbols on four tiles.
    static Values create_valid_duplicate_values_with_exact_presets(Values& exact_presets,
                                                                   const Values& flexible_presets,
                                                                   const Values& duplicate_values, int total_tiles,
                                                                   int total_unique_symbols);
    /// Counts how many symbols the level's text of fixed tiles puts on 2 tiles, on 4 and so on.
    static Values convert_saved_preset_to_duplicate_data_format(std::string_view saved_preset);
};
