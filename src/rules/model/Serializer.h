#pragma once

#include "model/vos/LevelVO.h"

#include <optional>
#include <string_view>

/// Reads the levels as the game data has them: a row for each, boards and places as short texts. What is malformed in
/// a text is left out and told to the developer; the rest of the level stands.
struct Serializer {
    static LevelVO deserializeLevel(const Value& row);
    /// "1.1,3.1|2.1": x and y of each tile, layer by layer.
    static std::vector<LevelVO::Layer> deserializeLayout(std::string_view text);
    static std::vector<std::string> deserializeExcludedTiles(std::string_view text);
    /// "0.1.1-0.3.1-11": layer, x and y of two tiles, and their symbol; or of any number of them.
    static std::vector<FixedTiles> deserializePairs(std::string_view text);
    /// "0.1.1-0.3.1|1.2.1-0.7.1": what is removed together, step by step.
    static std::vector<std::vector<TilePlace>> deserializeWay(std::string_view text);
    static std::map<std::string, TaskVO> deserializeTasks(const Value& tasks);
    /// "120,340"
    static Point deserializePoint(std::string_view text);

private:
    static std::optional<TilePlace> readPlace(std::string_view text);
};
